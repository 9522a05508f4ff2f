// What stands around the house and belongs to no element: ground, plinth, fence, window sills and porches.
import { archWallPieces } from '../drawings/wall-pieces.ts';
import { archItemRect, isGate } from '../furniture.ts';
import {
  archAlong,
  archBox,
  archDir,
  archFloorOf,
  archInward,
  archLen,
  archNearWall,
  archSides,
  archSpan,
  boxAround,
  clamp,
  cornersOf,
  dot,
  grown,
  isGarageDoor,
  middleOf,
  moved,
  overlaps,
  placedOpenings,
  sizeOf,
} from '../geometry.ts';
import { archFirstLevel } from '../layouts.ts';
import { type Box, type HouseModel, type Pt, rowOf, type Wall } from '../model.ts';
import { ARCH_GATE_REACH, archPlot, type Ground } from '../site.ts';
import { archVariant } from '../variants.ts';
import { arch3dShaper, prism, type Quad, type Shaper, UP, unit, type Vec } from './face.ts';

/** Beyond the fog, or its corners would show in the first view. */
const FAR_LAWN = 2_000_000;
const FENCE_SPAN = 2500;
const PORCH = 1200;
const ARCH3D_FENCE_MAT = {
  profile: 'fence_profile',
  wood: 'fence_wood',
  mesh: 'fence_mesh',
  brick: 'wall_brick',
};

export function arch3dGround(house: HouseModel, { z }: Ground, quad: Quad): void {
  const sunk = (box: Box, by: number) => cornersOf(box).map((p): Vec => [...p, z(p) - by]);
  quad(sunk(archPlot(house), 5), UP, 'ground');
  quad(sunk(grown(archPlot(house), FAR_LAWN), 25), UP, 'grass_far');
  const { walls } = archFirstLevel(house);
  for (const wall of walls.filter((one) => one.ext && archLen(one) > 0))
    prism(quad, wall, ...archSpan(walls, wall), Math.min(z(wall.a), z(wall.b)) - 200, 0, 'plinth');
}

/** A post at the start of each span. The panels reach into the posts, and those of a gate. */
function fencePiece(piece: Pick<Wall, 'a' | 'b'>, mat: string, z: Ground['z'], quad: Quad): void {
  const spans = Math.max(1, Math.round(archLen(piece) / FENCE_SPAN));
  const length = archLen(piece) / spans;
  for (let i = 0; i < spans; i++) {
    const start = archAlong(piece, i * length);
    const [x, y] = archAlong(piece, (i + 0.5) * length);
    const base = Math.min(z(start), z(archAlong(piece, (i + 1) * length)));
    arch3dShaper({ x: start[0], y: start[1], rot: 0 }, base, quad).box(-50, -50, 50, 50, 0, 1900, 'post');
    const { box } = arch3dShaper({ x, y, rot: archDir(piece)[0] ? 0 : 90 }, base, quad);
    box(-length / 2, -20, length / 2, 20, 120, 1800, mat);
  }
}

export function arch3dFence(house: HouseModel, { z }: Ground, quad: Quad): void {
  if (house.site.fence === 'none') return;
  const mat = rowOf(ARCH3D_FENCE_MAT, archVariant(house, 'site.fence')) ?? 'fence_profile';
  const gates = archFirstLevel(house).items.filter(isGate).map(archItemRect);
  for (const side of archSides(cornersOf(archPlot(house)))) {
    const gaps = gates
      .filter((gate) => overlaps(grown(gate, ARCH_GATE_REACH), boxAround([side.a, side.b])))
      .map((gate) => ({
        at: archNearWall(side, middleOf(gate)).s,
        w: Math.abs(dot(sizeOf(gate), archDir(side))),
      }));
    for (const [from, to] of archWallPieces([0, archLen(side)], gaps))
      fencePiece({ a: archAlong(side, from), b: archAlong(side, to) }, mat, z, quad);
  }
}

/** Its steps lead straight away from the door, or along the wall where the plot ends within `room`. */
function porch({ box }: Shaper, door: number, rise: number, room: number): void {
  const steps = Math.max(1, Math.round(rise / 165));
  const side = door / 2 + 300;
  const isAlong = room > 0 && PORCH + 300 * (steps - 1) > room;
  const depth = isAlong ? clamp(room, 600, PORCH) : PORCH;
  box(-side, 0, side, depth, 0, rise - 20, 'stone');
  for (let i = 1; i < steps; i++) {
    const way = 300 * (steps - i);
    const top = (rise / steps) * i;
    if (isAlong) box(side, 0, side + way, depth, 0, top, 'stone');
    else box(-side, depth, side, depth + way, 0, top, 'stone');
  }
}

/** How far it is from here to the boundary. */
function roomOnPlot({ site }: HouseModel, p: Pt, outward: Pt): number {
  const ways = ([site.w, site.h] as const).map((size, axis) => {
    const [at = 0, by = 0] = [p[axis], outward[axis]];
    return Math.abs(by) < 0.01 ? Infinity : ((by > 0 ? size : 0) - at) / by;
  });
  return Math.min(...ways);
}

/** From a garage's door down to the ground: one metre in five, or steeper where the plot ends within `room`. */
function ramp(face: Pt, outward: Pt, door: number, room: number, z: Ground['z'], quad: Quad): void {
  const across: Pt = [-outward[1], outward[0]];
  const rise = -z(moved(face, outward, 600));
  const length = Math.min(5 * rise, Math.max(600, room));
  const edges = [-1, 1].map((side) => {
    const near = moved(face, across, side * (door / 2 + 150));
    const far = moved(near, outward, length);
    return {
      side,
      top: [...near, -20] as Vec,
      foot: [...near, z(near)] as Vec,
      end: [...far, z(far)] as Vec,
    };
  });
  const [left, right] = edges as [(typeof edges)[0], (typeof edges)[0]];
  quad([left.top, right.top, right.end, left.end], unit([outward[0], outward[1], length / rise]), 'stone');
  for (const { side, top, foot, end } of edges)
    quad([top, foot, end], [side * across[0], side * across[1], 0], 'stone');
}

/** The steps or the ramp from a door of the lowest floor down to the ground. */
export function archWayDown(
  house: HouseModel,
  { opening, wall }: ReturnType<typeof placedOpenings>[number],
  { z }: Pick<Ground, 'z'>,
  quad: Quad,
): void {
  const level = archFirstLevel(house);
  const frame = archBox(level);
  if (!frame || !wall.ext || opening.kind === 'window') return;
  const outward = archInward(level, wall, opening.at, frame).map((part) => -part) as Pt;
  const face = moved(archAlong(wall, opening.at), outward, wall.t / 2);
  const ground = z(moved(face, outward, 600));
  if (ground > -60) return;
  const room = roomOnPlot(house, face, outward);
  if (isGarageDoor(opening)) ramp(face, outward, opening.w, room, z, quad);
  else
    porch(arch3dShaper({ x: face[0], y: face[1], front: outward }, ground, quad), opening.w, -ground, room);
}

/** Sills and porches of the lowest `shown` levels. */
export function arch3dFacadeBits(house: HouseModel, shown: number, ground: Ground, quad: Quad): void {
  for (const [lv, level] of house.levels.slice(0, shown).entries()) {
    const frame = archBox(level);
    for (const placed of placedOpenings(level)) {
      const { opening, wall } = placed;
      if (lv === 0) archWayDown(house, placed, ground, quad);
      if (!frame || !wall.ext || opening.kind !== 'window') continue;
      const outward = archInward(level, wall, opening.at, frame).map((part) => -part) as Pt;
      const [x, y] = moved(archAlong(wall, opening.at), outward, wall.t / 2);
      const side = opening.w / 2 + 40;
      const base = archFloorOf(house.levels, lv) + opening.sill;
      const { box } = arch3dShaper({ x, y, front: outward }, base, quad);
      // A millimetre above the wall's own top, or the two would flicker through each other.
      box(-side, 20 - wall.t / 2, side, 70, -40, 1, 'metal');
    }
  }
}
