// How a floor stands on the one below: an agent that moves a house may leave one of them behind.
import type { Entry } from '../../../shared/house/dropped.ts';
import { archOverStairs } from '../../../shared/house/floor-openings.ts';
import { isOfPlot } from '../../../shared/house/furniture.ts';
import { archInPoly, boxAround, cornersOf, distance, sizeOf } from '../../../shared/house/geometry.ts';
import type { Box } from '../../../shared/house/model.ts';
import { archLevelsParse } from '../../../shared/house/read-levels.ts';
import { textOf } from '../../../shared/values.ts';
import { centreOf, entriesOf, hasEnds, outlineOf, type Report, said } from './level-check.ts';

/**
 * Sizes that differ by less count as the same, and a corner that is off by no more counts as in
 * place.
 */
const JOINT = 50;

/**
 * Spans the walls, inner ones included, and ignores the rooms.
 */
const boxOf = (level: Entry): Box => {
  const ends = entriesOf(level.walls)
    .filter(hasEnds)
    .flatMap(({ a, b }) => [a, b]);
  return boxAround(ends);
};

/**
 * Boxes that lie apart give common() negative sides. Two of these would multiply to a positive
 * area, so both are tested first.
 */
const areaOf = (box: Box) => {
  const [w, h] = sizeOf(box);
  return w > 0 && h > 0 ? w * h : 0;
};

const common = (one: Box, other: Box): Box => ({
  x0: Math.max(one.x0, other.x0),
  y0: Math.max(one.y0, other.y0),
  x1: Math.min(one.x1, other.x1),
  y1: Math.min(one.y1, other.y1),
});

/** As large as the floor below, but beside it. */
const isShifted = (box: Box, base: Box) =>
  sizeOf(box).every((size, axis) => Math.abs(size - (sizeOf(base)[axis] as number)) < JOINT) &&
  distance([box.x0, box.y0], [base.x0, base.y0]) > JOINT;

/**
 * Compares the two floors by the boxes around their walls, then looks at the stairs between them
 * and at garden things on the upper floor.
 */
export function checkStorey(level: Entry, below: Entry, report: Report): void {
  const [box, base] = [boxOf(level), boxOf(below)];
  // Without walls that span an area on both floors there is nothing to compare, so the stairs and
  // items are left alone too.
  if (areaOf(box) === 0 || areaOf(base) === 0) return;
  // A floor of 10000 by 8000 with just 3000 of its length over the one below is reported, as 24 is
  // less than half of 80 square metres. One of the same size is reported at any shift above 50 mm.
  if (isShifted(box, base) || areaOf(common(box, base)) < areaOf(box) / 2)
    report('does not stand on the level below, move both by the same way');
  if (entriesOf(below.stairs).length === 0) report('no stair leads up to it, add one to the level below');
  // The 1 is the place of the upper level in this list of two, so the order matters.
  for (const own of archOverStairs(archLevelsParse([below, level]), 1)) {
    const kind = 'kind' in own ? own.kind : 'wall';
    report(`${kind} ${own.id} stands over the stairs of the level below, move one of them`);
  }
  const rooms = entriesOf(level.rooms).map((room) => ({ pts: outlineOf(room) }));
  for (const item of entriesOf(level.items)) {
    const p = centreOf(item);
    const isOutdoors = p && isOfPlot({ kind: textOf(item.kind), x: p[0], y: p[1] }, rooms);
    // Over the floor below, garden things may stand, as on a terrace; beyond its box nothing
    // carries them.
    if (isOutdoors && !archInPoly(cornersOf(base), p))
      report(`${said(item.kind)} ${said(item.id)} hangs in the air, move it to the first level`, item);
  }
}
