// What a facade and the section share: the roof's measures, the view's axes, the ground and the marks.
import { archBuildings } from '../buildings.ts';
import {
  archBox,
  archDir,
  archFloorOf,
  archLen,
  archMetAt,
  archNormal,
  boxAround,
  cornersOf,
  dot,
  moved,
  radians,
  times,
} from '../geometry.ts';
import { archFirstLevel, archTopLevel } from '../layouts.ts';
import { type Box, type HouseModel, type Level, type Pt, rowOf, type Wall } from '../model.ts';
import { archRidgeAlongX, archRoofs, type Roof } from '../roofs.ts';
import { archGround } from '../site.ts';
import type { Drawing, Figure } from './figure.ts';
import { archElevDim, archElevMarks, archElevWindow, type Lettering, strokes } from './upright.ts';

/** The direction in which the viewer looks, on the plan. */
export const ARCH_ELEV_VIEWS = {
  front: [0, -1],
  right: [-1, 0],
  back: [0, 1],
  left: [1, 0],
} satisfies Record<string, Pt>;
export type ElevName = keyof typeof ARCH_ELEV_VIEWS;

export const ARCH_SLAB = 200;
export const ARCH_FLAT_ROOF = 200;
export const ARCH_GRILLAGE = 400;
/** A wall that shows less than this share of its length is seen edge-on. */
export const EDGE_ON = 0.1;
const GROUND_PAST = 1200;
const BESIDE_WALL = 100;
const ASIDE = 600;
const NO_HOUSE: Box = { x0: 0, y0: 0, x1: 1000, y1: 1000 };

export interface ElevFrame {
  readonly levels: readonly { readonly level: Level; readonly z0: number; readonly z1: number }[];
  readonly eave: number;
  /** The largest first; a top level without walls has none. */
  readonly roofs: readonly (Roof & { readonly ridge: number })[];
  /** The highest ridge. */
  readonly ridge: number;
  /** Whether the ridge of the house runs along the plan's x; the section runs across it. */
  readonly alongX: boolean;
}

export function archElevFrame(house: HouseModel): ElevFrame {
  const { type, pitch } = house.roof;
  const levels = house.levels.map((level, lv) => {
    const z0 = archFloorOf(house.levels, lv);
    return { level, z0, z1: z0 + level.height };
  });
  const eave = archFloorOf(house.levels, levels.length);
  const roofs = archRoofs(house).map((roof) => {
    const rise = type === 'flat' ? ARCH_FLAT_ROOF : roof.half * Math.tan(radians(pitch));
    return { ...roof, ridge: eave + rise };
  });
  const ridge = Math.max(eave, ...roofs.map((roof) => roof.ridge));
  return { levels, eave, roofs, ridge, alongX: archRidgeAlongX(house, houseBox(archTopLevel(house))) };
}

/** Of a wall that is seen edge-on only its end shows, where that stands free. */
export function archSeenEnd({ walls }: Level, wall: Wall, f: Pt): Pt | undefined {
  const away = dot(archDir(wall), f);
  if (archLen(wall) === 0 || Math.abs(dot(archNormal(wall), f)) >= EDGE_ON) return undefined;
  const end = away > 0 ? wall.a : wall.b;
  return archMetAt(walls, wall, end).length === 0 ? end : undefined;
}

/** By their faces: of a house and its garage on one axis the thicker wall stands in front. */
export function farthestFirst(f: Pt): (one: Wall, other: Wall) => number {
  const depthOf = (wall: Wall) =>
    dot(wall.a, f) + dot(wall.b, f) - wall.t * Math.abs(dot(archNormal(wall), f));
  return (one, other) => depthOf(other) - depthOf(one);
}

/** The least and the greatest position of a box along an axis. */
export function archElevSpan(box: Box, axis: Pt): Pt {
  const positions = cornersOf(box).map((corner) => dot(corner, axis));
  return [Math.min(...positions), Math.max(...positions)];
}

/** How far the foundation reaches beyond the axes of the outer walls. */
export function archFootReach(house: HouseModel): number {
  const walls = archFirstLevel(house).walls.filter(({ ext }) => ext);
  const { type, w } = house.foundation;
  return (rowOf({ strip: w, piles: ARCH_GRILLAGE }, type) ?? Math.max(0, ...walls.map(({ t }) => t))) / 2;
}

interface Finish {
  readonly spans: readonly Pt[];
  readonly dimAt: number;
  /** All is seen down to there. */
  readonly bottom?: number;
  readonly ridge?: number;
}

/** The house itself, without a garage that stands apart. */
const houseBox = (level: Level): Box => archBuildings(level.walls)[0]?.box ?? NO_HOUSE;

/**
 * Where the section lies along `f`: through the middle of the house, or beside a wall that runs along there. What only stands beside
 * its ground floor, such as a garage, doesn't move it.
 */
export function archSectionDepth(house: HouseModel, f: Pt): number {
  const top = archTopLevel(house);
  const [near, far] = archElevSpan(houseBox(top.walls.length > 0 ? top : archFirstLevel(house)), f);
  const walls = house.levels
    .flatMap((level) => level.walls)
    .filter((wall) => Math.abs(dot(archDir(wall), f)) < EDGE_ON);
  const isClear = (depth: number) =>
    walls.every(({ a, t }) => Math.abs(dot(a, f) - depth) > t / 2 + BESIDE_WALL);
  const middle = (near + far) / 2;
  return [0, 1, -1, 2, -2].map((steps) => middle + steps * ASIDE).find(isClear) ?? middle;
}

/** The house looked at along `f`, with the ground taken at its nearest face or through its middle. */
export function archElevSight(
  house: HouseModel,
  frame: ElevFrame,
  f: Pt,
  plane: 'face' | 'middle',
  lettering: Lettering,
) {
  const r: Pt = [-f[1], f[0]];
  const box = archBox(archFirstLevel(house)) ?? NO_HOUSE;
  const [hu0, hu1] = archElevSpan(box, r);
  const roofed = frame.roofs.flatMap((roof) => cornersOf(roof.box));
  const [ru0, ru1] = archElevSpan(roofed[0] ? boxAround(roofed) : box, r);
  const depth = plane === 'face' ? archElevSpan(box, f)[0] : archSectionDepth(house, f);
  const { z } = archGround(house);
  const ground = (u: number) => z(moved(moved([0, 0], r, u), f, depth));
  const lowest = Math.min(ground(hu0), ground(hu1));
  const extent = {
    u0: Math.min(hu0, ru0),
    u1: Math.max(hu1, ru1),
    z0: lowest - house.foundation.depth,
    z1: frame.ridge,
  };
  const size = lettering.size ?? Math.max(extent.u1 - extent.u0, extent.z1 - extent.z0) / 26;

  function groundLine(): Figure[] {
    const [from, to] = [extent.u0 - GROUND_PAST, extent.u1 + GROUND_PAST];
    const step = Math.max(size, (to - from) / 200);
    const beside = times(Math.floor((to - from) / step), (i) => from + (i + 1) * step).filter(
      (u) => u < hu0 - step || u > hu1 + step,
    );
    return [
      strokes('el-earth', ...beside.map((u) => [u, ground(u), u - size / 2, ground(u) - size / 2])),
      strokes('el-ground', [from, ground(from), to, ground(to)]),
    ];
  }

  /** With the ground, the marks up to the `ridge` that shows, and the length of each span at the height `dimAt`. */
  function finish(
    figures: Figure[],
    { spans, dimAt, bottom = extent.z0, ridge = frame.ridge }: Finish,
  ): Drawing {
    const heights = [ground(hu1), 0, ...frame.levels.map(({ z1 }) => z1), ridge];
    return {
      window: archElevWindow({ ...extent, z0: Math.min(extent.z0, bottom) }, size),
      figures: [
        ...figures,
        ...groundLine(),
        archElevMarks(extent.u1 + 900, heights, size, lettering),
        ...spans.map((span) => archElevDim(...span, dimAt, size, lettering)),
      ],
    };
  }
  return { r, hu0, hu1, depth, ground, lowest, size, finish };
}

export type Sight = ReturnType<typeof archElevSight>;
