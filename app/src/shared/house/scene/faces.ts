/*
 * Turns the house model into one flat list of faces in model millimetres, and picking by ray works
 * on such a list. A single function owns the list and walks the levels from the bottom up, with
 * the surroundings before them and the roof after. The builders for walls, stairs, items and roofs
 * return nothing: they call the `quad` they are given, which appends to the shared list and stamps
 * the face with its owner. So the `quad` a piece is drawn with decides which element a click on it
 * finds. Items are shaped in their own axes and turned into place on the way to `quad`.
 */
import { ARCH_FLAT_ROOF, archElevFrame, type ElevFrame } from '../drawings/elevation.ts';
import { archWallPieces } from '../drawings/wall-pieces.ts';
import { archAreaAround, archAroundOpenings, archFloorOpenings } from '../floor-openings.ts';
import { ARCH_GROUND_COVERS, archKindOf, isOfPlot } from '../furniture.ts';
import {
  archAlong,
  archBand,
  archCentroid,
  archDir,
  archFloorOf,
  archLen,
  archNormal,
  archSides,
  archSpan,
  clamp,
  cornersOf,
  dot,
  grown,
  minus,
  openingsOf,
  placedOpenings,
  radians,
  turned,
} from '../geometry.ts';
import { archIndoors } from '../indoors.ts';
import { archTopLevel } from '../layouts.ts';
import {
  type ElementType,
  type HouseModel,
  type Item,
  type Level,
  type Opening,
  type Owner,
  type Pt,
  rowOf,
  type Stair,
  type Wall,
} from '../model.ts';
import type { RoofEnd } from '../roofs.ts';
import { archGround, type Ground } from '../site.ts';
import { archStairParts, archStairSteps } from '../stairs.ts';
import { archVariant } from '../variants.ts';
import { arch3dShaper, DOWN, type Face, lifted, prism, type Quad, UP, upright, type Vec } from './face.ts';
import { arch3dFacadeBits, arch3dFence, arch3dGround } from './grounds.ts';
import { INDOOR_SHAPES } from './indoor-shapes.ts';
import { lowerRoofs } from './lower-roofs.ts';
import { OUTDOOR_SHAPES } from './outdoor-shapes.ts';

/**
 * The width of a frame's bars, along the wall as well as upwards.
 */
const BAR = 60;
/** A floor lies this far above the top of the walls below it. */
const FLOORING = 10;
/** What stands at a wall may be this far from it. */
const BEFORE_WALL = 100;
/** A gable ends this far below the ridge, or its edge would show through the cover. */
const UNDER_COVER = 20;

/**
 * `roof` has an effect only if `upto` leaves no level out.
 */
interface Shown {
  readonly roof: boolean;
  /** How many levels from the bottom; 0 is all. */
  readonly upto: number;
}

type QuadFor = (type: ElementType, id: string) => Quad;

/** What walls without a finish look like; the others as plain blocks. */
const BARE_WALLS = { timber: 'blockhouse', brick: 'brick', ceramic: 'brick' };

/**
 * Wall material shows only when finish and insulation are both 'none': timber then gives
 * `wall_blockhouse`. With insulation, or a material that has no row above, the name comes from the
 * finish.
 */
function facadeMaterial(house: HouseModel): string {
  const { walls, facade } = house.build;
  const isBare = facade.finish === 'none' && facade.insul === 'none';
  const own = isBare ? rowOf(BARE_WALLS, walls.material) : undefined;
  return `wall_${own ?? archVariant(house, 'build.facade.finish')}`;
}

/**
 * The bars are thin pieces of wall on the same axis, so `prism` can draw them: 80 thick for a
 * window, at most 120 for a door and never thicker than the wall.
 */
function arch3dFrame(
  quad: Quad,
  wall: Wall,
  [c0, c1, z0, z1]: readonly [number, number, number, number],
  kind: Opening['kind'],
) {
  const isWindow = kind === 'window';
  const axis = { ...wall, t: isWindow ? 80 : Math.min(wall.t, 120) };
  const bar = (s0: number, s1: number, from: number, to: number) =>
    prism(quad, axis, s0, s1, from, to, isWindow ? 'frame' : 'frame_door');
  bar(c0, c0 + BAR, z0, z1);
  bar(c1 - BAR, c1, z0, z1);
  bar(c0, c1, z1 - BAR, z1);
  // A door gets no bottom bar, which would lie across the doorway.
  if (isWindow) bar(c0, c1, z0, z0 + BAR);
  // Wide windows get a post in the middle: from 0 to 1200 it stands between 570 and 630.
  if (isWindow && c1 - c0 > 1000) bar((c0 + c1 - BAR) / 2, (c0 + c1 + BAR) / 2, z0, z1);
}

/**
 * Sweeps along the wall with `s` as the end of what is already built, which is why the openings
 * must come in order. The wall below and above an opening is drawn with the opening's `quad`, so a
 * click there finds the opening.
 */
function wallFaces(level: Level, wall: Wall, base: number, mat: string, quadFor: QuadFor): void {
  const own = quadFor('wall', wall.id);
  const ceiling = base + level.height;
  let [s, end] = archSpan(level.walls, wall);
  for (const { id, kind, at, w, h, sill } of openingsOf(level, wall).sort(
    (one, other) => one.at - other.at,
  )) {
    // Overlapping openings are cut, not drawn twice: after one that ends at 1450, another from
    // 1300 to 1700 becomes 1450 to 1700. One that lies wholly inside the earlier one gets a
    // negative width and is skipped below.
    const [c0, c1] = [Math.max(s, at - w / 2), at + w / 2];
    // An opening that is too high for the level is cut off at the ceiling.
    const z0 = Math.min(ceiling, base + sill);
    const z1 = Math.min(ceiling, base + sill + h);
    const quad = quadFor('open', id);
    prism(own, wall, s, c0, base, ceiling, mat);
    // The maximum keeps `s` from going back after an opening inside a longer one, or wall would be
    // built across the longer one.
    s = Math.max(s, c1);
    if (c1 - c0 < 1) continue;
    prism(quad, wall, c0, c1, base, z0, mat);
    prism(quad, wall, c0, c1, z1, ceiling, mat);
    const pane = upright(archAlong(wall, c0), archAlong(wall, c1), z0, z1);
    quad(pane, [...archNormal(wall), 0], kind === 'window' ? 'glass' : 'door');
    arch3dFrame(quad, wall, [c0, c1, z0, z1], kind);
    // The rooms' floors end at the wall; without a threshold the lawn would show in the doorway.
    if (sill < 1) quad(lifted(archBand(wall, c0, c1, wall.t), base + FLOORING / 2), UP, 'floor');
  }
  prism(own, wall, s, end, base, ceiling, mat);
}

function stairFaces(level: Level, stair: Stair, base: number, quad: Quad): void {
  const { steps } = archStairParts(stair, archStairSteps(level));
  for (const [index, step] of steps.entries()) {
    // There is one rise more than there are steps, as the last rise leads to the full height. With
    // 15 steps in 2800 the rise is 175, and the top step lies at 2625.
    const top = base + (level.height * (index + 1)) / (steps.length + 1);
    const middle = archCentroid(step);
    quad(lifted(step, top), UP, 'inner');
    for (const side of archSides(step)) {
      const n = archNormal(side);
      // Turns the normal away from the step's middle, whichever way round its corners run.
      const out = dot(n, minus(side.a, middle)) < 0 ? -1 : 1;
      quad(upright(side.a, side.b, base, top), [out * n[0], out * n[1], 0], 'inner');
    }
  }
}

/**
 * Projects the openings of the wall at the item's back onto the item's own width, with 0 at its
 * centre, and returns the stretches left between them.
 */
function solidBehind(level: Level, { x, y, w, d, rot }: Item, za: number, zb: number): Pt[] {
  const [along, back] = [turned([1, 0], rot), turned([0, -1], rot)];
  const openings = placedOpenings(level).flatMap(({ opening, wall }) => {
    const { at, w: width, h, sill } = opening;
    const to = minus(archAlong(wall, at), [x, y]);
    // The wall must run along the back, and its axis must lie near the back edge. For an item 600
    // deep and a wall 200 thick, that is 100 to 500 from the item's centre.
    const isBehind =
      Math.abs(dot(archDir(wall), back)) < 0.1 && Math.abs(dot(to, back) - d / 2) < wall.t / 2 + BEFORE_WALL;
    // An opening that merely touches the height range does not count.
    return isBehind && sill < zb && sill + h > za ? [{ at: dot(to, along), w: width }] : [];
  });
  return archWallPieces([-w / 2, w / 2], openings);
}

function itemFaces(item: Item, level: Level, base: number, quad: Quad): void {
  const { kind, w, d } = item;
  // The indoor shape wins if both tables know the kind; a kind in neither adds no faces.
  const shape = rowOf(INDOOR_SHAPES, kind) ?? rowOf(OUTDOOR_SHAPES, kind);
  const shaper = arch3dShaper(item, base, quad);
  const x0 = -w / 2;
  const x1 = w / 2;
  const y0 = -d / 2;
  const y1 = d / 2;
  const full = (za: number, zb: number, mat: string) => shaper.box(x0, y0, x1, y1, za, zb, mat);
  const solid = (za: number, zb: number) => solidBehind(level, item, za, zb);
  shape?.({ ...shaper, full, solid, w, d, h: archKindOf(kind)?.h || 2500, x0, x1, y0, y1 });
}

/** What covers the ground follows its slope, and so does a hedge; the rest stands level, at the height of its centre. */
function outdoorFaces(item: Item, level: Level, { z }: Ground, quad: Quad): void {
  // Lifts each corner by the ground's height at that very spot. The item must therefore be built
  // from base 0, or the ground's height would count twice.
  const draped: Quad = (pts, n, mat) =>
    quad(
      pts.map(([x, y, up]) => [x, y, up + z([x, y])]),
      n,
      mat,
    );
  if ([...ARCH_GROUND_COVERS, 'bush'].includes(item.kind)) itemFaces(item, level, 0, draped);
  else itemFaces(item, level, z([item.x, item.y]), quad);
}

/** `indoors` is what lies between the outer walls under the roof. */
function arch3dRoof(
  house: HouseModel,
  eave: number,
  { box: rb, ridge, half, alongX, ends }: ElevFrame['roofs'][number],
  indoors: readonly Pt[][],
  quad: Quad,
): void {
  if (house.roof.type === 'flat') {
    const slab = arch3dShaper({ x: 0, y: 0, rot: 0 }, eave, quad);
    slab.box(rb.x0, rb.y0, rb.x1, rb.y1, 0, ARCH_FLAT_ROOF, 'roof_flat');
    // The slab's box has no bottom, so its underside is added here.
    quad(lifted(cornersOf(rb), eave), DOWN, 'inner');
    return;
  }
  const cover = `roof_${archVariant(house, 'roof.cover')}`;
  const [sin, cos] = [Math.sin(radians(house.roof.pitch)), Math.cos(radians(house.roof.pitch))];
  // `a` runs along the ridge, `b` across it.
  const at = (a: number, b: number, z: number): Vec => (alongX ? [a, b, z] : [b, a, z]);
  const [a0, a1, b0, b1] = alongX ? [rb.x0, rb.x1, rb.y0, rb.y1] : [rb.y0, rb.y1, rb.x0, rb.x1];
  // How far each end of the given kind draws in: with `half` 4000 and a hip only at the start, the
  // hips are 4000 and 0.
  const inset = (kind: RoofEnd) => ends.map((end) => (end === kind ? half : 0)) as Pt;
  const [hips, valleys] = [inset('hip'), inset('valley')];
  const [start, end] = [at(a0 + hips[0], (b0 + b1) / 2, ridge), at(a1 - hips[1], (b0 + b1) / 2, ridge)];
  // Two valleys may meet above the eaves, and the slope begins where they do.
  const share = Math.min(1, (a1 - a0) / Math.max(1, valleys[0] + valleys[1]));
  // With 6000 of length and two valleys of 4000, `share` is 0.75. Between an eave at 3000 and a
  // ridge at 6000 the slope then begins at 3750, and 1000 further in, which keeps its pitch.
  const low = ridge - share * (ridge - eave);
  for (const [b, side] of [
    [b0 + half * (1 - share), -1],
    [b1 - half * (1 - share), 1],
  ] as const) {
    const [from, to] = [at(a0 + valleys[0] * share, b, low), at(a1 - valleys[1] * share, b, low)];
    quad([from, to, end, start], at(0, side * sin, cos), cover);
  }
  // A gable stands on its wall, and the slopes reach over it.
  const thickest = Math.max(0, ...archTopLevel(house).walls.map(({ ext, t }) => (ext ? t : 0)));
  // From the roof's edge back to the gable: an overhang of 600 and a wall of 400 give 400. An
  // overhang smaller than half the wall leaves the gable at the edge.
  const verge = Math.max(0, house.roof.overhang - thickest / 2);
  const [from, to] = [a0 + (ends[0] === 'gable' ? verge : 0), a1 - (ends[1] === 'gable' ? verge : 0)];
  // Beside a bay window one looks up under the roof, and would see the house from above.
  if (archAreaAround(cornersOf(grown(rb, -house.roof.overhang)), indoors) > 0.1)
    quad([at(from, b0, eave), at(from, b1, eave), at(to, b1, eave), at(to, b0, eave)], DOWN, 'inner');
  // A valley gets no face here, so the roof stays open at that end.
  for (const [a, apex, side, kind] of [
    [from, start, -1, ends[0]],
    [to, end, 1, ends[1]],
  ] as const) {
    if (kind === 'hip') quad([at(a, b0, eave), at(a, b1, eave), apex], at(side * sin, 0, cos), cover);
    if (kind === 'gable')
      quad(
        [at(a, b0, eave), at(a, b1, eave), at(a, (b0 + b1) / 2, ridge - UNDER_COVER)],
        at(side, 0, 0),
        facadeMaterial(house),
      );
  }
}

/**
 * Too large a number means all levels, and a negative one the lowest.
 */
export const archLevelsShown = ({ levels }: HouseModel, { upto }: Shown): number =>
  clamp(upto || levels.length, 1, levels.length);

/** The whole scene. Of two faces at the same distance, picking takes the earlier one. */
export function arch3dFaces(house: HouseModel, shown: Shown): Face[] {
  const faces: Face[] = [];
  // Without an owner `ref` stays undefined, as for the ground, the fence and the slabs.
  const quadOf =
    (ref?: Owner): Quad =>
    (pts, n, mat) => {
      faces.push({ pts, n, mat, ref });
    };
  const count = archLevelsShown(house, shown);
  const ground = archGround(house);
  const outer = facadeMaterial(house);
  arch3dGround(house, ground, quadOf());
  arch3dFence(house, ground, quadOf());
  arch3dFacadeBits(house, count, ground, quadOf());
  for (const [lv, level] of house.levels.slice(0, count).entries()) {
    const base = archFloorOf(house.levels, lv);
    const quadFor: QuadFor = (type, id) => quadOf({ type, id, lv });
    // The same holes are cut from the slab and from the rooms' floors, or one would close the hole
    // in the other.
    const openings = archFloorOpenings(house.levels, lv);
    // The rooms' floors end at their walls. Where a wall has a gap, and above the walls below, the slab shows.
    for (const piece of archIndoors(level.walls.filter(({ ext }) => ext)))
      for (const part of archAroundOpenings(piece, openings))
        quadOf()(lifted(part, base + FLOORING / 2), UP, 'floor');
    for (const { id, pts, floor } of level.rooms) {
      for (const piece of archAroundOpenings(pts, openings))
        quadFor('room', id)(
          lifted(piece, base + FLOORING),
          UP,
          `floor_${floor ?? house.build.interior.floor}`,
        );
    }
    // A wall without length has no direction to build along.
    for (const wall of level.walls.filter(archLen))
      wallFaces(level, wall, base, wall.ext ? outer : 'inner', quadFor);
    for (const stair of level.stairs) stairFaces(level, stair, base, quadFor('stair', stair.id));
    for (const item of level.items) {
      const quad = quadFor('item', item.id);
      if (lv === 0 && isOfPlot(item, level.rooms)) outdoorFaces(item, level, ground, quad);
      else itemFaces(item, level, base + FLOORING, quad);
    }
  }
  // With upper levels left out, the roof would hang above the gap.
  if (shown.roof && count === house.levels.length) {
    const { eave, roofs } = archElevFrame(house);
    const indoors = archIndoors(archTopLevel(house).walls.filter(({ ext }) => ext));
    for (const roof of roofs) arch3dRoof(house, eave, roof, indoors, quadOf({ type: 'roof' }));
    lowerRoofs(house, quadOf({ type: 'roof' }));
  }
  return faces;
}
