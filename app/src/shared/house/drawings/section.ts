// The section runs across the ridge, through the middle of the house.
import { archBears } from '../estimate/measure.ts';
import { archFloorOpenings } from '../floor-openings.ts';
import {
  archAlong,
  archBox,
  archDir,
  archLen,
  archSides,
  boxAround,
  dot,
  minus,
  moved,
  openingsOf,
} from '../geometry.ts';
import { archIndoors, archIsIn } from '../indoors.ts';
import { archFirstLevel, archTopLevel } from '../layouts.ts';
import type { HouseModel, Level, Pt, Wall } from '../model.ts';
import { archStairParts, archStairSteps } from '../stairs.ts';
import {
  ARCH_ELEV_VIEWS,
  ARCH_GRILLAGE,
  ARCH_SLAB,
  archElevSight,
  archElevSpan,
  archFootReach,
  archSeenEnd,
  EDGE_ON,
  type ElevFrame,
  type Sight,
} from './elevation.ts';
import type { Drawing, Figure } from './figure.ts';
import { roofBeyond, roofCut } from './roof-cut.ts';
import { type Lettering, panel, shape, strokes } from './upright.ts';

const PILE_LENGTH = 2500;

type Storey = ElevFrame['levels'][number];

/** The steps of a level's stairs, each as high as one rise, and where they lie along the sheet and away from the viewer. */
function stepsOf({ level, z0 }: Storey, f: Pt, r: Pt) {
  return level.stairs.flatMap((stair) => {
    const { steps } = archStairParts(stair, archStairSteps(level));
    const rise = level.height / (steps.length + 1);
    return steps.map((step, index) => {
      const [u, away] = [r, f].map((axis) => archElevSpan(boxAround(step), axis)) as [Pt, Pt];
      return {
        u,
        away,
        figure: (look: string) => panel(look, ...u, z0 + index * rise, z0 + (index + 1) * rise),
      };
    });
  });
}

const isMet = ({ away: [near, far] }: { away: Pt }, depth: number) => near <= depth && far > depth;

function wallBeyond({ level, z0, z1 }: Storey, wall: Wall, r: Pt): Figure[] {
  const k = Math.abs(dot(archDir(wall), r));
  if (k < EDGE_ON) return [];
  const openings = openingsOf(level, wall).map(({ at, w, h, sill }) => {
    const u = dot(archAlong(wall, at), r);
    return panel('el-beyond', u - (w * k) / 2, u + (w * k) / 2, z0 + sill, z0 + sill + h);
  });
  return [panel('el-beyond', dot(wall.a, r), dot(wall.b, r), z0, z1), ...openings];
}

/** The farthest first, so that a nearer wall hides what is behind it. */
function beyond(storey: Storey, f: Pt, { r, depth }: Sight): Figure[] {
  const { level, z0, z1 } = storey;
  const walls = level.walls.map((wall) => {
    const end = archSeenEnd(level, wall, f);
    if (!end) return { away: [dot(wall.a, f), dot(wall.b, f)] as Pt, figures: wallBeyond(storey, wall, r) };
    const [away, u] = [dot(end, f), dot(end, r)];
    return {
      away: [away, away] as Pt,
      figures: [panel('el-beyond', u - wall.t / 2, u + wall.t / 2, z0, z1)],
    };
  });
  const steps = stepsOf(storey, f, r).map(({ away, figure }) => ({ away, figures: [figure('el-beyond')] }));
  return [...walls, ...steps]
    .filter(({ away }) => Math.min(...away) > depth)
    .sort((one, other) => other.away[0] + other.away[1] - one.away[0] - one.away[1])
    .flatMap(({ figures }) => figures);
}

/** Where the plane meets a wall: along the wall, on the sheet, and how wide the cut is. */
function crossing(wall: Wall, f: Pt, { r, depth }: Sight) {
  const [da, db] = [dot(wall.a, f) - depth, dot(wall.b, f) - depth];
  if (da * db > 0 || Math.abs(da - db) < 1) return undefined;
  const s = (da / (da - db)) * archLen(wall);
  const width = Math.min(3 * wall.t, wall.t / Math.max(0.2, Math.abs(da - db) / archLen(wall)));
  return { s, u: dot(archAlong(wall, s), r), width };
}

/** Where the plane runs indoors: from one outer wall to the next. */
function indoors(level: Level, f: Pt, sight: Sight): Pt[] {
  const box = archBox(level);
  const outer = level.walls.filter(({ ext }) => ext);
  const pieces = archIndoors(outer);
  const isIn = ([from, to]: Pt) =>
    archIsIn(pieces, moved(moved([0, 0], sight.r, (from + to) / 2), f, sight.depth));
  const met = outer.flatMap((wall) => crossing(wall, f, sight)?.u ?? []).sort((one, other) => one - other);
  const spans = met.slice(1).map((to, at): Pt => [met[at] as number, to]);
  if (pieces.length === 0) return box ? [archElevSpan(box, sight.r)] : [];
  return spans.filter((span) => span[1] - span[0] >= 1 && isIn(span));
}

/** The heights above the floor between which a wall is solid at `s`. */
function solidParts(level: Level, wall: Wall, s: number): Pt[] {
  const gaps = openingsOf(level, wall).filter(({ at, w }) => Math.abs(at - s) < w / 2);
  const parts: Pt[] = [];
  let from = 0;
  for (const { sill, h } of gaps.sort((one, other) => one.sill - other.sill)) {
    if (sill > from) parts.push([from, sill]);
    from = Math.max(from, sill + h);
  }
  return from < level.height ? [...parts, [from, level.height]] : parts;
}

function footing({ foundation }: HouseModel, u: number, ground: number): Figure[] {
  const { type, w, depth } = foundation;
  if (type === 'strip') return [panel('el-cut is-concrete', u - w / 2, u + w / 2, ground - depth, 0)];
  if (type !== 'piles') return [];
  const head = Math.min(ground, -ARCH_GRILLAGE);
  return [
    panel('el-cut is-concrete', u - ARCH_GRILLAGE / 2, u + ARCH_GRILLAGE / 2, head, 0),
    strokes('el-pile', [u, head, u, head - PILE_LENGTH]),
  ];
}

/** A narrower piece of slab, as between a stair and the wall beside it, nobody builds. It is measured from the wall's axis. */
const LEAST_SLAB = 350;

/** Where the plane meets the openings in the floor above a level. */
const openingsCut = ({ levels }: HouseModel, level: Level, f: Pt, { r, depth }: Sight): Pt[] =>
  archFloorOpenings(levels, levels.indexOf(level) + 1).flatMap((opening) => {
    const met = archSides(opening).flatMap(({ a, b }) => {
      const [from, to] = [dot(a, f) - depth, dot(b, f) - depth];
      return from > 0 === to > 0 ? [] : [dot(moved(a, minus(b, a), from / (from - to)), r)];
    });
    return met.length > 0 ? [[Math.min(...met), Math.max(...met)] as Pt] : [];
  });

/** A slab is open over the stairs. */
const without = (span: Pt, holes: readonly Pt[]): Pt[] =>
  holes.reduce<Pt[]>(
    (left, [from, to]) =>
      left
        .flatMap(([a, b]): Pt[] => [
          [a, Math.min(b, from)],
          [Math.max(a, to), b],
        ])
        .filter(([a, b]) => b - a > LEAST_SLAB),
    [span],
  );

function cut(house: HouseModel, { level, z0, z1 }: Storey, f: Pt, sight: Sight): Figure[] {
  // The next level's floor is on top of its slab. Only the attic's lies on the walls.
  const top = level === archTopLevel(house) ? z1 + ARCH_SLAB : z1;
  const steps = stepsOf({ level, z0, z1 }, f, sight.r).filter((step) => isMet(step, sight.depth));
  const slabs = indoors(level, f, sight)
    .flatMap((span) => without(span, openingsCut(house, level, f, sight)))
    .map((span) => panel('el-cut is-concrete', ...span, top - ARCH_SLAB, top));
  const walls = level.walls.flatMap((wall) => {
    const met = crossing(wall, f, sight);
    if (!met) return [];
    const { s, u, width } = met;
    const u0 = u - width / 2;
    const u1 = u + width / 2;
    const parts = solidParts(level, wall, s).map(([from, to]) => panel('el-cut', u0, u1, z0 + from, z0 + to));
    const isFounded = z0 === 0 && archBears(wall);
    return [
      panel('el-beyond', u0, u1, z0, z1),
      ...parts,
      ...(isFounded ? footing(house, u, sight.ground(u)) : []),
    ];
  });
  return [...slabs, ...steps.map(({ figure }) => figure('el-cut is-concrete')), ...walls];
}

export function archElevSection(house: HouseModel, frame: ElevFrame, lettering: Lettering): Drawing {
  const f = ARCH_ELEV_VIEWS[frame.alongX ? 'right' : 'front'];
  const sight = archElevSight(house, frame, f, 'middle', lettering);
  const { type, depth, slabT } = house.foundation;
  const spans = indoors(archFirstLevel(house), f, sight);
  const behind = roofBeyond(house, frame, sight, f);
  // A slab lies on its fill, which is higher where the ground is lower.
  const filledTo = (u: number) => Math.min(sight.ground(u), -slabT);
  // Its walls stand on it with their whole thickness.
  const reach = type === 'slab' ? archFootReach(house) : 0;
  const slabs = spans.map(([from, to]): Pt => [from - reach, to + reach]);
  const fill = (type === 'slab' ? slabs : []).map(([from, to]) =>
    shape('el-plinth', from, -slabT, to, -slabT, to, filledTo(to), from, filledTo(from)),
  );
  const figures = [
    ...behind.figures,
    ...fill,
    ...frame.levels.flatMap((storey) => beyond(storey, f, sight)),
    // It rests on the walls, which reach into it.
    ...roofCut(house, frame, sight, f),
    ...frame.levels.flatMap((storey) => cut(house, storey, f, sight)),
    ...slabs.map((span) => panel('el-cut is-concrete', ...span, -(type === 'slab' ? slabT : ARCH_SLAB), 0)),
  ];
  const dimAt = sight.lowest - (type === 'strip' ? depth : 600) - 1.6 * sight.size;
  const bottom = type === 'piles' ? sight.lowest - PILE_LENGTH + 1000 : 0;
  return sight.finish(figures, { spans, dimAt, bottom, ridge: behind.ridge });
}
