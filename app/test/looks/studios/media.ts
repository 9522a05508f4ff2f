// The sections that make pictures, sounds and films.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { JOB_EXAMPLES } from '../../../src/renderer/media/job-examples.ts';
import { MEDIA_FOLDERS } from '../../../src/shared/media/names.ts';
import type { View } from '../walk.ts';
import { studioHands, WINDOW } from './hands.ts';
import type { Studios } from './stage.ts';

const EXPORT = '.export-dialog';

export function photoViews({ page }: Studios): View[] {
  const { at, press, key, section, viewsOf } = studioHands(page);
  const { view, popup } = viewsOf('photo', () => section('photo'));
  // Fills in the order and stops at the question about its price, so nothing is drawn yet. The
  // choices are made one at a time because each opens a menu that must be answered before the
  // next. `mark` is added to the end of the prompt.
  const askPrice = async (mark = '') => {
    await press('.photo-made .btn');
    await at('.photo-start textarea').fill(`A glazed vase with a branch, morning sun${mark}`);
    await key('mstudio.count');
    await press('.media-menu .menu-row', '4');
    await key('model');
    await press('.media-menu .menu-row', 'Nano Banana Pro');
    await key('create');
    await at('.job.asks').waitFor();
  };
  const draw = async () => {
    await askPrice(' @@slow');
    await press('.job .primary');
    await at('.photo-run .btn').waitFor();
  };
  return [
    view('', () => press('.photo-tile')),
    ...['model', 'mstudio.format', 'face', 'fix'].map((name) => popup(name, () => key(name))),
    view('brush', () => key('brush'), { close: () => key('brush') }),
    popup('export', () => key('export'), EXPORT),
    view('price', () => askPrice(), { close: () => press('.job .btn.quiet') }),
    view('running', draw, {
      // Nothing is pressed; the run is left to finish by itself, so the sound section doesn't
      // begin with pictures still being made.
      close: () => page.locator('.photo-run').waitFor({ state: 'detached', timeout: 240_000 }),
    }),
  ];
}

export function soundViews({ page }: Studios): View[] {
  const { at, press, key, section, viewsOf } = studioHands(page);
  const { view, popup } = viewsOf('sound', () => section('sound'));
  const edit = async () => {
    // Such names list a group's options and end with the one to press:
    // `seg-songs,speech,sfx-songs` chooses `songs` out of three. A group with other options has
    // another name, as the views below show.
    await key('seg-songs,speech,sfx-songs');
    await press('[data-focus="edit-extend"]:enabled');
    await at('.snd-controls').scrollIntoViewIfNeeded();
  };
  return [
    view('', () => key('seg-speech,sfx-speech').then(() => key('seg-male,female,own-male'))),
    popup('models', () => key('model-song')),
    popup('genres', () => key('pick-song-genre')),
    view('own-voice', () => key('seg-male,female,own-own').then(() => key('seg-none,male,female,duet-duet'))),
    view('effects', () => key('seg-speech,sfx-sfx')),
    view('editor', edit),
    popup('export', () => press('.media-export'), EXPORT),
  ];
}

export function videoViews({ page, own }: Studios): View[] {
  const { at, press, key, shows, section, viewsOf } = studioHands(page);
  // The section can be visible before its film is loaded, so entering also waits for a clip on the
  // timeline.
  const { view, popup } = viewsOf('video', () => section('video').then(() => at('.tl-clip').waitFor()));
  const act = (name: string) => press(`.media-tl [data-act="${name}"]`);
  // Pressed only when its pane isn't shown, so asking for the current tab changes nothing.
  const tab = async (name: string) => {
    if (!(await shows(`.vid-pane[data-tab="${name}"]`))) await key(`tab-${name}`);
  };
  const unfoldAll = async () => {
    // Each press opens one group, which then no longer matches, so the loop ends when none is left
    // closed. Looking again each time also finds groups that appear only once another is open.
    while (await shows('.vid-props details:not([open])'))
      await press('.vid-props details:not([open]) > summary');
  };
  const source: View['open'] = async (say) => {
    await tab('media');
    await press('.vid-pane .thumb', 'Red vase');
    await press('.vid-info button', say('mvideo.act.extend'));
  };
  // The order of the keys is the point: Home goes to the start, `i` marks there, ArrowDown moves
  // on and `o` marks the end. Without the move both marks would fall on one spot.
  const markRange = async () => {
    await act('select');
    for (const name of ['Home', 'i', 'ArrowDown', 'o']) await page.keyboard.press(name);
  };
  // Orders a film as an agent does, by a file in the jobs folder and not by the window. The time
  // in its name keeps the second order from overwriting the first.
  const agentOrders = async (more = {}) => {
    const { job } = JOB_EXAMPLES.find((example) => example.job.kind === 'video') ?? {};
    const jobs = join(own, MEDIA_FOLDERS.media, MEDIA_FOLDERS.video, MEDIA_FOLDERS.jobs);
    mkdirSync(jobs, { recursive: true });
    // `more` is spread last, so its fields win: for `job-cut-off` the example's status becomes
    // `running`, though nothing is at work on it.
    writeFileSync(
      join(jobs, `steam-${Date.now()}.json`),
      JSON.stringify({ ...job, model: 'veo-fast', ...more }),
    );
    await at('.job.asks').waitFor();
  };
  const shoot = async () => {
    await act('rec');
    // The label is matched by its beginning in English, Russian or Armenian, so the view works in
    // each of these languages.
    await press('.media-menu .menu-row', /^(Camera|Камер|Տեսախ)/);
    await at('.vid-shoot-label').waitFor();
  };
  // The same button that began the recording ends it. Undo comes only after the recorder has left
  // the page, so that it takes back the new clip and later views find the film as it was.
  const stopShoot = async () => {
    await act('rec');
    await page.locator('.vid-shoot').waitFor({ state: 'detached', timeout: 240_000 });
    await act('undo');
  };
  // The library's tabs come first and are judged within the library, except `media`, which is
  // judged with the whole window. `source` is last because its `close` shuts that window.
  return [
    ...['media', 'create', 'motion', 'layouts', 'text', 'trans', 'color', 'project'].map((name) =>
      view(name, () => tab(name), name === 'media' ? {} : { within: '.media-lib' }),
    ),
    view('properties', unfoldAll, { within: '.media-side' }),
    view('caption', () =>
      at('.tl-clip[data-sel^="t:"]')
        .dblclick()
        .then(() => page.keyboard.press('Escape')),
    ),
    view('music', () => at('.tl-lane[data-media="music"] .tl-clip').click()),
    view('range', markRange, { close: () => page.keyboard.press('Escape') }),
    view('job', () => agentOrders(), { close: () => press('.job .btn.quiet') }),
    view('job-cut-off', () => agentOrders({ status: 'running', startedAt: 1 }), {
      close: () => press('.job .btn.quiet'),
    }),
    view('building', () => press('.tl-tools .primary').then(() => at('.vid-run').waitFor()), {
      close: () => press('.vid-run .btn'),
    }),
    popup('format', () => press('.vid-format')),
    ...['track', 'rec'].map((name) => popup(name, () => act(name))),
    view('joint', () => press('.tl-joint')),
    popup('export', () => key('export'), EXPORT),
    popup(
      'guide',
      () => press('.intro-btn').then(() => press('.intro-card .modal-foot .btn')),
      '.intro-overlay',
    ),
    view('chat', () => key('side-ai'), { close: () => key('side-props') }),
    view('shoot', shoot, { close: stopShoot }),
    view('source', source, { close: () => press(`${WINDOW} .win-dot-close`) }),
  ];
}
