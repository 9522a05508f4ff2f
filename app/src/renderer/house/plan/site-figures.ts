// The plot, and the layers that a section of the stage panel puts on the plan: foundation, water, sewer, heating.
import { archBuildings } from '../../../shared/house/buildings.ts';
import {
  archPolyPts,
  circle,
  type Figure,
  figure,
  group,
  label,
  lines,
  polygon,
  rect,
  through,
} from '../../../shared/house/drawings/figure.ts';
import { archOutlines } from '../../../shared/house/estimate/covered.ts';
import { archBears, archPiles } from '../../../shared/house/estimate/measure.ts';
import { archItemRect } from '../../../shared/house/furniture.ts';
import {
  archAlong,
  archBand,
  archBox,
  archDir,
  archInward,
  archLen,
  boxAround,
  grown,
  isOverRadiator,
  moved,
  overlaps,
  placedOpenings,
  times,
} from '../../../shared/house/geometry.ts';
import { archFirstLevel } from '../../../shared/house/layouts.ts';
import type { Box, HouseModel, Level, Pt } from '../../../shared/house/model.ts';
import { archPipe, archPipeLegs, archUtilGap } from '../../../shared/house/pipes.ts';
import type { Quad } from '../../../shared/house/scene/face.ts';
import { archWayDown } from '../../../shared/house/scene/grounds.ts';
import {
  ARCH_SEPTIC_GAP,
  archContours,
  archGround,
  archMark,
  archPlot,
  archSiteGap,
  archUtilAt,
  type UtilKind,
} from '../../../shared/house/site.ts';
import { archHasWater } from '../../../shared/house/water.ts';
import { archWings } from '../../../shared/house/wings.ts';
import { t } from '../../base/i18n.ts';
import { type ArchShow, archLettering } from '../show.ts';

/** The corner of the plot in which the north arrow stands, with room for a height beside it. */
const ARROW_CORNER = { w: 45, h: 50 };
/** From the axes of the outer walls to beyond their dimensions. */
const DIMENSIONS = 30;
/** The size of a height, and how far it moves at a time to find a free place. */
const MARK = { w: 36, h: 10, step: 12 };

/** Below a narrow house the two pipes lie close together, so their names stand at other heights. */
const NAME_AT = { water: 1 / 3, sewer: 2 / 3 };

/**
 * The name of a pipe from the street: right of it, or left where only there the plot has room for the words. Above one that runs across
 * the plan.
 */
function streetName({ site }: HouseModel, kind: 'water' | 'sewer', [from, to]: readonly Pt[], k: number) {
  const [[x, near], [end, far]] = [from, to] as [Pt, Pt];
  // Up there stands the north arrow, on the sewer's side.
  const share = far < near ? 1 - NAME_AT[kind] : NAME_AT[kind];
  const y = near + (far - near) * share;
  const text = t(kind === 'water' ? 'arch.util.waterIn' : 'arch.util.sewerOut');
  const long = 200 + 6 * k * text.length;
  if (near === far) {
    const middle = (x + end) / 2;
    const box = { x0: middle - long / 2, y0: y - 14 * k, x1: middle + long / 2, y1: y };
    return { box, name: label(text, [middle, y - 4 * k], 11 * k) };
  }
  const isLeft = x + long > site.w && x > long;
  const [x0, x1] = isLeft ? [x - long, x] : [x, x + long];
  const place: Pt = [isLeft ? x - 200 : x + 200, y];
  return {
    box: { x0, y0: y - 7 * k, x1, y1: y + 7 * k },
    name: label(text, place, 11 * k, isLeft ? 'from-right' : 'from-left'),
  };
}

const isTooNear = (house: HouseModel, source: UtilKind, p: Pt): boolean =>
  source === 'septic' && archUtilGap(house, p) < ARCH_SEPTIC_GAP;

/** From the middle of the well or the tank to its name beside it, and to its edge. */
const NAME_OFF = { well: [800, 600], septic: [1200, 800] } as const;

/** Right of the well or the tank; or left of it, below or above, where only there the plot has room for the words. */
function sourceName(house: HouseModel, source: UtilKind, pipe: readonly Pt[], frame: Box, k: number) {
  const [x, y] = archUtilAt(house, source, frame);
  const text = t(isTooNear(house, source, [x, y]) ? 'arch.util.tooNear' : `arch.util.${source}`);
  const [off, edge] = NAME_OFF[source];
  const long = 5.3 * k * text.length;
  const nameAt = (at: Pt, x0: number, look?: string) => ({
    name: label(text, at, 11 * k, look),
    // Letters stand on their line.
    box: { x0, y0: at[1] - 9 * k, x1: x0 + long, y1: at[1] + 2 * k },
  });
  const right = nameAt([x + off, y], x + off, 'from-left');
  const places = [
    right,
    nameAt([x - off, y], x - off - long, 'from-right'),
    ...[edge + 11 * k, -edge - 4 * k].map((by) => nameAt([x, y + by], x - long / 2)),
  ];
  const { walls, items } = archFirstLevel(house);
  const things = [
    ...archBuildings(walls).map(({ box }) => box),
    ...items.map(archItemRect),
    ...archPipeLegs(pipe),
  ];
  const { w, h } = house.site;
  const isFree = ({ x0, y0, x1, y1 }: Box) =>
    x0 > 0 && x1 < w && y0 > 0 && y1 < h && !things.some((thing) => overlaps(thing, { x0, y0, x1, y1 }));
  return places.find(({ box }) => isFree(box)) ?? right;
}

/** The pipes with what they lead to, and their names. */
const networkBoxes = (house: HouseModel, frame: Box, k: number): Box[] =>
  (archHasWater(house) ? (['water', 'sewer'] as const) : []).flatMap((kind) => {
    const source = house.build.util[kind];
    const pipe = archPipe(house, kind);
    return source === 'well' || source === 'septic'
      ? [grown(boxAround(pipe), 1000), sourceName(house, source, pipe, frame, k).box]
      : [grown(boxAround(pipe), k), streetName(house, kind, pipe, k).box];
  });

/** What the heights of the ground keep off: the house with its dimensions, what stands on the plot, and the arrow. */
function thingsOnPlot(house: HouseModel, k: number): Box[] {
  const { w } = house.site;
  const frame = archBox(archFirstLevel(house));
  return [
    ...(frame ? [grown(frame, DIMENSIONS * k), ...networkBoxes(house, frame, k)] : []),
    ...archFirstLevel(house)
      .items.filter(({ kind }) => kind !== 'lawn')
      .map(archItemRect),
    { x0: w - ARROW_CORNER.w * k, y0: 0, x1: w, y1: ARROW_CORNER.h * k },
  ];
}

function contours(house: HouseModel, show: ArchShow, k: number, [left, top]: Pt): Figure[] {
  const { w, h } = house.site;
  const { locale, inFeet } = archLettering(show);
  const found = archContours(house, inFeet);
  const things = found.length > 0 ? thingsOnPlot(house, k) : [];
  return found.map(({ z, at, isUpright, isMain }) => {
    const text = archMark(z, locale, inFeet);
    /** At an end of its line, or as near to it as nothing is in the way; not beyond the middle. */
    const mark = (end: number, way: 1 | -1): Figure[] => {
      const room = way * ((isUpright ? h : w) / 2 - end);
      const isFromRight = isUpright ? at + (3 + MARK.w) * k > w : way < 0;
      const places = times(Math.max(0, Math.floor(room / (MARK.step * k))), (i): Pt => {
        const place = end + way * i * MARK.step * k;
        return isUpright ? [at + (isFromRight ? -3 : 3) * k, place] : [place, at - 3 * k];
      });
      const boxAt = ([x, y]: Pt): Box => {
        const x0 = isFromRight ? x - MARK.w * k : x;
        return { x0, y0: y - MARK.h * k, x1: x0 + MARK.w * k, y1: y };
      };
      const free = places.find((place) => !things.some((thing) => overlaps(thing, boxAt(place))));
      if (free) things.push(boxAt(free));
      return free ? [label(text, free, 10 * k, isFromRight ? 'from-right' : 'from-left')] : [];
    };
    const [line, marks] = isUpright
      ? [through(at, 0, at, h), [...mark(h - 4 * k, -1), ...mark(Math.max(0, top) + 14 * k, 1)]]
      : [through(0, at, w, at), [...mark(Math.max(0, left) + 4 * k, 1), ...mark(w - 4 * k, -1)]];
    return group(isMain ? 'fp-contour is-main' : 'fp-contour', [lines([line]), ...marks]);
  });
}

/** Above whatever stands in that corner of the plot: nothing else tells where north is. */
export function archNorthDraw({ site }: HouseModel, k: number): Figure {
  const r = 14 * k;
  const [x, y] = [site.w - 2 * r, 2.2 * r];
  const arrow = group('fp-north', [
    circle([x, y], r),
    polygon(through(x, y - r, x + 0.45 * r, y + 0.6 * r, x, y + 0.25 * r, x - 0.45 * r, y + 0.6 * r)),
    label(t('arch.site.north'), [x, y - 1.25 * r], 11 * k),
  ]);
  return group('fp-site fp-aid', [arrow]);
}

/** The setback and the contours belong to the first level alone. Heights stand right of `from` and below it. */
export function archSiteDraw(
  house: HouseModel,
  show: ArchShow,
  k: number,
  isFirstLevel: boolean,
  from: Pt = [0, 0],
): Figure {
  const { w, h, setback, fence } = house.site;
  const figures = [rect(archPlot(house), fence === 'none' ? 'fp-plot' : 'fp-plot is-fenced')];
  if (isFirstLevel && setback > 0 && 2 * setback < Math.min(w, h)) {
    figures.push(
      rect(
        grown(archPlot(house), -setback),
        archSiteGap(house) < setback ? 'fp-setback is-bad' : 'fp-setback',
      ),
    );
  }
  return group('fp-site fp-aid', [...figures, ...(isFirstLevel ? contours(house, show, k, from) : [])]);
}

/** The steps and the ramps that lead up to the doors, from above. */
export function archStepsDraw(house: HouseModel): Figure[] {
  const ground = archGround(house);
  const steps: Figure[] = [];
  const draw: Quad = (pts, [, , up]) => {
    const seen = pts.map(([x, y]): Pt => [x, y]);
    if (up > 0) steps.push(polygon(seen, 'fp-stair fp-aid'));
  };
  for (const placed of placedOpenings(archFirstLevel(house))) archWayDown(house, placed, ground, draw);
  return steps;
}

export function archFoundationDraw({ foundation }: HouseModel, level: Level): Figure {
  const { type, w, pileStep } = foundation;
  const layer = (figures: Figure[]) => group('fp-foundation fp-aid', figures);
  if (type === 'slab') {
    const outlines = archOutlines(archWings(level).map((wing) => grown(wing, 300)));
    const d = outlines.map((outline) => `M${archPolyPts(outline)}Z`).join('');
    return layer([figure('path', { d, 'fill-rule': 'evenodd' })]);
  }
  if (type === 'piles') return layer(archPiles(level, pileStep).map((p) => circle(p, 150)));
  const bearing = level.walls.filter(archBears).filter(archLen);
  return layer(bearing.map((wall) => polygon(archBand(wall, -w / 2, archLen(wall) + w / 2, w))));
}

function network(house: HouseModel, frame: Box, kind: 'water' | 'sewer', k: number): Figure[] {
  const pipe = archPipe(house, kind);
  const source = house.build.util[kind];
  const line = lines([pipe], 'pipe');
  if (source !== 'well' && source !== 'septic') return [line, streetName(house, kind, pipe, k).name];
  const p = archUtilAt(house, source, frame);
  const tank = { x0: p[0] - 1000, y0: p[1] - 800, x1: p[0] + 1000, y1: p[1] + 800 };
  const figure = source === 'well' ? circle(p, 600) : rect(tank, undefined, 300);
  return [
    line,
    group(isTooNear(house, source, p) ? 'place is-bad' : 'place', [figure], {
      'data-type': 'util',
      'data-id': source,
    }),
    sourceName(house, source, pipe, frame, k).name,
  ];
}

/** Where radiators would stand. As in the estimate, a floor on which some are placed has those alone. */
function heating({ build }: HouseModel, level: Level, frame: Box): Figure[] {
  if (build.util.heat === 'none' || build.util.floorHeat === 'all') return [];
  if (level.items.some(({ kind }) => kind === 'radiator')) return [];
  return placedOpenings(level)
    .filter(({ opening }) => isOverRadiator(opening))
    .map(({ opening, wall }) => {
      const middle = moved(
        archAlong(wall, opening.at),
        archInward(level, wall, opening.at, frame),
        wall.t / 2 + 120,
      );
      const half = Math.min(opening.w, 1200) / 2;
      return lines([[-half, half].map((by) => moved(middle, archDir(wall), by))], 'radiator');
    });
}

export function archUtilsDraw(house: HouseModel, level: Level, section: string, k: number): Figure[] {
  const frame = archBox(archFirstLevel(house));
  const hasPipes = level === archFirstLevel(house) && archHasWater(house);
  const figures: Figure[] = [];
  if (frame && hasPipes && (section === 'water' || section === 'sewer'))
    figures.push(...network(house, frame, section, k));
  if (frame && section === 'heat') figures.push(...heating(house, level, frame));
  return figures.length > 0 ? [group(`fp-utils is-${section}`, figures)] : [];
}
