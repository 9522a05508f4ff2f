// A stair comes up through an opening in the floor above it: nothing is laid there, and no ceiling is below.
import { archItemRect, archKindOf } from './furniture.ts';
import {
  archAlong,
  archArea,
  archInPoly,
  archLen,
  archNearWall,
  archNormal,
  archSides,
  boxAround,
  cornersOf,
  dot,
  grown,
  middleOf,
  minus,
  moved,
  overlaps,
  radians,
  sum,
  times,
} from './geometry.ts';
import type { Item, Level, Pt, Wall } from './model.ts';
import { lifted, UP } from './scene/face.ts';
import { arch3dTris } from './scene/triangles.ts';
import { archStairParts, archStairSteps } from './stairs.ts';

const CIRCLE_SIDES = 24;

/** The openings in the floor of this level. Each is a clockwise outline that bulges outwards everywhere. */
export function archFloorOpenings(levels: readonly Level[], lv: number): Pt[][] {
  const below = levels[lv - 1];
  if (!below || !levels[lv]) return [];
  return below.stairs.flatMap((stair) => {
    const { steps, box } = archStairParts(stair, archStairSteps(below));
    if (stair.kind === 'spiral')
      return [
        times(CIRCLE_SIDES, (i) => {
          const angle = radians((360 * i) / CIRCLE_SIDES);
          return moved(middleOf(box), [Math.cos(angle), Math.sin(angle)], stair.w);
        }),
      ];
    if (stair.kind !== 'l') return [cornersOf(box)];
    const landing = Math.floor((steps.length - 1) / 2);
    return [steps.slice(0, landing + 1), steps.slice(landing)].map((flight) =>
      cornersOf(boxAround(flight.flat())),
    );
  });
}

/** How far something may reach over the edge of an opening: the railing stands there. */
const EDGE = 150;

/** The walls and the furniture of this level that stand over a stair from the one below. */
export function archOverStairs(levels: readonly Level[], lv: number): (Wall | Item)[] {
  const openings = archFloorOpenings(levels, lv);
  const { walls = [], items = [] } = levels[lv] ?? {};
  const isInside = (p: Pt, off: number) =>
    openings.some(
      (opening) =>
        archInPoly(opening, p) && archSides(opening).every((side) => archNearWall(side, p).d > off),
    );
  const crosses = (wall: Wall) =>
    times(Math.ceil(archLen(wall) / EDGE), (i) => archAlong(wall, i * EDGE)).some((p) =>
      isInside(p, wall.t / 2 + EDGE),
    );
  const covers = (item: Item) =>
    ['furniture', 'plumbing'].includes(archKindOf(item.kind)?.group ?? '') &&
    openings.some((opening) => overlaps(grown(archItemRect(item), -EDGE), boxAround(opening)));
  return [...walls.filter(crosses), ...items.filter(covers)];
}

/** The part of a piece that lies on the right of a line, which is inside a clockwise outline; or, with -1, on its left. */
function partBeside(piece: readonly Pt[], line: Pick<Wall, 'a' | 'b'>, side: 1 | -1): Pt[] {
  const inward = archNormal(line);
  const depth = (p: Pt) => side * dot(minus(p, line.a), inward);
  return archSides(piece).flatMap(({ a, b }) => {
    const [from, to] = [depth(a), depth(b)];
    const kept = from >= 0 ? [a] : [];
    return from >= 0 === to >= 0 ? kept : [...kept, moved(a, minus(b, a), from / (from - to))];
  });
}

function cutOut(piece: Pt[], opening: readonly Pt[]): Pt[][] {
  const around: Pt[][] = [];
  let inside = piece;
  for (const side of archSides(opening)) {
    around.push(partBeside(inside, side, -1));
    inside = partBeside(inside, side, 1);
  }
  return archArea(inside) < 1 ? [piece] : around.filter((part) => archArea(part) >= 1);
}

/** What openings leave of a floor or a ceiling, in pieces. */
export function archAroundOpenings(outline: Pt[], openings: readonly Pt[][]): Pt[][] {
  const near = openings.filter((opening) => overlaps(boxAround(opening), boxAround(outline)));
  if (near.length === 0) return [outline];
  const triangles = arch3dTris(lifted(outline, 0), UP).map((corners) =>
    corners.map((index) => outline[index] as Pt),
  );
  return near.reduce((pieces, opening) => pieces.flatMap((piece) => cutOut(piece, opening)), triangles);
}

/** Square metres of a floor or a ceiling beside its openings. */
export const archAreaAround = (outline: Pt[], openings: readonly Pt[][]): number =>
  sum(archAroundOpenings(outline, openings), archArea) / 1e6;
