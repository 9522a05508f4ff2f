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
  sum,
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
/** Half as wide again as others. */
const WIDE = /[mwMW@МШЩЖЮФЫмшщжюфы]/g;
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

interface WordPlace {
  readonly at: Pt;
  /** The first of the spaces that is free there. */
  readonly space: number;
}

/** A plan is drawn anew at every move of the pointer, and few rooms change by it. */
const found = new WeakMap<Room, { readonly inputs: string; readonly place: WordPlace }>();

function placeIn(room: Room, spaces: readonly Box[], things: readonly Box[]): WordPlace {
  const around = boxAround(room.pts);
  const near = things.filter((thing) => overlaps(thing, around));
  const inputs = JSON.stringify([room.pts, spaces, near]);
  const known = found.get(room);
  if (known?.inputs === inputs) return known.place;
  const place = bestPlace(room, around, spaces, near);
  found.set(room, { inputs, place });
  return place;
}

const movedBox = (box: Box, [x, y]: Pt): Box => ({
  x0: x + box.x0,
  y0: y + box.y0,
  x1: x + box.x1,
  y1: y + box.y1,
});

const covered = (one: Box, other: Box) =>
  Math.max(0, Math.min(one.x1, other.x1) - Math.max(one.x0, other.x0)) *
  Math.max(0, Math.min(one.y1, other.y1) - Math.max(one.y0, other.y0));

/** Most words are narrower than the room that is kept for them, which has a margin all around. */
const tight = ({ x0, y0, x1, y1 }: Box): Box => ({
  x0: 0.85 * x0,
  y0: 0.85 * y0,
  x1: 0.85 * x1,
  y1: 0.85 * y1,
});

/** The free place nearest to the middle of the corners. In a full room, the one where the last space covers least. */
function bestPlace({ pts }: Room, around: Box, spaces: readonly Box[], near: readonly Box[]): WordPlace {
  const middle = archCentroid(pts);
  const isInside = (box: Box) => cornersOf(box).every((p) => archInPoly(pts, p));
  const isFree = (space: Box, at: Pt) => {
    const box = movedBox(space, at);
    return !near.some((thing) => overlaps(thing, box)) && isInside(box);
  };
  /** Evenly over the room, along its walls, and close beside each thing: a free strip may be just as wide as the words. */
  function placesFor(space: Box): Pt[] {
    const spots = (from: 'x0' | 'y0', to: 'x1' | 'y1') =>
      [
        ...times(TRIES, (i) => around[from] + ((i + 0.5) * (around[to] - around[from])) / TRIES),
        ...[around[from] - space[from] + 1, around[to] - space[to] - 1],
        ...near.flatMap((thing) => [thing[from] - space[to], thing[to] - space[from]]),
      ].filter((at) => at + space[from] >= around[from] && at + space[to] <= around[to]);
    const downs = spots('y0', 'y1');
    return [middle, ...spots('x0', 'x1').flatMap((x) => downs.map((y): Pt => [x, y]))];
  }
  function nearestFree(space: Box): Pt | undefined {
    let best: Pt | undefined;
    let least = Infinity;
    for (const at of placesFor(space)) {
      const away = distance(at, middle);
      if (away < least && isFree(space, at)) [best, least] = [at, away];
    }
    return best;
  }
  for (const [space, words] of spaces.entries()) {
    if (isFree(words, middle)) return { at: middle, space };
    const at = nearestFree(words) ?? nearestFree(tight(words));
    if (at) return { at, space };
  }
  const last = tight(spaces.at(-1) as Box);
  let place = middle;
  let least: Pt = [Infinity, Infinity];
  for (const at of placesFor(last)) {
    const box = movedBox(last, at);
    const cost: Pt = [Math.round(sum(near, (thing) => covered(thing, box))), distance(at, middle)];
    const isBetter = cost[0] < least[0] || (cost[0] === least[0] && cost[1] < least[1]);
    if (isBetter && isInside(box)) [place, least] = [at, cost];
  }
  return { at: place, space: spaces.length - 1 };
}

/** How many lines of its name's size a room's words need. */
const LINES = [1, 3, 5, 6.5];

/** Words that would spill out of their room or over things are written smaller, and not at all where that can't be read. */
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
    const wide = name.match(WIDE)?.length ?? 0;
    const letters = Math.max(
      name.length + wide / 2,
      0.9 * area.length,
      ...under.map((text) => 0.7 * text.length),
    );
    const lines = LINES[under.length + 1] ?? 0;
    return { under, letters, fitting: Math.min(width / (LETTER_WIDTH * letters), depth / lines) };
  };
  // Whoever builds the partitions needs the size of a room. Other shapes have theirs on the drawing of their walls.
  const isBox = Math.abs(archArea(room.pts) - width * depth) < 1;
  const size = isOnPaper && isBox ? `${archFmtLen(show, width)} × ${archFmtLen(show, depth)}` : '';
  const all = fit([size, finish].filter(Boolean));
  const { under, letters, fitting } =
    all.fitting < SMALLEST_LABEL * usual ? fit([finish].filter(Boolean)) : all;
  const largest = clamp(fitting, SMALLEST_LABEL * usual, usual);
  const sizes = [largest, ...[0.85, SMALLEST_LABEL].map((part) => part * usual).filter((fs) => fs < largest)];
  const boxOf = (fs: number): Box => {
    const half = (LETTER_WIDTH * letters * fs) / 2;
    return { x0: -half, y0: -1.2 * fs, x1: half, y1: (1.3 + 1.2 * under.length) * fs };
  };
  const spaces = sizes.map((fs) => {
    const { x0, y0, x1, y1 } = boxOf(fs);
    return { x0: x0 - fs / 2, y0: y0 - fs / 4, x1: x1 + fs / 2, y1: y1 + fs / 4 };
  });
  const { at, space } = placeIn(room, spaces, things);
  const fs = sizes[space] ?? largest;
  return { name, area, under, at, fs, box: movedBox(boxOf(fs), at), isCramped: fitting < 0.6 * fs };
}

/**
 * Which side of a partition its length is written on: away from the house's middle. An outer wall's stands towards that, in
 * the main part: in the wing it would be taken for the wing's.
 */
function labelSide(wall: Wall, frame: Box): number {
  const away =
    dot(minus(archAlong(wall, archLen(wall) / 2), middleOf(frame)), archNormal(wall)) >= 0 ? 1 : -1;
  return wall.ext ? -away : away;
}

/** Along a partition: its middle, and the middles and quarters of what doors and other walls leave free, the longest first. */
function placesAlong(length: number, taken: readonly Pick<Opening, 'at' | 'w'>[], fs: number): number[] {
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

interface LengthPlace {
  readonly side: number;
  /** From the wall's end `a`. */
  readonly at: number;
  readonly box: Box;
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
    ({ box }: LengthPlace) =>
      !boxes.some((other) => overlaps(other, box));
  const placeAt = (side: number, at: number): LengthPlace => {
    const off = side * (wall.t / 2 + LENGTH_OFF * fs);
    const own = { x0: -across, y0: -down, x1: across, y1: down };
    return { side, at, box: movedBox(own, moved(archAlong(wall, at), archNormal(wall), off)) };
  };
  const around = grown(boxAround([wall.a, wall.b]), wall.t + 3 * fs);
  // Most walls are too far away to matter.
  const beside = level.walls.filter(({ a, b, t }) => overlaps(grown(boxAround([a, b]), t), around));
  const walls = beside
    .filter((other) => other !== wall && archLen(other) > 0)
    .map((other) => boxAround(archBand(other, 0, archLen(other), other.t)));
  const near = [...words, ...things, ...walls].filter((box) => overlaps(box, around));
  const joints = beside
    .flatMap(({ a, b }) => [archNearWall(wall, a), archNearWall(wall, b)])
    .flatMap(({ d, s }) => (d <= wall.t ? [{ at: s, w: 0 }] : []));
  /** Half of the length's width. */
  const half = 1.3 * fs + 1;
  /** Between two cupboards there may be just the room for it. */
  const closeBeside = near
    .flatMap((box) => {
      const ends = cornersOf(box).map((p) => dot(minus(p, wall.a), archDir(wall)));
      return [Math.min(...ends) - half, Math.max(...ends) + half];
    })
    .filter((at) => at > 0 && at < archLen(wall));
  const sides = [usual, -usual];
  const places = sides.flatMap((side) => {
    const taken = side > 0 ? [...joints, ...openingsOf(level, wall)] : joints;
    return placesAlong(archLen(wall), taken, fs).map((at) => placeAt(side, at));
  });
  return (
    places.find(isClearOf(near)) ??
    sides.flatMap((side) => closeBeside.map((at) => placeAt(side, at))).find(isClearOf(near)) ??
    places.slice(0, 1).find(isClearOf(words))
  );
}
