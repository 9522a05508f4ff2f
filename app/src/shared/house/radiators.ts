// Puts radiators under the windows of a level, in place.
import { archAddItem } from './elements.ts';
import { archItemRect } from './furniture.ts';
import {
  archAlong,
  archBox,
  archInward,
  clamp,
  distance,
  facing,
  isOverRadiator,
  moved,
  overlaps,
  placedOpenings,
} from './geometry.ts';
import { ARCH_MAX, type Box, type Item, type Level, type Pt } from './model.ts';

/** From a wall's face to a radiator's centre: a gap of 50 mm and half its depth. */
const RADIATOR_OFF_WALL = 125;
const RADIATORS_APART = 600;

/** Where under a window its radiator stands. */
function placeUnder(level: Level, frame: Box, { opening, wall }: ReturnType<typeof placedOpenings>[number]) {
  const inward = archInward(level, wall, opening.at, frame);
  const [x, y] = moved(archAlong(wall, opening.at), inward, wall.t / 2 + RADIATOR_OFF_WALL).map(
    Math.round,
  ) as Pt;
  return { x, y, w: clamp(Math.round(opening.w / 100) * 100, 400, 1600), rot: facing(inward) };
}

const isNear = (item: Item, { x, y }: { x: number; y: number }) =>
  item.kind === 'radiator' && distance([item.x, item.y], [x, y]) < RADIATORS_APART;

/** Puts a radiator under every window that has none, and says how many it placed. One whose window has gone moves to the next. */
export function archAddRadiators(level: Level): number {
  const frame = archBox(level);
  if (!frame) return 0;
  const places = placedOpenings(level)
    .filter(({ opening }) => isOverRadiator(opening))
    .map((window) => placeUnder(level, frame, window));
  let count = 0;
  for (const place of places) {
    if (level.items.some((item) => isNear(item, place))) continue;
    const isLeft = (item: Item) =>
      item.kind === 'radiator' &&
      overlaps(archItemRect(item), archItemRect({ ...item, ...place })) &&
      !places.some((other) => isNear(item, other));
    const left = level.items.find(isLeft);
    if (!left && level.items.length >= ARCH_MAX.items) continue;
    Object.assign(left ?? archAddItem(level, 'radiator', [place.x, place.y]), place);
    count += 1;
  }
  return count;
}
