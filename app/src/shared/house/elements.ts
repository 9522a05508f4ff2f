// Adds elements to a level and removes them, in place.
import { ARCH_FURN, type ItemKind } from './furniture.ts';
import { archLen, archNearWall, openingsOf } from './geometry.ts';
import { ARCH_LISTS, type ElementType, type Item, type Level, type Pt, type Wall } from './model.ts';

const LETTERS = { wall: 'w', open: 'o', room: 'r', stair: 's', item: 'f' };

export function archNewId(level: Level, type: ElementType): string {
  // Longer numbers than these lose their last digits, and the next one would be the same.
  const numbers = level[ARCH_LISTS[type]].map(({ id }) => (/^.\d{1,15}$/.test(id) ? Number(id.slice(1)) : 0));
  return `${LETTERS[type]}${Math.max(0, ...numbers) + 1}`;
}

export function archAddItem(level: Level, kind: string, [x, y]: Pt): Item {
  const { w, d } = ARCH_FURN[kind] as ItemKind;
  const item: Item = { id: archNewId(level, 'item'), kind, x, y, w, d, rot: 0 };
  level.items.push(item);
  return item;
}

/** A wall takes its doors and windows with it. */
export function archRemove(level: Level, type: ElementType, id: string): void {
  const list = ARCH_LISTS[type];
  Object.assign(level, { [list]: level[list].filter((element) => element.id !== id) });
  if (type === 'wall') level.openings = level.openings.filter(({ wall }) => wall !== id);
}

/** A wall that was dragged together, or into the one beside it, shows nowhere, so nobody could remove it any more. */
export function archDropFlatWalls(level: Level): void {
  for (const wall of level.walls) {
    const isWithin = (other: Wall) =>
      other !== wall && other.ext && [wall.a, wall.b].every((end) => archNearWall(other, end).d < 1);
    const isHidden = wall.ext && openingsOf(level, wall).length === 0 && level.walls.some(isWithin);
    if (archLen(wall) < 1 || isHidden) archRemove(level, 'wall', wall.id);
  }
}
