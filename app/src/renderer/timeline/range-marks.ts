// The red lines on the lanes: setting them with the mouse and the keys, and dragging them.
import { isRange, ordered, vtlMarkSet } from '../../shared/montage/range.ts';
import { progCode } from '../../shared/montage/timecode.ts';
import { t } from '../base/i18n.ts';
import { plain, setVars, sync } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { follow, pointerTime } from './pointer.ts';
import { vtlSrcMark, vtlSrcOn, vtlSrcRepaint } from './source-bar.ts';
import { repaint, say, viewOf } from './view.ts';

export function drawBand(H: TimelineHost): void {
  const [{ range }, band] = [H.V, viewOf(H).parts?.band];
  if (!band) return;
  band.hidden = !range;
  if (!range) return;
  const { a, b } = ordered(range.a, range.b);
  band.classList.toggle('is-one', !isRange(range));
  setVars(band, { at: a, len: isRange(range) ? b - a : 0 });
  const grip = (key: string) => plain(key, 'tl-range-grip', '', t('mvideo.io.gripHint'));
  sync(band, [grip('in'), isRange(range) && grip('out')]);
}

export function vtlMark(H: TimelineHost, end: 'in' | 'out'): void {
  if (vtlSrcOn(H)) {
    vtlSrcMark(H, end);
    return;
  }
  H.V.range = vtlMarkSet(H.V.range, H.V.prog.T, end);
  repaint(H);
}

export function vtlMarkClear(H: TimelineHost): void {
  if (vtlSrcOn(H) && H.V.srcIO) {
    H.V.srcIO = null;
    vtlSrcRepaint(H);
    return;
  }
  H.V.range = null;
  repaint(H);
}

/** Draws lines from `anchor` (or a single line) to the pointer, and lets the monitor show the place. */
function stretch(H: TimelineHost, event: PointerEvent, anchor?: number): number {
  const T = pointerTime(H, event);
  H.V.range = ordered(anchor ?? T, T);
  viewOf(H).paintRange();
  H.progScrub(T);
  return T;
}

/** A press with the range tool, or with Shift. */
export function vtlRangeDrag(H: TimelineHost, press: PointerEvent): void {
  const { V } = H;
  const [old, start] = [V.range ?? null, pointerTime(H, press)];
  H.progPause();
  V.range = { a: start, b: start };
  follow(H, press, {
    move(event) {
      const { a, b } = ordered(start, stretch(H, event, start));
      return `${progCode(a, V.cut.fps)} – ${progCode(b, V.cut.fps)}`;
    },
    end(cancelled) {
      const clicked = V.range && !isRange(V.range) ? V.range.a : undefined;
      if (cancelled || (clicked !== undefined && V.tool !== 'range')) V.range = old;
      else if (clicked !== undefined) {
        V.range = vtlMarkSet(old, clicked);
        H.progSeek(clicked);
        if (V.range) say(H, isRange(V.range) ? 'mvideo.io.markDone' : 'mvideo.io.markOne');
      }
      if (V.tool === 'range' && isRange(V.range)) V.tool = 'select';
      repaint(H);
    },
  });
}

export function vtlRangeGrip(H: TimelineHost, press: PointerEvent, end: string | undefined): void {
  const { V } = H;
  const old = V.range;
  if (!old) return;
  const stays = isRange(old) ? (end === 'in' ? old.b : old.a) : undefined;
  H.progPause();
  follow(H, press, {
    move: (event) => progCode(stretch(H, event, stays), V.cut.fps),
    end(cancelled) {
      if (cancelled) V.range = old;
      else if (stays !== undefined && !isRange(V.range)) V.range = { a: stays, b: stays };
      repaint(H);
    },
  });
}
