// @vitest-environment happy-dom
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { cutAddClip, cutRemove } from '../../shared/montage/edits.ts';
import { cutStep, cutUndo } from '../../shared/montage/history.ts';
import { caption, clip, clipOf, filmOf, lane, sound, sources } from '../../shared/montage/testing/film.ts';
import { openDialog } from '../base/dialog.ts';
import { setUiLang, t } from '../base/i18n.ts';
import { stubMicrophone } from '../voice/testing/microphone.ts';
import type { TimelineHost } from './host.ts';
import { VTL_DRAG_TYPE, videoAiApply, videoPaintTimeline, videoTimelineHead, vtlSrcBar } from './index.ts';
import { vtlTrackPlay } from './listen.ts';
import { vtlRangeQuote } from './range-bar.ts';
import { vtlSilenceCut } from './silence.ts';
import { viewOf } from './view.ts';
import { vtlRecord } from './voice-record.ts';

/**
 * Selections are plain records of lane and id, so this one serves both to select clip A and to
 * compare with what was selected.
 */
const A = { track: 'v', id: 'A' };
let closing: AbortController;

beforeAll(() => void setUiLang('en'));
// An aborted controller can't be used again, so each test gets a new one before it opens a
// timeline.
beforeEach(() => {
  closing = new AbortController();
});
afterEach(() => {
  // Ends what hangs on the signal, such as listeners, before the elements go. A timeline of an
  // earlier test would otherwise still answer keys on the shared document.
  closing.abort();
  document.body.replaceChildren();
});

/** A painted timeline, 1000 pixels wide, in a section that does nothing but paint it again. */
function open(raw: object, bridge: object = {}, player?: HTMLVideoElement) {
  // Stands in for each bridge method that a test doesn't give: the call resolves to null, so
  // painting can ask for posters or strips without a failure.
  const nothing = async () => null;
  Object.assign(window, {
    sundrel: new Proxy(bridge, { get: (own, name) => Reflect.get(own, name) ?? nothing }),
  });
  // Taken out once, because `closing` is replaced before the next test and `live` must keep
  // judging by the signal of its own.
  const { signal } = closing;
  const sheet = document.body.appendChild(document.createElement('div'));
  const container = sheet.appendChild(document.createElement('div'));
  const film = {
    ...filmOf(raw),
    ...{ studio: '/studio', dirs: { video: '/v' }, ffmpeg: true, running: new Map(), tool: 'select' },
    ...{ posters: new Map(), thumbs: new Map(), awayTitles: {} },
  };
  // `host` is named in here before it exists. That works since these functions run only after the
  // Proxy below has been made.
  const own = {
    ...{
      studio: { sheet, stage: sheet, signal },
      film,
      live: () => !signal.aborted,
      container: () => container,
    },
    windows: () => [host],
    sourcePlayer: () => player,
    // Paints and nothing more, so a test sees an edit in the elements right after this call.
    videoCutChanged: () => videoPaintTimeline(host),
    videoLabel: ({ name }: { name: string }) => name,
    progSeek: (time: number) => Object.assign(film.prog, { T: time }),
  };
  // Members not listed above answer as functions that do nothing. The Proxy has no `set` trap, so
  // what a test assigns to `host` lands in `own` and is found from then on.
  const host = new Proxy(own, {
    get: (target, name) => Reflect.get(target, name) ?? (() => undefined),
  }) as unknown as TimelineHost;
  videoPaintTimeline(host);
  // The scroll area exists only after a first paint, and happy-dom does no layout, so its width is
  // fixed by hand. The second paint then draws with 1000 pixels.
  const scroll = container.querySelector('.tl-scroll') as HTMLElement;
  Object.defineProperty(scroll, 'clientWidth', { value: 1000 });
  videoPaintTimeline(host);
  return {
    host,
    film: host.film,
    scroll,
    // Searches anew at each call, as a paint may have replaced elements since the last one.
    find: (selector: string) => [...sheet.querySelectorAll<HTMLElement>(selector)],
  };
}

/** Whether the timeline took the key. */
const press = (code: string, more: KeyboardEventInit = {}) =>
  !document.dispatchEvent(new KeyboardEvent('keydown', { code, key: code, cancelable: true, ...more }));
/**
 * Gives an empty string while no toast is shown, so one comparison can also prove that nothing was
 * said.
 */
const toasts = () => [...document.querySelectorAll('.toast')].map((toast) => toast.textContent).join();

// The film lasts 300 × 12 = 3600 s. At 240 pixels a second the 1000 pixels show a good 4 s from
// second 1799 on: the end of scene 150, which runs from 1788 to 1800, and the start of scene 151.
test('only what is in view is drawn, and an edit keeps the other elements', () => {
  const { host, film, scroll, find } = open({
    clips: Array.from({ length: 300 }, (_, n) => clip(`c${n}`, 12)),
  });
  film.pps = 240;
  scroll.scrollLeft = 1799 * 240;
  scroll.dispatchEvent(new Event('scroll'));
  const before = find('[data-sel]');
  expect(before.map(({ title }) => title.split(' · ')[0])).toEqual(['Scene 150', 'Scene 151']);
  // An hour of ruler marks would be far more than 30, so the ruler too is drawn for the visible
  // part.
  expect(find('.tl-ruler > span').length).toBeLessThan(30);
  // The agent's numbers count clips from 1, so 151 is the second one in view. Twice the speed
  // halves its 12 s to the 6.0 s in the title below.
  videoAiApply(host, { ops: [{ op: 'set', clip: 151, speed: 2 }] });
  host.videoCutChanged();
  // Compares the elements themselves, not their content: both must be the same objects as before
  // the edit, though the second has a new title.
  expect(find('[data-sel]').map((block, n) => block === before[n])).toEqual([true, true]);
  expect(before[1]?.title).toBe('Scene 151 · long.mp4 · 6.0 s · 2×');
});

// D begins at 14, while A and B still run to 15, and so needs a third row. E begins at 15, just
// where A ends, and takes row 0 again, but still shares its height by three because it overlaps D.
test('sounds that lie over one another share the height of their lane', () => {
  const music = [
    sound('A', 5, 10),
    sound('B', 5, 10),
    sound('C', 0, 6),
    sound('D', 14, 2),
    sound('E', 15, 3),
  ];
  const { find } = open({ clips: [clip('v', 30)], music });
  // The row and the number of rows reach the style sheet as custom properties, which can be read
  // here without any layout.
  const places = find('[data-sel^="a2:"]').map(({ style }) =>
    ['--row', '--rows'].map((name) => style.getPropertyValue(name)).join(' of '),
  );
  expect(places).toEqual(['0 of 3', '1 of 3', '0 of 1', '2 of 3', '0 of 3']);
});

test('keys count only where nothing else takes them', () => {
  const { film, find } = open({ clips: [clip('A', 10)] });
  // A field with the focus keeps the letter for typing. `press` gives false because nobody
  // prevented the default of the event.
  const field = document.body.appendChild(document.createElement('textarea'));
  field.focus();
  expect(press('KeyB')).toBe(false);
  field.remove();
  const dialog = openDialog({ title: 'A question', body: [] });
  expect(press('KeyB')).toBe(false);
  dialog.close();
  // What is pressed in a separate window, beside a house for one, is none of this film's.
  const elsewhere = { document: document.implementation.createHTMLDocument() } as Window;
  expect(press('KeyB', { view: elsewhere })).toBe(false);
  // Three keys with nothing to do: no shortcut names Alt, and both copying and removing need a
  // selection, of which there is none yet. They must stay with the page.
  expect([press('KeyB', { altKey: true }), press('KeyC', { ctrlKey: true }), press('Delete')]).toEqual([
    false,
    false,
    false,
  ]);
  // The focus on a slider of the timeline itself doesn't stop its keys, unlike the one of the
  // Properties further down.
  find('.slider')[0]?.focus();
  // End goes to 10 − 1/30, where O sets the out mark. Home goes back to 0, and R takes the range
  // tool, so that Escape has a tool to leave.
  for (const code of ['End', 'KeyO', 'Home', 'KeyR']) press(code);
  press('ArrowRight', { shiftKey: true });
  press('KeyI');
  // Leaves the range tool and nothing else. `leaveTool` stands before `marksOff` in the table, so
  // the marks survive this first Escape.
  press('Escape');
  expect([film.tool, film.range]).toEqual(['select', { a: 1, b: 10 - 1 / 30 }]);
  film.range = { a: 1, b: 3 };
  // Nothing is selected, so Delete takes the range. It removes seconds 1 to 3, closes the hole and
  // clears the range.
  press('Delete');
  expect([sources(film), film.range, toasts()]).toEqual(['0-1, 3-10', null, 'Cut out 2.0 s']);
  // A slider of the Properties keeps its arrows, and leaves the undo to the film.
  const slider = document.createElement('input');
  document.body.append(Object.assign(slider, { type: 'range', className: 'vid-slide-range' }));
  slider.focus();
  // The arrow stays with the slider, as it changes its value. Ctrl+Z is taken all the same, and
  // brings the cut piece back.
  expect([press('ArrowRight'), press('KeyZ', { ctrlKey: true }), sources(film)]).toEqual([
    false,
    true,
    '0-10',
  ]);
  slider.remove();
});

// `there` was opened last and would get the keys by that alone. Its sheet now lies in another
// document, so a key without a view of that document goes to `here`.
test('the keys go to the film in the window where they are pressed, also when the last click was in another', () => {
  const here = open({ clips: [clip('A', 10)] });
  const there = open({ clips: [clip('B', 10)] });
  const separate = document.implementation.createHTMLDocument();
  separate.body.append(there.host.studio.sheet);
  press('KeyB');
  expect([here.film.tool, there.film.tool]).toEqual(['blade', 'select']);
  // The `view` of the event tells the window. With it the key reaches the film whose sheet lies in
  // that document, and the other one keeps its blade.
  press('KeyR', { view: { document: separate } as Window });
  expect([here.film.tool, there.film.tool]).toEqual(['blade', 'range']);
});

// B lies at 4 to 14 in the film, so at 9 its first 5 s are cut off and its file starts at 5. It
// moves up to 4, and the playhead goes along to the new start. There W finds nothing behind the
// playhead to keep apart, and 5-10 stays whole.
test('a clip cut off at the playhead takes the playhead along', () => {
  const { film } = open({ clips: [clip('A', 4), clip('B', 10)] });
  film.prog.T = 9;
  for (const code of ['KeyQ', 'KeyW']) press(code);
  expect([sources(film), film.prog.T]).toEqual(['0-4, 5-10', 4]);
});

// At second 1 the film still runs, so the picture goes on the lane above. At 4, exactly the end,
// nothing lies below it any more, and it is added to the main lane: two clips, still one above.
test('a picture that is put behind the last scene becomes the next one, as the film would end before it', () => {
  const { film, find } = open({ clips: [clip('A', 4)] });
  const put = (time: number) => {
    film.prog.T = time;
    // The button carries its words either as label or as title, so both are searched.
    find(
      '[aria-label="Put a video or photo at the playhead"], [title="Put a video or photo at the playhead"]',
    )[0]?.click();
    document.querySelector<HTMLElement>('.media-menu .menu-row')?.click();
    return [film.cut.clips.length, film.cut.over.length];
  };
  expect([put(1), put(4)]).toEqual([
    [1, 1],
    [2, 1],
  ]);
});

// The first photo stands at the playhead, at 1, and lasts 3 s, so the second begins at 4.
test('photos of the computer that are picked for a lane stand there one behind the other, as one step', async () => {
  const { host, film, find } = open({ clips: [clip('A', 20)] });
  const photos = ['one.jpg', 'two.jpg'].map((name) => ({ kind: 'image', name }));
  // Takes the place of the file dialog, and answers with two photos at once.
  host.videoImport = async () => photos;
  film.prog.T = 1;
  find('.tl-head[data-lane="v2"] [aria-label="Put a video or photo at the playhead"]')[0]?.click();
  // The last row of the menu is the one that asks for files of the computer, behind the files
  // already known.
  [...document.querySelectorAll<HTMLElement>('.media-menu .menu-row')].at(-1)?.click();
  await vi.waitFor(() =>
    expect(film.cut.over.map(({ name, at }) => [name, at])).toEqual([
      ['one.jpg', 1],
      ['two.jpg', 4],
    ]),
  );
  // Both photos came with one choice, so one Undo must take both back.
  expect(film.hist.length).toBe(1);
});

test('Shift makes another shortcut only where one names it', () => {
  const { film } = open({ clips: [clip('A', 4), clip('B', 4)] });
  // `Shift+A` is named in the table and wins over `A`, so the two presses give two tools.
  const tools = [{}, { shiftKey: true }].map((held) => press('KeyA', held) && film.tool);
  film.sel = A;
  // Removes A and lets B move up. The Undo and the Redo after it come back to the same film, which
  // shows that Ctrl+Shift+Z isn't read as one more Undo.
  press('Delete', { shiftKey: true });
  const closed = sources(film);
  press('KeyZ', { ctrlKey: true });
  press('KeyZ', { ctrlKey: true, shiftKey: true });
  film.prog.T = 1;
  // No entry names `Shift+S`, so the press counts as S and splits the remaining clip at 1.
  press('KeyS', { shiftKey: true });
  expect([tools, closed, sources(film)]).toEqual([['fwd', 'fwd1'], '0-4', '0-1, 1-4']);
});

// The panel must be painted after both changes. Painted between them, it would look for a clip at
// the old place, or still show A.
test('after a press beside the clips the panels look for their clip at the new place of the playhead', () => {
  const { host, film, find } = open({ clips: [clip('A', 4), clip('B', 4)] });
  const seen: unknown[] = [];
  film.sel = A;
  Object.assign(host, {
    progScrub: (time: number) => Object.assign(film.prog, { T: time }),
    videoPaintPanel: () => seen.push([film.prog.T, film.sel]),
  });
  // The lanes begin 12 pixels from the left, so this point is second 5 at any zoom.
  const pointer = { bubbles: true, buttons: 1, clientX: 12 + 5 * film.pps };
  find('.tl-ruler')[0]?.dispatchEvent(new PointerEvent('pointerdown', pointer));
  document.dispatchEvent(new PointerEvent('pointerup', pointer));
  // Exactly one paint is expected, already with the new time and without a selection.
  expect(seen).toEqual([[5, null]]);
});

// The playhead lies above the clip and gets the press first. Whether it was a click is known only
// at the release: 0 pixels of travel hand it on to the clip, 40 make it a scrub.
test.each([
  ['a click on the playhead is one on the clip below it', 0, 'A'],
  ['a drag of the playhead selects nothing', 40, undefined],
])('%s', (_, travel, selected) => {
  const { film, find } = open({ clips: [clip('A', 4)] });
  const [head, block] = [find('.tl-playhead'), find('[data-sel]')].map(([first]) => first);
  // The order counts: the playhead on top, the clip below. Without a layout the document can't
  // find this by itself.
  document.elementsFromPoint = () => [head, block] as Element[];
  // Deletes the property that was set on the document itself, so later tests aren't given these
  // elements.
  onTestFinished(() => void Reflect.deleteProperty(document, 'elementsFromPoint'));
  const pointer = (type: string, clientX: number) =>
    new PointerEvent(type, { bubbles: true, buttons: 1, clientX });
  head?.dispatchEvent(pointer('pointerdown', 100));
  document.dispatchEvent(pointer('pointermove', 100 + travel));
  document.dispatchEvent(pointer('pointerup', 100 + travel));
  expect(film.sel?.id).toBe(selected);
});

// Holds the difference between two drags of the same playhead: after a click has put it on the
// selected clip, a drag means the clip. Once it has moved by itself, a drag means the playhead.
test('on a selected clip the playhead gives way to the clip only where the click has put it', () => {
  const { film, find } = open({ clips: [clip('A', 4)] });
  const [head, block] = [find('.tl-playhead'), find('[data-sel]')].map(([first]) => first);
  document.elementsFromPoint = () => [head, block] as Element[];
  onTestFinished(() => void Reflect.deleteProperty(document, 'elementsFromPoint'));
  // Without a third argument the pointer ends where it began, so the same helper makes a click.
  function drag(target: Element | undefined, from: number, to = from) {
    const pointer = { bubbles: true, buttons: 1 };
    target?.dispatchEvent(new PointerEvent('pointerdown', { ...pointer, clientX: from }));
    for (const type of ['pointermove', 'pointerup'])
      document.dispatchEvent(new PointerEvent(type, { ...pointer, clientX: to }));
    return lane(film);
  }
  const clicked = drag(block, 100);
  // Takes the playhead away from where the click has put it, as playing would do. The next drag
  // must therefore scrub and leave the clip at 0-4.
  film.prog.T += 1;
  const scrubbed = drag(head, 140, 400);
  // A plain click on the playhead goes to the clip below, and so puts the playhead there by a
  // click again. The same drag as before now moves the clip.
  drag(head, 140);
  expect([film.sel, clicked, scrubbed]).toEqual([A, 'A 0-4', 'A 0-4']);
  expect(drag(head, 140, 400)).not.toBe('A 0-4');
});

// Moved to 20, the clip still plays the same 10 s and is cut there: 2.15 s, then 6.15 s, which is
// 10 less the 1.7 s taken out. Trimmed, it plays other seconds than those searched, and the answer
// no longer fits it.
test.each([
  ['moved', { gap: 20 }, 'A 20-22.15, + 22.15-28.3', 'Pauses cut out: 1, 1.7 s in all'],
  ['trimmed', { from: 1 }, 'A 0-9', 'The piece changed during the search. Nothing was cut'],
])('a clip that was %s while its pauses were searched', async (_, change, after, said) => {
  // Changes the clip inside the call, so the change surely falls between the question and the
  // answer.
  const videoSilences = async () => {
    Object.assign(clipOf(film, 'A'), change);
    return { ok: true, list: [[2, 4]] };
  };
  const { host, film } = open({ clips: [clip('A', 10)] }, { videoSilences });
  await vtlSilenceCut(host, A);
  // Also looks at the busy mark, which must be gone on both ways out.
  expect([lane(film), toasts(), film.silBusy]).toEqual([after, said, '']);
});

// A lies at 0-4, B at 4-8 and C at 8-12, so the range from 7 to 9 takes the last second of B and
// the first of C. C runs backwards, which is why its seconds go from 4.00 down to 3.00.
test('the agent is told what lies in the range, and its snapshot follows the selection and the playhead', async () => {
  const videoSaveTimeline = vi.fn();
  const { host } = open(
    {
      clips: [clip('A', 4), clip('B', 4), clip('C', 4, { fx: { rev: true } })],
      texts: [caption('two\nlines', 8, 1)],
      voice: [sound('s', 5, 9, { from: 1 })],
      over: [clip('o', 20)],
    },
    { videoSaveTimeline },
  );
  // The voice starts at 5 with second 1 of its file, so 7 to 9 in the film is 3 to 5 in the file.
  // The heading is left out by `slice(1)`, and the line break of the caption has become a space.
  expect(vtlRangeQuote(host, { a: 7, b: 9 }).split('\n').slice(1)).toEqual([
    'clip 2, the file long.mp4, its seconds 3.00 to 4.00',
    'clip 3, the file long.mp4, its seconds 4.00 to 3.00',
    'the caption "two lines"',
    'the voice "Song", its seconds 3.00 to 5.00',
    'The video files lie in the folder /v',
  ]);
  // Selecting everything comes right after the first paint, yet one snapshot is expected in all:
  // the quick changes are gathered into a single save, which names A as the selected clip.
  press('KeyA', { ctrlKey: true });
  await expect
    .poll(() => videoSaveTimeline.mock.calls.map(([, text]) => JSON.parse(text).selected))
    .toEqual([A]);
  host.film.prog.T = 2.5;
  videoTimelineHead(host);
  // The frames of a playing film don't put it off.
  host.film.prog.playing = true;
  // Calls the head every 10 ms, as playing does. If each call began the wait for the save anew,
  // the snapshot with 2.5 would not be written while the film plays.
  const frames = setInterval(videoTimelineHead, 10, host);
  onTestFinished(() => clearInterval(frames));
  await expect.poll(() => JSON.parse(videoSaveTimeline.mock.lastCall?.[1]).playhead).toBe(2.5);
});

// The first save answers `ok: false`, and no edit follows. A second attempt has to come by itself
// within the next minute of fake time.
test('an edit that found no room on the disk reaches the agents without another one', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const videoSaveTimeline = vi.fn(async (_studio: string, _text: string) => ({ ok: false }));
  const { film } = open({ clips: [clip('A', 4)] }, { videoSaveTimeline });
  await vi.advanceTimersByTimeAsync(1000);
  expect(videoSaveTimeline).toHaveBeenCalledOnce();
  // Changed without a paint. That the second snapshot holds 2.5 shows that it is built anew, not
  // sent again as it was.
  film.prog.T = 2.5;
  videoSaveTimeline.mockResolvedValue({ ok: true });
  await vi.advanceTimersByTimeAsync(60_000);
  // Exactly two: after the successful one the attempts end, though most of the minute may still be
  // left.
  expect(videoSaveTimeline).toHaveBeenCalledTimes(2);
  expect(JSON.parse(videoSaveTimeline.mock.lastCall?.[1] ?? '').playhead).toBe(2.5);
});

// The lists hold the oldest file first, so the highest number has to lead. The picture lane shows
// 35 clips, the film and 22 photos, with one row for the computer's files: 59. The sound lanes
// have 42 sounds and that row: 43.
test('the menus offer every file, the newest first, and a lane the sounds of its kind before others', () => {
  const { film, find } = open({});
  const files = (count: number, kind = '') =>
    Array.from({ length: count }, (_, n) => ({
      name: `${kind}${n}`,
      path: '',
      title: '',
      duration: 0,
      kind,
    }));
  Object.assign(film, {
    items: [...files(35, 'clip'), { name: 'film', path: '', meta: { kind: 'montage' } }],
    photos: files(22),
    music: [...files(39, 'speech'), ...files(3, 'song')],
  });
  // The last row isn't a file, so the second from the end is the last file offered.
  const offered = (lane: string) => {
    find(`.tl-head[data-lane="${lane}"] [data-act="add"]`)[0]?.click();
    const names = find('.media-menu .menu-row').map(({ textContent }) => textContent);
    return [names.length, names[0], names.at(-2)];
  };
  // Both sound lanes offer the same 42 sounds. `a1` starts with speech and ends with songs, `a2`
  // the other way round, and inside a kind the newest stays first.
  expect(['v2', 'a1', 'a2'].map(offered)).toEqual([
    [59, 'clip34', 'Photo · 0'],
    [43, 'speech38', 'song0'],
    [43, 'song2', 'speech0'],
  ]);
});

// Title and length are equal in both files, so the name of the voice is all that tells them apart.
// The file with the voice `Deep` comes second in the list, is therefore newer, and stands on top.
test('the same words in two voices are told apart in the menu of a lane', () => {
  const { film, find } = open({});
  const spoken = { path: '', title: 'Our yard', duration: 4, kind: 'speech' };
  const voices = [{ own: true }, { voice: 'x', voiceName: 'Deep' }];
  Object.assign(film, { music: voices.map((voice, n) => ({ ...spoken, ...voice, name: `${n}.mp3` })) });
  find('.tl-head[data-lane="a1"] [data-act="add"]')[0]?.click();
  const rows = find('.media-menu .menu-row').map(({ textContent }) => textContent);
  expect(rows.slice(0, 2)).toEqual(['Our yardDeep · 0:04', 'Our yardMy voice · 0:04']);
});

// The label uses the title from the metadata and not the file name `1.png`. The picture is found
// by the path, and arrives after the menu has opened, hence the wait.
test('a menu shows the photos, with the name that the person knows', async () => {
  const { film, find } = open({});
  Object.assign(film, {
    photos: [{ name: '1.png', path: '/1.png', meta: { title: 'Beach' } }],
    thumbs: new Map([['/1.png', 'data:,1']]),
  });
  find('.tl-head[data-lane="v2"] [data-act="add"]')[0]?.click();
  expect(find('.media-menu .menu-row').at(-2)?.textContent).toBe('Photo · Beach');
  await vi.waitFor(() =>
    expect(find('.media-menu .menu-row img').map((photo) => photo.getAttribute('src'))).toEqual(['data:,1']),
  );
});

// The browser counts quick clicks in `detail`. The marker toggles, so if the second click counted,
// it would take away the marker that the first one set.
test('a double click on a tool counts once, but undoes two steps', () => {
  const { film, find } = open({});
  const doubleClick = (act: string) => {
    for (const detail of [1, 2])
      find(`[data-act="${act}"]`)[0]?.dispatchEvent(new MouseEvent('click', { detail }));
  };
  doubleClick('mark');
  expect(film.cut.marks).toHaveLength(1);
  // A second step for the two undos to take back: the first restores `vn`, the second removes the
  // marker.
  cutStep(film, () => film.cut.vn++);
  doubleClick('undo');
  expect([film.cut.marks, film.cut.vn]).toEqual([[], 1]);
});

// Typed words aren't a step of their own until they are settled, so they are held in `film.typed`
// while other edits come in.
test('edits that come while a caption is typed can be undone to the old words', () => {
  const { host, film, find } = open({ texts: [caption('old', 0, 3)] });
  find('[data-sel="t:old"]')[0]?.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  const field = find('.vtl-text-edit')[0] as HTMLTextAreaElement;
  field.value = 'new words';
  field.dispatchEvent(new Event('input'));
  // An edit of the agent while the field is open. It must neither close the field nor lose the
  // words typed so far.
  videoAiApply(host, { ops: [{ op: 'mark', at: 1 }] });
  // In another window on the film.
  cutStep(film, () => film.cut.marks.pop());
  const words = () => film.cut.texts[0]?.text;
  const typed = film.typed?.text;
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  const steps = [typed, words()];
  // Goes back as far as the history reaches. Three steps lie there, and the old words are back
  // after the first, so the typing can be undone without undoing the other two edits first.
  while (cutUndo(film)) steps.push(words());
  expect(steps).toEqual(['new words', 'new words', 'old', 'old', 'old']);
});

// The player is handed to `open`, so `sourcePlayer` gives the same element whose time is set by
// hand below.
test('pieces marked in the Source view go into the film one after the other', () => {
  const player = document.createElement('video');
  const { host, film, find } = open({ clips: [clip('A', 10)] }, {}, player);
  const videoLeaveSource = vi.fn();
  Object.assign(host, { videoLeaveSource });
  Object.assign(film, { source: true, cur: '/v/long.mp4', prog: { T: 4 } });
  const bar = vtlSrcBar(host, { name: 'long.mp4', path: '/v/long.mp4' });
  const put = bar.querySelector('[data-act="putLine"]') as HTMLButtonElement;
  player.currentTime = 12;
  press('KeyI');
  // One mark makes no piece yet. The button waits for the second.
  expect(put.disabled).toBe(true);
  player.currentTime = 20.5;
  press('KeyO');
  put.click();
  expect([sources(film), film.hist.length, film.srcIO, film.range]).toEqual([
    '0-4, 12-20.5, 4-10',
    1,
    null,
    undefined,
  ]);
  // The playhead now stands behind the first piece, at 4 + 8.5 = 12.5, so this one follows it
  // instead of landing in front.
  player.currentTime = 30;
  press('KeyI');
  player.currentTime = 32;
  press('KeyO');
  put.click();
  expect(sources(film)).toBe('0-4, 12-20.5, 30-32, 4-10');
  // What is put after an Undo takes the place of what that took out.
  press('KeyZ', { ctrlKey: true });
  press('KeyZ', { ctrlKey: true });
  // The two undos bring back the playhead as well as the clip. Left at 14.5, it would point beyond
  // the film of 10 s.
  expect([sources(film), film.prog.T]).toEqual(['0-10', 4]);
  // Neither the two pieces nor their undos may leave the Source view, as the person is still
  // picking from this video.
  expect(videoLeaveSource).not.toHaveBeenCalled();
  // Any other edit shows what it changes.
  find('.tl-head[data-lane="v"] [data-act="mute"]')[0]?.click();
  // Muting a lane isn't done from the source video, so the view goes back to the film for it.
  expect([film.cut.mute.v, videoLeaveSource.mock.calls.length]).toEqual([true, 1]);
  // So does an Undo, in place of the film as it was built before.
  film.cur = '/v/film.mp4';
  film.items = [...film.items, { name: 'film.mp4', path: '/v/film.mp4', meta: { kind: 'montage' } } as never];
  press('KeyZ', { ctrlKey: true });
  // With a built film in the monitor an Undo leaves it too, since that file still shows the state
  // before: the count goes from 1 to 2.
  expect([film.cut.mute.v, videoLeaveSource.mock.calls.length]).toEqual([false, 2]);
});

// The lane is heard to the end of its last piece, 8 + 4 = 12, across the hole between the two.
test('a lane is listened to from the playhead, or from its start when that lies off its pieces', async () => {
  const { host, film } = open({ music: [sound('m', 2, 3), sound('n', 8, 4)] });
  film.prog.T = 4.9;
  await vtlTrackPlay(host, 'a2');
  expect([film.prog.T, film.listen, film.cut.solo]).toEqual([2, { id: 'a2', end: 12, solo: '' }, 'a2']);
});

// The photo lasts 3 s and is dropped at second 0. Alone it pushes A back. With Alt it takes A's
// place and its full 4 s. With Ctrl it covers the first 3 s, and of A the last second remains.
test.each([
  ['alone', {}, '0-3, 0-4, 0-4'],
  ['with Alt', { altKey: true }, '0-4, 0-4'],
  ['with Ctrl', { ctrlKey: true }, '0-3, 3-4, 0-4'],
])('a photo of the bin dropped on a clip %s', (_, held, after) => {
  const { film, find } = open({ clips: [clip('A', 4), clip('B', 4)] });
  // Without a layout all edges would be 0. A lower edge of 66 puts the drop at height 30 inside
  // the lane.
  Object.assign(find('.tl-lane[data-lane="v"]')[0] ?? {}, { getBoundingClientRect: () => ({ bottom: 66 }) });
  const dataTransfer = { types: [VTL_DRAG_TYPE], getData: () => '{"kind":"image","name":"cat.png"}' };
  const drop = Object.assign(new Event('drop', { bubbles: true }), {
    clientX: 12,
    clientY: 30,
    dataTransfer,
  });
  // Sent to the clip and left to bubble, so the lane gets it as it would in a browser. The held
  // key is added to the same event.
  find('[data-sel="v:A"]')[0]?.dispatchEvent(Object.assign(drop, held));
  expect([sources(film), film.cut.clips[0]?.name, film.hist.length]).toEqual([after, 'cat.png', 1]);
});

// Dropped 6 pixels behind the end of A. With the magnet on, the clip joins A, and its gap is 0
// instead of those few pixels in seconds.
test('the magnet takes a clip of the bin that is dropped a little behind the last one', () => {
  const { film, find } = open({ clips: [clip('A', 4)] });
  Object.assign(film, { magnet: true });
  const lane = find('.tl-lane[data-lane="v"]')[0] as HTMLElement;
  lane.getBoundingClientRect = () => ({ bottom: 66 }) as DOMRect;
  const dataTransfer = { types: [VTL_DRAG_TYPE], getData: () => '{"kind":"image","name":"cat.png"}' };
  const drop = new Event('drop', { bubbles: true });
  lane.dispatchEvent(Object.assign(drop, { clientX: 12 + 4 * film.pps + 6, clientY: 30, dataTransfer }));
  expect(film.cut.clips.map(({ name, gap }) => [name, gap])).toEqual([
    ['long.mp4', 0],
    ['cat.png', 0],
  ]);
});

// Opening a timeline makes it the one that gets the keys. Painting another one again must not
// change that, so B still goes to `other`.
test('the keys act on the film in which the person pressed last, whichever is painted', () => {
  const one = open({ clips: [clip('A', 4)] });
  const other = open({ clips: [clip('B', 4)] });
  const tools = () => [one.film.tool, other.film.tool];
  one.host.videoCutChanged();
  press('KeyB');
  expect(tools(), 'the one just opened').toEqual(['select', 'blade']);
  // A press with the right button counts too, although it scrubs nothing. After it the keys belong
  // to `one`, even when `other` is painted later.
  one.find('.tl-ruler')[0]?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, button: 2 }));
  other.host.videoCutChanged();
  press('KeyR');
  expect(tools()).toEqual(['range', 'blade']);
});

// Each host lists both windows, so either can find out which was pressed last, and the snapshot
// must hold that one's playhead: 1 for the first, 2 for the second.
test('agents read the playhead of the window on the film in which the person pressed last', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const videoSaveTimeline = vi.fn(async (_studio: string, _text: string) => ({ ok: true }));
  const one = open({}, { videoSaveTimeline });
  const other = open({}, { videoSaveTimeline });
  const hosts = [one.host, other.host];
  for (const [at, host] of hosts.entries()) {
    host.film.prog.T = at + 1;
    Object.assign(host, { windows: () => hosts });
  }
  // Goes back to the first window at the end, to show that the last press decides, not the first
  // press or the order of the list.
  for (const at of [0, 1, 0]) {
    hosts[at]?.studio.sheet.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    // Forgets saves of the round before, so what is compared below was written after this press.
    videoSaveTimeline.mockClear();
    // An agent's job paints every window anew.
    for (const host of hosts) host.videoCutChanged();
    await vi.runAllTimersAsync();
    const told = videoSaveTimeline.mock.calls.map(([, text]) => JSON.parse(text).playhead);
    // Compared as sets, because both windows may save. However many snapshots come, they must all
    // tell the same playhead.
    expect(new Set(told)).toEqual(new Set([at + 1]));
  }
});

/** Drags a part of a block through these seconds, and lets go at the last. `meanwhile` comes right before that. */
function drag(
  { film, find }: ReturnType<typeof open>,
  part: string,
  seconds: number[],
  meanwhile: () => void,
) {
  // Found once, before the press. The later events go to the document, as a drag is followed there
  // and the block may be painted anew meanwhile.
  const block = find(part)[0];
  const pointer = (type: string, second = 0) =>
    (type === 'pointerdown' ? block : document)?.dispatchEvent(
      new PointerEvent(type, { bubbles: true, buttons: 1, clientX: 12 + second * film.pps }),
    );
  pointer('pointerdown', seconds[0]);
  for (const second of seconds.slice(1)) pointer('pointermove', second);
  meanwhile();
  return {
    // Allows a further move after `meanwhile`, to see whether a drag goes on once the film has
    // changed under it.
    move: (second: number) => pointer('pointermove', second),
    end: (type: string) => pointer(type, seconds.at(-1)),
  };
}

// The range is marked first and a clip pressed afterwards. B lies outside seconds 1 to 3, so
// Delete means B, and the range stays. A is crossed by both marks, so Delete cuts 2 s out of it
// and the range is used up.
test.each([
  ['a clip elsewhere that was selected since is removed', 'B', '0-10, 0-5', true],
  ['one that the lines cross is cut there', 'A', '0-1, 3-10, 0-4, 0-5', false],
])('with a marked range, %s', (_, id, after, hasRange) => {
  const timeline = open({ clips: [clip('A', 10), clip('B', 4), clip('C', 5)] });
  const { film } = timeline;
  film.range = { a: 1, b: 3 };
  drag(timeline, `[data-sel="v:${id}"]`, [0], () => {}).end('pointerup');
  press('Delete');
  // The key is held a little long.
  press('Delete', { repeat: true });
  // The repeated press must do nothing. In the first case the range is still there, and a second
  // Delete would cut it out of A.
  expect([sources(film), !!film.range]).toEqual([after, hasRange]);
});

// The second press holds Ctrl and adds C to B. Both lie outside the range, so one Delete removes
// both and A keeps its 10 s.
test('with a marked range, clips elsewhere that were selected together since are removed', () => {
  const { film, find } = open({ clips: [clip('A', 10), clip('B', 4), clip('C', 5)] });
  film.range = { a: 1, b: 3 };
  for (const id of ['B', 'C'])
    find(`[data-sel="v:${id}"]`)[0]?.dispatchEvent(
      new PointerEvent('pointerdown', { bubbles: true, ctrlKey: true }),
    );
  press('Delete');
  expect(sources(film)).toBe('0-10');
});

// A is removed right before the release and leaves a hole, so B stays at 4-8. The drags move C by
// 6 s and the edge of B by −2 s. In the third case the dragged clip is gone, and the release
// changes nothing.
test.each([
  ['a clip that is moved', '[data-sel="v:C"]', [9, 15], 'B 4-8, C 14-18'],
  ['the edge of a clip', '[data-sel="v:B"] [data-part="right"]', [8, 6], 'B 4-6, C 8-12'],
  ['a clip that the edit removes', '[data-sel="v:A"]', [1, 20], 'B 4-8, C 8-12'],
])('%s and an edit in another window cost each other nothing', (_, part, seconds, after) => {
  const section = open({ clips: [clip('A', 4), clip('B', 4), clip('C', 4)] });
  const { film } = section;
  drag(section, part, seconds, () => cutRemove(film, A)).end('pointerup');
  const seen = [lane(film)];
  // Takes back the drag and the removal one by one, so each must have its own step.
  while (cutUndo(film)) seen.push(lane(film));
  // The sets drop repeated states. In the third case the drag made no change, so two different
  // states remain instead of three.
  expect([...new Set(seen)]).toEqual([...new Set([after, 'B 4-8, C 8-12', 'A 0-4, B 4-8, C 8-12'])]);
});

// The seconds hold one value, so this is a press without travel. That alone is enough to leave the
// video for the film.
test('a press on a scene leaves the video that stands in the monitor by itself', () => {
  const section = open({ clips: [clip('A', 4)] });
  const videoLeaveSource = vi.fn();
  Object.assign(section.host, { videoLeaveSource });
  drag(section, '[data-sel="v:A"]', [1], () => undefined).end('pointerup');
  expect(videoLeaveSource).toHaveBeenCalled();
});

// The button opens and closes the field. What was typed must be kept outside the field, since
// closing removes the element.
test('the words to the agent about a range outlive a look at the film', () => {
  const { host, film, find } = open({ clips: [clip('A', 10)] });
  film.range = { a: 2, b: 5 };
  videoPaintTimeline(host);
  const ask = () => find('[data-act="range.ask"]')[0]?.click();
  const field = () => find('.tl-ask textarea')[0] as HTMLTextAreaElement;
  ask();
  field().value = 'Warmer, like evening';
  field().dispatchEvent(new Event('input'));
  ask();
  // Makes sure that the field was really gone, or the words found below would prove nothing.
  expect(field()).toBeUndefined();
  ask();
  expect(field().value).toBe('Warmer, like evening');
});

test('an empty film says where the last one is, until something stands in it', () => {
  const { host, film, find } = open({});
  const line = () => find('[data-lane="v"] .side-note').map(({ textContent }) => textContent);
  // With no earlier film known there is nothing to say, though the film is empty.
  expect(line()).toEqual([]);
  film.lastFilm = 'Trip';
  videoPaintTimeline(host);
  expect(line()).toEqual([expect.stringContaining('“Trip”')]);
  // A caption alone makes the film no longer empty, although the main lane still has no clip.
  videoAiApply(host, { ops: [{ op: 'text', text: 'Day one', at: 1 }] });
  videoPaintTimeline(host);
  expect(line()).toEqual([]);
});

// The hole of 1.5 s is 12 pixels wide at this zoom. The button must still be there, and a click on
// it moves B from 5.5 to 4.
test('a hole of a few pixels is marked, and closed there', () => {
  const { host, film, find } = open({ clips: [clip('A', 4), clip('B', 8, { from: 4, gap: 1.5 })] });
  film.pps = 8;
  videoPaintTimeline(host);
  find('.tl-gap')[0]?.click();
  expect(lane(film)).toBe('A 0-4, B 4-8');
});

// As with a clip below the playhead, a click goes to what lies under it, here the button of the
// hole from 4 to 10. A drag of 40 pixels is a scrub and must not set the button off.
test.each([
  ['a click on the playhead over the button of a gap closes the gap', 0, 'A 0-4, B 4-8'],
  ['a drag of the playhead from there closes none', 40, 'A 0-4, B 10-14'],
])('%s', (_, travel, after) => {
  const { film, find } = open({ clips: [clip('A', 4), clip('B', 8, { from: 4, gap: 6 })] });
  const [head, gap] = [find('.tl-playhead'), find('.tl-gap')].map(([first]) => first);
  document.elementsFromPoint = () => [head, gap] as Element[];
  onTestFinished(() => void Reflect.deleteProperty(document, 'elementsFromPoint'));
  const pointer = (type: string, clientX: number) =>
    new PointerEvent(type, { bubbles: true, buttons: 1, clientX });
  head?.dispatchEvent(pointer('pointerdown', 100));
  document.dispatchEvent(pointer('pointermove', 100 + travel));
  document.dispatchEvent(pointer('pointerup', 100 + travel));
  expect(lane(film)).toBe(after);
});

// At 5 pixels a second the title is 15 wide. Edges would leave no room to take hold of it, so they
// come only with the selection.
test('a title of some pixels is carried, and lengthened at its edge once it is selected', () => {
  const texts = [{ id: 'title', text: 'Our trip', at: 20, dur: 3 }];
  const section = open({ clips: [clip('A', 100)], texts });
  const { host, film, find } = section;
  film.pps = 5;
  videoPaintTimeline(host);
  expect(find('[data-sel="t:title"] .tl-edge')).toEqual([]);
  drag(section, '[data-sel="t:title"]', [21], () => {}).end('pointerup');
  // The right edge goes from 23 to 30 while the start stays at 20, which makes the length 10.
  drag(section, '[data-sel="t:title"] [data-part="right"]', [23, 30], () => {}).end('pointerup');
  expect(film.cut.texts).toMatchObject([{ at: 20, dur: 10 }]);
});

// B lies at 7-11 and plays 4-8 of its file. A drag 2 s to the left brings later pictures in: it
// now plays 6-10, in the same place.
test('the trim tool moves the picture inside a clip, and leaves the clip in its place', () => {
  const section = open({ clips: [clip('A', 4), clip('B', 8, { from: 4, gap: 3 })] });
  section.film.tool = 'trim';
  drag(section, '[data-sel="v:B"]', [9, 7], () => {}).end('pointerup');
  expect([lane(section.film), sources(section.film)]).toEqual(['A 0-4, B 7-11', '0-4, 6-10']);
});

// The clip arrives between two moves of the drag. The release keeps the fade of 2 s and makes two
// steps of it all. The cancel puts back the fade alone, so the clip and its one step remain.
test.each([
  ['pointerup', 2, 2],
  ['pointercancel', 0, 1],
])('a clip that arrives while a fade is dragged outlives its %s', (end, fade, steps) => {
  const section = open({ music: [sound('m', 0, 8)] });
  const { film } = section;
  const arrive = () => cutAddClip(film, { name: 'long.mp4' }, 'video');
  const hand = drag(section, '[data-part="fi"]', [0, 1], arrive);
  // The drag has to go on with the changed film. Had it held on to the old one, the value would
  // stay at 1.
  hand.move(2);
  hand.end(end);
  expect([film.cut.clips.length, film.cut.music[0]?.fi, film.hist.length]).toEqual([1, fade, steps]);
});

// The larger way decides what the drag means: 60 across with 5 down moves the piece and keeps the
// volume at 100. The reverse brings the volume to 0 and leaves the piece at 1.
test.each([
  ['to the side moves the piece', 60, 5, 100, false],
  ['down changes the volume', 5, 60, 0, true],
])('a drag on the volume line %s', (_way, across, down, vol, stays) => {
  const { film, find } = open({ voice: [sound('one', 1, 8)] });
  // The press goes to the volume line, the rest to the document. `share` is the part of the way
  // done so far.
  const send = (type: string, share: number) =>
    (type === 'pointerdown' ? find('[data-part="vol"]')[0] : document)?.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        buttons: 1,
        clientX: 100 + across * share,
        clientY: down * share,
      }),
    );
  send('pointerdown', 0);
  for (const share of [0.5, 1]) send('pointermove', share);
  send('pointerup', 1);
  expect([film.cut.voice[0]?.vol, film.cut.voice[0]?.at === 1]).toEqual([vol, stays]);
});

// The voices run from 1 to 4 and from 2 to 5. At 60 pixels a second the line is down from 60 to
// 300 in one stretch, with no rise at 120 or 240, where one begins and the other ends.
test('the music’s line stays down under voices that overlap', () => {
  const voice = [sound('one', 1, 3), sound('two', 2, 3)];
  const { find } = open({ voice, music: [sound('song', 0, 8)] });
  expect(find('.tl-duck path')[0]?.getAttribute('d')).toMatch(/^M-9 6L60 6L66 22L294 22L300 6L\d+ 6$/);
});

// The shape in the metadata is width by height, and is enough by itself: the nearest format is set
// without a frame or cover having been loaded.
test.each([
  [1.778, '16:9'],
  [0.563, '9:16'],
])(
  'a new film takes the shape of its first clip, %f, before any picture of it is made',
  async (shape, ratio) => {
    const { host, film } = open({ clips: [clip('A', 5)] });
    const [video] = film.items;
    Object.assign(video ?? {}, { meta: { ...video?.meta, shape } });
    videoPaintTimeline(host);
    await vi.waitFor(() => expect([film.cut.ratio, film.cut.ratioSet]).toEqual([ratio, true]));
  },
);

function paintWidePictures(): void {
  vi.stubGlobal(
    'Image',
    class {
      naturalWidth = 480;
      naturalHeight = 270;
      decode = async () => undefined;
    },
  );
  onTestFinished(() => void vi.unstubAllGlobals());
}

// Both films end with the same wide photo. The empty one takes its shape, the one that already had
// a clip keeps its 9:16.
test('a new film that begins with a wide photo is wide, and one of before stays as it was', async () => {
  paintWidePictures();
  const photo = clip('A', 5, { image: true, name: 'cat.png' });
  const shapeOf = async (before: object[]) => {
    const { host, film } = open(
      { clips: before },
      { mediaThumb: async () => ({ url: 'data:image/jpeg;base64,AA==' }) },
    );
    film.cutRead = true;
    videoPaintTimeline(host);
    // Lets the work begun by the first paint end, so that it sees the clips of before and not the
    // photo set below.
    await new Promise((painted) => setTimeout(painted));
    film.cut.clips = filmOf({ clips: [photo] }).cut.clips;
    videoPaintTimeline(host);
    // Waits for the picture itself, as the shape can't be known earlier. The further turn below
    // leaves time for an unwanted change in the second film to show.
    await vi.waitFor(() => expect(viewOf(host).stills.get('/p/cat.png')).toBeTruthy());
    await new Promise((painted) => setTimeout(painted));
    return film.cut.ratio;
  };
  expect([await shapeOf([]), await shapeOf([photo])]).toEqual(['16:9', '9:16']);
});

// The film ends where the sound `m` does, at 1770 + 30 = 1800, and not at the 3000 of the longer
// one.
test('a film of half an hour fits, and its cover gives it its shape before its frames are there', async () => {
  paintWidePictures();
  // The rest of a song under the film doesn't count.
  const raw = { clips: [clip('A', 5)], music: [sound('n', 0, 3000), sound('m', 1770, 30)] };
  // A strip that never arrives, so the shape can come from the cover alone.
  const { host, film } = open(raw, { videoStrip: () => new Promise(() => {}) });
  const [video] = film.items;
  film.posters.set(video?.path ?? '', 'data:image/jpeg;base64,AA==');
  film.fitNext = true;
  videoPaintTimeline(host);
  // The 1800 s share 976 pixels, the width less 24 for the margins: about 0.54 pixels a second.
  expect(film.pps * 1800).toBeCloseTo(1000 - 24);
  await vi.waitFor(() => expect([film.cut.ratio, film.cut.ratioSet]).toEqual(['16:9', true]));
});

// The strip has 24 pictures for 720 s, one for every 30 s. A plays only 4.6 s, too short for that
// spacing, and asks for one at 180. B, with its 600 s, makes do with the strip.
test('of a long video only a short piece asks for a picture of its own', async () => {
  const strip = { url: 'data:image/jpeg;base64,AA==', n: 24, w: 160, h: 90 };
  const videoPoster = vi.fn(async () => null);
  const clips = [clip('A', 185, { from: 180.4 }), clip('B', 600)];
  const { host, film } = open({ clips }, { videoStrip: async () => strip, videoPoster });
  const [video] = film.items;
  Object.assign(video ?? {}, { meta: { duration: 720 } });
  videoPaintTimeline(host);
  await vi.waitUntil(() => videoPoster.mock.calls.length);
  expect(videoPoster.mock.calls).toEqual([[video?.path, 180]]);
});

/** A microphone into which somebody speaks for so many seconds, whenever a recording is stopped. */
function speaking(duration: number, loudness = 0.5) {
  // The stubs replace microphone, recorder and decoder, so a recording has exactly the length
  // given, however little time passes in the test.
  stubMicrophone();
  vi.stubGlobal(
    'MediaRecorder',
    class extends EventTarget {
      state = 'recording';
      start() {}
      /**
       * Tells the end at once, and from there on the code under test goes its usual way.
       */
      stop() {
        this.dispatchEvent(new Event('stop'));
      }
    },
  );
  // Nine equal samples are enough for the loudness to be judged. Zeros make a muted microphone.
  const getChannelData = () => new Float32Array(9).fill(loudness);
  const decodeAudioData = async () => ({ duration, sampleRate: 48_000, getChannelData });
  // A plain function, as an arrow function can't be called with `new`. The object it returns
  // becomes the result of `new`.
  vi.stubGlobal('OfflineAudioContext', function context() {
    return { decodeAudioData };
  });
  onTestFinished(() => void vi.unstubAllGlobals());
}

// The first attempt fails and its reason is shown. The second call, with `untilSaved`, stays open
// until the test calls `makeRoom`.
test('a voice recorded on a full disk takes its place once there is room', async () => {
  let makeRoom = (_answer: object) => {};
  const soundSaveRecord = vi.fn((_dir, _wav, _title, untilSaved: boolean) =>
    untilSaved
      ? new Promise((saved) => (makeRoom = saved))
      : Promise.resolve({ ok: false, error: 'Free some space' }),
  );
  const videoRecOpen = async () => ({ ok: true, token: 'voice' });
  const videoRecDrop = vi.fn();
  const { host, film } = open({ clips: [clip('A', 10)] }, { soundSaveRecord, videoRecOpen, videoRecDrop });
  film.prog.T = 4;
  speaking(30);
  await vtlRecord(host);
  film.rec?.stop();
  await vi.waitUntil(() => toasts().includes('Free some space'));
  // Between the attempts nothing stands in the film, and the recorded data must not have been
  // dropped, or there would be nothing left to save.
  expect([film.cut.voice, videoRecDrop.mock.calls]).toEqual([[], []]);
  makeRoom({ ok: true, file: '/s/song.wav' });
  await vi.waitUntil(() => film.cut.voice.length);
  // The voice lies at 4, where the playhead was when it was recorded, and the message about the
  // disk has gone.
  expect([film.cut.voice, toasts()]).toMatchObject([[{ name: 'song.wav', at: 4 }], '']);
});

// Silence is no reason to refuse the recording: it is put into the film, and the message comes in
// addition.
test('a voice recorded with a muted microphone takes its place, and the person hears that it is silent', async () => {
  const soundSaveRecord = async () => ({ ok: true, file: '/s/song.wav' });
  const { host, film } = open({ clips: [clip('A', 10)] }, { soundSaveRecord });
  speaking(5, 0);
  await vtlRecord(host);
  film.rec?.stop();
  await vi.waitUntil(() => film.cut.voice.length);
  expect(toasts()).toContain(t('voice.notHeard'));
});

// The new voice lasts 8 s, the others lie at 0-10, 20-25 and 40-50. From 12 it ends exactly at 20
// and still fits. From 38 it would run into the third one, so it goes behind it, to 50.
test.each([
  ['where nobody speaks yet, at the playhead', 30, 30],
  ['between two others that leave room for it', 12, 12],
  ['behind the one that lies there', 4, 10],
  ['behind the next one too, when it is too long for the room between them', 38, 50],
])('a recorded voice never speaks over another: %s', async (_, playhead, at) => {
  const soundSaveRecord = async () => ({ ok: true, file: '/s/song.wav' });
  // Deliberately not in order of time, so the search for room can't rely on the order of the list.
  const voice = [sound('b', 20, 5), sound('a', 0, 10), sound('c', 40, 10)];
  const { host, film } = open({ clips: [clip('A', 60)], voice }, { soundSaveRecord });
  film.prog.T = playhead;
  speaking(8);
  await vtlRecord(host);
  film.rec?.stop();
  await vi.waitUntil(() => film.cut.voice.length > voice.length);
  expect(film.cut.voice.at(-1)).toMatchObject({ name: 'song.wav', at });
});

// At second 2 of the recording the film is at 5, so its second 1 belongs to 4, where the words
// begin. In the second case second 3 meets 20.5, and second 2 meets 19.5. Started at 8 of 9 s,
// almost nothing would be left, so the whole recording stays at 4.
test.each([
  ['a second after they began, to its pictures', 2, 5, { at: 4, from: 1 }],
  ['at another place, to its pictures', 3, 20.5, { at: 19.5, from: 2 }],
  ['when they have said nearly all, whole', 8, 5, { at: 4, from: 0 }],
])('who starts the film %s has their words there', async (_, second, T, piece) => {
  // Just the clock and the intervals are faked. `setTimeout` stays real, as `waitUntil` and the
  // promises need it.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const soundSaveRecord = async () => ({ ok: true, file: '/s/song.wav' });
  const { host, film } = open({ clips: [clip('A', 60)] }, { soundSaveRecord });
  film.prog.T = 4;
  speaking(9);
  await vtlRecord(host);
  // Stops one second early, so the film is seen playing for the first time at the tick of the last
  // second.
  vi.advanceTimersByTime(1000 * (second - 1));
  Object.assign(film.prog, { playing: true, T });
  vi.advanceTimersByTime(1000);
  film.rec?.stop();
  await vi.waitUntil(() => film.cut.voice.length);
  expect(film.cut.voice).toMatchObject([piece]);
});

// In both cases the recording is saved but can't be put into the film, so the message has to tell
// where it can be found.
test.each([
  ['closes the studio while they speak', {}],
  ['speaks for a locked lane', { lock: { a1: true } }],
])('whoever %s hears where the recording is', async (_, more) => {
  const soundSaveRecord = async () => ({ ok: true, file: '/s/song.wav' });
  const { host, film } = open({ clips: [clip('A', 60)], ...more }, { soundSaveRecord });
  speaking(8);
  await vtlRecord(host);
  // With the lock the recording is stopped in the usual way. Closing the studio must end it too,
  // without `stop` being called here.
  if ('lock' in more) film.rec?.stop();
  else closing.abort();
  await vi.waitUntil(() => toasts().includes('Add it from the tab Media'));
  // The locked lane stays as it was, and a closed studio no longer changes the film.
  expect(film.cut.voice).toEqual([]);
});
