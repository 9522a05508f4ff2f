// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SoundItemMeta } from '../../shared/media/sound.ts';
import { t } from '../base/i18n.ts';
import { mediaPaint, mediaReload } from '../media/media-view.ts';
import { takeJobNotes } from '../media-kit/job-notes.ts';
import { type RunRecord, studioRuns } from '../media-kit/progress.ts';
import { closePlanWindow } from '../plan/plan-stage.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { openStudio } from '../studio/studio-window.ts';
import { one, openStudioPage, press, STUDIO, textsOf } from '../studio/testing/studio-page.ts';
import { startVideo } from '../video/start.ts';
import { stubMicrophone } from '../voice/testing/microphone.ts';
import { ensureMicAccess } from '../voice/voice-settings.ts';
import { soundImport } from './sound-list.ts';
import { soundRun as runSound } from './sound-runs.ts';
import { type SoundHost, type SoundOrder, soundSelect, soundState } from './sound-state.ts';
import { startSound } from './start.ts';

/**
 * An item without a `kind` in its meta counts as a song, because `soundTabOf` sends whatever is
 * neither speech nor an effect to the songs. Tests select an item by this path, `/lib/` plus the
 * name.
 */
const file = (name: string, meta: SoundItemMeta | object = {}) => ({
  name,
  path: `/lib/${name}`,
  mtimeMs: 1,
  meta,
});
/**
 * `more` is spread last, so it can add `auto` or `permit` and also override the quote. The path
 * comes back as `jobPath` when the job runs and as the argument of `soundJobMark`.
 */
const jobOf = (name: string, job: object, more: object = {}) => ({
  path: `/jobs/${name}`,
  job,
  quote: null,
  alts: [],
  ...more,
});
/**
 * Has to be called inside a running test, as `onTestFinished` needs one. The clean-up restores all
 * stubbed globals at once, so two calls in one test are harmless.
 */
const stub = (name: string, value: unknown) => {
  vi.stubGlobal(name, value);
  onTestFinished(() => void vi.unstubAllGlobals());
};
/**
 * The pairs differ where a test needs it: the second speech model has another `kind` and its own
 * voices, the second effects model a limit of 22 instead of 120, and the first voice on the list
 * is a Russian one.
 */
const voice = {
  speech: [
    { id: 'speech-turbo', label: 'Turbo', kind: 'minimax', perK: 0.06, min: 0.01 },
    { id: 'eleven-v3', label: 'Actor', kind: 'eleven', perK: 0.2, min: 0.01 },
  ],
  sfx: [
    { id: 'eleven-sfx', label: 'Long', max: 120, perSec: 0.01 },
    { id: 'mirelo-sfx', label: 'Short', max: 22, perSec: 0.02 },
  ],
  own: { perK: 0.06, min: 0.01 },
  voices: ['Russian_BrightHeroine', 'Calm_Woman'].map((id) => ({ id, gender: 'female' })),
  eleven: [{ id: 'Sarah', gender: 'female' }],
  ...{ langs: [], emotions: ['happy'], tags: ['calm'], stability: ['normal'] },
};

/**
 * The preferences must be in `localStorage` before the studio opens, since `soundState` reads them
 * once, when it first builds the state. `methods` overrides the default answers of the main
 * process, but the returned mocks are the default ones, so a test that passes its own keeps its
 * own handle.
 */
async function openSound(items: object[] = [], prefs: object = {}, methods: object = {}) {
  const models = [{ id: 'minimax-2.6', label: 'Singer', price: 0.1, needLyrics: true }];
  const listing = {
    ok: true,
    items,
    jobs: [] as object[],
    models,
    voice,
    prices: { edit: 1, stems: 1 },
    key: true,
  };
  // A stopped run is neither a success nor a failure to report, so `showOutcome` shows nothing for
  // it. Tests that need an outcome replace this answer.
  const main = {
    soundRun: vi.fn(async (..._args: unknown[]): Promise<object> => ({ ok: false, stopped: true })),
    soundJobMark: vi.fn(async () => ({ ok: true })),
    // Each request gets a fresh copy, so whatever the section does to its items can't leak back
    // into `listing` and into the next reload.
    soundList: async () => structuredClone(listing),
    soundAudio: async () => ({ ok: false }),
    soundQuote: async () => ({ ok: false }),
    soundOwnVoice: async () => ({ ok: false }),
    onSoundProgress: () => () => {},
  };
  const { col, chat } = openStudioPage({ ...main, ...methods });
  startSound();
  localStorage.setItem('vnt.mediaPrefs', '{"section":"sound"}');
  localStorage.setItem('vnt.soundPrefs', JSON.stringify(prefs));
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await vi.waitUntil(() => one('.snd-go'), 20_000);
  // `Object.assign` returns the listing, which is truthy, so the expression yields the promise of
  // the reload and a test can await it. Patches add up: a later call keeps what earlier ones
  // changed.
  const change = (patch: object) => Object.assign(listing, patch) && mediaReload(studio);
  // `sound` is the very object that the section works with, so tests can both read it and set it.
  return { ...main, studio, chat, change, sound: soundState(studio) };
}

/**
 * Looked up anew at each call, since a repaint may have put another button in its place.
 */
const songButton = () => one<HTMLButtonElement>('[data-column="song"] .snd-go');

test('without a key the empty list says what is missing', async () => {
  const { change } = await openSound();
  await change({ key: false });
  expect(textsOf('.snd-list')[0]).toContain('add a WaveSpeed key');
});

test('the list says what each file is, whatever its index holds, and a file that will not open says so', async () => {
  const { change } = await openSound([
    file('a', { title: { evil: true }, model: 7, lyrics: [] }),
    file('old.mp3', { kind: 'song', voice: 'male', male: 'falsetto', duration: 59.6 }),
    file('new.mp3', { kind: 'song', title: 'Clay', voice: 'female', female: 'alto', model: 'Suno v5' }),
    file('wind.mp3', { kind: 'sfx', loop: true }),
  ]);
  // The listing runs from oldest to newest and is shown the other way round, without the effect,
  // which belongs to another tab. A title that isn't text gives way to the file name, 59.6 seconds
  // round up to 1:00, and "falsetto" is dropped where "alto" is kept.
  expect(textsOf('.snd-words > *')).toEqual([
    'Clay',
    'Female vocals, alto · Suno',
    'old',
    'Male vocals · 1:00',
    'a',
    'a',
  ]);
  // `soundAudio` answers `ok: false` in `openSound`, so the newest song, selected by
  // `soundPickCur`, can't be loaded.
  await vi.waitUntil(() => one('.snd-status').textContent?.includes('could not be opened'));
  expect(textsOf('.snd-controls .btn:not(:disabled)')).toEqual([]);
  press('Effects · 1');
  // The selector covers the editor's buttons too, so a result of two texts also proves that there
  // are none for the effect.
  expect(textsOf('.snd-words > *, .snd-controls .btn')).toEqual(['wind', 'Sound effect, looped']);
  // A failed listing empties the items, and its error takes the place of the list.
  await change({ ok: false, error: 'No project' });
  expect(one('.snd-main').textContent).toBe('No project');
});

test("a song that another chat of the project has ordered shows in the library's list, with its Stop", async () => {
  const { studio } = await openSound();
  // Puts a run straight into the store that `soundState` takes `running` from, under another
  // folder. The maps belong to the module and not to the page, so they are cleared after the test.
  const order = (folder: string, kind: string) => {
    const runs = studioRuns('sound', folder);
    runs.set(folder, { job: { kind }, stage: 'make', sec: 0 } as RunRecord);
    onTestFinished(() => runs.clear());
  };
  // Replacing the last part of the path gives a sibling chat in the same project. The second
  // folder ends in the same path but lies elsewhere, so its run must stay out of the list.
  order(STUDIO.replace(/[^/]+$/, 'Another chat'), 'song');
  order(`/elsewhere${STUDIO}`, 'sfx');
  mediaPaint(studio);
  // The row's words and its button are read as one text, hence no space before "Stop".
  expect(textsOf('.snd-row.is-pending')).toEqual(['Making the songStop']);
});

test("typing frees the song's button at the quoted price, and outlives a reload", async () => {
  const soundQuote = vi.fn(async () => ({ ok: true, total: 0.13 }));
  const { change, soundRun } = await openSound(
    [],
    { length: -1, ref: 'gone.mp3', variants: 2 },
    { soundQuote },
  );
  await vi.waitUntil(() => songButton().textContent === 'Create 2 songs · ≈ $0.13');
  // The model has `needLyrics`, so a known price isn't enough to free the button.
  expect(songButton().disabled).toBe(true);
  const field = Object.assign(one<HTMLTextAreaElement>('[data-focus="lyrics"]'), { value: 'La la' });
  field.focus();
  // Setting `value` from code fires no event, so the handler has to be told by hand.
  field.dispatchEvent(new Event('input'));
  await change({ items: [file('a.mp3')] });
  // The reload brought a new item, yet the field is still the same focused element and no second
  // quote was asked for.
  expect([document.activeElement === field, soundQuote.mock.calls.length]).toEqual([true, 1]);
  // The two clicks of a double click, told apart by `detail`. They must order one run, as the next
  // check accepts exactly one job.
  for (const detail of [1, 2]) songButton().dispatchEvent(new MouseEvent('click', { detail }));
  // The saved length of -1 goes out as 0, and the reference to a song that isn't in the listing as
  // an empty one.
  expect(soundRun.mock.calls.map(([, , job]) => job)).toMatchObject([
    { kind: 'song', lyrics: 'La la', length: 0, ref: '' },
  ]);
  expect(JSON.parse(localStorage.getItem('vnt.soundPrefs') ?? '').lyrics).toBe('La la');
});

test('the lists on the left follow the chosen model', async () => {
  const { sound } = await openSound([], { speech: { gender: 'female', own: true }, sfx: { duration: 120 } });
  const fields = () => textsOf('[data-column="voice"] .prop-name');
  expect(fields()).toEqual(['Whose voice', 'Language', 'Speed']);
  // The last row of the drawer is the second model of whichever catalogue the column shows, so the
  // same steps serve speech and effects.
  const takeSecondModel = () => {
    one('[data-focus="model-voice"]').click();
    one('.model-drawer .menu-row:last-child').click();
  };
  takeSecondModel();
  expect(fields()).toEqual(['Whose voice', 'Voice', 'Language', 'Delivery', 'Stability']);
  // The second model can't use the own voice, so `own` is switched off. The voice becomes the only
  // one in its catalogue, and the emotion comes from `tags` instead of `emotions`.
  expect(sound.speech).toMatchObject({ own: false, voice: 'Sarah', emotion: 'calm' });
  one('[data-column="voice"] .pane-head .pick :last-child').click();
  takeSecondModel();
  // A duration of 120 is over the second model's limit of 22. It comes down to 20, not to the
  // limit itself.
  expect([sound.tab, sound.sfx.duration]).toEqual(['sfx', 20]);
});

test('who works in English is offered an English voice first', async () => {
  const { sound } = await openSound([], { speech: { gender: 'female' } });
  // Both voices are female and the Russian one comes first, so taking the first match would fail
  // here.
  expect(sound.speech.voice).toBe('Calm_Woman');
});

test('an answer that comes late leaves the open menu open, and the press on a button whole', async () => {
  // Replaced by the promise's `resolve` once the section asks for the own voice, which lets the
  // test choose the moment of the answer.
  let answer = (_late: object) => {};
  const soundOwnVoice = vi.fn(() => new Promise<object>((resolve) => (answer = resolve)));
  const { studio, sound } = await openSound([], { speech: { own: true } }, { soundOwnVoice });
  const genre = one('[data-focus="pick-song-genre"]');
  genre.click();
  // At the first look a button is held down.
  const looks = vi.spyOn(document, 'querySelector').mockReturnValueOnce(genre);
  // The answer calls for a repaint of the board, which would replace the button that the open menu
  // hangs on.
  answer({ ok: true, file: '', duration: 0 });
  await vi.waitUntil(() => looks.mock.results.length > 0);
  expect(genre.isConnected).toBe(true);
  // The mocked look was good for one call. The next one finds no held button, so the delayed
  // repaint goes through and the old button leaves the page.
  await vi.waitUntil(() => !genre.isConnected);
  // The rest of a double click doesn't close it.
  studio.mediaMenu?.anchor.dispatchEvent(new MouseEvent('click', { detail: 2, bubbles: true }));
  // The menu is still open and now hangs on the new button with the same `data-focus`.
  expect(studio.mediaMenu?.anchor).toBe(one('[data-focus="pick-song-genre"]'));
  one('.media-menu .menu-row:last-child').click();
  expect([sound.draft.genre, one('.media-menu')]).toEqual([expect.stringMatching(/./), null]);
});

test("an agent's draft fills a form and runs nothing; its other jobs are taken in once", async () => {
  const { sound, change, soundRun, soundJobMark } = await openSound([file('tune.mp3')], {
    ref: 'tune.mp3',
    style: 'Old',
  });
  // Two drafts, one job that may run by itself and one that waits for the person. The first draft
  // is also `auto`, to show that being a draft wins.
  const jobs = [
    jobOf(
      'song',
      { kind: 'song', draft: true, lyrics: '[Verse]\nOne\nTwo', length: 200, ref: '' },
      { auto: true },
    ),
    jobOf('speech', { kind: 'speech', draft: true, text: 'Hello' }),
    jobOf('cheap', { kind: 'sfx', prompt: 'rain' }, { auto: true }),
    jobOf('dear', { kind: 'song', title: 'x'.repeat(150) }, { permit: 'yes' }),
  ];
  await change({ jobs });
  // The same listing again: drafts must not be applied, nor the cheap job started, a second time.
  await change({ jobs });
  // The later draft decides the tab. In the song's form an empty `ref` leaves the person's melody,
  // a missing style clears "Old", and the length of 200 ends as 0.
  expect(sound).toMatchObject({
    tab: 'speech',
    speech: { text: 'Hello' },
    draft: { ref: 'tune.mp3', style: '', length: 0 },
  });
  // The folded lyrics show the part's name and its first line. The card cuts a title of 150
  // characters to 140 and adds an ellipsis.
  expect(textsOf('.snd-lyrics .cut, .job-text div')).toEqual(['Verse', 'One…', `${'x'.repeat(140)}…`]);
  expect(soundJobMark.mock.calls).toEqual(
    ['song', 'speech'].map((name) => [STUDIO, `/jobs/${name}`, 'applied']),
  );
  press('Do it');
  // The fourth argument holds the run's options. Two calls in all: the cheap job once, despite two
  // listings, and the dear one with the permit from its card.
  expect(soundRun.mock.calls.map((call) => call[3])).toEqual([
    { jobPath: '/jobs/cheap' },
    { jobPath: '/jobs/dear', permit: 'yes' },
  ]);
});

test('a sound that the film plays is kept out of the trash, also when the film was never opened', async () => {
  startVideo();
  const soundTrash = vi.fn(async () => ({ ok: true }));
  // The film's saved cut names `used.mp3` in its music, and it is read from here because no film
  // was opened in this test.
  const videoLoadCut = async () => ({ ok: true, text: '{"music":[{"name":"used.mp3","to":9}]}' });
  const { studio, sound, change } = await openSound(
    ['used.mp3', 'free.mp3'].map((name) => file(name)),
    {},
    { soundTrash, videoLoadCut },
  );
  // The used file goes first, so a removal that ignored the film would show up in the calls
  // checked below.
  for (const name of ['used.mp3', 'free.mp3']) {
    sound.cur = `/lib/${name}`;
    mediaPaint(studio);
    one('[aria-label^="Remove"]').click();
  }
  await vi.waitUntil(() => soundTrash.mock.calls.length);
  expect(soundTrash.mock.calls).toEqual([[STUDIO, '/lib/free.mp3']]);
  await expect
    .poll(() => textsOf('.toast'))
    .toContain('The file is in the system’s trash, as free.mp3. Emptying that frees its space');
  // No other takes its place, which a second press would hit.
  await change({ items: [file('used.mp3')] });
  // An empty `cur` marks a file that was thrown away, and `soundPickCur` leaves it empty. So the
  // remaining song is listed but not opened in the editor.
  expect([textsOf('.snd-words b'), one('.snd-editor')]).toEqual([['used'], null]);
});

test('the agent and the person hear that paid words could not be joined to their song', async () => {
  const { change, chat, sound, soundRun } = await openSound();
  const [file, error] = ['/lib/words.mp3', 'They stand by themselves'];
  // A success that carries an error: the file was made and paid for, but not joined to the song.
  soundRun.mockResolvedValue({ ok: true, file, files: [file], paid: 1, error });
  await change({ jobs: [jobOf('words', { kind: 'edit', mode: 'words' }, { auto: true })] });
  // `soundRun` takes the job off `running` and leaves the agent's note without waiting in between,
  // so the note is there as soon as the map is empty.
  await vi.waitUntil(() => sound.running.size === 0);
  expect(takeJobNotes(chat)).toEqual([expect.stringContaining(`words.mp3; the user paid $1; ${error}`)]);
  await expect.poll(() => textsOf('.toast').join()).toContain(error);
});

test("the words for a song's change are gone only once it was made", async () => {
  const { sound, studio, soundRun } = await openSound([file('a.mp3')]);
  const edit = { mode: 'extend', lyrics: 'La la' } as const;
  // `reload` does nothing here, so whatever happens to `edit` is the work of `soundRun` alone.
  const host = { studio, sound, paintMain: () => {}, reload: async () => {} } as unknown as SoundHost;
  // The song's name matches the selected file, which makes this the run that takes the typed words
  // off the board while it works.
  const order = () => runSound(host, { kind: 'edit', mode: 'extend', lyrics: 'La la', song: 'a.mp3' });
  sound.edit = edit;
  soundRun.mockResolvedValueOnce({ ok: false, error: 'No key' });
  await order();
  // After a failure the same object is put back, not a copy.
  expect(sound.edit).toBe(edit);
  const made = { ok: true, file: sound.cur, files: [sound.cur] };
  soundRun.mockResolvedValueOnce(made);
  await runSound(host, { kind: 'speech', text: 'Hello' });
  // A speech job names no song, so it leaves the form alone, and its result isn't selected while a
  // form is open.
  expect(sound.edit).toBe(edit);
  soundRun.mockResolvedValueOnce(made);
  await order();
  expect(sound.edit).toBeNull();
});

test('a recording that an agent ordered is shown, also when the songs were on the list, and leaves the board alone', async () => {
  const { sound, change, soundRun } = await openSound([file('a.mp3')]);
  const typedIn = one('[data-column="song"] textarea');
  soundRun.mockResolvedValueOnce({ ok: true, file: '/lib/voice.mp3', files: ['/lib/voice.mp3'] });
  await change({ jobs: [jobOf('voice', { kind: 'speech', text: 'Hello' }, { auto: true })] });
  await vi.waitUntil(() => sound.running.size === 0);
  // The tab follows the new recording because no edit form was open. The text area is still in the
  // page, so the board wasn't rebuilt.
  expect([sound.tab, typedIn.isConnected]).toEqual(['speech', true]);
});

test("the words typed for a song's change wait there while the person looks at another song", async () => {
  const { sound, studio } = await openSound([file('a.mp3'), file('b.mp3')]);
  const area = () => one<HTMLTextAreaElement>('.snd-form textarea');
  // Goes to a song, opens its form and returns the words it starts with. The form must be gone
  // before "Extend" is pressed, or leftover words could pass for remembered ones.
  const extend = (name: string) => {
    soundSelect(sound, `/lib/${name}`);
    mediaPaint(studio);
    // The audio never loads in these tests, and without it the editor's buttons stay disabled.
    if (sound.wave) sound.wave.audio = new Audio();
    mediaPaint(studio);
    expect(area()).toBeNull();
    press('Extend');
    return area().value;
  };
  expect(extend('a.mp3')).toBe('');
  area().value = 'La la';
  area().dispatchEvent(new Event('input'));
  // Evaluated from left to right: the other song starts empty, and coming back to the first finds
  // its words, as they are kept by path and kind of change.
  expect([extend('b.mp3'), extend('a.mp3')]).toEqual(['', 'La la']);
  press('Cancel');
  // Cancelling throws the kept words away, unlike merely looking at another song.
  expect(extend('a.mp3')).toBe('');
});

test("the words of a song's change that fails after the studio was closed are there when it is opened again", async () => {
  const { sound, studio, soundRun } = await openSound([file('a.mp3')]);
  const host = { studio, sound, paintMain: () => {} } as unknown as SoundHost;
  Object.assign(sound, { cur: '/lib/a.mp3', edit: { mode: 'extend', lyrics: 'La la' } });
  // The studio closes while the run is under way, so `soundRun` returns early, before it would put
  // the form back or call `reload`, which this host lacks.
  soundRun.mockImplementationOnce(async () => {
    closePlanWindow(studio.stage);
    return { ok: false, error: 'worker lost' };
  });
  await runSound(host, { kind: 'edit', mode: 'extend', song: 'a.mp3' });
  const again = (await openStudio(studio.col, null, 'media')) as StudioState;
  // The key is the path, a space and the mode. The reopened studio finds the words because the map
  // belongs to the module and not to a window.
  expect(soundState(again).typed.get('/lib/a.mp3 extend')).toBe('La la');
  // The same map serves every test in this file, so the words would otherwise turn up in the next
  // one.
  sound.typed.clear();
});

test("a song that comes in leaves the words for another one's change alone", async () => {
  const arrived = { ok: true, file: '/lib/new.mp3', files: ['/lib/new.mp3'] };
  const { sound, studio, soundRun } = await openSound(
    [file('a.mp3')],
    {},
    { soundImport: async () => arrived },
  );
  const host = { studio, sound, paintMain: () => {}, reload: async () => {} } as unknown as SoundHost;
  const { cur } = sound;
  const edit = { mode: 'extend', lyrics: 'La la' } as const;
  sound.edit = edit;
  soundRun.mockResolvedValueOnce(arrived);
  // `jobPath` marks an agent's job, which never takes the form off the board. With the form open,
  // `soundShowNew` doesn't select the new song either.
  await runSound(host, { kind: 'song' } as SoundOrder, { jobPath: '/jobs/song' });
  await soundImport(host);
  expect([sound.cur, sound.edit]).toEqual([cur, edit]);
  sound.edit = null;
  await soundImport(host);
  // With no form open, the same import is selected at once.
  expect(sound.cur).toBe('/lib/new.mp3');
});

/**
 * Stopping calls `onstop` at once and no data is ever delivered, so a test decides what was
 * recorded through the decoder or the answer to the save.
 */
class Recorder {
  onstop = () => {};
  start() {}
  stop() {
    this.onstop();
  }
}

test('what a muted microphone records takes the place of no sample', async () => {
  stubMicrophone();
  const soundOwnVoiceSave = vi.fn();
  const { sound } = await openSound([], { speech: { own: true } }, { soundOwnVoiceSave });
  stub('MediaRecorder', Recorder);
  // A new `Float32Array` holds zeros, which is pure silence.
  const getChannelData = () => new Float32Array(9);
  // An arrow function can't be called with `new`. The object returned here takes the place of the
  // new instance.
  stub('OfflineAudioContext', function context() {
    return { decodeAudioData: async () => ({ getChannelData }) };
  });
  one('.snd-record').click();
  await vi.waitUntil(() => sound.ownRec);
  sound.ownRec?.stop();
  await vi.waitUntil(() => document.body.textContent?.includes(t('voice.notHeard')));
  expect(soundOwnVoiceSave).not.toHaveBeenCalled();
});

test('two presses open one microphone, which closes after thirty seconds or with the studio', async () => {
  const track = { stop: vi.fn() };
  const getUserMedia = stubMicrophone(track);
  const soundOwnVoiceSave = vi.fn(async () => ({ ok: true, file: '/lib/voice.wav', duration: 30 }));
  const { studio, sound } = await openSound([], { speech: { own: true } }, { soundOwnVoiceSave });
  stub('MediaRecorder', Recorder);
  // Only intervals are faked, so the thirty seconds pass at once while promises and timeouts go on
  // as usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const isRecording = () => vi.waitUntil(() => sound.ownRec);
  // The second press comes before the microphone has been granted, when `ownRec` isn't set yet.
  for (const _press of [1, 2]) one('.snd-record').click();
  await isRecording();
  vi.advanceTimersByTime(30_000);
  await vi.waitUntil(() => one('.snd-own').textContent?.includes('Sample · 0:30'));
  expect([getUserMedia, track.stop].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
  press('Record again');
  await isRecording();
  closePlanWindow(studio.stage);
  // Closing the studio stops the second track but saves nothing, so the count of saves stays at
  // one.
  expect([track.stop, soundOwnVoiceSave].map(({ mock }) => mock.calls.length)).toEqual([2, 1]);
});

test('the microphone hears neither the chosen file nor the own sample', async () => {
  const { sound } = await openSound([file('bridge.mp3')]);
  const playing = () => Object.assign(new Audio(), { pause: vi.fn() });
  const [chosen, sample] = [playing(), playing()];
  await vi.waitUntil(() => sound.wave);
  // The wave is copied with another `audio`, so both sounds look loaded and their `pause` calls
  // can be counted.
  Object.assign(sound, { wave: { ...sound.wave, audio: chosen }, ownAudio: sample });
  await ensureMicAccess();
  expect([chosen.pause, sample.pause].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});
