/*
 * Turns an untyped list of levels into Level objects that the rest of the program can use without
 * further checks on sizes. For each list of a level, archKept picks the entries and a reader maps
 * each one to a new object. The readers cast ids, points and positions unchecked, so they rely on
 * archKept to pass on entries that have them. Sizes, turns and finishes are repaired here instead:
 * a bad value falls back and the element stays. Telling ids apart comes last, as it needs the
 * finished level.
 */
import { isRecord, listOf } from '../values.ts';
import { archKept, type Entry } from './dropped.ts';
import { archNewId } from './elements.ts';
import { ARCH_FURN_MAX, ARCH_FURN_MIN, archKindOf, type ItemKind } from './furniture.ts';
import {
  ARCH_LISTS,
  ARCH_MAX,
  ARCH_REACH,
  ARCH_ROOM_FIN,
  ARCH_ROOM_SURFACES,
  ARCH_TURNS,
  archId,
  archNum,
  archText,
  type ElementType,
  type Item,
  type Level,
  type Opening,
  type Pt,
  type Room,
  type Stair,
  type Wall,
} from './model.ts';
import { ARCH_STAIR_KINDS } from './stairs.ts';

type Bounds = readonly [least: number, most: number];

/** The sizes that a file may hold and a person may type. */
export const ARCH_BOUNDS = {
  height: [2000, 6000],
  thickness: [50, 1500],
  at: [0, ARCH_REACH],
  openingW: [300, 6000],
  openingH: [300, 4000],
  sill: [0, 3000],
  stairW: [700, 2000],
  stairL: [1500, 8000],
  item: [ARCH_FURN_MIN, ARCH_FURN_MAX],
} as const satisfies Record<string, Bounds>;

/**
 * A value out of bounds is replaced, not clamped: a wall 2000 thick, over the 1500 allowed,
 * becomes 200.
 */
const within = (value: unknown, bounds: Bounds, usual: number) => (archNum(value, ...bounds) ? value : usual);
/**
 * Compares strictly, so a turn given as the text '90' becomes 0.
 */
const turnOf = (value: unknown) => ARCH_TURNS.find((turn) => turn === value) ?? 0;

const readWall = ({ id, a, b, t, ext }: Entry): Wall => ({
  id: id as string,
  a: a as Pt,
  b: b as Pt,
  t: within(t, ARCH_BOUNDS.thickness, 200),
  ext: Boolean(ext),
});

/**
 * Without usable sizes a door is 2100 high from the floor, and another opening is 1400 over a sill
 * of 900, which puts its head at 2300.
 */
const readOpening = ({ id, wall, kind, at, w, h, sill }: Entry): Opening => ({
  id: id as string,
  wall: wall as string,
  kind: kind as Opening['kind'],
  at: within(at, ARCH_BOUNDS.at, 0),
  w: within(w, ARCH_BOUNDS.openingW, 900),
  h: within(h, ARCH_BOUNDS.openingH, kind === 'door' ? 2100 : 1400),
  sill: within(sill, ARCH_BOUNDS.sill, kind === 'door' ? 0 : 900),
});

function readRoom(entry: Entry): Room {
  const room: Room = { id: entry.id as string, name: archText(entry.name, 60), pts: entry.pts as Pt[] };
  for (const surface of ARCH_ROOM_SURFACES) {
    // A finish must be known for this very surface; otherwise the property stays unset.
    const finish = ARCH_ROOM_FIN[surface].find((known) => known === entry[surface]);
    if (finish) room[surface] = finish;
  }
  if (entry.warm === true) room.warm = true;
  return room;
}

const readStair = ({ id, kind, x, y, w, l, l2, rot }: Entry): Stair => ({
  id: id as string,
  kind: ARCH_STAIR_KINDS.find((known) => known === kind) ?? 'straight',
  x: x as number,
  y: y as number,
  w: within(w, ARCH_BOUNDS.stairW, 1000),
  l: within(l, ARCH_BOUNDS.stairL, 3000),
  l2: within(l2, ARCH_BOUNDS.stairL, 3000),
  rot: turnOf(rot),
});

function readItem({ id, kind, x, y, w, d, rot }: Entry): Item {
  // The usual sizes are read even where the entry has its own, so an unknown kind would throw
  // here.
  const usual = archKindOf(kind) as ItemKind;
  return {
    id: id as string,
    kind: kind as string,
    x: x as number,
    y: y as number,
    w: within(w, ARCH_BOUNDS.item, usual.w),
    d: within(d, ARCH_BOUNDS.item, usual.d),
    rot: turnOf(rot),
  };
}

/**
 * archKept looks its list up by name, hence the wrapping of a bare list.
 */
export const archStairsParse = (stairs: unknown): Stair[] => archKept({ stairs }, 'stairs').map(readStair);
export const archItemsParse = (items: unknown): Item[] => archKept({ items }, 'items').map(readItem);

/**
 * An agent may have given its new element the id of one that the person has drawn meanwhile. A press would choose both, and
 * Delete remove both.
 */
function tellApart(level: Level): Level {
  for (const type of Object.keys(ARCH_LISTS) as ElementType[]) {
    // Ids are compared within one type, so a wall and a room may share one.
    const taken = new Set<string>();
    for (const element of level[ARCH_LISTS[type]]) {
      // The first holder keeps its id, so an opening that names a doubled wall still finds one.
      if (taken.has(element.id)) element.id = archNewId(level, type);
      taken.add(element.id);
    }
  }
  return level;
}

/**
 * Entries that are no records go before the cut, so they use up none of the allowed levels and
 * don't count in the `l1`, `l2` ids.
 */
export const archLevelsParse = (list: unknown): Level[] =>
  listOf(list)
    .filter(isRecord)
    .slice(0, ARCH_MAX.levels)
    .map((level, index) => ({
      id: archId(level.id) ? level.id : `l${index + 1}`,
      name: archText(level.name, 40),
      height: within(level.height, ARCH_BOUNDS.height, 3000),
      walls: archKept(level, 'walls').map(readWall),
      openings: archKept(level, 'openings').map(readOpening),
      rooms: archKept(level, 'rooms').map(readRoom),
      stairs: archStairsParse(level.stairs),
      items: archItemsParse(level.items),
    }))
    .map(tellApart);
