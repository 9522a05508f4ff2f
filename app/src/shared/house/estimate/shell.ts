// From the ground to the roof: what it takes to put the house up and close it.
import { archFloorOpenings } from '../floor-openings.ts';
import { isGate } from '../furniture.ts';
import {
  archArea,
  archDir,
  archLen,
  archNormal,
  boxAround,
  dot,
  placedOpenings,
  radians,
  sizeOf,
  sum,
} from '../geometry.ts';
import { archFirstLevel, archTopLevel } from '../layouts.ts';
import type { HouseModel, Pt } from '../model.ts';
import type { Vec } from '../scene/face.ts';
import { archWayDown } from '../scene/grounds.ts';
import { archLowerRoofs } from '../scene/lower-roofs.ts';
import { archGround } from '../site.ts';
import { archFloorArea } from './covered.ts';
import { archPiles, type HouseMeasure, type Quantities } from './measure.ts';
import { NORM } from './norms.ts';

/**
 * Sums the parts code by code. Spreading them into one object would let a later part overwrite a
 * code that an earlier one already holds, such as the concrete of the foundation and of the steps.
 */
function added(...parts: readonly Quantities[]): Quantities {
  const all: Quantities = {};
  for (const [code, quantity] of parts.flatMap(Object.entries)) all[code] = (all[code] ?? 0) + quantity;
  return all;
}

/** The house's ground with a margin all round; nothing where no house stands. */
const around = ({ foot, edge }: HouseMeasure, margin: number) =>
  foot > 0 ? foot + edge * margin + 4 * margin ** 2 : 0;

export function siteOf(house: HouseModel, size: HouseMeasure): Quantities {
  const { w, h, fence } = house.site;
  const gates = archFirstLevel(house).items.filter(isGate);
  // Plot sides and gate widths are in millimetres: a plot of 20 × 30 m with one 4 m gate gives
  // (100000 - 4000) / 1000 = 96 m. Gates wider than the whole perimeter give 0, not a negative
  // length.
  const fenceLength = fence === 'none' ? 0 : Math.max(0, 2 * (w + h) - sum(gates, (gate) => gate.w)) / 1000;
  // The graded margin widens with the slope, so a drop of 1 m makes it 3 + 1.5 = 4.5 m, but the
  // area stops at the plot's own size.
  return {
    w_topsoil: around(size, NORM.topsoilMargin),
    w_grade: Math.min((w * h) / 1e6, around(size, NORM.gradingMargin + NORM.slopeRun * size.drop)),
    fence: fenceLength,
    w_fence: fenceLength,
  };
}

/**
 * Only the concrete carries the loss; steel and labour go by the net volume. So 10 m³ at 0.06
 * gives 10.3 m³ of concrete, 0.6 t of steel and 10 m³ of work.
 */
const cast = (volume: number, steel: number): Quantities => ({
  concrete: volume * NORM.concreteLoss,
  rebar: volume * steel,
  w_fnd: volume,
});

function stripOf({ foundation }: HouseModel, { loadL, plinth, drop, edge }: HouseMeasure): Quantities {
  const [width, depth] = [foundation.w / 1000, foundation.depth / 1000];
  // On a slope the strip stands higher on the low side: by half the drop on average.
  const height = depth + plinth + drop / 2;
  // Working space is added on both sides, so a strip 0.4 m wide needs a trench of 1 m.
  const trench = loadL * (width + 2 * NORM.workingSpace);
  // Most quantities run along each bearing wall of the lowest level, but the insulation follows
  // the house's edge once. The edge can be above zero where no wall bears, hence the check of
  // `loadL`.
  return {
    ...cast(loadL * width * height, NORM.stripSteel),
    w_dig: trench * (depth + NORM.stripBed),
    sand: trench * NORM.stripBed * NORM.sandSettling,
    formwork: 2 * loadL * height,
    waterproof: loadL * (2 * depth + width) * NORM.rollLaps,
    fndEps: loadL && edge * height * NORM.cutting,
  };
}

function slabOf({ foundation }: HouseModel, size: HouseMeasure): Quantities {
  const thickness = foundation.slabT / 1000;
  const area = around(size, NORM.slabRim);
  const pit = around(size, NORM.slabRim + NORM.workingSpace);
  // Sand fills from the pit's bottom to the slab's underside, more of it on the low side.
  const fill = NORM.slabBed + Math.max(0, size.plinth - thickness) + size.drop / 2;
  // The rim lengthens the perimeter by 8 times its width: 10 × 8 m with a rim of 0.3 m has 36 +
  // 2.4 = 38.4 m. Without a house the area is 0 and so is this.
  const edge = area && (size.edge + 8 * NORM.slabRim) * thickness;
  // A slab thicker than the plinth is dug in by the difference, and a thinner one is raised on
  // sand. With a slab of 0.3 m, a plinth of 0.5 m and a drop of 0.4 m, the pit is 0.3 m deep and
  // the fill 0.3 + 0.2 + 0.2 = 0.7 m.
  return {
    ...cast(area * thickness, NORM.slabSteel),
    w_dig: pit * (NORM.slabBed + Math.max(0, thickness - size.plinth)),
    sand: pit * fill * NORM.sandSettling,
    formwork: edge,
    waterproof: (area + edge) * NORM.rollLaps,
    fndEps: (area + edge) * NORM.cutting,
  };
}

function pilesOf(house: HouseModel, { loadL, drop }: HouseMeasure): Quantities {
  const side = NORM.grillage;
  // Each wall is split into whole spans near the step, with a pile at both ends: 10 m at a step of
  // 3 m gives three spans and four piles, less those shared at corners.
  const piles = archPiles(archFirstLevel(house), house.foundation.pileStep).length;
  const trench = loadL * (side + NORM.workingSpace);
  return {
    ...cast(loadL * side * (side + drop / 2), NORM.slabSteel),
    w_dig: trench * NORM.stripBed,
    sand: trench * NORM.stripBed * NORM.sandSettling,
    formwork: 2 * loadL * (side + drop / 2),
    waterproof: loadL * side * NORM.rollLaps,
    pile: piles,
    w_pile: piles,
  };
}

/** Square metres of the steps and ramps that lead from the outer doors to the ground. */
function waysDown(house: HouseModel): number {
  const ground = archGround(house);
  return sum(placedOpenings(archFirstLevel(house)), (placed) => {
    const [along, out] = [archDir(placed.wall), archNormal(placed.wall)];
    const points: Pt[] = [];
    // As they lie along the wall, which may stand slantwise.
    const add = ([x, y]: Vec) => points.push([dot([x, y], along), dot([x, y], out)]);
    // The faces are gathered as flat points, since `add` drops any third coordinate; the result is
    // the footprint of the steps, not their sloping surface.
    archWayDown(house, placed, ground, (face) => face.forEach(add));
    // A door for which no face is drawn adds nothing.
    const [width, depth] = points.length > 0 ? sizeOf(boxAround(points)) : [0, 0];
    return (width * depth) / 1e6;
  });
}

export function foundationOf(house: HouseModel, size: HouseMeasure): Quantities {
  const { type } = house.foundation;
  // Any type other than slab or piles is counted as a strip.
  const own = type === 'slab' ? slabOf : type === 'piles' ? pilesOf : stripOf;
  return added(own(house, size), cast(waysDown(house) * NORM.stepSlab, NORM.slabSteel));
}

export function wallsOf(house: HouseModel, size: HouseMeasure): Quantities {
  const outer = archTopLevel(house).walls.filter(({ ext }) => ext);
  // The mean thickness of the top level's outer walls, weighted by length, stands for the gables
  // above them: 20 m of 400 mm and 10 m of 250 mm give 0.35 m. The `|| 1` avoids dividing by zero
  // where there are no outer walls.
  const thickness = sum(outer, (wall) => archLen(wall) * wall.t) / (sum(outer, archLen) || 1) / 1000;
  const { gables } = size.roof;
  const volume = size.massV + gables * thickness;
  const area = size.massA + gables;
  const ordered = volume * NORM.cutting;
  const masonry = { lintel: size.lintels, belt: size.beltV * NORM.concreteLoss, w_masonry: volume };
  const byMaterial: Record<string, Quantities> = {
    gasblock: { block: ordered, glue: volume * NORM.glueBags, ...masonry },
    ceramic: { ceramic: ordered, mortar: volume * NORM.ceramicMortar, ...masonry },
    brick: { brick: ordered * NORM.bricksInCube, mortar: volume * NORM.brickMortar, ...masonry },
    timber: { timber: ordered, w_masonry: volume },
    frame: {
      osb: area * NORM.finishCutting,
      studs: area * NORM.studs * NORM.cutting,
      frameInsul: size.massA * NORM.cutting,
      w_frame: area,
    },
  };
  // Partitions are the walls that don't bear, so they are not in the masonry volume already.
  return {
    ...byMaterial[house.build.walls.material],
    partition: size.partA * NORM.cutting,
    w_part: size.partA,
  };
}

/** Square metres that the stairs' openings take from the floors above them. */
const openedBy = ({ levels }: HouseModel): number =>
  sum(
    levels.filter(({ stairs }) => stairs.length > 0),
    (level) =>
      archFloorArea(level) - archFloorArea(level, archFloorOpenings(levels, levels.indexOf(level) + 1)),
  );

export function floorsOf(house: HouseModel, { slabArea, foot }: HouseMeasure): Quantities {
  // `slabArea` holds every level's floor area, plus the lowest once more unless the foundation is
  // a slab. Two levels of 80 m² on a strip make 240 m² before the stair openings come off.
  const area = slabArea - openedBy(house);
  const volume = area * NORM.floorThickness;
  // Only the floor over cold ground is insulated here; the top one is the roof's matter.
  const cold = house.foundation.type === 'slab' ? 0 : foot;
  const byType: Record<string, Quantities> = {
    rc: { slabConcrete: volume * NORM.concreteLoss, slabRebar: volume * NORM.floorSteel },
    hollow: { hollow: area },
    timber: { beams: area * NORM.joists * NORM.cutting, floorBoard: area * NORM.cutting },
  };
  // A house of several levels needs a flight between each two, even if none is drawn yet.
  return {
    ...byType[house.build.floors.type],
    floorInsul: cold * NORM.cutting,
    stairs: Math.max(
      house.levels.length - 1,
      sum(house.levels, ({ stairs }) => stairs.length),
    ),
    w_slab: area,
  };
}

/** Less is the ledge of a thicker wall. */
const LEAST_ROOF = 1;

/** With two drains at least, since one may be blocked. `top` is its height above the ground. */
function flatRoof(area: number, top: number): Quantities {
  if (area < LEAST_ROOF) return {};
  // 250 m² needs three drains, while 60 m² still gets two; each has a pipe down the full height.
  const roofDrain = Math.max(2, Math.ceil(area / NORM.roofPerDrain));
  const rolls = area * NORM.rollLaps;
  return { membrane: rolls, cover_flat: rolls, downpipe: roofDrain * top, roofDrain, w_roof: area };
}

function slopes({ roof }: HouseModel, { area, eaves }: HouseMeasure['roof'], top: number): Quantities {
  const { type, pitch, cover } = roof;
  // The roof's area is measured in plan: 100 m² at a pitch of 30° is about 115.5 m² of slope.
  const slope = area / Math.cos(radians(pitch));
  return {
    rafters: slope * NORM.roofTimber,
    membrane: slope * NORM.rollLaps,
    [`cover_${cover}`]: slope * (type === 'hip' ? NORM.hipLaps : NORM.roofLaps),
    roofOsb: cover === 'soft' ? slope * NORM.finishCutting : 0,
    gutter: eaves,
    downpipe: 2 * Math.ceil(eaves / 2 / NORM.gutterPerDownpipe) * top,
    w_roof: slope,
  };
}

/** All that is drawn: a roof over each wing, and a flat one over what juts out under an upper floor. */
export function roofOf(house: HouseModel, { height, plinth, roof }: HouseMeasure): Quantities {
  if (roof.area === 0) return {};
  // These tops are millimetres without the plinth, which is added to get the height above the
  // ground.
  const lower = archLowerRoofs(house).map(({ top, strips }) => ({
    top: top / 1000 + plinth,
    area: sum(strips, archArea) / 1e6,
  }));
  const top = height + plinth;
  const parts = [
    house.roof.type === 'flat' ? flatRoof(roof.area, top) : slopes(house, roof, top),
    ...lower.map((own) => flatRoof(own.area, own.top)),
  ];
  // Insulation goes by the plan area of the top level and the lower roofs, not by the slope.
  const covered = archFloorArea(archTopLevel(house)) + sum(lower, ({ area }) => area);
  return added({ roofInsul: ((covered * house.roof.insulT) / 1000) * NORM.cutting }, ...parts);
}

/**
 * Windows are ordered by area but doors by number; the labour counts openings of both.
 */
export const openingsOf = ({ build }: HouseModel, size: HouseMeasure): Quantities => ({
  [`window_${build.openings.frame}`]: size.winArea,
  doorExt: size.doorsExt,
  doorInt: size.doorsInt,
  w_open: size.windows + size.doorsExt + size.doorsInt,
});
