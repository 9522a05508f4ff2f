// Storeys, and the layouts of one house: the open one in `levels`, the others waiting in `alts`.
import { listOf, recordOf } from '../values.ts';
import type { HouseModel, Level } from './model.ts';

/** The dictionary's name for the storey or layout with this number. */
type Namer = (n: number) => string;

export const archEmptied = ({ id, name, height }: Level): Level => ({
  id,
  name,
  height,
  walls: [],
  openings: [],
  rooms: [],
  stairs: [],
  items: [],
});

export const archFirstLevel = (house: HouseModel): Level => house.levels[0] as Level;
export const archTopLevel = (house: HouseModel): Level => house.levels.at(-1) as Level;

/** A new storey starts with the outer walls and the windows of the one below. */
export function archStackLevel(house: HouseModel, named: Namer): void {
  const top = archTopLevel(house);
  const count = house.levels.length + 1;
  let free = count;
  while (house.levels.some(({ id }) => id === `l${free}`)) free++;
  const level = archEmptied({ ...top, id: `l${free}`, name: named(count) });
  level.walls = top.walls
    .filter(({ ext }) => ext)
    .map((wall) => ({ ...wall, a: [...wall.a], b: [...wall.b] }));
  level.openings = top.openings
    .filter(({ kind, wall }) => kind === 'window' && level.walls.some(({ id }) => id === wall))
    .map((opening) => ({ ...opening }));
  house.levels.push(level);
}

/** A stair goes with the floor that it leads to: on the top floor nobody could place one. The answer is whether one went. */
export function archUnstackLevel(house: HouseModel): boolean {
  house.levels.pop();
  const top = archTopLevel(house);
  const hadStairs = top.stairs.length > 0;
  top.stairs = [];
  return hadStairs;
}

export const archLayoutName = (house: HouseModel, named: Namer): string => house.layoutName || named(1);

/** Each layout's name and floors, the open one first. */
export const archLayouts = (house: HouseModel, named: Namer): (readonly [string, readonly Level[]])[] => [
  [archLayoutName(house, named), house.levels],
  ...(house.alts ?? []).map(({ name, levels }, index) => [name || named(index + 2), levels] as const),
];

/**
 * Whether another layout of the house was opened since, so that what stands in the same place is another one's. Where only
 * the open one has got a new name, the others are still called as before.
 */
export function archHasSwitched(before: unknown, now: unknown): boolean {
  const [was, is] = [recordOf(before), recordOf(now)];
  const waiting = ({ alts }: typeof was) => JSON.stringify(listOf(alts).map((each) => recordOf(each).name));
  return was.layoutName !== is.layoutName && waiting(was) !== waiting(is);
}

const archLayoutBlank = (house: HouseModel): Level[] => [archEmptied(archFirstLevel(house))];

export function archLayoutAdd(house: HouseModel, named: Namer): void {
  const alts = [...(house.alts ?? []), { name: archLayoutName(house, named), levels: house.levels }];
  const taken = new Set(alts.map(({ name }) => name));
  let n = taken.size + 1;
  while (taken.has(named(n))) n++;
  house.levels = archLayoutBlank(house);
  house.layoutName = named(n);
  house.alts = alts;
}

export function archLayoutPick(house: HouseModel, index: number, named: Namer): void {
  const waiting = house.alts?.[index];
  if (!house.alts || !waiting) return;
  house.alts[index] = { name: archLayoutName(house, named), levels: house.levels };
  house.levels = waiting.levels;
  house.layoutName = waiting.name || named(index + 2);
}

/** The first waiting layout takes the open one's place; the only layout is cleared instead. */
export function archLayoutDrop(house: HouseModel): 'dropped' | 'cleared' {
  const next = house.alts?.shift();
  house.levels = next?.levels ?? archLayoutBlank(house);
  if (!next) return 'cleared';
  house.layoutName = next.name;
  if (house.alts?.length === 0) delete house.alts;
  return 'dropped';
}
