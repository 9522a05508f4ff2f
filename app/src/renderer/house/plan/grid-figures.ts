// The paper under the plan and the aids over it: grid, guides, rulers, the outline in progress, measurements.
import {
  circle,
  type Figure,
  group,
  label,
  lines,
  rect,
  through,
} from '../../../shared/house/drawings/figure.ts';
import { archCentroid, distance, times } from '../../../shared/house/geometry.ts';
import { archDraftAngle, archGridSpec, archRulerSpec, type Scale } from '../../../shared/house/grid.ts';
import { ARCH_FOOT } from '../../../shared/house/lengths.ts';
import type { Box, Pt } from '../../../shared/house/model.ts';
import { t } from '../../base/i18n.ts';
import type { ArchSheetState } from '../sheet-state.ts';
import { archFmtLen, archFmtLenU, archNumber } from '../show.ts';

/**
 * In screen points. Multiplied by `k`, the model length of one point, the bands keep their size at
 * every zoom.
 */
export const ARCH_RULER_PX = { top: 20, left: 40 };
/** The height of a label in screen points. */
export const TEXT = 12;

/** The numbers of the steps from the one at or before `from` up to `to`. */
function stepsIn(from: number, to: number, step: number): number[] {
  // Counted from the origin and not from the edge of the view, so that lines stay put when the
  // plan is panned. From 1300 to 3100 in steps of 500 this gives 2 to 6, which stand for 1000 to
  // 3000. An end that falls on a step is itself left out.
  const first = Math.floor(from / step);
  return times(Math.ceil(to / step) - first, (i) => first + i);
}

const upright = (x: number, { y0, y1 }: Box) => through(x, y0, x, y1);
const level = (y: number, { x0, x1 }: Box) => through(x0, y, x1, y);

export function archGridDraw(scale: Scale, seen: Box): Figure {
  // `step` is a length, while `mid` and `major` count steps.
  const [step, mid, major] = archGridSpec(scale);
  // The largest is tried first, as a step can be a multiple of both: with 5 and 10, step 10 is
  // major, 5 is mid and 3 is fine.
  const weightOf = (i: number) => (i % major === 0 ? 'major' : i % mid === 0 ? 'mid' : 'fine');
  const [columns, rows] = [stepsIn(seen.x0, seen.x1, step), stepsIn(seen.y0, seen.y1, step)];
  const ofWeight = (weight: string) => {
    const has = (i: number) => weightOf(i) === weight;
    const strokes = [
      ...columns.filter(has).map((i) => upright(i * step, seen)),
      ...rows.filter(has).map((i) => level(i * step, seen)),
    ];
    return lines(strokes, `fp-grid ${weight}`);
  };
  // The heavier lines come later, so they lie over the fine ones where they cross.
  return group('fp-aid', ['fine', 'mid', 'major'].map(ofWeight));
}

export function archRulersDraw(scale: Scale, seen: Box): Figure {
  const { k, feet } = scale;
  const { tick, every, decimals } = archRulerSpec(scale);
  const [high, wide] = [ARCH_RULER_PX.top * k, ARCH_RULER_PX.left * k];
  // The inner edges of the two bands; the ticks grow from here towards the outside of the view.
  const [bottom, right] = [seen.y0 + high, seen.x0 + wide];
  const [columns, rows] = [stepsIn(right, seen.x1, tick), stepsIn(bottom, seen.y1, tick)];
  const isLabelled = (i: number) => i % every === 0;
  // `i` is the number of a tick, not a length. With ticks of 500 and one decimal, the third one
  // reads 1.5 in metres.
  const text = (i: number) =>
    feet ? `${Math.round((i * tick) / ARCH_FOOT)}′` : archNumber((i * tick) / 1000, decimals, decimals);
  const note = (words: string, at: Pt) => label(words, at, 10 * k, 'from-left');
  // The order is that of painting. The first tick or label may start before the inner edge, so the
  // corner is covered by a rectangle after them, and the unit is written on top of that.
  return group('fp-ruler fp-aid', [
    rect({ ...seen, y1: bottom }),
    rect({ ...seen, x1: right }),
    lines([
      through(seen.x1, bottom, right, bottom, right, seen.y1),
      ...columns.map((i) =>
        through(i * tick, bottom, i * tick, bottom - high * (isLabelled(i) ? 0.55 : 0.25)),
      ),
      ...rows.map((i) => through(right, i * tick, right - wide * (isLabelled(i) ? 0.3 : 0.15), i * tick)),
    ]),
    ...columns.filter(isLabelled).map((i) => note(text(i), [i * tick + 3 * k, seen.y0 + 0.55 * high])),
    ...rows.filter(isLabelled).map((i) => note(text(i), [seen.x0 + 3 * k, i * tick - 3 * k])),
    rect({ ...seen, x1: right, y1: bottom }),
    note(t(feet ? 'arch.unit.ft' : 'arch.unit.m'), [seen.x0 + 3 * k, seen.y0 + 0.7 * high]),
  ]);
}

export function archGuidesDraw({ cur, tool, show }: ArchSheetState, k: number, seen: Box): Figure[] {
  // There is no `cur` once the pointer has left the plan, so the guides go with it.
  if (!cur || tool === 'select') return [];
  const [x, y] = cur.p;
  const look = (isAligned: boolean) => (isAligned ? 'fp-guide is-aligned' : 'fp-guide');
  const place = label(
    `${archFmtLen(show, x)} × ${archFmtLen(show, y)}`,
    [x + 6 * k, y + 16 * k],
    10 * k,
    'from-left',
  );
  return [
    group('fp-aid', [
      lines([upright(x, seen)], look(cur.align.x)),
      lines([level(y, seen)], look(cur.align.y)),
      place,
    ]),
  ];
}

export function archDrawDraft({ draft, cur, tool, show }: ArchSheetState, k: number): Figure[] {
  const last = draft.at(-1);
  if (!last) return [];
  // The pointer serves as a passing last corner; the draft itself isn't changed by drawing.
  const points = cur ? [...draft, cur.p] : draft;
  const figures = [lines([points], 'outline'), ...points.map((p) => circle(p, 3 * k, 'fp-handle'))];
  if (cur && tool === 'wall') {
    const angle = show.angles ? ` · ${archDraftAngle(draft, cur.p)}°` : '';
    // The length is that of the piece in progress, from the last fixed corner to the pointer, not
    // of the whole chain.
    figures.push(
      label(archFmtLenU(show, distance(last, cur.p)) + angle, [cur.p[0], cur.p[1] - TEXT * k], TEXT * k),
    );
  }
  return [group(`fp-draft fp-aid is-${tool}`, figures)];
}

/**
 * The measurement in progress looks just like the kept ones, and comes last so that it lies over
 * them.
 */
export const archMeasureDraw = ({ rulers, measure, show }: ArchSheetState, k: number): Figure[] =>
  [...rulers, ...(measure ? [measure] : [])].map((ends) => {
    const [x, y] = archCentroid(ends);
    const length = label(archFmtLenU(show, distance(...ends)), [x, y - 0.6 * TEXT * k], TEXT * k);
    return group('fp-measure fp-aid', [lines([ends]), ...ends.map((p) => circle(p, 3 * k)), length]);
  });
