/*
 * Draws one facade of a house, looked at along the plan direction `f`. A plan point lands on the
 * sheet at its dot product with the sight's `r`, and heights stay as they are. Later figures cover
 * earlier ones, so the order is the depth: foundations first, then walls with their openings and
 * steps, then roofs. The sight is made first, since the other steps take their axis and ground
 * from it, and its `finish` adds the ground line, marks and dimension. Shapes carry a `data-ref`
 * text, which can be read back into the owner it names.
 */
import { archBuildings } from '../buildings.ts';
import {
  archAlong,
  archBand,
  archBox,
  archDir,
  archInward,
  archSpan,
  dot,
  openingsOf,
  placedOpenings,
  radians,
  times,
} from '../geometry.ts';
import { archFirstLevel } from '../layouts.ts';
import { type Box, type HouseModel, type Opening, type Owner, type Pt, rowOf, type Wall } from '../model.ts';
import { archEndsAlong } from '../roofs.ts';
import type { Quad, Vec } from '../scene/face.ts';
import { archWayDown } from '../scene/grounds.ts';
import { archGround } from '../site.ts';
import {
  ARCH_FLAT_ROOF,
  ARCH_GRILLAGE,
  archElevSight,
  archElevSpan,
  archFootReach,
  archSeenEnd,
  EDGE_ON,
  type ElevFrame,
  farthestFirst,
  type Sight,
} from './elevation.ts';
import { type Drawing, type Figure, group } from './figure.ts';
import { finishRows, type Lettering, openingFigure, panel, shape, strokes } from './upright.ts';

/**
 * Spacing of the rows by finish. A finish that isn't listed counts as 0 where this is read.
 */
const ARCH_FACADE_ROWS = { brick: 300, siding: 200 };
const ROOF_SEAMS = 400;

/** What a selectable shape carries in `data-ref`. */
const archRefText = (owner: Owner): string =>
  owner.type === 'roof' ? 'roof' : `${owner.type}:${owner.lv}:${owner.id}`;

/**
 * The inverse of `archRefText`: 'open:0:a' gives type 'open', level 0 and id 'a'. A missing text
 * or another type gives undefined. An id must hold no colon, as only three parts are read.
 */
export function archRefOwner(text: string | undefined): Owner | undefined {
  const [type, lv, id = ''] = (text ?? '').split(':');
  if (type === 'roof') return { type };
  return type === 'wall' || type === 'open' ? { type, lv: Number(lv), id } : undefined;
}

/** From where to where buildings are seen; one that stands before another is a part of its stretch. */
function stretches(house: HouseModel, { r, hu0, hu1 }: Sight): Pt[] {
  // Sorting by the left end lets one pass merge them all. Without buildings the house's own
  // stretch stands in.
  const [first = [hu0, hu1], ...others] = archBuildings(archFirstLevel(house).walls)
    .map(({ box }) => archElevSpan(box, r))
    .sort((one, other) => one[0] - other[0]);
  const found: Pt[] = [first];
  for (const [from, to] of others) {
    const last = found.at(-1) as Pt;
    // The maximum matters for a building wholly within the stretch: 2000 to 5000 after 0 to 8000
    // must leave the end at 8000.
    if (from <= last[1]) last[1] = Math.max(last[1], to);
    else found.push([from, to]);
  }
  return found;
}

function foundation(house: HouseModel, sight: Sight): Figure[] {
  const { type, depth, slabT } = house.foundation;
  const deep = rowOf({ strip: depth, slab: slabT }, type) ?? ARCH_GRILLAGE;
  const reach = archFootReach(house);
  return stretches(house, sight).flatMap(([first, last]) => {
    const [from, to] = [first - reach, last + reach];
    // Taken at both ends, so that on a slope the buried part and the plinth share a slanting edge.
    const [g0, g1] = [sight.ground(from), sight.ground(to)];
    return [
      shape('el-below', from, g0, to, g1, to, g1 - deep, from, g0 - deep),
      shape('el-plinth', from, g0, to, g1, to, 0, from, 0),
    ];
  });
}

/** The steps before the doors of a wall whose outer side is seen along `f`, the farthest first. */
function stepsBefore(house: HouseModel, wall: Wall, f: Pt, r: Pt): Figure[] {
  const level = archFirstLevel(house);
  const isSeen = ({ at }: Opening) => dot(archInward(level, wall, at, archBox(level) as Box), f) > 0;
  const faces: Vec[][] = [];
  // Normals must point towards the viewer, against `f`. This drops level treads, whose plan normal
  // is zero, and sides seen edge-on.
  const keep: Quad = (pts, [nx, ny]) => dot([nx, ny], f) < -0.1 && faces.push(pts);
  for (const placed of placedOpenings(level))
    if (placed.wall.id === wall.id && isSeen(placed.opening))
      archWayDown(house, placed, archGround(house), keep);
  const depth = ([[x, y] = [0, 0, 0]]: Vec[]) => dot([x, y], f);
  return faces
    .sort((one, other) => depth(other) - depth(one))
    .map((pts) => shape('el-plinth', ...pts.flatMap(([x, y, z]) => [dot([x, y], r), z])));
}

/** The farthest first, so that a nearer wall covers it. */
function walls(house: HouseModel, frame: ElevFrame, f: Pt, { r }: Sight): Figure[] {
  const rows = rowOf(ARCH_FACADE_ROWS, house.build.facade.finish) ?? 0;
  return frame.levels
    .flatMap((storey, lv) =>
      storey.level.walls.map((wall) => ({ ...storey, lv, wall, ks: dot(archDir(wall), r) })),
    )
    .filter(({ level, wall, ks }) => wall.ext && (Math.abs(ks) >= EDGE_ON || archSeenEnd(level, wall, f)))
    .sort((one, other) => farthestFirst(f)(one.wall, other.wall))
    .flatMap(({ level, lv, wall, ks, z0, z1 }) => {
      // All corners of the band are projected, so a wall seen edge-on still gets the width of its
      // end.
      const seen = archBand(wall, ...archSpan(level.walls, wall), wall.t).map((corner) => dot(corner, r));
      const [u0, u1] = [Math.min(...seen), Math.max(...seen)];
      // `ks` keeps its sign for `data-ks`, which tells which way the wall runs on the sheet; only
      // its size is the share of length that shows.
      const k = Math.abs(ks);
      const face = [panel('el-wall', u0, u1, z0, z1), ...finishRows({ u0, u1, z0, z1 }, 0, rows)];
      const openings = (k < EDGE_ON ? [] : openingsOf(level, wall)).map((opening) =>
        openingFigure(opening, dot(archAlong(wall, opening.at), r), z0, k, {
          'data-ref': archRefText({ type: 'open', lv, id: opening.id }),
          'data-ks': ks,
        }),
      );
      // Openings are siblings of the wall's group, so each keeps its own `data-ref`. Steps come
      // last, as they stand before the wall.
      return [
        group('', face, { 'data-ref': archRefText({ type: 'wall', lv, id: wall.id }) }),
        ...openings,
        ...(lv === 0 && k >= EDGE_ON ? stepsBefore(house, wall, f, r) : []),
      ];
    });
}

function roofFigures(
  house: HouseModel,
  eave: number,
  roof: ElevFrame['roofs'][number],
  r: Pt,
  f: Pt,
): Figure[] {
  const { box, ridge, half, alongX } = roof;
  const [ru0, ru1] = archElevSpan(box, r);
  const { type, pitch, overhang } = house.roof;
  const selectable = (...figures: Figure[]) => group('', figures, { 'data-ref': 'roof' });
  if (type === 'flat') return [selectable(panel('el-roof', ru0, ru1, eave, eave + ARCH_FLAT_ROOF))];
  // The ridge runs across the sheet here, so the slope is seen from its side.
  if (Math.abs(r[alongX ? 0 : 1]) > 0.5) {
    // In a valley the higher roof is drawn over the end.
    const [before, after] = archEndsAlong(roof, r).map((end) => (end === 'hip' ? half : 0)) as Pt;
    // A hip sets the ridge back by `half`: from 0 to 10000 with a half of 4000 and two hips, it
    // runs from 4000 to 6000. With gables it keeps the full width.
    const [u0, u1] = [ru0 + before, ru1 - after];
    const seams = type === 'hip' ? [] : finishRows({ u0, u1, z0: eave, z1: ridge }, ROOF_SEAMS, 0);
    return [selectable(shape('el-roof', ru0, eave, ru1, eave, u1, ridge, u0, ridge), ...seams)];
  }
  const middle = (ru0 + ru1) / 2;
  const edge = [ru0, eave, middle, ridge, ru1, eave];
  if (archEndsAlong(roof, f)[0] !== 'gable')
    return [selectable(strokes('el-roof-edge is-hip', edge), shape('el-roof', ...edge))];
  const slope = Math.tan(radians(pitch));
  // The gable wall starts an overhang further in at the same eave, so its tip is lower: at 45
  // degrees and an overhang of 500, by 500.
  const apex = ridge - overhang * slope;
  const step = rowOf(ARCH_FACADE_ROWS, house.build.facade.finish) ?? 0;
  // Rows on the eave and at the tip are left out: 900 of height with a step of 300 gives two, at
  // 300 and 600. A step of 0 gives none.
  const rows = times(step && Math.max(0, Math.ceil((apex - eave) / step) - 1), (row) => {
    const up = (row + 1) * step;
    return [ru0 + overhang + up / slope, eave + up, ru1 - overhang - up / slope, eave + up];
  });
  // The roof's outline goes up over the outer edge and back along the wall's, leaving only the
  // band between them to cover the gable.
  return [
    shape('el-wall', ru0 + overhang, eave, ru1 - overhang, eave, middle, apex),
    strokes('el-rows', ...rows),
    selectable(
      shape('el-roof', ...edge, ru1 - overhang, eave, middle, apex, ru0 + overhang, eave),
      strokes('el-roof-edge', edge),
    ),
  ];
}

export function archElevFacade(house: HouseModel, frame: ElevFrame, f: Pt, lettering: Lettering): Drawing {
  const sight = archElevSight(house, frame, f, 'face', lettering);
  // Among roofs whose near edges are equally far, the one with the smaller `half` comes first, so
  // the larger is drawn over it.
  const figures = [
    ...foundation(house, sight),
    ...walls(house, frame, f, sight),
    ...frame.roofs
      .toSorted(
        (one, other) => archElevSpan(other.box, f)[0] - archElevSpan(one.box, f)[0] || one.half - other.half,
      )
      .flatMap((roof) => roofFigures(house, frame.eave, roof, sight.r, f)),
  ];
  const { hu0, hu1, lowest, size } = sight;
  return sight.finish(figures, { spans: [[hu0, hu1]], dimAt: lowest - 2.2 * size });
}
