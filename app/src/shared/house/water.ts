// Where a house uses water. A bathroom shows by what stands in it, and before that by its name.
import { archKindOf } from './furniture.ts';
import { archInPoly, sum } from './geometry.ts';
import type { HouseModel, Item, Level, Room } from './model.ts';

const BATH_FIXTURES = ['bath', 'shower', 'toilet'];
const BATHROOM =
  /(?<!\p{L})(?:(?:bath(?:room)?|washroom|restroom|shower|toilet|wc)s?(?!\p{L})|ванн|сануз|туалет|уборн|душ(?:ев|(?!\p{L}))|с\/у|լոգա|սանհանգ|զուգարան|ցնցուղ)/iu;
const KITCHEN = /kitchen|кухн|խոհանոց/i;

export const archUsesWater = ({ kind }: Item): boolean =>
  kind === 'kitchen' || archKindOf(kind)?.group === 'plumbing';

export const archIsBathroom = ({ name, pts }: Room, { items }: Level): boolean =>
  BATHROOM.test(name) ||
  items.some(({ kind, x, y }) => BATH_FIXTURES.includes(kind) && archInPoly(pts, [x, y]));

export const archDrawnBathrooms = ({ levels }: HouseModel): number =>
  sum(levels, (level) => level.rooms.filter((room) => archIsBathroom(room, level)).length);

/** As many as the plan has, even where the setting still names fewer. */
export const archBathrooms = (house: HouseModel): number =>
  Math.max(house.build.util.baths, archDrawnBathrooms(house));

/** A pavilion without a bathroom, a kitchen or a tap has neither water nor a sewer. */
export const archHasWater = (house: HouseModel): boolean =>
  archBathrooms(house) > 0 || house.levels.some(({ items }) => items.some(archUsesWater));

/** The bathrooms, and a kitchen until the plan shows where water is used: from then on, what it has. */
export function archWetRooms(house: HouseModel): number {
  const { levels } = house;
  if (!levels.some(({ items }) => items.some(archUsesWater))) return archBathrooms(house) + 1;
  const isOther = (room: Room, level: Level) =>
    !archIsBathroom(room, level) &&
    (KITCHEN.test(room.name) ||
      level.items.some((item) => archUsesWater(item) && archInPoly(room.pts, [item.x, item.y])));
  const others = sum(levels, (level) => level.rooms.filter((room) => isOther(room, level)).length);
  return Math.max(1, archBathrooms(house) + others);
}
