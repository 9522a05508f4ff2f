// What a builder reads off a printed plan: where each opening stands and how large it is, where the house stands on
// its plot, and where the section is taken.
import {
  ARCH_ELEV_VIEWS,
  archElevFrame,
  archElevSpan,
  archSectionDepth,
} from '../../../shared/house/drawings/elevation.ts';
import { type Figure, group, label, lines, polygon } from '../../../shared/house/drawings/figure.ts';
import {
  archAlong,
  archArea,
  archBand,
  archBox,
  archDir,
  archInPoly,
  archJoints,
  archLen,
  archNearWall,
  archNormal,
  boxAround,
  clamp,
  grown,
  moved,
  openingsOf,
} from '../../../shared/house/geometry.ts';
import { archFirstLevel } from '../../../shared/house/layouts.ts';
import { archRowSizes } from '../../../shared/house/lengths.ts';
import type { Box, HouseModel, Level, Opening, Pt, Wall } from '../../../shared/house/model.ts';
import { archStreetEdge } from '../../../shared/house/pipes.ts';
import { archInsulation } from '../../../shared/house/site.ts';
import { t } from '../../base/i18n.ts';
import { labelAlong, uprightDir } from '../plan/level-figures.ts';
import type { OuterPlace } from '../plan/outer-sizes.ts';
import { type ArchShow, archFmtLen } from '../show.ts';

/** As shares of the usual size of a label: small texts, the row's line off a wall's face, and the section's marks beyond it. */
const SMALL = 0.7;
const ROW_OFF = 1.25;
const CUT_OFF = 4.2;
/** How far the house's own sizes reach from its faces on the site plan. */
const OWN_SIZES = 1.5;

interface Size {
  readonly from: number;
  readonly to: number;
  /** Under the line; over it stands the distance. */
  readonly under?: string;
}

/** A row of sizes along a line, `off` away from it towards `out`. On one of the `walls` a text needs a wider edge. */
function sizeRow(
  line: Pick<Wall, 'a' | 'b'>,
  out: Pt,
  off: number,
  sizes: readonly Size[],
  show: ArchShow,
  fs: number,
  walls: readonly Wall[] = [],
): Figure {
  const u = archDir(line);
  const [x, y] = uprightDir(u);
  const up: Pt = [y, -x];
  const at = (s: number) => moved(archAlong(line, s), out, off);
  const stops = [...new Set(sizes.flatMap(({ from, to }) => [from, to]))];
  const across = (s: number, dir: Pt, by: number) => [moved(at(s), dir, -by), moved(at(s), dir, by)];
  const diagonal: Pt = [u[0] + out[0], u[1] + out[1]];
  const row = sizes.map(({ from, to, under }) => ({ from, to, isOpening: under !== undefined }));
  const lengths = archRowSizes(show.unit, row);
  const halfOf = (words: string) => 0.3 * words.length * SMALL * fs;
  const text = (words: string, s: number, side: number) => {
    const p = moved(at(s), up, side * 0.55 * fs);
    const half = halfOf(words);
    const ends = [-half, half].map((by) => moved(p, u, by));
    const isOnWall = walls.some((wall) => ends.some((end) => archNearWall(wall, end).d < wall.t / 2));
    return labelAlong(words, p, SMALL * fs, u, isOnWall ? 'on-wall' : undefined);
  };
  return group('fp-dim is-outer', [
    lines([[at(Math.min(...stops)), at(Math.max(...stops))], ...stops.map((s) => across(s, out, 0.35 * fs))]),
    lines(
      stops.map((s) => across(s, diagonal, 0.2 * fs)),
      'heavy',
    ),
    ...sizes.flatMap(({ from, to, under }, index) => {
      const middle = (from + to) / 2;
      const length = archFmtLen(show, lengths[index] ?? to - from);
      // Beside a corner a short piece has room for its size beyond that.
      const [first, last] = [index === 0, index === sizes.length - 1];
      const [least, most] = [from + halfOf(length), to - halfOf(length)];
      const place = first === last ? middle : first ? Math.min(middle, most) : Math.max(middle, least);
      return [text(length, place, 1), ...(under ? [text(under, middle, -1)] : [])];
    }),
  ]);
}

/** The stretches between these places, without those that are too short to be built. */
const between = (places: readonly number[]): Size[] =>
  places.slice(1).flatMap((to, index) => {
    const from = places[index] ?? 0;
    return to - from > 1 ? [{ from, to }] : [];
  });

const heightOf = ({ kind, h, sill }: Opening, show: ArchShow): string =>
  kind === 'window' ? `${archFmtLen(show, h)} ↑${archFmtLen(show, sill)}` : archFmtLen(show, h);

/** Along an outer wall, from corner to corner. */
export function openingRow(
  level: Level,
  wall: Wall,
  { side, off }: OuterPlace,
  show: ArchShow,
  fs: number,
): Figure {
  const openings = openingsOf(level, wall).sort((one, other) => one.at - other.at);
  const edges = openings.flatMap(({ at, w }) => [at - w / 2, at + w / 2]);
  const stops = [0, ...edges, ...archJoints(level, wall), archLen(wall)].sort((one, other) => one - other);
  const sizes = between(stops).map((size) => {
    const own = openings.find(({ at }) => size.from < at && at < size.to);
    return own ? { ...size, under: heightOf(own, show) } : size;
  });
  const [x, y] = archNormal(wall);
  return sizeRow(wall, [side * x, side * y], wall.t / 2 + (off + ROW_OFF) * fs, sizes, show, fs, level.walls);
}

/** A room that is smaller, in squares of a label's size, has only room for its own name. */
const ROOM_FOR_WORDS = 50;

/** Beside an opening of a partition: the width over the height. Where its door swings, unless that is a small room. */
function openingWords(level: Level, wall: Wall, show: ArchShow, fs: number): Figure[] {
  const isSmall = (p: Pt) =>
    level.rooms.some(({ pts }) => archInPoly(pts, p) && archArea(pts) < ROOM_FOR_WORDS * fs * fs);
  return openingsOf(level, wall).map((opening) => {
    const [swung, other] = [1, -1].map((side) =>
      moved(archAlong(wall, opening.at), archNormal(wall), side * (wall.t / 2 + fs)),
    ) as [Pt, Pt];
    const [x, y] = isSmall(swung) && !isSmall(other) ? other : swung;
    return group('fp-dim', [
      label(archFmtLen(show, opening.w), [x, y - 0.4 * fs], SMALL * fs),
      label(heightOf(opening, show), [x, y + 0.4 * fs], SMALL * fs),
    ]);
  });
}

export const partitionSizes = (level: Level, show: ArchShow, fs: number): Figure[] =>
  level.walls
    .filter((wall) => !wall.ext && archLen(wall) > 0)
    .flatMap((wall) => openingWords(level, wall, show, fs));

/**
 * Beside the plot: its own size, and how far the house's outer faces stand from the boundary. Above and on the left, or on the
 * other side; never at the street, which has its name there.
 */
export function plotSizes(house: HouseModel, show: ArchShow, fs: number): Figure[] {
  const { w, h } = house.site;
  const outer = archFirstLevel(house).walls.filter(({ ext }) => ext);
  const walls = boxAround(outer.flatMap((wall) => archBand(wall, 0, archLen(wall), wall.t)));
  const faces = grown(walls, archInsulation(house));
  // Where the house stands on the boundary, its own sizes lie beyond it.
  const beyond = (gap: number) => fs + clamp(OWN_SIZES * fs - gap, 0, OWN_SIZES * fs);
  const rows = (a: Pt, b: Pt, out: Pt, gap: number, stops: readonly number[]) => {
    const line = { a, b };
    const size = archLen(line);
    // A house that juts out of its plot, or none, leaves the plot's own size.
    const isInside = stops.every((s) => s >= 0 && s <= size);
    const first = beyond(gap);
    const parts = isInside ? [sizeRow(line, out, first, between([0, ...stops, size]), show, fs)] : [];
    const last = first + (isInside ? 1.5 * fs : 0);
    return [...parts, sizeRow(line, out, last, [{ from: 0, to: size }], show, fs)];
  };
  const isFree = (gap: number, other: number) => gap > OWN_SIZES * fs || gap >= other;
  const [right, bottom] = [w - faces.x1, h - faces.y1];
  const street = archStreetEdge(house);
  const isLeft = street === 'x1' || (street !== 'x0' && isFree(faces.x0, right));
  const isTop = street === 'y1' || (street !== 'y0' && isFree(faces.y0, bottom));
  const [x, y] = [isLeft ? 0 : w, isTop ? 0 : h];
  const streetAt: Record<typeof street, Pt> = {
    x0: [-beyond(faces.x0), h / 2],
    x1: [w + beyond(right), h / 2],
    y0: [w / 2, -beyond(faces.y0)],
    y1: [w / 2, h + beyond(bottom)],
  };
  return [
    ...rows([0, y], [w, y], [0, isTop ? -1 : 1], isTop ? faces.y0 : bottom, [faces.x0, faces.x1]),
    ...rows([x, 0], [x, h], [isLeft ? -1 : 1, 0], isLeft ? faces.x0 : right, [faces.y0, faces.y1]),
    group('fp-dim', [
      labelAlong(t('arch.print.street'), streetAt[street], fs, street.startsWith('x') ? [0, 1] : [1, 0]),
    ]),
  ];
}

/** Where the section is taken, and which way it looks, each with what it takes up; nothing for a building that it doesn't cut. */
export function sectionMarks(house: HouseModel, level: Level, fs: number): { drawn: Figure; box: Box }[] {
  const own = archBox(level);
  if (!own || !archBox(archFirstLevel(house))) return [];
  const look = ARCH_ELEV_VIEWS[archElevFrame(house).alongX ? 'right' : 'front'];
  const along: Pt = [-look[1], look[0]];
  const depth = archSectionDepth(house, look);
  if (clamp(depth, ...archElevSpan(own, look)) !== depth) return [];
  const start = moved([0, 0], look, depth);
  const on = (u: number) => moved(start, along, u);
  const [from, to] = archElevSpan(own, along);
  const mark = (end: number, way: number) => {
    const [inner, outer] = [on(end + way * CUT_OFF * fs), on(end + way * (CUT_OFF + 1.4) * fs)];
    const tip = moved(outer, look, 1.6 * fs);
    const head = moved(outer, look, 0.9 * fs);
    const letter = moved(tip, look, 0.8 * fs);
    const drawn = group('fp-cut', [
      lines([[inner, outer]], 'heavy'),
      lines([[outer, head]]),
      polygon([tip, moved(head, along, 0.3 * fs), moved(head, along, -0.3 * fs)]),
      label(t('arch.print.cut'), letter, 1.2 * fs),
    ]);
    return { drawn, box: grown(boxAround([outer, letter]), 0.6 * fs) };
  };
  return [mark(from, -1), mark(to, 1)];
}
