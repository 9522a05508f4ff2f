// @vitest-environment happy-dom
// Which copy of the montage wins, and that a reload drops nothing from it. The section is not shown: nothing is painted.
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { cutAddClip, cutAddText } from '../../shared/montage/edits.ts';
import { cutHold, cutStep, cutUndo } from '../../shared/montage/history.ts';
import { cutLayout } from '../../shared/montage/layout.ts';
import { cutIsMissing } from '../../shared/montage/used-files.ts';
import { newChatObject } from '../state/chat-record.ts';
import { chatsOf } from '../state/chats.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { videoTrash } from './source-clip.ts';
import { videoHost } from './video-section.ts';

/**
 * The folder /p must agree with the dir that mediaList answers and with the three characters that
 * mediaThumb cuts off. The duration of 5 is what a video clip's length comes from.
 */
const fileOf = (name: string) => ({ name, path: `/p/${name}`, meta: { duration: 5 } });
const montageOf = (...names: string[]) =>
  JSON.stringify({ clips: names.map((name) => ({ name, image: name.endsWith('.png') })) });
const namesIn = (text: string) => JSON.parse(text).clips.map(({ name }: { name: string }) => name);

/**
 * The bridge reads this at each call, so a test can change the files between two reloads. It
 * outlives a studio, as a real disk would.
 */
let disk: { file: string; videos: string[]; photos: string[]; pending: boolean };
let bridge: Record<string, (...args: string[]) => Promise<unknown>>;

/**
 * A second call stands for a reopened window: it gets a new film and shares only the storage, the
 * disk and the bridge with the first. names() looks up film.cut at each call, so it also sees a
 * montage that was put in place of another.
 */
function openStudio() {
  const stage = { isConnected: true, _owner: {} };
  const studio = { folder: '/studio', stage, view: 'docs', signal: new AbortController().signal };
  stage._owner = studio;
  const host = videoHost(studio as unknown as StudioState);
  return { ...host, names: () => host.film.cut.clips.map(({ name }) => name) };
}

// With fake timers a delayed save happens only when a test lets time pass, and Date.now() moves
// with them. The emptied page drops the toasts that an earlier test left.
beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  document.body.replaceChildren();
  disk = {
    file: montageOf('a.mp4', 'old.png'),
    videos: ['a.mp4', 'b.mp4'],
    photos: ['old.png'],
    pending: false,
  };
  // The listing's pending is false by default: a pending one sets a timer for the next reload, and
  // running all timers might then never end.
  const rest = { music: [], jobs: [], catalog: { models: [] }, spend: {} };
  // Tests swap single methods on this object, which is also the one on window. mediaList gives the
  // last 500 photos at most, the length from which a reload looks for older ones by their
  // thumbnails. videoSaveCut ignores its first argument and keeps the text as the new file.
  bridge = {
    videoList: async () => ({ ok: true, items: disk.videos.map(fileOf), pending: disk.pending, ...rest }),
    mediaList: async () => ({ ok: true, dir: '/p', items: disk.photos.slice(-500).map(fileOf) }),
    mediaThumb: async (path = '') => (disk.photos.includes(path.slice(3)) ? { url: 'data:' } : null),
    videoLuts: async () => ({ ok: false }),
    videoLoadCut: async () => ({ ok: true, text: disk.file }),
    videoSaveCut: async (_, text = '') => Object.assign(disk, { file: text }) && { ok: true },
    videoSaveTimeline: async () => ({ ok: true }),
  };
  Object.assign(window, { sundrel: bridge });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// The first studio never reloads, so its film is still empty when the choices are saved. Were that
// stored as the window's own montage, the second studio could prefer it and write it over the two
// clips in the file.
test('a press on a tab before the file was read stores no empty montage', async () => {
  openStudio().videoSavePrefs();
  const next = openStudio();
  await next.videoReload();
  await vi.runAllTimersAsync();
  expect([next.names(), namesIn(disk.file)]).toEqual([
    ['a.mp4', 'old.png'],
    ['a.mp4', 'old.png'],
  ]);
});

// The first reload finds nothing chosen and takes the last video, b.mp4. pop() then removes just
// that one from the disk. Afterwards cur is the empty string, which a reload leaves alone, so
// a.mp4 doesn't move up into its place.
test('no video takes the place of one that the person threw away', async () => {
  const host = openStudio();
  await host.videoReload();
  const before = host.film.cur;
  const trash = async () => ({ ok: Boolean(disk.videos.pop()) });
  await videoTrash(host, fileOf('b.mp4'), trash);
  expect([before, host.film.items.length, host.film.cur]).toEqual(['/p/b.mp4', 1, '']);
});

// The clip is added between the start of the drag and goOn(), then gap 7 is put straight on the
// shown film, as a drag does. The file must get b.mp4 but still gap 0, and end(false) brings the
// shown gap back to 0 too.
test('what a drag under way shows is not written with an edit that comes in between', async () => {
  const { film, videoReload, videoCutChanged } = openStudio();
  await videoReload();
  const drag = cutHold(film, () => {});
  cutAddClip(film, { name: 'b.mp4' }, 'video');
  drag.goOn();
  Object.assign(film.cut.clips[0] ?? {}, { gap: 7 });
  videoCutChanged();
  await vi.runAllTimersAsync();
  expect(JSON.parse(disk.file).clips).toMatchObject([{ gap: 0 }, {}, { name: 'b.mp4' }]);
  expect([drag.end(false), film.cut.clips[0]?.gap]).toEqual([false, 0]);
});

// film.typed holds the words that are still in the field. The saved text has them in place of the
// caption's own, while film.cut keeps "Your text" until the typing is finished.
test('the words of a caption outlive a crash while they are typed', async () => {
  const { film, videoReload, videoCutChanged } = openStudio();
  await videoReload();
  const { id } = cutAddText(film, 'Your text', {}) ?? { id: '' };
  film.typed = { id, text: 'Fifty years' };
  videoCutChanged();
  await vi.runAllTimersAsync();
  expect(JSON.parse(disk.file).texts).toMatchObject([{ text: 'Fifty years' }]);
  expect(film.cut.texts).toMatchObject([{ text: 'Your text' }]);
});

// The unread film is empty, so the edit makes a montage of b.mp4 alone. It must not reach the file
// while that can't be read. The next studio can read it, prefers the stored edit and writes it
// down.
test('while the file can’t be read it is left alone; the edits made meanwhile win at the next opening', async () => {
  const { videoLoadCut } = bridge;
  bridge.videoLoadCut = async () => ({ ok: false });
  const first = openStudio();
  await first.videoReload();
  cutAddClip(first.film, { name: 'b.mp4' }, 'video');
  first.videoCutChanged();
  await vi.runAllTimersAsync();
  expect(namesIn(disk.file)).toEqual(['a.mp4', 'old.png']);
  Object.assign(bridge, { videoLoadCut });
  await openStudio().videoReload();
  await vi.runAllTimersAsync();
  expect(namesIn(disk.file)).toEqual(['b.mp4']);
});

// A save that works takes the warning away, and the next failure brings a new one: hence 1, 0, 1,
// 0. A single warning for the whole session would give 0 at the third step.
test('each time that the film reaches no disk is told, until it is saved', async () => {
  const { film, videoReload, videoCutChanged } = openStudio();
  await videoReload();
  const works = bridge.videoSaveCut;
  const fails = async () => ({ ok: false });
  const warnings: number[] = [];
  for (const videoSaveCut of [fails, works, fails, works]) {
    Object.assign(bridge, { videoSaveCut });
    cutAddClip(film, { name: 'b.mp4' }, 'video');
    videoCutChanged();
    await vi.advanceTimersByTimeAsync(1000);
    warnings.push(document.querySelectorAll('.toast-warn').length);
  }
  expect(warnings).toEqual([1, 0, 1, 0]);
});

// Here the read succeeds with an empty text, unlike a read that fails. The stored copy is shown,
// but opening alone writes nothing, even after all timers; the edit then writes all four clips,
// not just the new one.
test('a film whose file is away with its git branch is shown, and written only with the next edit', async () => {
  const { film, videoReload, videoCutChanged } = openStudio();
  await videoReload();
  cutAddClip(film, { name: 'b.mp4' }, 'video');
  videoCutChanged();
  await vi.runAllTimersAsync();
  disk.file = '';
  const next = openStudio();
  await next.videoReload();
  await vi.runAllTimersAsync();
  expect([next.names(), disk.file]).toEqual([['a.mp4', 'old.png', 'b.mp4'], '']);
  cutAddClip(next.film, { name: 'a.mp4' }, 'video');
  next.videoCutChanged();
  await vi.runAllTimersAsync();
  expect(namesIn(disk.file)).toEqual(['a.mp4', 'old.png', 'b.mp4', 'a.mp4']);
});

const HOUR = 3_600_000;
/** Another computer, whose clock may be wrong, puts its film in place of ours. */
const changeElsewhere = (at: number, ...names: string[]) => {
  // Goes round videoSaveCut, so a studio learns of the change only when it reads the file again.
  disk.file = JSON.stringify({ ...JSON.parse(montageOf(...names)), changedAt: at });
};

// The file's time is an hour ahead, so by the clock alone it would win; the edit made here wins
// nevertheless. The repeated reloads, before and after the timers have run, must not take the
// file's film in again: a single undo has to reach it.
test('a film that was edited before its file could be read leaves that one an undo away', async () => {
  const { videoLoadCut } = bridge;
  bridge.videoLoadCut = async () => ({ ok: false });
  const { film, videoReload, names } = openStudio();
  await videoReload();
  cutAddClip(film, { name: 'b.mp4' }, 'video');
  changeElsewhere(Date.now() + HOUR, 'a.mp4', 'old.png');
  Object.assign(bridge, { videoLoadCut });
  await videoReload();
  await videoReload();
  await vi.runAllTimersAsync();
  await videoReload();
  // Both the shown film and the file are held against the same expected list.
  expect([names(), namesIn(disk.file)]).toEqual(Array(2).fill(['b.mp4']));
  cutUndo(film);
  expect(names()).toEqual(['a.mp4', 'old.png']);
});

test('a later film from another computer is shown; what was open is an undo away', async () => {
  const { film, videoReload, names } = openStudio();
  await videoReload();
  await vi.runAllTimersAsync();
  changeElsewhere(Date.now() + 1, 'b.mp4', 'b.mp4');
  // Two reloads that overlap see the same foreign film. It must be taken over once: one step in
  // the history and one warning, not two.
  await Promise.all([videoReload(), videoReload()]);
  expect([film.hist.length, document.querySelectorAll('.toast-warn').length]).toEqual([1, 1]);
  await vi.runAllTimersAsync();
  expect([names(), namesIn(disk.file)]).toEqual(Array(2).fill(['b.mp4', 'b.mp4']));
  cutUndo(film);
  expect(names()).toEqual(['a.mp4', 'old.png']);
});

// The file is replaced after the fourth clip was added but before that edit is reported. The edit
// wins whichever way the other clock is wrong. The foreign film becomes a step of its own in the
// history: the first undo shows its single b.mp4, the second the three clips from before the last
// edit.
test.each([
  ['earlier', -HOUR],
  ['later', HOUR],
])(
  'an edit here stays, and the film from another computer is an undo away when its clock says %s',
  async (_, ahead) => {
    const { film, videoReload, videoCutChanged, names } = openStudio();
    await videoReload();
    cutAddClip(film, { name: 'b.mp4' }, 'video');
    videoCutChanged();
    await vi.runAllTimersAsync();
    const edited = ['a.mp4', 'old.png', 'b.mp4', 'b.mp4'];
    cutAddClip(film, { name: 'b.mp4' }, 'video');
    changeElsewhere(Date.now() + ahead, 'b.mp4');
    videoCutChanged();
    await videoReload();
    expect(names()).toEqual(edited);
    await vi.runAllTimersAsync();
    await videoReload();
    expect([names(), namesIn(disk.file)]).toEqual([edited, edited]);
    cutUndo(film);
    expect(names()).toEqual(['b.mp4']);
    cutUndo(film);
    expect(names()).toEqual(edited.slice(0, 3));
  },
);

// The loop lets 0, 500 and 1000 ms pass after its reloads, so the studio meets its own saves at
// different stages. The backup is the film of two clips from before these edits. Taking it, or an
// own save, for somebody else's film would change the names or raise a warning.
test('own saves, a reopened studio and an older film from a backup change nothing that is shown', async () => {
  const first = openStudio();
  await first.videoReload();
  const old = disk.file;
  for (let n = 0; n < 3; n++) {
    cutAddClip(first.film, { name: 'b.mp4' }, 'video');
    first.videoCutChanged();
    await first.videoReload();
    await vi.advanceTimersByTimeAsync(n * 500);
  }
  const next = openStudio();
  await next.videoReload();
  await vi.advanceTimersByTimeAsync(2000);
  disk.file = old;
  await next.videoReload();
  const edited = ['a.mp4', 'old.png', 'b.mp4', 'b.mp4', 'b.mp4'];
  expect([first.names(), next.names()]).toEqual([edited, edited]);
  expect(document.querySelector('.toast-warn')).toBeNull();
});

test('a film that was emptied comes back by undo, though its window was closed meanwhile', async () => {
  const first = openStudio();
  await first.videoReload();
  cutStep(first.film, () => first.film.cut.clips.splice(0));
  first.videoCutChanged();
  await vi.advanceTimersByTimeAsync(2000);
  const next = openStudio();
  await next.videoReload();
  // The entries are worked out from left to right: the names before the undo, its answer, and the
  // names after it.
  expect([next.names(), cutUndo(next.film), next.names()]).toEqual([[], true, ['a.mp4', 'old.png']]);
  next.videoCutChanged();
  await vi.advanceTimersByTimeAsync(2000);
  // Somebody else's film has no steps of this one.
  disk.file = JSON.stringify({ ...JSON.parse(montageOf('b.mp4')), changedAt: Date.now() + 1 });
  const last = openStudio();
  await last.videoReload();
  expect([last.names(), last.film.redo]).toEqual([['b.mp4'], []]);
});

// The storage refuses any text longer than the one it holds, so the montage with a third clip
// doesn't fit. storePrefs notices by reading back, drops this film's copy and stores the shorter
// rest. Had the copy with two clips stayed, the next studio could have preferred it to the file.
test('a full storage keeps no old montage that would be written over the film', async () => {
  const first = openStudio();
  await first.videoReload();
  first.videoSavePrefs();
  const real = localStorage;
  const setItem = (key: string, text: string) => {
    if (text.length > (real.getItem(key)?.length ?? 0)) throw new Error('Quota exceeded');
    real.setItem(key, text);
  };
  vi.stubGlobal('localStorage', { getItem: (key: string) => real.getItem(key), setItem });
  cutAddClip(first.film, { name: 'b.mp4' }, 'video');
  first.videoCutChanged();
  await vi.runAllTimersAsync();
  const next = openStudio();
  await next.videoReload();
  expect(next.names()).toEqual(['a.mp4', 'old.png', 'b.mp4']);
});

// The storage is put back to its state after the first addition, with three clips, while the file
// has four. The second that passes before each addition gives the two versions different times.
// Saving the choices before the reload must not make the older copy look newer.
test('after a crash the file wins over an older copy in the window’s storage', async () => {
  const first = openStudio();
  await first.videoReload();
  const add = async () => {
    vi.advanceTimersByTime(1000);
    cutAddClip(first.film, { name: 'b.mp4' }, 'video');
    first.videoCutChanged();
    await vi.runAllTimersAsync();
  };
  await add();
  const writtenDown = { ...localStorage };
  await add();
  Object.assign(localStorage, writtenDown);
  const next = openStudio();
  next.videoSavePrefs();
  await next.videoReload();
  await vi.runAllTimersAsync();
  expect([next.names(), namesIn(disk.file)]).toEqual(Array(2).fill(['a.mp4', 'old.png', 'b.mp4', 'b.mp4']));
});

// The lengths are 5 for the video, from its listing, and 3 for the photo. Once a file is away they
// can't be taken from a listing, and with the storage cleared the new studio has only the saved
// film to get them from.
test.each([
  ['a video', { videos: ['b.mp4'] }],
  ['a photo', { photos: [] }],
  ['every file', { videos: [], photos: [] }],
])('while %s is away its clip stays in the film with its length, after a restart too', async (_, change) => {
  const lengths = ({ film }: ReturnType<typeof openStudio>) => cutLayout(film).clips.map(({ len }) => len);
  const missing = ({ film }: ReturnType<typeof openStudio>) =>
    film.cut.clips.filter((clip) => cutIsMissing(film, clip)).length;
  const { videos, photos } = disk;
  const first = openStudio();
  await first.videoReload();
  expect([lengths(first), missing(first)]).toEqual([[5, 3], 0]);
  Object.assign(disk, change);
  await first.videoReload();
  await vi.runAllTimersAsync();
  localStorage.clear();
  const next = openStudio();
  await next.videoReload();
  for (const studio of [first, next]) {
    expect([studio.names(), lengths(studio)]).toEqual([
      ['a.mp4', 'old.png'],
      [5, 3],
    ]);
    expect(missing(studio)).toBeGreaterThan(0);
  }
  // The first arrays were replaced, not changed, so they still name all the files.
  Object.assign(disk, { videos, photos });
  await next.videoReload();
  expect(missing(next)).toBe(0);
});

// The rejection must not escape from videoReload either, or the await would fail the test. The
// list comes out empty, but the clips that refer to its files stay.
test.each(['videoList', 'mediaList'])('a failed %s drops nothing', async (list) => {
  bridge[list] = () => Promise.reject(new Error('No folder'));
  const studio = openStudio();
  await studio.videoReload();
  expect(studio.names()).toEqual(['a.mp4', 'old.png']);
});

// The first reload gets a list without a.mp4, and gets it only after 100 ms, when the second one
// is long done. Its late answer must change nothing; its promise still settles, with that of the
// newer reload.
test('the answer of an overtaken reload is ignored', async () => {
  const { videoList } = bridge;
  const without = { ...((await videoList?.()) as object), items: [fileOf('b.mp4')] };
  bridge.videoList = () => new Promise((answer) => setTimeout(answer, 100, without));
  const studio = openStudio();
  const overtaken = studio.videoReload();
  Object.assign(bridge, { videoList });
  await studio.videoReload();
  await vi.advanceTimersByTimeAsync(100);
  await overtaken;
  expect(studio.names()).toEqual(['a.mp4', 'old.png']);
});

// /trip is later than /old. /bare is later still but has no clips, and /elsewhere/film, the latest
// of all and no sibling of /studio, is passed over too.
test('a film that is opened empty knows the chat of the project whose film was cut last', async () => {
  const films: Record<string, object> = {
    '/old': { clips: [{ name: 'a.mp4' }], changedAt: 1 },
    '/trip': { clips: [{ name: 'a.mp4' }], changedAt: 2 },
    '/bare': { clips: [], changedAt: 3 },
    '/elsewhere/film': { clips: [{ name: 'a.mp4' }], changedAt: 4 },
  };
  bridge.videoLoadCut = async (studio = '') => {
    // The studio's own film, an empty one, is read at once and the others 100 ms later, which
    // leaves time to start a second reload while the search is still under way.
    if (studio !== '/studio') await new Promise((answer) => setTimeout(answer, 100));
    return { ok: true, text: JSON.stringify(films[studio] ?? {}) };
  };
  const chats = chatsOf('codex');
  // The list of chats is shared by the module, so it is emptied in place for whatever runs next.
  onTestFinished(() => void chats.splice(0));
  for (const studio of Object.keys(films))
    chats.push({ ...newChatObject('codex', 1), title: `Chat of ${studio}`, studio });
  const { film, videoReload } = openStudio();
  // A folder that the section makes for itself has it read the library a second time.
  void videoReload();
  await vi.advanceTimersByTimeAsync(0);
  // Reads lastFilm at the moment the second reload settles: its caller must find the title there
  // already, and not have to wait for the overtaken one.
  const shown = videoReload().then(() => film.lastFilm);
  await vi.advanceTimersByTimeAsync(100);
  expect(await shown).toBe('Chat of /trip');
});
