// The red lines on the lanes, and the marks of the Source view: setting them with the mouse and the keys, and dragging.
import { cutItemLen } from '../../shared/montage/layout.ts';
import { isRange, ordered, vtlMarkSet } from '../../shared/montage/range.ts';
import type { CutItem, VideoFile } from '../../shared/montage/record.ts';
import { selectedItems, startsOf } from '../../shared/montage/selection.ts';
import { progCode } from '../../shared/montage/timecode.ts';
import { t } from '../base/i18n.ts';
import { plain, setVars, sync } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { vtlSourceVideo } from './listen.ts';
import { follow, pointerTime } from './pointer.ts';
import { repaint, say, viewOf } from './view.ts';

/**
 * Keeps two sets of marks: `film.range` on the lanes, and `film.srcIO`, which is tied by its path
 * to one video. The mark keys change the second while a source video is shown, and otherwise the
 * first, at the playhead. Drags overwrite `film.range` with every move and hold on to the earlier
 * value, so that a cancel can put it back. `drawBand` paints whatever `film.range` holds at that
 * moment.
 */
export function drawBand(host: TimelineHost): void {
  const { range } = host.film;
  const band = viewOf(host).parts?.band;
  if (!band) return;
  band.hidden = !range;
  if (!range) return;
  const { a, b } = ordered(range.a, range.b);
  band.classList.toggle('is-one', !isRange(range));
  // A single line has a length of 0 and gets just the 'in' grip.
  setVars(band, { at: a, len: isRange(range) ? b - a : 0 });
  const grip = (key: string) => plain(key, 'tl-range-grip', '', t('mvideo.io.gripHint'));
  sync(band, [grip('in'), isRange(range) && grip('out')]);
}

/**
 * Whether "Remove" cuts out what the red lines mark. Who has selected an item elsewhere since means that one: the lines
 * may be out of sight.
 */
export function cutsRange(host: TimelineHost): boolean {
  const { film } = host;
  const { range } = film;
  if (!range || !isRange(range)) return false;
  // Compared by identity: the selection counts only while `pickedWith` is this very range object.
  // Once the range is replaced, even by an equal one, the list is empty and the answer is true.
  const items = viewOf(host).pickedWith === range ? selectedItems(film).map(({ item }) => item) : [];
  const { a, b } = ordered(range.a, range.b);
  const startOf = startsOf(film);
  const isCrossed = (item: CutItem) => startOf(item) < b && startOf(item) + cutItemLen(film, item) > a;
  // For a range from 4 to 6, a selected item from 5 to 8 still means the range, while one from 10
  // to 12 means the item. One crossed item among several is enough.
  return items.length === 0 || items.some(isCrossed);
}

const shownVideo = (host: TimelineHost) =>
  vtlSourceVideo(host) ? host.film.items.find(({ path }) => path === host.film.cur) : undefined;
/** Marks of another video count as none. */
export const marksOf = ({ film }: TimelineHost, { path }: VideoFile) =>
  film.srcIO?.path === path ? film.srcIO : null;

const vtlSrcOn = (host: TimelineHost): boolean => !!shownVideo(host);

export function vtlSrcMark(host: TimelineHost, end: 'in' | 'out'): void {
  const item = shownVideo(host);
  if (!item) return;
  // Marks of another video come back as null, so this begins afresh instead of stretching them.
  const marks = vtlMarkSet(marksOf(host, item), vtlSourceVideo(host)?.currentTime ?? 0, end);
  host.film.srcIO = marks && { ...marks, path: item.path };
  viewOf(host).paintSource();
}

export function vtlMark(host: TimelineHost, end: 'in' | 'out'): void {
  if (vtlSrcOn(host)) {
    vtlSrcMark(host, end);
    return;
  }
  host.film.range = vtlMarkSet(host.film.range, host.film.prog.T, end);
  repaint(host);
}

export function vtlMarkClear(host: TimelineHost): void {
  // Without source marks the same key falls through and clears the lines on the lanes, even while
  // a source video is shown.
  if (vtlSrcOn(host) && host.film.srcIO) {
    host.film.srcIO = null;
    viewOf(host).paintSource();
    return;
  }
  host.film.range = null;
  repaint(host);
}

/** Draws lines from `anchor` (or a single line) to the pointer, and lets the monitor show the place. */
function stretch(host: TimelineHost, event: PointerEvent, anchor?: number): number {
  const time = pointerTime(host, event);
  // Ordering allows a drag to the left: an anchor at 5 and the pointer at 3 give 3 to 5.
  host.film.range = ordered(anchor ?? time, time);
  viewOf(host).paintRange();
  host.progScrub(time);
  return time;
}

/** A press with the range tool, or with Shift. */
export function vtlRangeDrag(host: TimelineHost, press: PointerEvent): void {
  const { film } = host;
  const old = film.range ?? null;
  const start = pointerTime(host, press);
  host.progPause();
  // Set before any move, so that a release on the spot is found below as a range without length,
  // which is a click.
  film.range = { a: start, b: start };
  follow(host, press, {
    move(event) {
      const { a, b } = ordered(start, stretch(host, event, start));
      return `${progCode(a, film.cut.fps)} – ${progCode(b, film.cut.fps)}`;
    },
    end(cancelled) {
      const clicked = film.range && !isRange(film.range) ? film.range.a : undefined;
      // A click counts only with the range tool. After a press with Shift and another tool it
      // brings the old lines back, as a cancel does.
      if (cancelled || (clicked !== undefined && film.tool !== 'range')) film.range = old;
      else if (clicked !== undefined) {
        // The click is added to the lines from before the press, not to the temporary one that the
        // press has drawn.
        film.range = vtlMarkSet(old, clicked);
        host.progSeek(clicked);
        if (film.range) say(host, isRange(film.range) ? 'mvideo.io.markDone' : 'mvideo.io.markOne');
      }
      if (film.tool === 'range' && isRange(film.range)) film.tool = 'select';
      repaint(host);
    },
  });
}

export function vtlRangeGrip(host: TimelineHost, press: PointerEvent, end: string | undefined): void {
  const { film } = host;
  const old = film.range;
  if (!old) return;
  // The opposite edge holds still: with 2 to 6, pulling 'in' keeps 6. A single line has no other
  // edge, so the line itself follows the pointer.
  const stays = isRange(old) ? (end === 'in' ? old.b : old.a) : undefined;
  host.progPause();
  follow(host, press, {
    move: (event) => progCode(stretch(host, event, stays), film.cut.fps),
    end(cancelled) {
      // When both edges meet, one line remains, placed at the edge that held still.
      if (cancelled) film.range = old;
      else if (stays !== undefined && !isRange(film.range)) film.range = { a: stays, b: stays };
      repaint(host);
    },
  });
}
