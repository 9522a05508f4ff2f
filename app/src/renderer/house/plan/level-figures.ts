// One level on the plan, for the screen and for paper. What can be pressed carries `data-type` and `data-id`.
import {
  circle,
  type Figure,
  figure,
  group,
  label,
  lines,
  polygon,
} from '../../../shared/house/drawings/figure.ts';
import { archSymbol } from '../../../shared/house/drawings/symbols.ts';
import { archWallPieces } from '../../../shared/house/drawings/wall-pieces.ts';
import { archKindOf } from '../../../shared/house/furniture.ts';
import {
  archAlong,
  archArea,
  archBand,
  archBox,
  archCentroid,
  archDir,
  archInward,
  archLen,
  archNearWall,
  archNormal,
  boxAround,
  clamp,
  dot,
  middleOf,
  minus,
  moved,
  openingsOf,
  placedOpenings,
  sizeOf,
} from '../../../shared/house/geometry.ts';
import type { Box, ElementType, Level, Opening, Pt, Room, Stair, Wall } from '../../../shared/house/model.ts';
import { archStairArrow, archStairParts, archStairSteps } from '../../../shared/house/stairs.ts';
import { t } from '../../base/i18n.ts';
import { type ArchSheetState, archLevel } from '../sheet-state.ts';
import { type ArchShow, archFmtArea, archFmtLen } from '../show.ts';
import { fixed, type Part } from '../svg.ts';
import { TEXT } from './grid-figures.ts';
import { archFoundationDraw, archUtilsDraw } from './site-figures.ts';

export type PlanScene = Pick<ArchSheetState, 'm' | 'lv' | 'sel' | 'show' | 'stage'>;

/** As shares of the usual size of a label. */
const LETTER_WIDTH = 0.58;
const SMALLEST_LABEL = 0.7;

const roomFloor = (room: Room) => group(room.warm ? 'fp-room is-warm' : 'fp-room', [polygon(room.pts)]);

/** Words that would spill out of their room are written smaller, and not at all where that can't be read. */
function roomWords(room: Room, show: ArchShow, usual: number) {
  const [x, y] = archCentroid(room.pts);
  const [width, depth] = sizeOf(boxAround(room.pts));
  const own = [
    room.floor && t(`arch.o.build.interior.floor.${room.floor}`),
    room.warm && t('arch.room.warm'),
  ];
  const name = room.name || t('arch.room.unnamed');
  const finish = own.filter(Boolean).join(' · ');
  const area = archFmtArea(show, archArea(room.pts));
  const letters = Math.max(name.length, 0.9 * area.length, 0.7 * finish.length);
  const fitting = Math.min(width / (LETTER_WIDTH * letters), depth / (finish ? 5 : 3));
  const fs = clamp(fitting, SMALLEST_LABEL * usual, usual);
  const half = (LETTER_WIDTH * letters * fs) / 2;
  const box: Box = { x0: x - half, y0: y - 1.2 * fs, x1: x + half, y1: y + (finish ? 2.5 : 1.3) * fs };
  const texts = [
    label(name, [x, y - 0.3 * fs], fs, 'name'),
    label(area, [x, y + 1.1 * fs], 0.9 * fs),
    ...(finish ? [label(finish, [x, y + 2.3 * fs], 0.8 * fs)] : []),
  ];
  return { texts, box, isCramped: fitting < 0.6 * fs };
}

function roomLabel(room: Room, show: ArchShow, usual: number): Figure {
  const { texts, isCramped } = roomWords(room, show, usual);
  return group(isCramped ? 'fp-room-label fp-aid is-cramped' : 'fp-room-label fp-aid', texts);
}

function archDrawStair(stair: Stair, risers: number): Figure {
  const { steps } = archStairParts(stair, risers);
  return group('fp-stair', [
    ...steps.map((step) => polygon(step)),
    lines([archStairArrow(stair, steps)], 'travel'),
  ]);
}

function archDrawWall(wall: Wall, openings: Opening[]): Figure {
  const pieces = archWallPieces(wall, openings).map(([s0, s1]) => polygon(archBand(wall, s0, s1, wall.t)));
  return group(wall.ext ? 'fp-wall is-outer' : 'fp-wall', pieces);
}

/** Which side of a wall its length is written on: outdoors, or for a partition away from the house's middle. */
function labelSide(level: Level, wall: Wall, frame: Box): number {
  const n = archNormal(wall);
  const half = archLen(wall) / 2;
  const away = wall.ext
    ? -dot(archInward(level, wall, half, frame), n)
    : dot(minus(archAlong(wall, half), middleOf(frame)), n);
  return away >= 0 ? 1 : -1;
}

/** Where along a partition its length is written: in the middle, unless a door or another wall is in the way. */
function labelPlace(level: Level, wall: Wall, side: number, fs: number): number {
  const length = archLen(wall);
  if (wall.ext) return length / 2;
  const joints = level.walls.flatMap(({ a, b }) => [a, b]).map((end) => archNearWall(wall, end));
  const taken = [
    ...joints.filter(({ d }) => d <= wall.t).map(({ s }) => ({ at: s, w: 0 })),
    ...(side > 0 ? openingsOf(level, wall) : []),
  ];
  if (taken.every(({ at, w }) => Math.abs(at - length / 2) > w / 2 + 1.5 * fs)) return length / 2;
  const [[from, to] = [0, length]] = archWallPieces({ ...wall, t: 0 }, taken).sort(
    (one, other) => other[1] - other[0] - one[1] + one[0],
  );
  return (from + to) / 2;
}

const LENGTH_OFF = 1.2;

/** On a small plan a partition's length would lie on the words of a room. */
function liesOnWords(wall: Wall, side: number, place: number, words: readonly Box[], fs: number): boolean {
  const u = archDir(wall);
  const n = archNormal(wall);
  const [x, y] = moved(archAlong(wall, place), n, side * (wall.t / 2 + LENGTH_OFF * fs));
  const [across, down] = u.map((part) => (0.4 + 0.9 * Math.abs(part)) * fs) as [number, number];
  return words.some(
    ({ x0, y0, x1, y1 }) => x > x0 - across && x < x1 + across && y > y0 - down && y < y1 + down,
  );
}

/** The length, upright; an outer wall's stands in a dimension line with the draughtsman's slashes. */
function wallLength(wall: Wall, side: number, place: number, show: ArchShow, fs: number): Figure {
  const length = archLen(wall);
  const u = archDir(wall);
  const n = archNormal(wall);
  const at = (s: number, off = 0) =>
    moved(archAlong(wall, s), n, side * (wall.t / 2 + (LENGTH_OFF + off) * fs));
  const degrees = (Math.atan2(u[1], u[0]) * 180) / Math.PI;
  const [x, y] = at(place);
  const text = archFmtLen(show, length);
  const turn = `rotate(${degrees >= 90 || degrees < -90 ? degrees + 180 : degrees} ${x} ${y})`;
  const figures = [label(text, [x, y], 0.9 * fs, undefined, { transform: turn })];
  const gap = (0.3 * text.length + 0.3) * fs;
  if (wall.ext && length / 2 > gap) {
    const slash = (s: number) => [-0.25 * fs, 0.25 * fs].map((by) => moved(moved(at(s), u, by), n, by));
    const spans: Pt[] = [
      [-0.4 * fs, length / 2 - gap],
      [length / 2 + gap, length + 0.4 * fs],
    ];
    const witness = [0, length].map((s) => [at(s, -0.9), at(s, 0.4)]);
    figures.push(
      lines([...spans.map((span) => span.map((s) => at(s))), ...witness]),
      lines([slash(0), slash(length)], 'heavy'),
    );
  }
  return group(wall.ext ? 'fp-dim is-outer' : 'fp-dim', figures);
}

function archDrawOpening({ kind, at, w }: Opening, wall: Wall): Figure {
  const [p0, p1, n] = [archAlong(wall, at - w / 2), archAlong(wall, at + w / 2), archNormal(wall)];
  const gap = archBand(wall, at - w / 2, at + w / 2, wall.t);
  if (kind === 'window') return group('fp-window', [polygon(gap), lines([[p0, p1]])]);
  const tip = moved(p0, n, w);
  return group('fp-door', [
    polygon(gap, 'sill'),
    polygon([p0, p1, moved(p1, n, w), tip], 'catch'),
    lines([[p0, tip]], 'heavy'),
    figure('path', { class: 'swing', d: `M${tip}A${w} ${w} 0 0 0 ${p1}` }),
  ]);
}

/** The openings that the stairs of the level below need in this floor. */
export function archStairVoids(below: Level): Figure {
  const shapes = below.stairs.flatMap((stair) => {
    const { steps, box } = archStairParts(stair, archStairSteps(below));
    return stair.kind === 'spiral' ? [circle(middleOf(box), stair.w)] : steps.map((step) => polygon(step));
  });
  return group('fp-void fp-aid', shapes);
}

export const archWallsBelow = ({ walls }: Level): Figure =>
  group(
    'fp-below fp-aid',
    walls.filter(archLen).map((wall) => polygon(archBand(wall, 0, archLen(wall), wall.t))),
  );

/** Bottom to top. `below` is what shows of the level below; it lies over the floors, which would hide it. */
export function levelParts(scene: PlanScene, k: number, below: readonly Part[]): Part[] {
  const { m, lv, sel, show, stage } = scene;
  const level = archLevel(scene);
  const fs = TEXT * k;
  const frame = archBox(level);
  const isSelected = (type: ElementType, id: string) => sel?.type === type && sel.id === id;
  const part = (type: ElementType, element: { id: string }, more: unknown, make: () => Figure): Part => {
    const selected = isSelected(type, element.id);
    const marks = { 'data-type': type, 'data-id': element.id, class: selected ? 'is-selected' : undefined };
    return [[type, element, more, selected], () => figure('g', marks, [make()])];
  };
  const items = level.items.filter(
    ({ id, kind }) => show.items || archKindOf(kind)?.group === stage || isSelected('item', id),
  );
  const walls = level.walls.filter(archLen).sort((one, other) => Number(one.ext) - Number(other.ext));
  const words = level.rooms
    .map((room) => roomWords(room, show, fs))
    .flatMap(({ box, isCramped }) => (isCramped ? [] : [box]));
  const lengths = (show.dims && frame ? walls : []).flatMap((wall): Part[] => {
    const side = labelSide(level, wall, frame as Box);
    const place = labelPlace(level, wall, side, fs);
    if (!wall.ext && !isSelected('wall', wall.id) && liesOnWords(wall, side, place, words, fs)) return [];
    return [part('wall', wall, [side, place, show.unit, fs], () => wallLength(wall, side, place, show, fs))];
  });
  return [
    ...level.rooms.map((room) => part('room', room, 0, () => roomFloor(room))),
    ...below,
    ...level.stairs.map((stair) =>
      part('stair', stair, level.height, () => archDrawStair(stair, archStairSteps(level))),
    ),
    ...items.map((item) => part('item', item, 0, () => archSymbol(item))),
    ...fixed(stage === 'foundation' && lv === 0 ? [archFoundationDraw(m, level)] : []),
    ...walls.map((wall) => {
      const openings = openingsOf(level, wall);
      return part('wall', wall, openings, () => archDrawWall(wall, openings));
    }),
    ...placedOpenings(level).map(({ opening, wall }) =>
      part('open', opening, wall, () => archDrawOpening(opening, wall)),
    ),
    ...lengths,
    ...level.rooms.map((room): Part => [[room, show.unit, fs], () => roomLabel(room, show, fs)]),
    ...fixed(archUtilsDraw(m, level, stage, k)),
  ];
}
