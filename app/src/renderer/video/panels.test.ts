// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { cutAddClip } from '../../shared/montage/edits.ts';
import { cutUndo } from '../../shared/montage/history.ts';
import { cutLayout } from '../../shared/montage/layout.ts';
import { cutNormalize } from '../../shared/montage/normalize.ts';
import type { Clip } from '../../shared/montage/record.ts';
import { STRINGS } from '../../shared/strings-dict.ts';
import { setCurrentLang } from '../../shared/ui-lang.ts';
import { startLastEdits } from '../base/last-edits.ts';
import { takeJobNotes } from '../media-kit/job-notes.ts';
import { importSounds } from '../media-kit/sound-import.ts';
import { newChatObject } from '../state/chat-record.ts';
import { chatsOf } from '../state/chats.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { one, press, textsOf } from '../studio/testing/studio-page.ts';
import { vtlSoundImport } from '../timeline/actions.ts';
import { vtlPictureName } from '../timeline/index.ts';
import { binLayouts, binProject } from './bin/film-tabs.ts';
import { binColor, binMotion } from './bin/look-tabs.ts';
import { binText } from './bin/text-tab.ts';
import { binMedia } from './bin/tiles.ts';
import { binTrans } from './bin/transitions-tab.ts';
import { videoInfo } from './clip-info.ts';
import { videoCreateForm } from './create/create-tab.ts';
import { videoSavePrefs } from './cut-file.ts';
import { videoGuideShow } from './guide.ts';
import { frameDrag } from './monitor/frame-drag.ts';
import { binFx } from './properties/column.ts';
import { videoImport, videoJoin } from './runs/import.ts';
import { videoCards, videoCheckJobs } from './runs/jobs.ts';
import { cutOffCard, videoMontage } from './runs/render.ts';
import { videoRun, whileRunning } from './runs/run.ts';
import { videoRunStrip } from './runs/run-views.ts';
import { videoScenes } from './runs/scenes.ts';
import { takeFilm } from './runs/unfinished.ts';
import { vtlShootSave } from './shoot/shoot-save.ts';
import type { ShootRecord } from './shoot/shoot-views.ts';
import { newEdit, videoLeaveSource, videoShowSource, videoTrash } from './source-clip.ts';
import { catchWords } from './typed-words.ts';
import { videoSideFollow } from './video-side.ts';
import { type VideoHost, videoLabel, videoState } from './video-state.ts';

/**
 * Mounts one view of the video section at a time in a simulated page and checks it by its texts,
 * the film's state and the toasts. `open` builds the host from a studio, a film with the given cut
 * and a `sundrel` bridge whose answers the test supplies. The host's painters draw the view again
 * in place, so a test presses a button, lets the bridge answer and reads the result. Closed
 * studios and second windows come from replacing `live` and `windows` on the host, and
 * `anotherView` reads the studio's film state afresh.
 */
const file = (name: string) => ({ name, path: `/v/${name}`, mtimeMs: 0, size: 1, meta: { duration: 20 } });
/**
 * Its longest clip is 8 s. That is why the tests below that ask for a film of 20 s get three
 * scenes.
 */
const MODEL = { id: 'm', label: 'M', t2v: true, durations: [4, 8], res: { '720p': 1 }, ratios: [] };
/**
 * Clip `a` lasts 8 s. Clip `b` has no end of its own and runs for the 20 s that `file` gives. So
 * the film lasts 28 s, and `b` begins at 8: many numbers below rest on this.
 */
const TWO_CLIPS = {
  clips: [
    { id: 'a', name: 'a.mp4', from: 2, to: 10 },
    { id: 'b', name: 'b.mp4' },
  ],
};

/** A section that shows one view, with no monitor and no timeline, and whose main process is `bridge`. */
function open(
  view: (host: VideoHost) => (Node | string)[],
  cut: object = TWO_CLIPS,
  bridge: object = {},
  state: object = {},
) {
  // Storage outlives a test, and drafts or unfinished films in it would turn up in the next one.
  // The language is set because the tests find buttons by their English words.
  localStorage.clear();
  localStorage.setItem('ui:lang', 'en');
  setCurrentLang('en');
  const [sheet, pane] = [document.createElement('div'), document.createElement('div')];
  sheet.append(pane);
  document.body.replaceChildren(sheet);
  onTestFinished(() => document.body.replaceChildren());
  const videoChoose = async () => ['/in/own.mp4'];
  // The test's own bridge comes last, so it can replace the two default calls.
  Object.assign(window, { sundrel: { onVideoProgress: () => () => {}, videoChoose, ...bridge } });
  const { signal } = new AbortController();
  const studio = { folder: '/s', sheet, signal, col: document.createElement('div') } as never as StudioState;
  const lists = { items: ['a.mp4', 'b.mp4', 'new.mp4'].map(file), cat: { models: [MODEL] }, cutRead: true };
  // `state` comes last and so wins over the lists and the cut, for example with `cutRead: false`.
  const film = Object.assign(videoState(studio), { ...lists, cut: cutNormalize(cut), ...state });
  // `host` is declared further down, so `paint` may not run before that line; the first call
  // stands at the end.
  const paint = () => pane.replaceChildren(...view(host));
  const painters = {
    videoCutChanged: paint,
    videoPaintPanel: paint,
    videoPaintSide: paint,
    videoPaintMain: paint,
  };
  const own = {
    studio,
    film,
    videoLabel,
    // One open window. Tests about closed or doubled windows put their own functions here.
    live: () => true,
    windows: () => [host],
    videoMontage: vi.fn(async () => ({ ok: true, file: '/v/film.mp4' })),
    ...painters,
  };
  // A name that the host lacks gives a function that does nothing, so a view can call host methods
  // that a test doesn't care about. There is no trap for writing: `Object.assign(host, …)` lands
  // in `own` and is seen by the next read.
  const host = new Proxy(own, {
    get: (target, name) => Reflect.get(target, name) ?? (() => undefined),
  }) as unknown as VideoHost;
  paint();
  // `clip` looks the clip up at each call. One that was kept from before an undo might no longer
  // be the one in the film.
  return { host, film, clip: (at = 0) => film.cut.clips[at] as Clip };
}

/** The same studio, opened in another agent window or after a restart. */
const anotherView = ({ studio }: VideoHost) =>
  videoState({ ...studio, media: undefined } as unknown as StudioState);
/**
 * Finds keys that were left untranslated, as an element's text, a title or a placeholder. With the
 * `g` flag `match` gives null when there is none, hence `toBeNull` in the tests.
 */
const bareKeys = () => document.body.innerHTML.match(/(>|title="|placeholder=")m(video|sound)\.[\w.]+/g);
const toasts = () => textsOf('.toast');
/**
 * Enters a value as a finished entry, with `change` and no `input`. `at` picks the field within
 * the row: for `fx.trim` 0 is the start and 1 the end. The timeout at the end lets handlers that
 * wait for a promise get on.
 */
async function type(key: string, value: string, at = 0): Promise<void> {
  const field = document.querySelectorAll<HTMLInputElement>(`[data-row="mvideo.${key}"] input`)[at];
  Object.assign(field ?? {}, { value });
  field?.dispatchEvent(new Event('change'));
  await new Promise((resolve) => setTimeout(resolve));
}
const flip = (key: string) => one(`[data-row="mvideo.${key}"] input`).click();

// The clip is `a`, from 2 to 10 in a file of 20 s. An end of 0 becomes 2.2 and a start of 99
// becomes 9.8, so 0.2 s are left of it. An end of 99 stops at the file's 20. Speed stops at 10,
// and 0.123 is rounded to 0.12.
test.each([
  ['fx.trim', 1, '0', { to: 2.2 }],
  ['fx.trim', 0, '99', { from: 9.8 }],
  ['fx.trim', 1, '99', { to: 20 }],
  ['fx.speedExact', 0, '25', { speed: 10 }],
  ['fx.speedExact', 0, '0.123', { speed: 0.12 }],
])(
  'in the row %s, field %d, the entry %s is brought into range as one step',
  async (key, at, entry, result) => {
    const { film, clip } = open(binFx);
    await type(key, entry, at);
    // One step in the history means that the correction isn't counted as a second edit.
    expect([clip(), film.hist.length]).toMatchObject([result, 1]);
  },
);

test('Enter in a number field gives the keys back to the timeline', () => {
  open(binFx);
  const field = one<HTMLInputElement>('[data-row="mvideo.fx.trim"] input');
  field.focus();
  expect(document.activeElement).toBe(field);
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  expect(document.activeElement).toBe(document.body);
});

// The ramp's end depends on the clip's speed: at 1 it goes up to 2, at 3 it comes down to 1.5.
test.each([
  [1, 2],
  [3, 1.5],
])('a ramp from speed %d ends at %d', (speed, ramp) => {
  const { clip } = open(binFx, { clips: [{ name: 'a.mp4', speed }] });
  flip('fx.ramp');
  expect(clip().ramp).toBe(ramp);
});

test('a drag that comes back to its start is no step, and lets the panels be repainted', () => {
  const { film, clip } = open(binFx);
  const slider = one<HTMLInputElement>('[data-focus="slider-Brightness"]');
  const move = (value: string) => Object.assign(slider, { value }).dispatchEvent(new Event('input'));
  // The value goes from 0 to 30 and back by `input` alone. The 30 is in the film at once, though
  // no step is recorded for it yet.
  move('30');
  expect(clip().fx.bright).toBe(30);
  move('0');
  slider.dispatchEvent(new Event('pointerup'));
  // `endDrag` is null again: a drag left open would go on keeping the panels from being repainted.
  expect([film.hist, film.endDrag]).toEqual([[], null]);
});

test('arrow keys pressed in a row on a slider are one step, and a pause or another slider begins the next', () => {
  // The clock alone is faked; timers run as usual. So a pause can be made by moving the date.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { film } = open(binFx);
  const arrow = (label: string, value: string) => {
    const slider = one<HTMLInputElement>(`[data-focus="slider-${label}"]`);
    for (const type of ['input', 'change']) Object.assign(slider, { value }).dispatchEvent(new Event(type));
    return film.hist.length;
  };
  // Three presses on Brightness stay at 1 step. Contrast makes 2, the return to Brightness 3, and
  // the press after 3 s of pause 4.
  const steps = [arrow('Brightness', '1'), arrow('Brightness', '2'), arrow('Brightness', '3')];
  steps.push(arrow('Contrast', '1'), arrow('Brightness', '4'));
  vi.advanceTimersByTime(3000);
  expect([...steps, arrow('Brightness', '5')]).toEqual([1, 1, 1, 2, 3, 4]);
});

test('a clip that arrives while a slider is dragged keeps its place among the undo steps', () => {
  const { film, clip } = open(binFx);
  const slider = one<HTMLInputElement>('[data-focus="slider-Brightness"]');
  const move = (value: string) => Object.assign(slider, { value }).dispatchEvent(new Event('input'));
  move('10');
  // Added between two moves of the same drag, which has no step of its own at this time.
  cutAddClip(film, { name: 'new.mp4' }, 'video');
  move('30');
  slider.dispatchEvent(new Event('pointerup'));
  const seen = () => [clip().fx.bright, film.cut.clips.length];
  // The elements are evaluated from left to right, so there is an undo between the readings. It
  // begins with brightness 30 and 3 clips. The first undo takes back the drag as a whole, the
  // second the added clip.
  expect([seen(), cutUndo(film) && seen(), cutUndo(film) && seen()].join(' ')).toBe('30,3 0,3 0,2');
});

// Letting go keeps the last place, 20, as a step of its own after the clip's. A cancelled drag
// returns to 0 and leaves the clip's step as the one in the history.
test.each([
  ['pointerup', 20, 2],
  ['pointercancel', 0, 1],
])('a clip that arrives during a drag on the frame outlives its %s', (end, px, steps) => {
  const { host, film, clip } = open(binFx);
  const pointer = (type: string, clientX: number) => new PointerEvent(type, { buttons: 1, clientX });
  // Called directly, so there is no layer to press on. The moves and the end are then sent to the
  // document.
  frameDrag(host, pointer('pointerdown', 0), 'v', ({ clientX }) => Object.assign(clip().fx, { px: clientX }));
  document.dispatchEvent(pointer('pointermove', 10));
  cutAddClip(film, { name: 'new.mp4' }, 'video');
  document.dispatchEvent(pointer('pointermove', 20));
  document.dispatchEvent(pointer(end, 20));
  expect([film.cut.clips.length, clip().fx.px, film.hist.length]).toEqual([3, px, steps]);
});

test('with a voice selected, the Colour tab goes on to the clip at which the playhead comes to rest', async () => {
  const cut = { ...TWO_CLIPS, voice: [{ id: 'x', name: 'talk.wav', to: 3 }] };
  const { host, film } = open(binColor, cut, {}, { sel: { track: 'a1', id: 'x' }, tab: 'color' });
  // A voice can't take a colour, so the tab shows the clip under the playhead, which is `a` at
  // second 0.
  expect(textsOf('.pane-title')).toEqual(['Clip “a”']);
  // Second 9 lies in `b`, which begins at 8.
  film.prog.T = 9;
  Object.assign(host.studio, { stage: document.createElement('div') });
  videoSideFollow(host);
  // The repaint may come after the call, so the title is asked for until it has changed.
  await expect.poll(() => textsOf('.pane-title')).toEqual(['Clip “b”']);
  expect(film.sel?.id).toBe('x');
});

test('with nothing selected a look goes to the clip that is playing, and after the end of the film to its last one', async () => {
  const { host, film, clip } = open(binColor, TWO_CLIPS, {}, { tab: 'color' });
  Object.assign(host.studio, { stage: document.createElement('div') });
  // The playhead is put into `b` while the film plays: here the tab mustn't wait for a rest.
  Object.assign(film.prog, { T: 9, playing: true });
  videoSideFollow(host);
  await expect.poll(() => textsOf('.pane-title')).toEqual(['Clip “b”']);
  // At the film's total length no clip lies under the playhead any more, and the last one has to
  // answer.
  Object.assign(film.prog, { T: cutLayout(film).total, playing: false });
  host.videoPaintPanel();
  press('As shot');
  press('Warm');
  // Both buttons worked on `b`. Clip `a`, the first in the film, has no look.
  expect([clip(0).fx.look, clip(1).fx.look]).toEqual(['', 'warm']);
});

test('the Properties and the Colour tab show the clip under the playhead and leave a selected caption selected', () => {
  const cut = { ...TWO_CLIPS, texts: [{ id: 'x', text: 'Hi', dur: 6, x: 0.25, y: 0.75 }] };
  const state = { sel: { track: 't', id: 'x' }, prog: { T: 9 } };
  // `open` replaces the page, so the three views are checked one after the other, and each must
  // leave `x` selected.
  for (const view of [binFx, binColor, binMotion])
    expect([open(view, cut, {}, state).film.sel?.id, textsOf('.pane-title')]).toEqual(['x', ['Clip “b”']]);
  // Without any selection the tab shows the same clip and doesn't select it on its own.
  expect([open(binColor, cut, {}, { ...state, sel: null }).film.sel, textsOf('.pane-title')]).toEqual([
    null,
    ['Clip “b”'],
  ]);
  open(binText, cut, {}, state);
  const places = [...one('.bin-places').querySelectorAll('button')];
  // The caption's place, a quarter across and three quarters down, still has one button marked as
  // pressed.
  expect(places.find(({ ariaPressed }) => ariaPressed === 'true')?.title).toBe('Middle, left');
  // The row offers 6 s, the length that this caption has already.
  press('6 s');
  expect(textsOf('.menu-row .cut').join()).toBe('1 s,2 s,3 s,4 s,5 s,6 s,8 s,10 s,15 s');
});

test('a typed word goes into the caption and cuts no film, whatever was pressed in the panel; a restart keeps it', () => {
  // So no save of the film follows later.
  const { host, film } = open(binText, TWO_CLIPS, {}, { cutRead: false });
  // The host would otherwise answer this call with a function that does nothing, and no draft
  // would be stored for `anotherView` to find.
  Object.assign(host, { videoSavePrefs: () => videoSavePrefs(film) });
  const text = () => one<HTMLTextAreaElement>('textarea');
  const type = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  const isWriting = () => document.activeElement === text();
  // The key catcher is wired by hand, with the text field's parent as the panel.
  catchWords({ body: document.body, lib: text().parentElement as HTMLElement });
  text().value = 'Anna';
  text().dispatchEvent(new Event('input'));
  // The draft is in the stored state by now, before any button was pressed.
  expect(anotherView(host).textDraft.text).toBe('Anna');
  press('Add the caption');
  type(' ');
  // After the button was pressed the words belong to the caption, and the draft is empty. The
  // space began no writing, and the film still has its caption.
  expect([isWriting(), film.cut.texts[0]?.text, film.textDraft.text]).toEqual([false, 'Anna', '']);
  type('s');
  // The caret stands at 4, behind the four letters of the word. The key itself adds no letter
  // here, as a dispatched event types nothing.
  expect([isWriting(), text().selectionStart]).toEqual([true, 4]);
  text().blur();
  // A press outside the panel gives the keys back to the rest of the page, so the same letter no
  // longer moves the focus.
  document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  type('s');
  expect(isWriting()).toBe(false);
});

test('what is typed into a caption shows in the other window of the film, too', () => {
  const cut = { ...TWO_CLIPS, texts: [{ id: 'x', text: 'Mr', dur: 6 }] };
  const { host, film } = open(binText, cut, {}, { sel: { track: 't', id: 'x' } });
  const shown: (string | undefined)[] = [];
  // Records what the caption says at the moment when the second window is told to draw its texts.
  const seen = { progTexts: () => shown.push(film.cut.texts[0]?.text) };
  // The second window shares everything with the first except `progTexts`.
  const other = new Proxy(host, {
    get: (target, name) => Reflect.get(seen, name) ?? Reflect.get(target, name),
  });
  Object.assign(host, { windows: () => [host, other] });
  const field = one<HTMLTextAreaElement>('textarea');
  field.value = 'Mr Whitlock';
  // No `change` follows: the other window must hear of it while the typing is still going on.
  field.dispatchEvent(new Event('input'));
  expect(shown).toEqual(['Mr Whitlock']);
});

test('a photo has the name by which the agent speaks of it, among the media and on the timeline', () => {
  // The file's name and its title differ, so the test can tell which of the two is shown.
  const photo = { ...file('17.jpg'), meta: { title: 'IMG_3312' } };
  const { host } = open(
    binMedia,
    { clips: [{ name: photo.name, image: true, to: 3 }] },
    {},
    { photos: [photo] },
  );
  const [clip] = host.film.cut.clips;
  // The photo's tile comes last among the thumbs, behind the three videos of `open`.
  expect([textsOf('.thumb .cut').at(-1), clip && vtlPictureName(host, clip)]).toEqual([
    'IMG_3312',
    'IMG_3312',
  ]);
});

test('a double click on a switch leaves it switched, and adds its words once', () => {
  const doubleClick = (selector: string) => {
    // A browser sends two clicks for a double click, counted in `detail`. The element is looked up
    // anew for the second, since the first may have repainted the view.
    for (const detail of [1, 2]) one(selector).dispatchEvent(new MouseEvent('click', { detail }));
  };
  const { clip } = open(binFx);
  doubleClick('.keyframe');
  const { film, host } = open(videoCreateForm, {}, {}, { photos: [file('cat.png')] });
  Object.assign(host.studio, { stage: document.body });
  film.draft.from = 'photo';
  host.videoPaintPanel();
  doubleClick('[data-focus="/v/cat.png"]');
  doubleClick('[title="slow dolly in"]');
  // The second click would have removed the keyframe again, let go of the photo, or written the
  // words a second time.
  expect([Object.keys(clip().fx.kf), film.draft.image, film.draft.prompt]).toEqual([
    ['zoom'],
    'cat.png',
    'slow dolly in',
  ]);
});

test('the monitor goes to a title that is added, or is there already, so that it is seen while it is typed', () => {
  const { film } = open(binLayouts);
  const seconds = ['Opening title', 'Closing title'].map((title) => {
    // Set back before each press, so that a move of the playhead must come from the button.
    film.prog.T = 12;
    press(title);
    return film.prog.T;
  });
  // The opening title stands at 0, the closing one 3 s before the end of the 28 s.
  expect(seconds).toEqual([0, 25]);
  // A title that is there already isn't added again: there are still two, and the first is
  // selected and shown.
  press('Opening title');
  expect([film.cut.texts.length, film.sel?.id, film.prog.T]).toEqual([2, film.cut.texts[0]?.id, 0]);
});

test('a film is as long as its pictures, also where its song would go on', () => {
  // The clips last 8 and 20 s. The song runs to 60 and counts as a sound, yet adds nothing to the
  // length.
  open(binProject, { ...TWO_CLIPS, music: [{ name: 'song.mp3', to: 60 }] });
  expect(textsOf('.side-note').at(-1)).toBe('Clips: 2 · captions: 0 · sounds: 1 · length 0:28');
});

test('a fix swaps the file of the clip and of its unlinked sound, keeps edits made meanwhile, and runs alone', async () => {
  // Holds the bridge's answer back, so that things can happen between order and result.
  let finish = (_answer: object) => {};
  const videoFix = vi.fn(() => new Promise((resolve) => (finish = resolve)));
  // Item `p` carries the clip's own sound on another lane. The clip names it in `alink`, and it
  // points back with `link`.
  const tracks = [{ items: [{ id: 'p', name: 'a.mp4', src: 'video', link: 'a' }] }];
  const { film, clip } = open(
    binFx,
    { clips: [{ id: 'a', name: 'a.mp4', alink: 'p' }], tracks },
    { videoFix },
  );
  press('Stabilise');
  // The first order is still open, so this press may not reach the bridge: the number of calls
  // stays at 1.
  press('Reduce grain');
  // Field 1 is the clip's end. The result that arrives afterwards must change the name and leave
  // this 5 alone.
  await type('fx.trim', '5', 1);
  finish({ ok: true, name: 'new.mp4' });
  await vi.waitFor(() => expect(toasts()).toEqual(['The clip is stabilised']));
  expect([videoFix.mock.calls.length, clip(), film.cut.tracks[0]?.items[0]?.name]).toMatchObject([
    1,
    { name: 'new.mp4', to: 5 },
    'new.mp4',
  ]);
});

test('every clip shows how far a fix is, and its Stop', async () => {
  // An entry is an order under way; its `stop` is the resolve function of the promise that the
  // panel waits for.
  const fixes: { id: string; stop: (answer: object) => void }[] = [];
  let tell = (_event: object) => {};
  const { film } = open(binFx, TWO_CLIPS, {
    onVideoProgress: (listener: typeof tell) => {
      tell = listener;
      return () => {};
    },
    videoFix: (_dir: string, _name: string, _mode: string, id: string) =>
      new Promise((stop) => fixes.push({ id, stop })),
    videoStop: async (id: string) => fixes.find((fix) => fix.id === id)?.stop({ ok: false, stopped: true }),
  });
  press('Stabilise');
  // The order was given for `a`. The note is now looked for in the Properties of `b`.
  film.sel = { track: 'v', id: 'b' };
  // The share 0.127 is shown rounded, as 13 %.
  tell({ id: fixes[0]?.id, type: 'pct', pct: 0.127 });
  expect(textsOf('.side-note')).toContain('Working… 13 %');
  press('Stop');
  await vi.waitFor(() => expect(textsOf('button')).toContain('Stabilise'));
  // An order that the person stopped is no failure, so nothing is said about it.
  expect(toasts()).toEqual([]);
});

test('what was asked for a clip reaches it also when the studio was closed and opened again meanwhile', async () => {
  let finish = (_answer: object) => {};
  const videoFix = () => new Promise((resolve) => (finish = resolve));
  const { host } = open(binFx, TWO_CLIPS, { videoFix });
  press('Stabilise');
  // The reopened film has clip objects of its own. They share just their ids with those of the
  // film from which the order came.
  const film = Object.assign(anotherView(host), { cut: cutNormalize(TWO_CLIPS) });
  const again = new Proxy(
    { ...host, film, live: () => true },
    {
      get: (target, name) => Reflect.get(target, name) ?? (() => undefined),
    },
  );
  // The first window is closed and the second is among its windows, so the result has to look for
  // a live one.
  Object.assign(host, { live: () => false, windows: () => [host, again] });
  finish({ ok: true, name: 'new.mp4' });
  await vi.waitFor(() => expect(toasts()).toEqual(['The clip is stabilised']));
  // The clip was found by its id in the new film, not through the object that was at hand when the
  // order was given.
  expect(film.cut.clips[0]?.name).toBe('new.mp4');
});

// A 3D table of size 2 needs 2 × 2 × 2 = 8 rows, and the first text has them. The second is a 1D
// table: the file joins the list, but the clip doesn't take it.
test.each([
  [`LUT_3D_SIZE 2\n${'0 0 0\n'.repeat(8)}`, 'new.cube', []],
  ['LUT_1D_SIZE 2\n0 0 0\n1 1 1', '', [expect.stringContaining('could not be added')]],
])(
  'a clip takes an imported LUT only when it holds a table that the film can use',
  async (text, lut, said) => {
    const names = async () => ({ ok: true, items: ['new.cube'] });
    const videoLutText = async () => ({ ok: true, text });
    const { film, clip } = open(binFx, TWO_CLIPS, { videoLutImport: names, videoLuts: names, videoLutText });
    one('[data-row="mvideo.gr.lut"] button.select').click();
    press('Add a file…');
    // `film.luts` has the file in both cases; what differs is the clip's own LUT and the toast.
    await vi.waitFor(() => expect([film.luts, clip().fx.lut, toasts()]).toEqual([['new.cube'], lut, said]));
  },
);

test('a removed background comes back into the clip that asked for it, keyed out', async () => {
  const bridge = {
    videoQuote: async () => ({ ok: true, total: 1 }),
    videoRun: async () => ({ ok: true, file: '/v/new.mp4' }),
  };
  // One view for both states: pressing the button opens the source video, where the form with the
  // price is, and the result leads back to the clip.
  const { film, clip } = open(
    (host) => (host.film.source ? [videoInfo(host, file('a.mp4'))] : binFx(host)),
    TWO_CLIPS,
    bridge,
  );
  press('Remove background');
  // The button has this name only once the quote is there, so the press is tried again until it
  // finds it.
  await vi.waitFor(() => press('Start · $1.00'));
  await vi.waitFor(() =>
    expect(clip()).toMatchObject({ name: 'new.mp4', fx: { key: { color: '#00ff00', sim: 30 } } }),
  );
  // The monitor has gone back to the film, where the keyed clip can be seen.
  expect(film.source).toBe(false);
});

test('the film takes the place of a video in the monitor, unless a request is being worded there', () => {
  const { host, film } = open(binFx);
  // A form without words doesn't count as a request being worded, so the film comes back. A single
  // word in it keeps the video open.
  const shownWith = (prompt: string) => {
    Object.assign(film, { source: true, edit: { ...newEdit('restyle'), prompt } });
    videoLeaveSource(host);
    return film.source ? 'the video' : 'the film';
  };
  expect([shownWith(''), shownWith('Rain')]).toEqual(['the film', 'the video']);
  // The film as it was built before would show nothing of a slider under way.
  Object.assign(host, { videoLeaveSource: () => videoLeaveSource(host) });
  Object.assign(film, { source: true, edit: null });
  // Moving a slider is enough to bring the film back, before `change` is sent.
  one('.vid-slide-range').dispatchEvent(new Event('input'));
  expect(film.source).toBe(false);
});

// In stands at 2 in a video of 9 s. With Out at 5, seconds 2 to 5 are added. With Out equal to In
// there is no piece between them, and the clip runs on to 9.
test.each([
  ['the piece between them', 5, 5],
  ['all behind In', 2, 9],
])('of a video with marks only %s is added to the film', (_what, b, to) => {
  const long = { ...file('long.mp4'), meta: { duration: 9 } } as ReturnType<typeof file>;
  // The marks carry the path of their video, which is the one that is open.
  const marked = { source: true, cur: long.path, srcIO: { path: long.path, a: 2, b } };
  const { film } = open((host) => [videoInfo(host, long)], TWO_CLIPS, {}, marked);
  press('Add to the film');
  expect(film.cut.clips.at(-1)).toMatchObject({ name: 'long.mp4', from: 2, to });
});

test("the words for a video's change are gone only once it was made", async () => {
  const videoRun = vi.fn(async () => ({ ok: true, file: '/v/a.mp4' }) as object);
  const bridge = { videoQuote: async () => ({ ok: true, total: 1 }), videoRun };
  const view = (host: VideoHost) => [videoInfo(host, file('a.mp4'))];
  const { film } = open(view, TWO_CLIPS, bridge, {
    cur: '/v/a.mp4',
    edit: { ...newEdit('restyle'), prompt: 'Noir' },
  });
  // Undefined when the form is closed, so the tests below tell a closed form from an empty one.
  const words = () => one<HTMLTextAreaElement>('.vid-edit textarea')?.value;
  // Holds for the first order; the second gets the good answer from above.
  videoRun.mockResolvedValueOnce({ ok: false, error: 'No key' });
  await vi.waitFor(() => press('Start · $1.00'));
  // The form closes as soon as the order is out, before it is known how it ends.
  expect(words()).toBeUndefined();
  // The failure opens the form again with the words in it, so that the same order can be given at
  // once.
  await expect.poll(words).toBe('Noir');
  await vi.waitFor(() => press('Start · $1.00'));
  await vi.waitUntil(() => film.running.size === 0);
  // Two orders went out, and after the one that succeeded the form stays closed.
  expect([videoRun.mock.calls.length, words()]).toEqual([2, undefined]);
});

test("the words for a video's change that failed behind another video are in its form again", async () => {
  const { host, film } = open((host) => [videoInfo(host, file('a.mp4'))], TWO_CLIPS, {
    videoQuote: async () => ({ ok: true, total: 1 }),
    videoRun: async () => {
      // The person turns to the other video while the order is running, so the failure arrives
      // with `b` in view.
      film.cur = '/v/b.mp4';
      return { ok: false, error: 'worker lost' };
    },
  });
  Object.assign(film, { cur: '/v/a.mp4', edit: { ...newEdit('restyle'), prompt: 'Noir' } });
  await videoRun(host, { kind: 'restyle', prompt: 'Noir', video: 'a.mp4' });
  film.cur = '/v/a.mp4';
  // Back at the first video, whose form is closed until the button is pressed.
  host.videoPaintMain();
  press('Restyle');
  expect(one<HTMLTextAreaElement>('.vid-edit textarea').value).toBe('Noir');
});

test("newer words for a video's change stay when the order with the earlier ones fails", async () => {
  const item = file('a.mp4');
  const { host, film } = open((host) => [videoInfo(host, item)], TWO_CLIPS, {
    videoQuote: async () => ({ ok: true, total: 1 }),
    videoRun: async () => {
      // These steps run inside the order: the form is opened again and gets new words before the
      // first ones fail.
      videoShowSource(host, item);
      press('Restyle');
      const area = one<HTMLTextAreaElement>('.vid-edit textarea');
      area.value = 'Pastel';
      area.dispatchEvent(new Event('input'));
      return { ok: false, error: 'worker lost' };
    },
  });
  film.cur = item.path;
  await videoRun(host, { kind: 'restyle', prompt: 'Noir', video: item.name });
  // It folds the form, and opens it anew.
  for (const _ of [1, 2]) press('Restyle');
  // The failed order would like to bring back its own words, but the form was no longer empty.
  expect(one<HTMLTextAreaElement>('.vid-edit textarea').value).toBe('Pastel');
});

test("the words typed for a video's change wait there while the person looks at another video or has one made", async () => {
  const [a, b] = [file('a.mp4'), file('b.mp4')];
  const { host } = open((host) => [videoInfo(host, host.film.cur === a.path ? a : b)], TWO_CLIPS, {
    videoQuote: async () => ({ ok: true, total: 1 }),
    videoRun: async () => ({ ok: true, file: b.path }),
  });
  // Opens a video and its form and gives the text field, so that the words can be compared from
  // one video to the next.
  const restyle = (item: typeof a) => {
    videoShowSource(host, item);
    press('Restyle');
    return one<HTMLTextAreaElement>('.vid-edit textarea');
  };
  const area = restyle(a);
  area.value = 'Rain';
  area.dispatchEvent(new Event('input'));
  // The words belong to a video: the form of `b` is empty, and `a` has its own again when it is
  // returned to.
  expect([restyle(b).value, restyle(a).value]).toEqual(['', 'Rain']);
  // A new video of another kind is made meanwhile and uses none of these words.
  await videoRun(host, { kind: 'video', prompt: 'Sea' });
  expect(restyle(a).value).toBe('Rain');
  // This order carries the words itself and succeeds, and with that they are used up.
  await videoRun(host, { kind: 'restyle', prompt: 'Rain', video: 'a.mp4' });
  expect(restyle(a).value).toBe('');
});

test('an edit that no service can make yet says what it needs, beside its price', async () => {
  const bridge = { videoQuote: async () => ({ ok: true, total: 1 }) };
  const view = (host: VideoHost) => (host.film.source ? [videoInfo(host, file('a.mp4'))] : binFx(host));
  // `key: false` is the case without access to a service. The quote comes all the same.
  open(view, TWO_CLIPS, bridge, { key: false });
  press('Remove background');
  // The pattern wants the hint in front of the price, in the same text and before anything is
  // started.
  await vi.waitFor(() => expect(document.body.textContent).toMatch(/add a WaveSpeed key.*Start · \$1\.00/));
});

test('the price of subtitles for a long video says that it is for all of it', async () => {
  // 725 s are 12 × 60 + 5, so the note has to say 12:05.
  const video = { ...file('a.mp4'), meta: { duration: 725 } };
  const bridge = { videoQuote: async () => ({ ok: true, total: 1 }) };
  open((host) => [videoInfo(host, video)], TWO_CLIPS, bridge, { key: true, edit: newEdit('subs') });
  await expect.poll(() => document.body.textContent).toMatch(/for the whole video, 12:05.*Start · \$1\.00/);
});

test('subtitles follow trim and speed under every clip of their video; one that is not in the film joins it', async () => {
  // The first line is heard from 4 to 7 s in the video, the second runs over the end of the
  // trimmed piece at 15.
  const subs = [
    { start: 4, end: 7, text: 'Hello' },
    { start: 14.9, end: 16, text: 'Cut off' },
  ];
  let name = 'a.mp4';
  const bridge = { videoJoining: async () => [{ name, subs }] };
  // Ten seconds at double speed last 5 s. With the gap the first copy stands at 10 to 15 and the
  // second at 15 to 20.
  const piece = { name: 'a.mp4', from: 5, to: 15, speed: 2 };
  const { host, film } = open(videoCards, { clips: [{ ...piece, gap: 10 }, piece] }, bridge);
  for (const item of film.items) Object.assign(item.meta, { joins: 's' });
  await videoJoin(host);
  expect(film.cut.texts.map(({ at, dur }) => [at, dur])).toEqual([
    [10, 1],
    [15, 1],
  ]);
  // Ordered twice, they are there once.
  await videoJoin(host);
  expect(film.cut.texts.length).toBe(2);
  // The piece now begins at 8, after the first line has ended. What is left of the second is too
  // short, hence the third toast.
  for (const clip of film.cut.clips) clip.from = 8;
  await videoJoin(host);
  expect(toasts()).toEqual([
    'Captions added: 2',
    'The captions of this video are in the film already',
    'No captions: nobody speaks in the part of the video that is in the film',
  ]);
  for (const clip of film.cut.clips) clip.from = 5;
  // This video isn't in the film. It is added behind the two copies, at 20, and its first line at
  // 4 s comes to stand at 24.
  name = 'b.mp4';
  await videoJoin(host);
  expect([film.cut.clips.length, film.cut.texts[2]?.at]).toEqual([3, 24]);
  // One undo takes back the added clip and its caption together.
  cutUndo(film);
  expect([film.cut.clips.length, film.cut.texts.length]).toEqual([2, 2]);
});

test('scenes are ordered as their card priced them, and end at the first that fails', async () => {
  // There are two answers for three scenes: after the refusal no third order may go out.
  const answers = [
    { ok: true, file: '/v/new.mp4' },
    { ok: false, error: 'Refused' },
  ];
  const run = vi.fn(async (..._sent: unknown[]) => answers.shift());
  const videoQuote = async () => ({ ok: true, total: 2, needConfirm: true, permit: 'yes' });
  const { host, film } = open(
    videoCards,
    {},
    { videoQuote, videoRun: run, cleanText: async () => ({ ok: false }) },
  );
  // A film of 20 s with clips of 8 s at most makes three scenes. At 2 dollars for one, the card
  // says 6.
  Object.assign(film.draft, { from: 'photo', image: 'p.png', prompt: 'Sea', length: 20 });
  await videoScenes(host);
  expect(textsOf('.job-price')).toEqual(['≈ $6.00 for 3']);
  // The draft is changed after the card was shown. The orders must still be those to which the
  // price belongs.
  Object.assign(film.draft, { prompt: 'Other', length: 180 });
  press('Do');
  await vi.waitFor(() => expect(film.scenesBusy).toBe(false));
  // The first two arguments are cut off; what counts is the job and its options. The photo goes
  // along with the first scene alone, and the permit of the card with both.
  expect(run.mock.calls.map((sent) => sent.slice(2))).toMatchObject([
    [{ prompt: 'Sea (scene 1 of 3)', image: 'p.png', duration: 8 }, { permit: 'yes' }],
    [{ prompt: 'Sea (scene 2 of 3)', image: '' }, { permit: 'yes' }],
  ]);
  // The scene that was made stays in the film as one step, and the toast names the one that
  // failed.
  expect([film.cut.clips.length, film.hist.length, toasts()]).toEqual([
    1,
    1,
    ['Sea (scene 2 of 3): Refused✕'],
  ]);
});

test('the scenes of a film come also when one of its two windows, which ordered them, is closed meanwhile', async () => {
  const videoQuote = async () => ({ ok: true, total: 2 });
  const run = vi.fn(async () => ({ ok: true, file: '/v/new.mp4' }));
  const { host, film } = open(
    videoCards,
    {},
    { videoQuote, videoRun: run, cleanText: async () => ({ ok: false }) },
  );
  // It shares film and bridge with the first window and differs in `live`, which is true here from
  // beginning to end.
  const other = new Proxy(host, {
    get: (target, name) => (name === 'live' ? () => true : Reflect.get(target, name)),
  });
  // The window that gave the order is open until the first scene is asked for, and closed from
  // then on.
  Object.assign(host, { windows: () => [host, other], live: () => run.mock.calls.length === 0 });
  Object.assign(film.draft, { prompt: 'Sea', length: 20 });
  await videoScenes(host);
  // The scenes went into the shared film through the other window, as one step in its history.
  expect([film.cut.clips.length, film.hist.length, film.scenesBusy]).toEqual([3, 1, false]);
  // A lane that was locked meanwhile takes none, but they are paid for.
  film.cut.lock = { v: true };
  await videoScenes(other);
  // The film has no more clips than before, and the toast tells that the new ones are ready.
  expect([film.cut.clips.length, toasts().join()]).toEqual([3, expect.stringContaining('new clip is ready')]);
});

test('when the permit of a long series runs out, the next card goes on with the scenes that are left', async () => {
  const made = (name: string) => ({ ok: true, file: `/v/${name}.mp4` });
  // The service wants a new yes in the middle of the series. The permit offered here would cover
  // one scene, while two are left.
  const spent = { ok: false, needConfirm: true, quote: { each: 2, total: 2, count: 1 }, permit: 'for 1' };
  const answers = [made('one'), spent, made('two'), made('three')];
  const run = vi.fn(async (..._sent: unknown[]) => answers.shift());
  // The permit says for how many scenes it was given, so the orders show below which card they
  // came from.
  const videoQuote = async (_dir: string, _job: object, n: number) => ({
    ...{ ok: true, total: 2, needConfirm: true },
    permit: `for ${n}`,
  });
  const { host, film } = open(
    videoCards,
    {},
    { videoQuote, videoRun: run, cleanText: async () => ({ ok: false }) },
  );
  Object.assign(film.draft, { prompt: 'Sea', length: 20 });
  await videoScenes(host);
  press('Do');
  // A new card stands there for the scenes that are left, two at 2 dollars.
  await vi.waitFor(() => expect(textsOf('.job-price')).toEqual(['≈ $4.00 for 2']));
  press('Do');
  await vi.waitFor(() => expect([answers.length, film.scenesBusy]).toEqual([0, false]));
  const sent = run.mock.calls.map(([, , job, opts]) => ({ ...(job as object), ...(opts as object) }));
  // Scene 2 is sent twice: refused with the first permit, then made with the second. Scene 1 isn't
  // ordered again.
  expect(sent).toMatchObject([
    { prompt: 'Sea (scene 1 of 3)', permit: 'for 3' },
    { prompt: 'Sea (scene 2 of 3)', permit: 'for 3' },
    { prompt: 'Sea (scene 2 of 3)', permit: 'for 2' },
    { prompt: 'Sea (scene 3 of 3)', permit: 'for 2' },
  ]);
  // Both parts of the series make up one film, in the right order and with a single step in the
  // history.
  expect([film.cut.clips.map(({ name }) => name), film.hist.length]).toEqual([
    ['one.mp4', 'two.mp4', 'three.mp4'],
    1,
  ]);
});

test("a film that the day's limit cuts short goes on from its card, as one film with one undo", async () => {
  const made = (name: string) => ({ ok: true, file: `/v/${name}.mp4` });
  const limit = { ok: false, limit: true, error: 'Over the limit' };
  // The order of the answers tells the story: scene 1, the limit, an unrelated video, the limit
  // again, then scenes 2 and 3.
  const answers = [made('one'), limit, made('other'), limit, made('two'), made('three')];
  const run = vi.fn(async (..._sent: unknown[]) => answers.shift());
  // For three scenes the quote itself warns of the limit; for the two that are left it doesn't.
  const videoQuote = async (_dir: string, _job: object, n: number) => ({
    ...{ ok: true, total: 2, permit: `for ${n}` },
    overLimit: n === 3 ? 'Only $3 are left.' : '',
  });
  const cleanText = vi.fn(async () => ({ ok: false }));
  const { host, film } = open(videoCards, {}, { videoQuote, videoRun: run, cleanText });
  // Waits until the bridge has had so many orders in all and the series is at rest.
  const paused = (calls: number) =>
    vi.waitFor(() => expect([run.mock.calls.length, film.scenesBusy]).toEqual([calls, false]));
  Object.assign(film.draft, { from: 'photo', image: 'p.png', prompt: 'Sea', length: 20 });
  await videoScenes(host);
  // The warning stands on the card, and nothing was ordered before the press.
  expect([textsOf('.job .side-note'), run.mock.calls]).toEqual([
    [expect.stringContaining('Only $3 are left.')],
    [],
  ]);
  press('Do');
  await paused(2);
  // An ordinary order between the two parts. It neither uses up the card nor comes between the
  // scenes.
  await videoRun(host, { kind: 'video', prompt: 'Something else' });
  // Two scenes are left at 2 dollars, and the card says that one of three is there.
  expect([textsOf('.job-price'), textsOf('.job .side-note')]).toEqual([
    ['≈ $4.00 for 2'],
    [expect.stringContaining('1 of 3')],
  ]);
  // Another view of the studio, or tomorrow's, has the card too; only one of them goes on with the film.
  const later = anotherView(host);
  const [rest] = later.unfinished;
  expect(rest).toMatchObject({ prompts: ['Sea (scene 2 of 3)', 'Sea (scene 3 of 3)'], price: 2 });
  press('Do');
  // The first view has just taken the film up, so the other one gets it no more. Otherwise the
  // same scenes would be paid for twice.
  expect(rest && takeFilm(later, rest)).toBe(false);
  await paused(4);
  press('Do');
  await paused(6);
  // The orders from the fourth on: scene 2 meets the limit, is asked for again, and scene 3
  // follows. The photo isn't sent with them.
  expect(run.mock.calls.slice(3).map((sent) => sent.slice(2))).toMatchObject([
    [{ prompt: 'Sea (scene 2 of 3)', image: '' }, { permit: 'for 2' }],
    [{ prompt: 'Sea (scene 2 of 3)', image: '' }, { permit: 'for 2' }],
    [{ prompt: 'Sea (scene 3 of 3)', image: '' }, { permit: 'for 2' }],
  ]);
  // The words were tidied once, at the start; the later parts use the stored prompts as they are.
  expect([film.cut.clips.map(({ name }) => name), textsOf('.job'), cleanText.mock.calls.length]).toEqual([
    ['one.mp4', 'two.mp4', 'three.mp4'],
    [],
    1,
  ]);
  // The scenes came in two sittings, with a pause between them, and go with one undo.
  expect([cutUndo(film), film.cut.clips]).toEqual([true, []]);
});

// The same kind of job in two forms: with a size in `download` it is called a download that is
// saving, without one a film that is being built.
test.each([
  [{ prompt: 'Trip' }, 'Film build · TripBuilding the film · 34 %'],
  [{ prompt: 'Trip', download: '1080×1920' }, 'Download · Trip · 1080×1920Saving · 34 %'],
])('a film that is being built or saved tells how far it is: %j', async (order, line) => {
  const listeners: ((event: object) => void)[] = [];
  // The listeners are collected, so that the test itself can send progress, under the id that the
  // job was given.
  const onVideoProgress = (listener: (event: object) => void) => {
    listeners.push(listener);
    return () => {};
  };
  const strips = ({ film }: VideoHost) => [...film.running].map(([id, run]) => videoRunStrip(run, id));
  const { host } = open(strips, TWO_CLIPS, { onVideoProgress });
  const shown = await whileRunning(host, { ...order, kind: 'montage' }, 'montage', async (id) => {
    for (const listener of listeners) listener({ id, type: 'pct', pct: 0.336 });
    // Read while the job is still under way, as its strip is drawn from `film.running`. The share
    // 0.336 is shown as 34 %.
    return textsOf('.job-text');
  });
  expect(shown).toEqual([line]);
});

test('who builds a film hears what comes after its last clip, until it is built with it', async () => {
  // The film ends at 28. The first caption stands at 0 and is seen, the second at 100 and is not.
  const texts = ['The end', 'Singers\nRosa'].map((text, i) => ({ id: text, text, at: 100 * i }));
  // One song has a piece at 0 and one at 60, the other begins at 90, after the last clip.
  const music = [
    ['waltz.mp3', 0],
    ['waltz.mp3', 60],
    ['polka.mp3', 90],
  ].map(([name, at]) => ({ name, at, to: 50 }));
  const { host, film } = open(() => [], { ...TWO_CLIPS, texts, music });
  await videoMontage(host);
  // A caption is named by its first line. The first song isn't named although its second piece is
  // lost, since it is heard in the film.
  expect(toasts().join()).toContain('it leaves out: Singers, polka.mp3.');
  // Without the caption behind the end, the next build no longer speaks of it.
  film.cut.texts.pop();
  await videoMontage(host);
  expect(toasts().join()).not.toContain('Singers');
});

test('who builds a film hears where it is black, but not where a title stands on purpose', async () => {
  // Every clip lasts 10 s. They stand at 5 to 15, 15 to 25, 27 to 37 and 40 to 50, so the picture
  // is black at 0, at 25 and at 37.
  const clips = [5, 0, 2, 3].map((gap, i) => ({ name: 'a.mp4', id: `${i}`, to: 10, gap }));
  // The first title stands in the opening gap, which then counts as intended. The second reaches
  // just half a second into the gap at 25.
  const texts = [
    { text: 'Trip', at: 0, dur: 3 },
    { text: 'Helen', at: 24, dur: 1.5 },
  ];
  const { host, film } = open(() => [], { ...TWO_CLIPS, clips, texts });
  await videoMontage(host);
  // The gap at 0 isn't named. The one at 25 is, in spite of the title that runs into it.
  expect(toasts().join()).toContain('the timeline is empty: 0:25, 0:37.');
  // Of a build from 26 to 36 the gap before 27 is a part, so it is named from where the build
  // begins.
  await videoMontage(host, { a: 26, b: 36 });
  expect(toasts().join()).toContain('the timeline is empty: 0:26.');
  // Without gaps the clips follow each other directly, and the message is gone.
  for (const c of film.cut.clips) c.gap = 0;
  await videoMontage(host);
  expect(toasts().join()).not.toContain('empty');
});

// The last column is what must go along with the repeated order: the clips of the film as it is
// now, or nothing, and then the stored order is used.
test.each([
  ['a film with the edits made since', true, TWO_CLIPS, [{ name: 'a.mp4' }, { name: 'b.mp4' }]],
  ['a film as it was, if its timeline is empty by now', true, {}, undefined],
  ['an exported clip as it was ordered', false, TWO_CLIPS, undefined],
])('after a quit "Try again" makes %s', async (_what, isFilm, cut, clips) => {
  const videoAgain = vi.fn(async (..._order: unknown[]) => ({ ok: false }));
  const { host } = open(() => [], cut, { videoAgain });
  const card = cutOffCard(host, { id: 'old', title: 'Our trip', isFilm });
  card.querySelector<HTMLElement>('.primary')?.click();
  await vi.waitUntil(() => videoAgain.mock.lastCall);
  // The first argument is the id of the new run and isn't compared. The lists must be equally
  // long, so a film that was sent needlessly would show as a third entry.
  const [, ...order] = videoAgain.mock.lastCall ?? [];
  expect(order).toMatchObject(['/s', 'old', ...(clips ? [{ clips }] : [])]);
});

test('a film and its download that a power cut ended are told apart', () => {
  const { host } = open(() => []);
  const order = { id: 'old', title: 'Our trip', isFilm: true };
  // Both orders have the same id and title; the size in `download` alone decides which name the
  // card has.
  const lines = [order, { ...order, download: '1280×720' }].map((each) => cutOffCard(host, each).textContent);
  expect(lines).toEqual([
    expect.stringContaining('Film build · Our trip'),
    expect.stringContaining('Download · Our trip · 1280×720'),
  ]);
});

test('who closed the studio while a film was built, a clip ordered or videos copied in, hears how it ended', async () => {
  // The first build succeeds and the second fails, so both endings are told.
  const answers = [
    { ok: true, file: '/v/film.mp4' },
    { ok: false, error: 'The disk is full' },
  ];
  const { host } = open(() => [], TWO_CLIPS, {
    videoMontage: async () => answers.shift(),
    videoRun: async () => ({ ok: false, error: 'The service refused it' }),
    videoImport: async () => ({ ok: false, error: 'The card is gone' }),
  });
  // From here on no window is open, and a toast is what is left to tell the person by.
  Object.assign(host, { live: () => false });
  host.film.cut.title = 'Our trip';
  for (const order of [videoMontage, videoMontage]) await order(host);
  await videoRun(host, { kind: 'video', prompt: 'Swans' });
  await videoImport(host, null, false);
  // The pattern also holds the order of the four messages, which is that of the calls.
  expect(toasts().join()).toMatch(
    /The film is built.*Film build · Our trip: The disk is full.*Swans: The service refused it.*The card is gone/,
  );
});

test('why none of the chosen files came can be read also by whoever looked away, until some come', async () => {
  const answers = [
    { ok: false, error: 'The disk is full' },
    { ok: true, files: ['/v/a.mp4'] },
  ];
  const { host } = open(() => [], {}, { videoImport: async () => answers.shift() });
  await videoImport(host, null, false);
  // The ✕ belongs to the toast's text. This toast has to be there still when the next import
  // starts.
  expect(toasts()).toEqual(['The disk is full✕']);
  await videoImport(host, null, false);
  // Files have come now, so the earlier reason is out of date and is taken away.
  expect(toasts().join()).not.toContain('The disk is full');
});

test('a take of the camera goes to the playhead, behind those that were recorded from there', async () => {
  // Handed out in the order of the recordings, so a name tells which take it was.
  const files = ['a.mp4', 'b.mp4', 'new.mp4'];
  const { host, film } = open(
    () => [],
    { clips: [] },
    {
      videoSaveRecord: async () => ({ ok: true, file: `/v/${files.shift()}` }),
    },
  );
  // The second take is also recorded from 0 and goes behind the first, to 20. The third is
  // recorded from 20 and goes there, which moves the second one on.
  for (const at of [0, 0, 20])
    await vtlShootSave(host, { mode: 'camera', at } as ShootRecord, document.createElement('canvas'));
  expect(film.cut.clips.map(({ name }) => name)).toEqual(['a.mp4', 'new.mp4', 'b.mp4']);
});

/**
 * This is said when the person wouldn't come upon the finished clip without being told.
 */
const MADE = ['The new clip is ready: it is in the section Video, on the tab Media✕'];

// The columns are the case, what is added to the order, the film's state, whether the studio is
// open, and the expected toasts. An empty list means that the result can be seen by itself: in its
// clip, in the monitor or as captions. In the other cases a toast says where it is.
test.each([
  ['behind the film', {}, {}, true, MADE],
  ['after the studio was closed', {}, {}, false, MADE],
  ['for the film', { clip: { track: 'v', id: 'a' } }, {}, true, []],
  [
    'for a clip that shows another video by now',
    { kind: 'nobg', video: 'z.mp4', clip: { track: 'v', id: 'a' } },
    {},
    true,
    MADE,
  ],
  ['for a clip that was deleted', { kind: 'nobg', clip: { track: 'v', id: 'x' } }, {}, true, MADE],
  ['for a film that was closed', { clip: { track: 'v', id: 'a' } }, {}, false, MADE],
  ['and shows', {}, { source: true }, true, []],
  ['as subtitles', { kind: 'subs' }, {}, true, []],
  [
    'as subtitles of a closed film',
    { kind: 'subs' },
    {},
    false,
    [expect.stringContaining('once you open it')],
  ],
])('a clip gets ready %s, and nobody pays for it twice', async (_, order, state, live, said) => {
  // An order for subtitles is answered with a list of them beside the file, here an empty one.
  const subs = 'kind' in order ? { subs: [] } : {};
  const made = async () => ({ ok: true, file: '/v/new.mp4', ...subs });
  const { host } = open(() => [], TWO_CLIPS, { videoRun: made }, state);
  Object.assign(host, { live: () => live });
  await videoRun(host, { kind: 'video', ...order });
  expect(toasts()).toEqual(said);
});

// The slider is the clip's zoom. Unturned it can't go below 100, and turned by 90 degrees it goes
// down to 10.
test('a clip that is turned can be made smaller, so that it is whole in the frame', () => {
  const zooms = [0, 90].map((rot) => {
    open(binFx, { clips: [{ name: 'a.mp4', fx: { rot } }] });
    return one<HTMLInputElement>('input[type="range"]').min;
  });
  expect(zooms).toEqual(['100', '10']);
});

test.each(['dropped', 'chosen'])(
  'photos that were %s among videos stand between them in the film, as one step',
  async (how) => {
    // Videos and photos alternate, and one ending is in capitals: it must count as a photo, too.
    const names = ['a.mp4', 'one.jpg', 'b.mp4', 'two.JPG'];
    const bridge = {
      // The two kinds are copied in by different calls, so their common order is lost on the way
      // and has to be restored.
      videoChoose: async () => names.map((name) => `/in/${name}`),
      videoImport: async () => ({ ok: true, files: ['/v/a.mp4', '/v/b.mp4'] }),
      mediaImport: async () => ({ ok: true, files: ['/p/one.jpg', '/p/two.jpg'] }),
    };
    const { host, film } = open(() => [], { clips: [{ name: 'old.mp4' }] }, bridge);
    // The videos are in the film by the time that their import ends.
    const join = () => {
      // Adds the two videos once, however often the film is read again. They go straight into the
      // cut, without a step of their own.
      if (film.cut.clips.length === 1) film.cut.clips.push(...cutNormalize(TWO_CLIPS).clips);
    };
    Object.assign(host, { videoReload: async () => join() });
    const files = names.map((name) => new File([], name));
    const came = await videoImport(host, how === 'dropped' ? files : null, true);
    // The result lists the new files in the order in which they were chosen.
    expect(came.map(({ name }) => name)).toEqual(['a.mp4', 'one.jpg', 'b.mp4', 'two.jpg']);
    const shown = film.cut.clips.map(({ name }) => name);
    // The photos have been put between videos that were already there, behind the old clip, and
    // that is the one step.
    expect([shown, film.hist.length]).toEqual([['old.mp4', 'a.mp4', 'one.jpg', 'b.mp4', 'two.jpg'], 1]);
  },
);

test('a video that was long on its way takes no words from under the fingers', async () => {
  const { host, film } = open(
    () => [],
    {},
    { videoImport: async () => ({ ok: true, files: ['/v/new.mp4'] }) },
  );
  const edit = newEdit('restyle');
  // The form is open and still empty, and that is enough for the import to leave the monitor
  // alone.
  Object.assign(film, { cur: '/v/a.mp4', edit });
  await videoImport(host, null, false);
  expect([film.cur, film.edit]).toEqual(['/v/a.mp4', edit]);
  // With the form closed, the same import opens the video that it brought.
  film.edit = null;
  await videoImport(host, null, false);
  expect(film.cur).toBe('/v/new.mp4');
});

test('a song that was long on its way leaves open the video for which a change is being worded', async () => {
  const soundImport = async () => ({ ok: true, files: ['/s/song.mp3'] });
  const { host, film } = open(() => [], {}, { soundImport });
  // The real function replaces the one that does nothing, because the test is about its decision.
  host.videoLeaveSource = () => videoLeaveSource(host);
  Object.assign(film, { source: true, edit: { ...newEdit('restyle'), prompt: 'At night' } });
  await vtlSoundImport(host, [new File([], 'song.m4a')], 'a2');
  // The song is in the film, and the video is still open because of the words in its form.
  expect([film.cut.music.length, film.source]).toEqual([1, true]);
  film.edit = null;
  await vtlSoundImport(host, [new File([], 'song.m4a')], 'a2');
  // Without the form the film comes back into view when the second song is added.
  expect([film.cut.music.length, film.source]).toEqual([2, false]);
});

test('who adds a song behind one that outlasts the film hears that nobody would hear it there', async () => {
  const soundImport = async () => ({ ok: true, files: ['/s/waltz.mp3'] });
  const { host } = open(() => [], TWO_CLIPS, { soundImport });
  await vtlSoundImport(host, null, 'a2');
  // The first song has the film from its start, so there is nothing to warn of.
  expect(toasts().join()).not.toContain('waltz.mp3');
  // The first song now reaches to 500, far behind the 28 s of the film. The next one is placed
  // after it.
  Object.assign(host.film.cut.music[0] ?? {}, { to: 500 });
  await vtlSoundImport(host, null, 'a2');
  expect(toasts().join()).toContain('"waltz.mp3" begins only after the film\'s end');
});

test('a studio that was closed while a song came gets no photo that was dropped with it', async () => {
  const bridge = {
    mediaImport: async () => ({ ok: true, files: ['/p/one.jpg'] }),
    soundImport: async () => {
      // The studio closes in the middle of the import, although the photo's own copy succeeds.
      // `host` is declared below, which does no harm as this runs later.
      Object.assign(host, { live: () => false });
      return { ok: true, files: ['/s/song.mp3'] };
    },
  };
  const { host, film } = open(() => [], {}, bridge);
  await videoImport(host, [new File([], 'one.jpg'), new File([], 'song.m4a')], true);
  // The film must be as empty as before: nobody is there any more to see a clip added.
  expect(film.cut.clips).toEqual([]);
});

test('a song that is being made into MP3 is told of until it is in the film', async () => {
  // Replaced by the promise's resolve once the import is asked for, so the test decides when the
  // song is ready.
  let arrive = (_answer: object) => {};
  const soundImport = () =>
    new Promise<object>((resolve) => {
      arrive = resolve;
    });
  const { host, film } = open(() => [], {}, { soundImport });
  // Not awaited yet, as the toast has to be looked for while the song is on its way.
  const added = videoImport(host, [new File([], 'song.m4a')], true);
  expect(textsOf('.toast')).toContain('Adding the sound…');
  arrive({ ok: true, files: ['/s/song.mp3'] });
  await added;
  expect(textsOf('.toast')).not.toContain('Adding the sound…');
  // The toast went, and the song is in the film under the name that it got as an MP3.
  expect(film.cut.music).toMatchObject([{ name: 'song.mp3' }]);
});

test('a song that is chosen in the dialog is told of once that has closed and given the focus back', () => {
  // The import never ends here, so what is said can only come from waiting.
  const { host } = open(() => [], {}, { soundImport: () => new Promise(() => {}) });
  void importSounds(host.studio);
  expect(toasts()).toEqual([]);
  // The window gets the focus back when the dialog closes. Before that a toast would stand behind
  // it, unseen.
  window.dispatchEvent(new Event('focus'));
  expect(toasts()).toEqual(['Adding the sound…']);
});

test('a film that was cut off goes on after the scene that was being made, by a single yes', async () => {
  const unpermitted = { ok: false, needConfirm: true, quote: { total: 2 }, permit: 'for 1' };
  const made = (name: string) => ({ ok: true, file: `/v/${name}.mp4` });
  // Scene 1 is made, scene 2 never answers, then scene 3 is refused for want of a permit and made
  // when asked again with one.
  const answers = [made('one'), new Promise(() => {}), unpermitted, made('three')];
  const run = vi.fn(async (..._sent: unknown[]) => answers.shift());
  const videoQuote = async () => ({ ok: true, total: 2 });
  const { host, film } = open(
    videoCards,
    {},
    { videoQuote, videoRun: run, cleanText: async () => ({ ok: false }) },
  );
  Object.assign(film.draft, { prompt: 'Sea', length: 20 });
  // Not awaited, because scene 2 keeps it open for ever.
  void videoScenes(host);
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(2));
  // As long as a live window is making the film, a second view may not offer to go on with it.
  expect(anotherView(host).unfinished, 'it is still being made').toEqual([]);
  host.live = () => false;
  // `anotherView` is evaluated before `live` is set back to true, so the film is read while its
  // first window counts as closed.
  Object.assign(host, { film: anotherView(host), live: () => true });
  host.videoPaintMain();
  // Scene 2 was under way and may have been made, so it is named and not offered again. The price
  // is that of scene 3.
  expect([textsOf('.job-price'), textsOf('.job .side-note')]).toEqual([
    ['≈ $2.00'],
    [expect.stringContaining('Scene 2 of 3 was being made')],
  ]);
  press('Do');
  await vi.waitFor(() => expect(host.film.cut.clips.map(({ name }) => name)).toEqual(['three.mp4']));
  // Both are for scene 3: the first is refused, and the second carries the permit from that
  // refusal, without another card.
  expect(run.mock.calls.slice(2).map((sent) => sent.slice(2))).toMatchObject([
    [{ prompt: 'Sea (scene 3 of 3)' }, {}],
    [{ prompt: 'Sea (scene 3 of 3)' }, { permit: 'for 1' }],
  ]);
});

test('a film whose page is loaded anew between two scenes lacks none of them', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const run = vi.fn(async () => ({ ok: true, file: '/v/one.mp4' }));
  const bridge = { videoQuote: async () => ({ ok: true, total: 2 }), cleanText: async () => ({ ok: false }) };
  // `onQuitting` is what `startLastEdits` needs of the bridge besides the page's own events.
  const { host, film } = open(videoCards, {}, { ...bridge, videoRun: run, onQuitting: () => {} });
  startLastEdits();
  Object.assign(film.draft, { prompt: 'Sea', length: 20 });
  // Not awaited: the test leaves the page after the first scene, before the series has ended.
  void videoScenes(host);
  await vi.waitFor(() => expect(film.cut.clips).toHaveLength(1));
  // The page is about to go. What is left of the film has to be stored by the time this event has
  // been handled.
  window.dispatchEvent(new Event('beforeunload'));
  expect(anotherView(host).unfinished.map(({ prompts }) => prompts)).toEqual([
    ['Sea (scene 2 of 3)', 'Sea (scene 3 of 3)'],
  ]);
  // Ten more seconds pass and no order goes out. A scene ordered now would be paid for, while the
  // stored film still lists it as missing.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(run).toHaveBeenCalledTimes(1);
});

test("a file that the film of another chat uses isn't trashed, and the person is told which chat that is", async () => {
  const film = (name: string) => ({ ok: true, text: JSON.stringify({ clips: [{ name }] }) });
  // One film uses `new.mp4`, and any other that is asked for uses `b.mp4`.
  const videoLoadCut = async (studio: string) => film(studio === '/s/trip' ? 'new.mp4' : 'b.mp4');
  const trash = vi.fn(async (..._sent: string[]) => ({ ok: true }));
  const { host } = open(videoCards, {}, { videoLoadCut }, { studio: '/s/own' });
  const chats = chatsOf('codex');
  // The list of chats is shared by the tests, so it is emptied again afterwards.
  onTestFinished(() => void chats.splice(0));
  // `Trip` is another chat in the same folder, `Own` is the studio itself, and `Elsewhere` lies in
  // a different folder.
  for (const [title, studio] of Object.entries({ Trip: '/s/trip', Own: '/s/own', Elsewhere: '/x/b' }))
    chats.push({ ...newChatObject('codex', 1), title, studio });
  for (const name of ['new.mp4', 'b.mp4']) await videoTrash(host, file(name), trash);
  // `b.mp4` may go although the studio's own film has it, and `Elsewhere` doesn't hold it back
  // either. `new.mp4` stays because of `Trip`.
  expect([trash.mock.calls, toasts()]).toEqual([
    [['/s/own', '/v/b.mp4']],
    [
      expect.stringContaining('the chat “Trip” uses this file'),
      'The file is in the system’s trash, as b.mp4. Emptying that frees its space',
    ],
  ]);
});

test('each job of an agent is taken up once: it edits, fills the form, runs by itself or waits', async () => {
  let seen = '';
  let written = '';
  const videoSaveTimeline = async (_studio: string, text: string) => {
    written = text;
  };
  const videoJobMark = vi.fn(async (..._sent: string[]) => {
    // Takes down what was saved at the moment when the job is marked, so an order of marking first
    // and saving later would show.
    if (_sent[1] === 'whole') seen = written;
    return { ok: true };
  });
  // The paid order never ends, so a second start of it would be counted and not hidden by a
  // result.
  const run = vi.fn(() => new Promise(() => {}));
  const { host, film } = open(
    videoCards,
    TWO_CLIPS,
    { videoJobMark, videoSaveTimeline, videoRun: run },
    { dirs: {} },
  );
  const entry = (path: string, job: object, more = {}) => ({ path, job, alts: [], ...more }) as never;
  // One job of each sort: an edit that changes nothing as there is no ninth clip, a whole film, a
  // mark, a draft for the form, and a paid one that may run by itself.
  const listed = [
    entry('idle', { kind: 'timeline', render: true, ops: [{ op: 'remove', clip: 9 }] }),
    entry('whole', { kind: 'montage', cut: { clips: [{ name: 'new.mp4' }] } }),
    entry('marked', { kind: 'timeline', render: true, ops: [{ op: 'mark', at: 0 }] }),
    entry('form', {
      kind: 'talk',
      draft: true,
      image: 'p.png',
      audio: 's.mp3',
      from: 5,
      to: 6,
      resolution: '720p',
    }),
    entry('cheap', { kind: 'subs' }, { auto: true }),
  ];
  // A form of the person's own is open, and the agent's draft must not close it.
  film.edit = newEdit('restyle');
  // The same list is handed in twice, as when the folder is read again. Only the waiting job has
  // new words the second time.
  for (const prompt of ['Sea', 'Storm']) {
    videoCheckJobs(host, [
      ...listed,
      entry('dear', { kind: 'video', prompt, duration: 8, resolution: '1080p' }),
    ]);
    // Four marks after the first round and still four after the second: no job was taken up again.
    await vi.waitFor(() => expect([videoJobMark.mock.calls.length, film.cut.jobs]).toEqual([4, []]));
  }
  expect(seen, 'what agents read of the film, before a job of it is called applied').toContain('new.mp4');
  // The paid jobs aren't among these: one is running and the other waits for a yes. The list is
  // sorted, as the order of the marks isn't the point.
  expect(videoJobMark.mock.calls.map((sent) => sent.slice(1).join()).toSorted()).toEqual([
    'form,applied',
    'idle,failed',
    'marked,applied',
    'whole,applied',
  ]);
  // One film of both edits.
  expect([host.videoMontage, run].map((call) => vi.mocked(call).mock.calls.length)).toEqual([1, 1]);
  // The draft asks for a talk from 5 to 6. The start is taken over, and the length becomes 3
  // instead of the 1 that was asked for. The one clip is that of the whole film.
  expect([film.tab, film.draft, film.cut.clips.length]).toMatchObject([
    'create',
    { from: 'talk', song: 's.mp3', at: 5, talkLen: 3 },
    1,
  ]);
  // The waiting job has one card, with its later words: the second writing replaced the first.
  expect(textsOf('.job-text > div')).toEqual(['8 s · 1080p · Storm']);
  expect(film.edit.kind, 'the form that the person was filling in').toBe('restyle');
});

test('a free job that its agent mends or writes anew is applied; a paid one never starts twice', async () => {
  const run = vi.fn(() => new Promise(() => {}));
  const { host, film } = open(videoCards, TWO_CLIPS, {
    videoJobMark: async () => ({ ok: true }),
    videoRun: run,
  });
  // Writes both jobs anew under the same paths. The title of the paid one changes along with the
  // operations, so it looks new each time.
  const write = async (ops: object[], error = '') => {
    videoCheckJobs(host, [
      { path: 'marks', job: { kind: 'timeline', ops }, error, alts: [] },
      { path: 'cheap', job: { kind: 'subs', title: JSON.stringify(ops) }, auto: true, alts: [] },
    ] as never);
    // Lets the work that the check started run on before the next writing.
    await new Promise((resolve) => setTimeout(resolve));
  };
  // The free job is written with an error at first, so it isn't applied. The paid one starts here
  // already.
  await write([], 'No operations');
  // The mended job is applied, its unchanged repetition is not, and the one with another second
  // is.
  for (const at of [1, 1, 2]) await write([{ op: 'mark', at }]);
  // There are marks at 1 and 2, none of them double, and no job waits. The paid one was ordered a
  // single time in four writings.
  expect([film.cut.marks.map(({ at }) => at), film.jobs, run.mock.calls.length]).toEqual([[1, 2], [], 1]);
});

// The columns are the case, whether a film is being made, the clips that are to be removed, what
// the person reads, and what the agent is told. There is no clip 9: with 1 beside it a part of the
// job is done, alone nothing is.
test.each([
  ['while another is made', true, [1], 'Press “Build”', ['applied', 'no film was built: .*“Build”']],
  ['on a full disk', false, [1, 9], 'No room', ['applied', '1 of its operations', 'was built: No room']],
  ['with an idle edit', false, [9], 'Nothing changed', ['failed', 'nothing in the film changed']],
])('an agent hears why a film that it orders %s is not built', async (_which, isBusy, clips, said, told) => {
  const written: string[] = [];
  const { host, film } = open(() => [], TWO_CLIPS, {
    // `push` gives the new length, which is never 0, so the call answers with `ok`.
    videoJobMark: async (...[, , status = '']: string[]) => written.push(status) && { ok: true },
    // Goes into the same list, so the status and the reasons after it are compared in their order.
    videoJobFilm: async (_dir: string, _path: string, { error = '' }) => written.push(error),
    videoMontage: async () => ({ ok: false, error: 'No room' }),
  });
  const chat = { ...newChatObject('codex', 1), studio: '/s' };
  chatsOf('codex').push(chat);
  onTestFinished(() => void chatsOf('codex').splice(0));
  host.studio.col.dataset.agent = 'codex';
  // The real build replaces the one that `open` supplies, since its refusal is what the agent has
  // to hear.
  Object.assign(host, { videoMontage: () => videoMontage(host) });
  film.running.clear();
  // An entry of this kind in `running` is what makes a film count as being built.
  if (isBusy) film.running.set('film', { job: { kind: 'montage' }, stage: 'montage', sec: 0 } as never);
  const job = { kind: 'timeline', render: true, ops: clips.map((clip) => ({ op: 'remove', clip })) };
  videoCheckJobs(host, [{ path: '/jobs/small.json', job, alts: [] }] as never);
  await vi.waitFor(() => expect(written).toEqual(told.map((text) => expect.stringMatching(text))));
  // The chat's notes hold the same reasons as the job's own file, each begun with `failed:`. The
  // bare status isn't among them.
  expect(takeJobNotes(chat)).toEqual(told.slice(1).map((text) => expect.stringMatching(`failed: .*${text}`)));
  expect(toasts().join()).toContain(said);
});

test('an agent hears that its title stands behind the last clip, where nobody sees it', async () => {
  const videoJobFilm = vi.fn(async () => ({ ok: true }));
  const { host, film } = open(() => [], TWO_CLIPS, {
    videoJobMark: async () => ({ ok: true }),
    videoJobFilm,
  });
  const write = (path: string, at: number) => {
    const job = { kind: 'timeline', ops: [{ op: 'text', text: path, at, dur: 3 }] };
    videoCheckJobs(host, [{ path, job, alts: [] }] as never);
  };
  // The total is where the last clip ends, so a title that begins there has no picture under it.
  write('Bye', cutLayout(film).total);
  write('Hello', 0);
  const error = expect.stringContaining('stands behind that: Bye.');
  // One call alone: the title at 0 is seen and gives no cause for a message. The path equals the
  // title's text, which shows whose job it is.
  await vi.waitFor(() => expect(videoJobFilm.mock.calls).toEqual([['/s', 'Bye', { ok: false, error }]]));
});

// 900 s are 15 minutes, more than the model takes. A length of 0 is one that isn't known, and the
// clip is then said to be 30 s.
test.each([
  [900, 'The model takes 10 minutes at most'],
  [0, 'so the clip will be 30 s'],
])('a song of %d s that is to be sung to its end is warned of', async (duration, warning) => {
  const { host, film } = open(
    videoCreateForm,
    {},
    {},
    { music: [{ name: 's.mp3', title: 'Song', duration }] },
  );
  Object.assign(film.draft, { from: 'talk', song: 's.mp3' });
  host.videoPaintPanel();
  await type('talk.from', '12.6');
  // The entry 12.6 is rounded to a whole second, 13.
  expect([film.draft.at, document.body.textContent]).toEqual([13, expect.stringContaining(warning)]);
});

// The lanes other than that of the clips, with one item on each. The title has to name the lane,
// and no key may be left untranslated.
test.each([
  ['v2', { over: [{ id: 'x', name: 'a.mp4' }] }, 'V2'],
  ['a1', { voice: [{ id: 'x', name: 'x.wav' }] }, 'Voice'],
  ['a2', { music: [{ id: 'x', name: 'x.wav' }] }, 'Music'],
  ['a3', { tracks: [{ items: [{ id: 'x', name: 'x.wav' }] }] }, 'Sound'],
])('the Properties of an item on %s find all their texts', (track, cut, title) => {
  open(binFx, cut, {}, { sel: { track, id: 'x' } });
  expect(one('.pane-title').textContent).toContain(title);
  expect(bareKeys()).toBeNull();
});

test('every panel and the guide find all their texts, and the guide replaces itself', () => {
  // The first clip has a ramp, a movement and a key colour, so that the rows that belong to these
  // are drawn and their texts checked as well.
  const cut = {
    clips: [{ name: 'a.mp4', ramp: 2, fx: { move: 'rise', key: { color: '#00ff00' } } }, { name: 'b.mp4' }],
  };
  const views = [binFx, binText, binTrans, binLayouts, binMotion, binColor, videoCreateForm];
  const { host } = open(
    (host) => [...views.flatMap((view) => view(host)), videoInfo(host, file('a.mp4'))],
    cut,
  );
  videoGuideShow(host.studio);
  // Called twice on purpose: if the second guide were added to the first, the number of rows below
  // would double.
  videoGuideShow(host.studio);
  expect(bareKeys()).toBeNull();
  expect(textsOf('.guide-row')).toHaveLength(58);
  // The guide's rows in the dictionary, without its section names, title, lead and the words for
  // opening it.
  const rows = Object.entries(STRINGS).filter(([key]) => /^mvideo\.g\.(?!sec\.|title|lead|open)/.test(key));
  // A row needs the dash in all its languages. What is collected here are the rows that lack it in
  // at least one.
  expect(rows.filter(([, texts]) => !Object.values(texts).every((text) => text.includes(' — ')))).toEqual([]);
  press('Got it');
  expect(textsOf('.guide-row')).toEqual([]);
});
