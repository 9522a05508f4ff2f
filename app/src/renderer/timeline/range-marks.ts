// The red lines on the lanes: setting them with the mouse and the keys, and dragging them.
import { isRange, ordered, vtlMarkSet } from '../../shared/montage/range.ts';
import { progCode } from '../../shared/montage/timecode.ts';
import { t } from '../base/i18n.ts';
import { plain, setVars, sync } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { follow, pointerTime } from './pointer.ts';
import { vtlSrcMark, vtlSrcOn, vtlSrcRepaint } from './source-bar.ts';
import { repaint, say, viewOf } from './view.ts';

export function drawBand(host: TimelineHost): void {
  const [{ range }, band] = [host.V, viewOf(host).parts?.band];
  if (!band) return;
  band.hidden = !range;
  if (!range) return;
  const { a, b } = ordered(range.a, range.b);
  band.classList.toggle('is-one', !isRange(range));
  setVars(band, { at: a, len: isRange(range) ? b - a : 0 });
  const grip = (key: string) => plain(key, 'tl-range-grip', '', t('mvideo.io.gripHint'));
  sync(band, [grip('in'), isRange(range) && grip('out')]);
}

export function vtlMark(host: TimelineHost, end: 'in' | 'out'): void {
  if (vtlSrcOn(host)) {
    vtlSrcMark(host, end);
    return;
  }
  host.V.range = vtlMarkSet(host.V.range, host.V.prog.T, end);
  repaint(host);
}

export function vtlMarkClear(host: TimelineHost): void {
  if (vtlSrcOn(host) && host.V.srcIO) {
    host.V.srcIO = null;
    vtlSrcRepaint(host);
    return;
  }
  host.V.range = null;
  repaint(host);
}

/** Draws lines from `anchor` (or a single line) to the pointer, and lets the monitor show the place. */
function stretch(host: TimelineHost, event: PointerEvent, anchor?: number): number {
  const T = pointerTime(host, event);
  host.V.range = ordered(anchor ?? T, T);
  viewOf(host).paintRange();
  host.progScrub(T);
  return T;
}

/** A press with the range tool, or with Shift. */
export function vtlRangeDrag(host: TimelineHost, press: PointerEvent): void {
  const { V } = host;
  const [old, start] = [V.range ?? null, pointerTime(host, press)];
  host.progPause();
  V.range = { a: start, b: start };
  follow(host, press, {
    move(event) {
      const { a, b } = ordered(start, stretch(host, event, start));
      return `${progCode(a, V.cut.fps)} – ${progCode(b, V.cut.fps)}`;
    },
    end(cancelled) {
      const clicked = V.range && !isRange(V.range) ? V.range.a : undefined;
      if (cancelled || (clicked !== undefined && V.tool !== 'range')) V.range = old;
      else if (clicked !== undefined) {
        V.range = vtlMarkSet(old, clicked);
        host.progSeek(clicked);
        if (V.range) say(host, isRange(V.range) ? 'mvideo.io.markDone' : 'mvideo.io.markOne');
      }
      if (V.tool === 'range' && isRange(V.range)) V.tool = 'select';
      repaint(host);
    },
  });
}

export function vtlRangeGrip(host: TimelineHost, press: PointerEvent, end: string | undefined): void {
  const { V } = host;
  const old = V.range;
  if (!old) return;
  const stays = isRange(old) ? (end === 'in' ? old.b : old.a) : undefined;
  host.progPause();
  follow(host, press, {
    move: (event) => progCode(stretch(host, event, stays), V.cut.fps),
    end(cancelled) {
      if (cancelled) V.range = old;
      else if (stays !== undefined && !isRange(V.range)) V.range = { a: stays, b: stays };
      repaint(host);
    },
  });
}
