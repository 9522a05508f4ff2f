// A room's walls laid out in a row, so that tiles, wallpaper and sockets can be counted wall by wall.
import { archItemRect, archKindOf, isOfPlot } from '../furniture.ts';
import {
  archAlong,
  archDir,
  archInPoly,
  archLen,
  archNearWall,
  archNormal,
  archSides,
  archSignedArea,
  dot,
  minus,
  placedOpenings,
  sizeOf,
  sum,
} from '../geometry.ts';
import { archTopLevel } from '../layouts.ts';
import { archRowSizes } from '../lengths.ts';
import { type HouseModel, type Level, type Pt, type Room, rowOf } from '../model.ts';
import { ARCH_SLAB } from './elevation.ts';
import { type Drawing, type Figure, group } from './figure.ts';
import {
  archElevDim,
  archElevMarks,
  archElevWindow,
  finishRows,
  type Lettering,
  openingFigure,
  panel,
  words,
} from './upright.ts';
import { archWallPieces } from './wall-pieces.ts';

const ARCH_UNFOLD_GAP = 600;
const ARCH_UNFOLD_NEAR = 250;
/** Less than this between two walls is their joint. */
const ARCH_UNFOLD_JOINT = 300;
const ARCH_UNFOLD_FRAME = 150;
/** As a share of a text's size. */
const LETTER_WIDTH = 0.58;
/** The spacing of a finish's lines, across and up. */
const ARCH_UNFOLD_FIN: Readonly<Record<string, Pt>> = { tile: [300, 600], wallpaper: [530, 0] };
/** Where a fitting hangs. A negative bottom counts from the ceiling; a width of 0 is the item's own. */
const ARCH_UNFOLD_MOUNT: Readonly<Record<string, readonly [bottom: number, height: number, width: number]>> =
  {
    socket: [260, 80, 80],
    switch: [860, 80, 80],
    panel: [1300, 400, 300],
    hood: [1500, 400, 600],
    light: [-150, 150, 300],
    grille: [-450, 200, 300],
    radiator: [120, 500, 0],
    boiler: [1000, 750, 0],
  };

interface UnfoldLettering extends Lettering {
  /** North, east, south and west in the person's language. */
  readonly sides: readonly string[];
}

/** A wall's number and the side of the room that it closes; the walls on a plan have no numbers. */
function wallName(
  index: number,
  [x, y]: Pt,
  length: number,
  { sides }: UnfoldLettering,
  size: number,
): string {
  const side = Math.abs(y) >= Math.abs(x) ? sides[y < 0 ? 0 : 2] : sides[x > 0 ? 1 : 3];
  const name = `${index + 1} · ${side}`;
  return name.length * LETTER_WIDTH * size < length ? name : String(index + 1);
}

/** How far a point lies along the side, and how far off it. */
const bySide = (a: Pt, b: Pt, p: Pt) => ({
  s: dot(minus(p, a), archDir({ a, b })),
  d: Math.abs(dot(minus(p, a), archNormal({ a, b }))),
});

/** Of a window that runs on behind a partition the room has a part, unless that is little more than its frame. */
export function archUnfoldOpenings(level: Level, a: Pt, b: Pt, placed = placedOpenings(level)) {
  const length = archLen({ a, b });
  const u = archDir({ a, b });
  return placed.flatMap(({ opening, wall }) => {
    if (Math.abs(dot(archDir(wall), u)) < 0.95) return [];
    const { s, d } = bySide(a, b, archAlong(wall, opening.at));
    const from = Math.max(0, s - opening.w / 2);
    const to = Math.min(length, s + opening.w / 2);
    const isHere = d <= wall.t + 150 && to - from > ARCH_UNFOLD_FRAME;
    return isHere ? [{ opening: { ...opening, w: to - from }, s: (from + to) / 2 }] : [];
  });
}

/** The stretches of a side without a wall: there the room is open to the next one, or to the air. */
export function archUnfoldOpen(level: Pick<Level, 'walls'>, a: Pt, b: Pt): Pt[] {
  const side = { a, b };
  const length = archLen(side);
  const u = archDir(side);
  const standing = level.walls.flatMap((wall) => {
    if (archLen(wall) === 0 || Math.abs(dot(archDir(wall), u)) < 0.95) return [];
    const ends = [wall.a, wall.b].map((end) => dot(minus(end, a), u));
    const from = Math.max(0, Math.min(...ends) - wall.t / 2);
    const to = Math.min(length, Math.max(...ends) + wall.t / 2);
    const middle = (from + to) / 2;
    // One that ends at the side's corner only closes that.
    const isHere = to - from > wall.t / 2 && archNearWall(wall, archAlong(side, middle)).d <= wall.t + 150;
    return isHere ? [{ at: middle, w: to - from }] : [];
  });
  return archWallPieces([0, length], standing).filter(([from, to]) => to - from > ARCH_UNFOLD_JOINT);
}

export function archUnfoldItems(level: Level, room: Room, a: Pt, b: Pt) {
  const length = archLen({ a, b });
  const [ux, uy] = archDir({ a, b }).map(Math.abs) as Pt;
  return level.items.flatMap((item) => {
    const kind = archKindOf(item.kind);
    const footprint = sizeOf(archItemRect(item));
    const { s, d } = bySide(a, b, [item.x, item.y]);
    if (d - dot(footprint, [uy, ux]) / 2 > ARCH_UNFOLD_NEAR || s < 0 || s > length) return [];
    if (!kind || isOfPlot(item, [room]) || !archInPoly(room.pts, [item.x, item.y])) return [];
    const [bottom, h, width] = rowOf(ARCH_UNFOLD_MOUNT, item.kind) ?? [0, Math.min(kind.h, level.height), 0];
    const w = Math.min(length, width || dot(footprint, [ux, uy]));
    return [{ s, z0: bottom < 0 ? level.height + bottom : bottom, h, w, group: kind.group }];
  });
}

/** From corner to corner past the openings. Where a stretch is narrower than its size, the others tell it. */
function openingDims(
  openings: ReturnType<typeof archUnfoldOpenings>,
  u0: number,
  u1: number,
  size: number,
  lettering: Lettering,
): Figure[] {
  if (openings.length === 0) return [];
  const edges = openings.flatMap(({ opening: { w }, s }) => [u0 + s - w / 2, u0 + s + w / 2]);
  const stops = [u0, ...edges.sort((one, other) => one - other), u1];
  const row = stops
    .slice(1)
    .map((to, index) => ({ from: stops[index] ?? u0, to, isOpening: index % 2 === 1 }));
  const lengths = archRowSizes(lettering.inFeet ? 'ft' : 'm', row);
  return row.flatMap(({ from, to }, index) =>
    to - from > 1.4 * size ? [archElevDim(from, to, -3 * size, 0.7 * size, lettering, lengths[index])] : [],
  );
}

export function archUnfold(
  house: HouseModel,
  storey: Level,
  room: Room,
  lettering: UnfoldLettering,
): Drawing {
  // As on the section, the floor above takes its part of a storey's height; the attic's lies on top of the walls.
  const slab = storey === archTopLevel(house) ? 0 : ARCH_SLAB;
  const level = { ...storey, height: storey.height - slab };
  // Seen from inside, the next wall stands to the right only where the corners go round clockwise.
  const [first, ...others] = room.pts;
  const isMirrored = first && archSignedArea(room.pts) < 0;
  const sides = archSides(isMirrored ? [first, ...others.reverse()] : room.pts);
  const { height } = level;
  const [across, up] = rowOf(ARCH_UNFOLD_FIN, room.walls ?? house.build.interior.walls) ?? [0, 0];
  const total = sum(sides, archLen) + ARCH_UNFOLD_GAP * (sides.length - 1);
  const size = lettering.size ?? Math.max(total, 4 * height) / 68;
  let next = 0;
  const figures = sides.flatMap(({ a, b }, index): Figure[] => {
    const u0 = next;
    const u1 = next + archLen({ a, b });
    next = u1 + ARCH_UNFOLD_GAP;
    const items = archUnfoldItems(level, room, a, b).map(({ s, z0, h, w, group: kind }) => {
      const body = panel('', Math.max(u0, u0 + s - w / 2), Math.min(u1, u0 + s + w / 2), z0, z0 + h);
      return group('el-item', [body], { 'data-group': kind });
    });
    const openings = archUnfoldOpenings(level, a, b);
    const open = archUnfoldOpen(level, a, b);
    const closed = archWallPieces(
      [0, u1 - u0],
      open.map(([from, to]) => ({ at: (from + to) / 2, w: to - from })),
    );
    const [inX, inY] = archNormal({ a, b });
    const name = wallName(index, [-inX, -inY], u1 - u0, lettering, size);
    return [
      ...open.map(([from, to]) => panel('el-open', u0 + from, u0 + to, 0, height)),
      ...closed.flatMap(([from, to]) => [
        panel('el-wall', u0 + from, u0 + to, 0, height),
        ...finishRows({ u0: u0 + from, u1: u0 + to, z0: 0, z1: height }, across, up),
      ]),
      ...openings.map(({ opening, s }) => openingFigure(opening, u0 + s, 0)),
      ...items,
      words(name, (u0 + u1) / 2, height + 0.4 * size, size, 'el-number'),
      archElevDim(u0, u1, -1.4 * size, size, lettering),
      ...openingDims(openings, u0, u1, size, lettering),
    ];
  });
  return {
    window: archElevWindow({ u0: 0, u1: total, z0: -size, z1: height }, size),
    figures: [...figures, archElevMarks(total + 700, [0, height], size, lettering)],
  };
}
