// What juts out under an upper floor, such as a garage beside a house of two floors, has a flat roof of its own.
import { archFloorOf } from '../geometry.ts';
import { archUncovered } from '../indoors.ts';
import type { HouseModel, Level, Pt, Wall } from '../model.ts';
import { lifted, type Quad, UP } from './face.ts';

/** Above the tops of the walls, which frame it. */
const ABOVE_WALLS = 15;

const outerWalls = ({ walls }: Level): Wall[] => walls.filter(({ ext }) => ext);

/** What lies free of each floor, and how high. */
export const archLowerRoofs = ({ levels }: HouseModel): { top: number; strips: Pt[][] }[] =>
  levels.slice(0, -1).map((level, lv) => {
    const above = outerWalls(levels[lv + 1] as Level);
    // A floor that is still empty is not built over yet.
    const strips = above.length > 0 ? archUncovered(outerWalls(level), above) : [];
    return { top: archFloorOf(levels, lv + 1), strips };
  });

export function lowerRoofs(house: HouseModel, quad: Quad): void {
  for (const { top, strips } of archLowerRoofs(house))
    for (const strip of strips) quad(lifted(strip, top + ABOVE_WALLS), UP, 'roof_flat');
}
