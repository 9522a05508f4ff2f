// Puts radiators under the windows of a level, in place.
import { archAddItem } from './elements.ts';
import {
  archAlong,
  archBox,
  archInward,
  clamp,
  distance,
  facing,
  isOverRadiator,
  moved,
  placedOpenings,
} from './geometry.ts';
import { ARCH_MAX, type Item, type Level, type Pt } from './model.ts';

/** From a wall's face to a radiator's centre: a gap of 50 mm and half its depth. */
const RADIATOR_OFF_WALL = 125;
const RADIATORS_APART = 600;

/** Puts a radiator under every window that has none, and says how many it placed. */
export function archAddRadiators(level: Level): number {
  const frame = archBox(level);
  const before = level.items.length;
  for (const { opening, wall } of placedOpenings(level)) {
    if (!frame || !isOverRadiator(opening) || level.items.length >= ARCH_MAX.items) continue;
    const inward = archInward(level, wall, opening.at, frame);
    const [x, y] = moved(archAlong(wall, opening.at), inward, wall.t / 2 + RADIATOR_OFF_WALL);
    const place: Pt = [Math.round(x), Math.round(y)];
    const isNear = (item: Item) =>
      item.kind === 'radiator' && distance([item.x, item.y], place) < RADIATORS_APART;
    if (level.items.some(isNear)) continue;
    const radiator = archAddItem(level, 'radiator', place);
    radiator.w = clamp(Math.round(opening.w / 100) * 100, 400, 1600);
    radiator.rot = facing(inward);
  }
  return level.items.length - before;
}
