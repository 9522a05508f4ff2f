// Where the words of a plan stand: a room's name and the length of a wall, clear of furniture, stairs and door swings.
import { archWallPieces } from '../../../shared/house/drawings/wall-pieces.ts';
import { archItemRect } from '../../../shared/house/furniture.ts';
import {
  archAlong,
  archArea,
  archBand,
  archCentroid,
  archDir,
  archInPoly,
  archLen,
  archNearWall,
  archNormal,
  boxAround,
  clamp,
  cornersOf,
  distance,
  dot,
  grown,
  isGarageDoor,
  middleOf,
  minus,
  moved,
  openingsOf,
  overlaps,
  placedOpenings,
  sizeOf,
  times,
} from '../../../shared/house/geometry.ts';
import type { Box, Item, Level, Opening, Pt, Room, Wall } from '../../../shared/house/model.ts';
import { archStairParts, archStairSteps } from '../../../shared/house/stairs.ts';
import { t } from '../../base/i18n.ts';
import { type ArchShow, archFmtArea, archFmtLen } from '../show.ts';
import { LENGTH_OFF } from './outer-sizes.ts';

/** As shares of the usual size of a label. */
const LETTER_WIDTH = 0.58;
const SMALLEST_LABEL = 0.7;
/** A room's words try this many places across and down. */
const TRIES = 13;

/** The four corners of what a door sweeps, or of where a garage's hangs when it is open. */
export function swingOf(door: Opening, wall: Wall): [Pt, Pt, Pt, Pt] {
  const { at, w, h } = door;
  const [p0, p1, n] = [archAlong(wall, at - w / 2), archAlong(wall, at + w / 2), archNormal(wall)];
  const depth = isGarageDoor(door) ? h : w;
  return [p0, p1, moved(p1, n, depth), moved(p0, n, depth)];
}

/** What words should not lie on. The stairs of the level below leave their opening in this floor. */
export function thingsOn(level: Level, items: readonly Item[], below: Level | undefined): Box[] {
  const stairsOf = (own: Level) => own.stairs.map((stair) => archStairParts(stair, archStairSteps(own)).box);
  const doors = placedOpenings(level).filter(({ opening }) => opening.kind === 'door');
  return [
    ...items.map(archItemRect),
    ...stairsOf(level),
    ...(below ? stairsOf(below) : []),
    ...doors.map(({ opening, wall }) => boxAround(swingOf(opening, wall))),
  ];
}

/** A plan is drawn anew at every move of the pointer, and few rooms change by it. */
const found = new WeakMap<Room, { readonly inputs: string; readonly place: Pt }>();

function placeIn(room: Room, words: Box, things: readonly Box[]): Pt {
  const around = boxAround(room.pts);
  const near = things.filter((thing) => overlaps(thing, around));
  const inputs = JSON.stringify([room.pts, words, near]);
  const known = found.get(room);
  if (known?.inputs === inputs) return known.place;
  const place = freePlace(room, around, words, near);
  found.set(room, { inputs, place });
  return place;
}

/** The free place nearest to the middle of the corners, or that middle where the room is full. */
function freePlace({ pts }: Room, around: Box, words: Box, near: readonly Box[]): Pt {
  const middle = archCentroid(pts);
  const isFree =
    (space: Box) =>
    ([x, y]: Pt) => {
      const box = { x0: x + space.x0, y0: y + space.y0, x1: x + space.x1, y1: y + space.y1 };
      return !near.some((thing) => overlaps(thing, box)) && cornersOf(box).every((p) => archInPoly(pts, p));
    };
  if (isFree(words)(middle)) return middle;
  /** Evenly over the room, and close beside each thing: a free strip may be just as wide as the words. */
  const search = (space: Box) => {
    const spots = (from: 'x0' | 'y0', to: 'x1' | 'y1') => [
      ...times(TRIES, (i) => around[from] + ((i + 0.5) * (around[to] - around[from])) / TRIES),
      ...near.flatMap((thing) => [thing[from] - space[to], thing[to] - space[from]]),
    ];
    const downs = spots('y0', 'y1');
    const places = [middle, ...spots('x0', 'x1').flatMap((x) => downs.map((y): Pt => [x, y]))];
    places.sort((one, other) => distance(one, middle) - distance(other, middle));
    return places.find(isFree(space));
  };
  // Most words are narrower than the room that is kept for them, which has a margin all around.
  const tight = { x0: 0.85 * words.x0, y0: 0.85 * words.y0, x1: 0.85 * words.x1, y1: 0.85 * words.y1 };
  return search(words) ?? search(tight) ?? middle;
}

/** How many lines of its name's size a room's words need. */
const LINES = [1, 3, 5, 6.5];

/** Words that would spill out of their room are written smaller, and not at all where that can't be read. */
export function roomWords(
  room: Room,
  show: ArchShow,
  usual: number,
  things: readonly Box[],
  isOnPaper = false,
) {
  const [width, depth] = sizeOf(boxAround(room.pts));
  const own = [
    room.floor && t(`arch.o.build.interior.floor.${room.floor}`),
    room.warm && t('arch.room.warm'),
  ];
  const name = room.name || t('arch.room.unnamed');
  const finish = own.filter(Boolean).join(' · ');
  const area = archFmtArea(show, archArea(room.pts));
  const fit = (under: readonly string[]) => {
    const letters = Math.max(name.length, 0.9 * area.length, ...under.map((text) => 0.7 * text.length));
    const lines = LINES[under.length + 1] ?? 0;
    return { under, letters, fitting: Math.min(width / (LETTER_WIDTH * letters), depth / lines) };
  };
  // Whoever builds the partitions needs the size of a room. Other shapes have theirs on the drawing of their walls.
  const isBox = Math.abs(archArea(room.pts) - width * depth) < 1;
  const size = isOnPaper && isBox ? `${archFmtLen(show, width)} × ${archFmtLen(show, depth)}` : '';
  const all = fit([size, finish].filter(Boolean));
  const { under, letters, fitting } =
    all.fitting < SMALLEST_LABEL * usual ? fit([finish].filter(Boolean)) : all;
  const fs = clamp(fitting, SMALLEST_LABEL * usual, usual);
  const half = (LETTER_WIDTH * letters * fs) / 2;
  const [above, below] = [1.2 * fs, (1.3 + 1.2 * under.length) * fs];
  const space = { x0: -half - fs / 2, y0: -above - fs / 4, x1: half + fs / 2, y1: below + fs / 4 };
  const [x, y] = placeIn(room, space, things);
  const box: Box = { x0: x - half, y0: y - above, x1: x + half, y1: y + below };
  return { name, area, under, at: [x, y] as Pt, fs, box, isCramped: fitting < 0.6 * fs };
}

/** Which side of a partition its length is written on: away from the house's middle. */
const labelSide = (wall: Wall, frame: Box): number =>
  dot(minus(archAlong(wall, archLen(wall) / 2), middleOf(frame)), archNormal(wall)) >= 0 ? 1 : -1;

/** Along a partition: its middle, and the middles and quarters of what doors and other walls leave free, the longest first. */
function placesAlong(level: Level, wall: Wall, side: number, fs: number): number[] {
  const length = archLen(wall);
  const joints = level.walls.flatMap(({ a, b }) => [a, b]).map((end) => archNearWall(wall, end));
  const taken = [
    ...joints.filter(({ d }) => d <= wall.t).map(({ s }) => ({ at: s, w: 0 })),
    ...(side > 0 ? openingsOf(level, wall) : []),
  ];
  const isClear = taken.every(({ at, w }) => Math.abs(at - length / 2) > w / 2 + 1.5 * fs);
  const pieces = archWallPieces([0, length], taken).sort(
    (one, other) => other[1] - other[0] - one[1] + one[0],
  );
  const parts = [1 / 2, 1 / 4, 3 / 4];
  return [
    ...(isClear ? [length / 2] : []),
    ...parts.flatMap((part) => pieces.map(([from, to]) => from + part * (to - from))),
    length / 2,
  ];
}

export interface LengthPlace {
  readonly side: number;
  /** From the wall's end `a`. */
  readonly at: number;
}

/**
 * Where a partition's length stands: off things and the words of rooms. Where it can't, it stands at its usual place,
 * unless words are there.
 */
export function lengthPlace(
  level: Level,
  wall: Wall,
  frame: Box,
  fs: number,
  words: readonly Box[],
  things: readonly Box[],
): LengthPlace | undefined {
  const usual = labelSide(wall, frame);
  const [across, down] = archDir(wall).map((part) => (0.4 + 0.9 * Math.abs(part)) * fs) as [number, number];
  const isClearOf =
    (boxes: readonly Box[]) =>
    ({ side, at }: LengthPlace) => {
      const off = side * (wall.t / 2 + LENGTH_OFF * fs);
      const [x, y] = moved(archAlong(wall, at), archNormal(wall), off);
      const own = { x0: x - across, y0: y - down, x1: x + across, y1: y + down };
      return !boxes.some((box) => overlaps(box, own));
    };
  const places = [usual, -usual].flatMap((side) =>
    placesAlong(level, wall, side, fs).map((at) => ({ side, at })),
  );
  const around = grown(boxAround([wall.a, wall.b]), wall.t + 3 * fs);
  const walls = level.walls
    .filter((other) => other !== wall && archLen(other) > 0)
    .map((other) => boxAround(archBand(other, 0, archLen(other), other.t)));
  const near = [...words, ...things, ...walls].filter((box) => overlaps(box, around));
  return places.find(isClearOf(near)) ?? places.slice(0, 1).find(isClearOf(words));
}
