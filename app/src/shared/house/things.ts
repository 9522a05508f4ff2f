// What a house is made of, in the words of the person who looks at it.
import type { Thing } from '../change-words.ts';
import { t } from '../t.ts';
import { ARCH_ITEMS } from './estimate/item-codes.ts';
import {
  archAlong,
  archArea,
  archBox,
  archDir,
  archInPoly,
  archInward,
  archLen,
  archNormal,
  dot,
  facing,
  moved,
  wallOf,
} from './geometry.ts';
import { archChoiceLabel, archItemName } from './item-names.ts';
import { archAreaUnit, archLength, archLengthUnit, archNumberText, archUnit } from './lengths.ts';
import {
  ARCH_ROOM_SURFACES,
  type HouseModel,
  type Item,
  type Level,
  type Opening,
  type Pt,
  type Room,
  type Stair,
  type Wall,
} from './model.ts';
import { ARCH_SETUP, ARCH_STAGES, archGet, type SetupField, type Stage } from './setup.ts';
import { archVariant } from './variants.ts';

export interface HouseThing extends Thing {
  /** It has moved when this has. */
  readonly at?: Pt;
  /** A room has moved when all of this has gone the same way. */
  readonly outline?: readonly Pt[];
}

export const long = (mm: number): string => archLengthUnit(archUnit(), mm);
const wide = (area: number) => archAreaUnit(archUnit(), area, (value) => archNumberText(value, 1, 1));

/**
 * How far off a wall's face, in millimetres, a room is looked for. With a wall 200 thick the point
 * lies 100 + 150 = 250 from its axis.
 */
const BESIDE_WALL = 150;
/** Where along a wall its rooms are looked for. */
const PLACES = [0.1, 0.3, 0.5, 0.7, 0.9];

const yesOrNo = (is: boolean) => t(is ? 'arch.set.yes' : 'arch.set.no');
const roomName = ({ name }: Room) => name || t('arch.room.unnamed');
/**
 * Filters the rooms and not the places, so a room that several places fall in is named once, in
 * the level's own order.
 */
const roomsAt = ({ rooms }: Level, ...places: Pt[]) =>
  rooms.filter(({ pts }) => places.some((p) => archInPoly(pts, p))).map(roomName);
/**
 * Gives back a function, since the words for the thing itself are put in later. Without places
 * they stay as they are.
 */
const within = (places: readonly string[]) => (what: string) =>
  places.length > 0 ? `${what} (${places.join(', ')})` : what;

/** Between two rooms, or in a side of the house. */
function inWall(level: Level, wall: Wall, places: readonly number[]): (what: string) => string {
  // Two points for each place, one off either face, so that the rooms on both sides are found.
  const beside = places.flatMap((s) =>
    [1, -1].map((side) => moved(archAlong(wall, s), archNormal(wall), side * (wall.t / 2 + BESIDE_WALL))),
  );
  const rooms = roomsAt(level, ...beside);
  const frame = archBox(level);
  // "Between" needs exactly two rooms. With one, three or more they are listed in brackets, and
  // with none nothing is added.
  if (!wall.ext || !frame) {
    const [a, b] = rooms;
    return rooms.length === 2 ? (what) => t('arch.change.between', { what, a, b }) : within(rooms);
  }
  // The direction into the house is turned round, as an outer wall is named by the side it faces.
  // The first place alone decides it.
  const [x, y] = archInward(level, wall, places[0] ?? 0, frame);
  // A long outer wall may pass several rooms; then only its side is named, as no single room would
  // tell where it is.
  return within([...(rooms.length === 1 ? rooms : []), t(`arch.change.wall.${facing([-x, -y])}`)]);
}

/**
 * Describes one level as a flat list. The ids begin with the kind, so a wall and a room that share
 * an id stay apart. Texts and lengths are made in the language and unit in force at the call.
 */
export function levelThings(level: Level): HouseThing[] {
  const wallThing = (wall: Wall): HouseThing => ({
    id: `wall ${wall.id}`,
    what: t(wall.ext ? 'arch.tool.wallExt' : 'arch.prop.wall'),
    size: long(archLen(wall)),
    placed: inWall(
      level,
      wall,
      PLACES.map((part) => part * archLen(wall)),
    ),
    // Across the wall only: one that gets longer has not moved.
    at: moved([0, 0], archNormal(wall), dot(wall.a, archNormal(wall))),
    facts: {
      [t('arch.prop.length')]: long(archLen(wall)),
      [t('arch.prop.thick')]: long(wall.t),
      [t('arch.prop.kind')]: t(`arch.wall.${wall.ext ? 'ext' : 'int'}`),
    },
  });

  // Rooms are looked for at the opening's own place only, so a door in a long wall names the rooms
  // it joins and not others farther along.
  function openingThing(opening: Opening): HouseThing {
    const { id, kind, at, w, h, sill } = opening;
    // The opening has to belong to a wall of this level: its place, its direction and the rooms
    // beside it are all worked out from that wall.
    const wall = wallOf(level, opening) as Wall;
    return {
      id: `opening ${id}`,
      what: t(`arch.tool.${kind}`),
      size: `${archLength(archUnit(), w)} × ${long(h)}`,
      placed: inWall(level, wall, [at]),
      // Along the wall only: it goes with a wall that moves.
      at: moved([0, 0], archDir(wall), dot(archAlong(wall, at), archDir(wall))),
      facts: {
        [t('arch.prop.kind')]: t(`arch.tool.${kind}`),
        [t('arch.prop.width')]: long(w),
        [t('arch.prop.height')]: long(h),
        [t('arch.prop.sill')]: long(sill),
      },
    };
  }

  // Has an outline and no `at`: a room that grows on one side has changed its area but has not
  // moved. A room whose `warm` is not set reads as "no".
  const roomThing = (room: Room): HouseThing => ({
    id: `room ${room.id}`,
    what: roomName(room),
    size: wide(archArea(room.pts)),
    outline: room.pts,
    facts: {
      [t('arch.prop.name')]: roomName(room),
      [t('arch.change.area')]: wide(archArea(room.pts)),
      [t('arch.room.warm')]: yesOrNo(room.warm === true),
      ...Object.fromEntries(
        ARCH_ROOM_SURFACES.map((surface) => [t(`arch.room.${surface}`), finishName(surface, room[surface])]),
      ),
    },
  });

  // The room is looked for in the middle of the w × w square that begins at x, y: with x = 1000, y
  // = 2000 and w = 900 at 1450, 2450. The second length is a fact of the `l` kind only.
  const stairThing = ({ id, kind, x, y, w, l, l2, rot }: Stair): HouseThing => ({
    id: `stair ${id}`,
    what: t('arch.item.stairs'),
    placed: within(roomsAt(level, [x + w / 2, y + w / 2])),
    at: [x, y],
    facts: {
      [t('arch.prop.kind')]: t(`arch.stair.kind.${kind}`),
      [t('arch.prop.width')]: long(w),
      [t('arch.prop.length')]: long(l),
      ...(kind === 'l' && { [t('arch.stair.l2')]: long(l2) }),
      [t('arch.prop.rot')]: `${rot}°`,
    },
  });

  // Here x, y itself is looked up in the rooms, without the half width that a stair needs.
  const itemThing = ({ id, kind, x, y, w, d, rot }: Item): HouseThing => ({
    id: `item ${id}`,
    what: t(`arch.item.f.${kind}`),
    placed: within(roomsAt(level, [x, y])),
    at: [x, y],
    facts: {
      [t('arch.prop.kind')]: t(`arch.item.f.${kind}`),
      [t('arch.prop.width')]: long(w),
      [t('arch.prop.depth')]: long(d),
      [t('arch.prop.rot')]: `${rot}°`,
    },
  });

  return [
    ...level.walls.map(wallThing),
    ...level.openings.map(openingThing),
    ...level.rooms.map(roomThing),
    ...level.stairs.map(stairThing),
    ...level.items.map(itemThing),
  ];
}

/**
 * A surface without a finish of its own follows the house. Tiles on a wall have their own text,
 * while on a floor `tile` reads `arch.o.build.interior.floor.tile`.
 */
function finishName(surface: 'floor' | 'ceiling' | 'walls', kind: string | undefined): string {
  if (!kind) return t('arch.room.asHouse');
  return t(
    surface === 'walls' && kind === 'tile'
      ? 'arch.room.wallTile'
      : `arch.o.build.interior.${surface}.${kind}`,
  );
}

function settingText(house: HouseModel, field: SetupField): string {
  // The finer variant goes before the main kind: walls counted as `gasblock` with the variant
  // `foamblock` are shown as the latter.
  if ('opt' in field) return archChoiceLabel(field.p, archVariant(house, field.p));
  const value = Number(archGet(house, field.p));
  if (field.unit === 'deg') return `${value}°`;
  // Whatever is neither degrees nor pieces is taken for millimetres and shown in the person's
  // unit.
  return field.unit === 'pcs' ? String(value) : long(value);
}

/** The settings by their stages, the prices, and what the house is called. */
export function houseThings(house: HouseModel): HouseThing[] {
  // A stage left out of the estimate is still listed with all its settings; only its last fact
  // turns to "no".
  const stageThing = (stage: Stage): HouseThing => ({
    id: `stage ${stage}`,
    what: t(`arch.stage.${stage}`),
    facts: {
      ...Object.fromEntries(
        ARCH_SETUP[stage].map((field) => [t(`arch.f.${field.p}`), settingText(house, field)]),
      ),
      [t('arch.setup.inEstimate')]: yesOrNo(!house.build.off.includes(stage)),
    },
  });
  function priceThing([code, { price, note }]: [string, HouseModel['prices'][string]]): HouseThing {
    // Goes through the groups of `ARCH_ITEMS`, passes over those without this code, and takes the
    // first unit found.
    const unit = Object.values(ARCH_ITEMS).flatMap((codes) => codes[code] ?? [])[0];
    const size = `${archNumberText(price, 2)} ${house.currency} / ${t(`arch.unit.${unit}`)}`;
    return {
      id: `price ${code}`,
      what: archItemName(house, code),
      size,
      placed: (what) => `${t('arch.est.price')} (${what})`,
      facts: { '': size, [t('arch.est.note')]: note },
    };
  }
  // A well or septic tank is listed only once it has a place on the site. It has no facts, so its
  // place is all that can differ.
  const places = (['well', 'septic'] as const).flatMap((kind) => {
    const at = house.site[kind];
    return at ? { id: kind, what: t(`arch.util.${kind}`), at, facts: {} } : [];
  });
  return [
    {
      id: 'house',
      what: t('arch.prop.house'),
      facts: {
        [t('arch.prop.name')]: house.name,
        [t('arch.est.region')]: house.region,
        [t('arch.est.currency')]: house.currency,
        [t('arch.layout.name')]: house.layoutName ?? '',
      },
    },
    ...ARCH_STAGES.map(stageThing),
    ...Object.entries(house.prices).map(priceThing),
    ...places,
  ];
}
