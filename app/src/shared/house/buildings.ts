// A garage or a sauna may stand apart from the house, on the same level.
import { archNearWall, boxAround, sizeOf } from './geometry.ts';
import type { Box, Level, Pt, Wall } from './model.ts';

export interface Building {
  readonly walls: readonly Wall[];
  /** The rectangle around their axes. */
  readonly box: Box;
}

/** Drawn by hand, a wall may end anywhere in another one's thickness, or stand face to face with it. */
const endsIn = (wall: Wall, other: Wall) =>
  [wall.a, wall.b].some((end) => archNearWall(other, end).d <= (wall.t + other.t) / 2);

function buildingAround(first: Wall, walls: readonly Wall[]): Building {
  const met = new Set([first]);
  for (const wall of met) {
    for (const other of walls) {
      if (!met.has(other) && (endsIn(wall, other) || endsIn(other, wall))) met.add(other);
    }
  }
  return { walls: [...met], box: boxAround([...met].flatMap(({ a, b }) => [a, b])) };
}

/** Walls that touch belong to one building. The largest comes first. */
export function archBuildings(walls: readonly Wall[]): Building[] {
  const buildings: Building[] = [];
  let left = walls;
  while (left[0]) {
    const building = buildingAround(left[0], left);
    buildings.push(building);
    left = left.filter((wall) => !building.walls.includes(wall));
  }
  const areaOf = ({ box }: Building) => sizeOf(box)[0] * sizeOf(box)[1];
  return buildings.sort((one, other) => areaOf(other) - areaOf(one));
}

/** The buildings on the ground, with the floors on them. */
export function archBuildingsOn(storeys: readonly Level[]): Building[] {
  const outer = storeys.flatMap(({ walls }) => walls.filter(({ ext }) => ext));
  return archBuildings(outer).filter(({ walls }) => walls.some((wall) => storeys[0]?.walls.includes(wall)));
}

/** Whoever is inside a building is nearer to its walls than to those of any other. A terrace belongs to what it touches. */
export function archNearestBuilding(
  buildings: readonly Building[],
  ...corners: readonly Pt[]
): Building | undefined {
  const away = buildings.map(({ walls }) =>
    Math.min(...walls.flatMap((wall) => corners.map((p) => archNearWall(wall, p).d))),
  );
  return buildings[away.indexOf(Math.min(...away))];
}

/** What goes along when the building at `taken` is moved: a garage goes alone, and the house takes all with it. */
export function archGoesWith(levels: readonly Level[], taken: Pt): (...corners: Pt[]) => boolean {
  const buildings = archBuildingsOn(levels);
  const own = archNearestBuilding(buildings, taken);
  return (...corners) => own === buildings[0] || archNearestBuilding(buildings, ...corners) === own;
}
