// What stands against a wall or beside other furniture, and on which of its sides.
import { archItemRect, archKindOf, isOfPlot } from './furniture.ts';
import {
  archNearWall,
  archNormal,
  dot,
  middleOf,
  moved,
  overlaps,
  roundTo,
  sizeOf,
  turned,
} from './geometry.ts';
import type { Box, Item, Level, Pt, Stair, Wall } from './model.ts';
import { archStairParts, archStairSteps } from './stairs.ts';

/** How far off a wall's face, or from the next thing, something may be that was put against it by hand. */
const REACH = 150;
const WAYS: readonly Pt[] = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
];

/** What a thing takes up on the plan. */
export const archThingBox = (level: Pick<Level, 'height'>, thing: Item | Stair): Box =>
  'd' in thing ? archItemRect(thing) : archStairParts(thing, archStairSteps(level)).box;

/** It hangs on a wall or under the ceiling, and nothing on the floor comes upon it. */
export const isFitting = ({ kind }: Pick<Item, 'kind'>): boolean =>
  ['heat', 'elec', 'vent'].includes(archKindOf(kind)?.group ?? '');

/** Whether the side of the box that looks this way is at the wall. */
function isSideAt(wall: Wall, box: Box, way: Pt): boolean {
  const half = Math.abs(dot(sizeOf(box), way)) / 2;
  const { d } = archNearWall(wall, moved(middleOf(box), way, half));
  return Math.abs(dot(archNormal(wall), way)) > 0.7 && d <= wall.t / 2 + REACH;
}

/** Whether something stands right beside a thing, this way. */
function isHeld(level: Level, thing: Item | Stair, way: Pt): boolean {
  const box = archThingBox(level, thing);
  const [dx, dy] = moved([0, 0], way, REACH);
  const beyond = { x0: box.x0 + dx, y0: box.y0 + dy, x1: box.x1 + dx, y1: box.y1 + dy };
  const isBeside = (other: Item) =>
    other !== thing &&
    !isFitting(other) &&
    overlaps(beyond, archItemRect(other)) &&
    !overlaps(box, archItemRect(other));
  return level.walls.some((wall) => isSideAt(wall, box, way)) || level.items.some(isBeside);
}

/** A bath in a corner belongs to both walls. What stands there in a row with others, or fills a niche, keeps to its back. */
export function archIsAgainst(level: Level, wall: Wall, item: Item): boolean {
  const way = WAYS.find((side) => isSideAt(wall, archItemRect(item), side));
  if (!way || isOfPlot(item, level.rooms)) return false;
  const isBack = dot(way, turned([0, -1], item.rot)) > 0;
  return isBack || !isHeld(level, item, [-way[0], -way[1]]);
}

/**
 * Remembers on which sides a thing is held. The answer puts it back there once it has another size or turn, so that it grows
 * into the room and not into the wall.
 */
export function archHoldSides(level: Level, thing: Item | Stair): () => void {
  const before = archThingBox(level, thing);
  const [left, right, top, bottom] = WAYS.map((way) => isHeld(level, thing, way));
  return () => {
    const after = archThingBox(level, thing);
    const shift = (isFirst = false, isLast = false, first = 0, last = 0) => {
      if (isFirst === isLast) return 0;
      return isFirst ? first : last;
    };
    const dx = shift(left, right, before.x0 - after.x0, before.x1 - after.x1);
    const dy = shift(top, bottom, before.y0 - after.y0, before.y1 - after.y1);
    Object.assign(thing, { x: roundTo(thing.x + dx, 1), y: roundTo(thing.y + dy, 1) });
  };
}
