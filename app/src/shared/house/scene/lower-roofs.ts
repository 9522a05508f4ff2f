// What juts out under an upper floor, such as a garage beside a house of two floors, has a flat roof of its own.
import { archFloorOf, minus } from '../geometry.ts';
import type { HouseModel, Level, Pt, Wall } from '../model.ts';
import { lifted, type Quad, UP } from './face.ts';

type Side = Pick<Wall, 'a' | 'b'>;

/** Above the tops of the walls, which frame it. */
const ABOVE_WALLS = 15;

const outerWalls = ({ walls }: Level): Side[] => walls.filter(({ ext }) => ext);

/** The height at which two sides cross, unless they run alike. */
function crossing(one: Side, other: Side): number[] {
  const [[ux, uy], [vx, vy], [wx, wy]] = [
    minus(one.b, one.a),
    minus(other.b, other.a),
    minus(other.a, one.a),
  ];
  const area = ux * vy - uy * vx;
  const share = (wx * vy - wy * vx) / area;
  return share > 0 && share < 1 ? [one.a[1] + share * uy] : [];
}

/**
 * The part of the lower outline that the upper one leaves free, in strips from one corner's height to the next. Along
 * a strip each wall leads in or out, so outlines of any shape will do, also several in one level.
 */
export function uncovered(lower: readonly Side[], upper: readonly Side[]): Pt[][] {
  const sides = [...lower, ...upper];
  const corners = sides.flatMap(({ a, b }) => [a[1], b[1]]);
  const crossings = lower.flatMap((one) => upper.flatMap((other) => crossing(one, other)));
  const heights = [...new Set([...corners, ...crossings])].sort((one, other) => one - other);
  return heights.slice(1).flatMap((y1, index) => {
    const y0 = heights[index] as number;
    const across = ({ a, b }: Side, y: number) => a[0] + ((b[0] - a[0]) * (y - a[1])) / (b[1] - a[1]);
    const middle = (y0 + y1) / 2;
    const met = sides
      .filter(({ a, b }) => a[1] > middle !== b[1] > middle)
      .sort((one, other) => across(one, middle) - across(other, middle));
    let [isInLower, isInUpper] = [false, false];
    return met.flatMap((side, at): Pt[][] => {
      if (lower.includes(side)) isInLower = !isInLower;
      else isInUpper = !isInUpper;
      const next = met[at + 1];
      if (!next || !isInLower || isInUpper || across(next, middle) - across(side, middle) < 1) return [];
      return [
        [
          [across(side, y0), y0],
          [across(next, y0), y0],
          [across(next, y1), y1],
          [across(side, y1), y1],
        ],
      ];
    });
  });
}

/** What lies free of each floor, and how high. */
export const archLowerRoofs = ({ levels }: HouseModel): { top: number; strips: Pt[][] }[] =>
  levels.slice(0, -1).map((level, lv) => {
    const above = outerWalls(levels[lv + 1] as Level);
    // A floor that is still empty is not built over yet.
    const strips = above.length > 0 ? uncovered(outerWalls(level), above) : [];
    return { top: archFloorOf(levels, lv + 1), strips };
  });

export function lowerRoofs(house: HouseModel, quad: Quad): void {
  for (const { top, strips } of archLowerRoofs(house))
    for (const strip of strips) quad(lifted(strip, top + ABOVE_WALLS), UP, 'roof_flat');
}
