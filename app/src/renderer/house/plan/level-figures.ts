// One level on the plan, for the screen and for paper. What can be pressed carries `data-type` and `data-id`.
import {
  circle,
  type Figure,
  figure,
  group,
  label,
  lines,
  polygon,
  rect,
} from '../../../shared/house/drawings/figure.ts';
import { archSymbol } from '../../../shared/house/drawings/symbols.ts';
import { archWallPieces } from '../../../shared/house/drawings/wall-pieces.ts';
import { archKindOf, isOfPlot } from '../../../shared/house/furniture.ts';
import {
  archAlong,
  archBand,
  archBox,
  archDir,
  archJoints,
  archLen,
  archNormal,
  archSpan,
  isGarageDoor,
  middleOf,
  moved,
  openingsOf,
  overlaps,
  placedOpenings,
} from '../../../shared/house/geometry.ts';
import type { Box, ElementType, Level, Opening, Pt, Room, Stair, Wall } from '../../../shared/house/model.ts';
import { archStairArrow, archStairParts, archStairSteps } from '../../../shared/house/stairs.ts';
import { type ArchSheetState, archLevel } from '../sheet-state.ts';
import { type ArchShow, archFmtLen } from '../show.ts';
import { fixed, type Part } from '../svg.ts';
import { TEXT } from './grid-figures.ts';
import { halfOutdoors, halved } from './half-outdoors.ts';
import { BEYOND_ROW, LENGTH_OFF, type OuterPlace, outerPlaces } from './outer-sizes.ts';
import { archFoundationDraw, archStepsDraw, archUtilsDraw } from './site-figures.ts';
import { lengthPlace, roomWords, swingOf, thingsOn } from './word-places.ts';

export type PlanScene = Pick<ArchSheetState, 'm' | 'lv' | 'sel' | 'show' | 'stage'> & {
  /** The sizes of an outer wall's openings, which paper shows between the wall and its length. */
  readonly openingRow?: (level: Level, wall: Wall, place: OuterPlace) => Figure;
  /** At the scale of a site plan there is no room for words inside the house. */
  readonly isSite?: boolean;
  /** Where paper has other marks around the house. */
  readonly marks?: readonly Box[];
};

const roomFloor = (room: Room) => group(room.warm ? 'fp-room is-warm' : 'fp-room', [polygon(room.pts)]);

function roomLabel({ name, area, under, at: [x, y], fs, isCramped }: ReturnType<typeof roomWords>): Figure {
  return group(isCramped ? 'fp-room-label fp-aid is-cramped' : 'fp-room-label fp-aid', [
    label(name, [x, y - 0.3 * fs], fs, 'name'),
    label(area, [x, y + 1.1 * fs], 0.9 * fs),
    ...under.map((text, line) => label(text, [x, y + (2.3 + 1.2 * line) * fs], 0.8 * fs)),
  ]);
}

function archDrawStair(stair: Stair, risers: number): Figure {
  const { steps, box } = archStairParts(stair, risers);
  return group('fp-stair', [
    // Between the flights lies its middle, where a hand takes hold of it.
    ...(stair.kind === 'u' ? [rect(box, 'catch')] : []),
    ...steps.map((step) => polygon(step)),
    lines([archStairArrow(stair, steps)], 'travel'),
  ]);
}

function archDrawWall(wall: Wall, span: Pt, openings: Opening[]): Figure {
  const pieces = archWallPieces(span, openings).map(([s0, s1]) => polygon(archBand(wall, s0, s1, wall.t)));
  return group(wall.ext ? 'fp-wall is-outer' : 'fp-wall', pieces);
}

/** The direction of a line as its text is read: never upside down. */
export function uprightDir([x, y]: Pt): Pt {
  const isReversed = x < 0 || (x === 0 && y > 0);
  return isReversed ? [-x, -y] : [x, y];
}

export function labelAlong(text: string, [x, y]: Pt, size: number, u: Pt, look?: string): Figure {
  const [cos, sin] = uprightDir(u);
  const degrees = (Math.atan2(sin, cos) * 180) / Math.PI;
  return label(text, [x, y], size, look, { transform: `rotate(${degrees} ${x} ${y})` });
}

interface Place {
  readonly side: number;
  /** From the wall's end `a`. */
  readonly at: number;
  /** From the wall's face, and how much farther it had to give way, in sizes of a label. */
  readonly off: number;
  readonly pushed: number;
  readonly isOuter: boolean;
}

/** The length, upright; an outer wall's stands in a dimension line with the draughtsman's slashes. */
function wallLength(wall: Wall, place: Place, show: ArchShow, fs: number): Figure {
  const { side, off: usual, pushed, isOuter } = place;
  const length = archLen(wall);
  const u = archDir(wall);
  const n = archNormal(wall);
  const at = (s: number, off = 0) =>
    moved(archAlong(wall, s), n, side * (wall.t / 2 + (usual + pushed + off) * fs));
  const text = archFmtLen(show, length);
  const gap = (0.3 * text.length + 0.3) * fs;
  const hasLine = isOuter && length / 2 > gap;
  // Without its lines a text that stands apart would belong to nothing.
  const figures = hasLine || pushed <= 0 ? [labelAlong(text, at(place.at), 0.9 * fs, u)] : [];
  if (hasLine) {
    const slash = (s: number) => [-0.25 * fs, 0.25 * fs].map((by) => moved(moved(at(s), u, by), n, by));
    const spans: Pt[] = [
      [-0.4 * fs, length / 2 - gap],
      [length / 2 + gap, length + 0.4 * fs],
    ];
    const witness = [0, length].flatMap((s) => [
      [at(s, -0.9), at(s, 0.4)],
      ...(pushed ? [[at(s, 0.4 - usual - pushed), at(s, 0.3 - usual)]] : []),
    ]);
    figures.push(
      lines([...spans.map((span) => span.map((s) => at(s))), ...witness]),
      lines([slash(0), slash(length)], 'heavy'),
    );
  }
  return group(isOuter ? 'fp-dim is-outer' : 'fp-dim', figures);
}

function archDrawOpening(opening: Opening, wall: Wall): Figure {
  const { kind, at, w } = opening;
  const [p0, p1, swung, tip] = swingOf(opening, wall);
  const gap = archBand(wall, at - w / 2, at + w / 2, wall.t);
  if (kind === 'window') return group('fp-window', [polygon(gap), lines([[p0, p1]])]);
  return group('fp-door', [
    polygon(gap, 'sill'),
    ...(isGarageDoor(opening)
      ? [lines([[p0, p1]], 'heavy'), lines([[p0, tip, swung, p1]], 'swing')]
      : [
          lines([[p0, tip]], 'heavy'),
          figure('path', { class: 'swing', d: `M${tip}A${w} ${w} 0 0 0 ${p1}` }),
        ]),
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

/** The plot's things, as they are seen from an upper floor. */
export const archPlotBelow = ({ items, rooms }: Level): Figure =>
  group('fp-below fp-aid', items.filter((item) => isOfPlot(item, rooms)).map(archSymbol));

const outerLast = (walls: readonly Wall[]): Wall[] =>
  walls.filter(archLen).sort((one, other) => Number(one.ext) - Number(other.ext));

/** Bottom to top. `below` is what shows of the level below; it lies over the floors, which would hide it. */
export function levelParts(scene: PlanScene, k: number, below: readonly Part[]): Part[] {
  const { m, lv, sel, show, stage, openingRow, isSite, marks = [] } = scene;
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
  const walls = outerLast(level.walls);
  const things = thingsOn(level, items, m.levels[lv - 1]);
  const wordsOf = (room: Room, taken: readonly Box[]) =>
    roomWords(room, show, fs, [...things, ...taken], Boolean(openingRow));
  const boxesOf = (words: readonly ReturnType<typeof roomWords>[]) =>
    words.flatMap(({ box, isCramped }) => (isCramped ? [] : [box]));
  const usual = isSite ? [] : level.rooms.map((room) => wordsOf(room, []));
  const sized = openingRow ? halved(level) : level;
  const hasRow = (wall: Wall) =>
    Boolean(openingRow) && openingsOf(sized, wall).length + archJoints(sized, wall).length > 0;
  const taken = { things, words: [...boxesOf(usual), ...marks], halves: halfOutdoors(sized) };
  const outer = show.dims && frame ? outerPlaces(sized, frame, fs, taken, hasRow) : undefined;
  const indoors = [...(outer?.values() ?? [])].flatMap((place) => place.indoors ?? []);
  const words = usual.map((own, index) => {
    const room = level.rooms[index];
    return room && indoors.some((box) => overlaps(box, own.box)) ? wordsOf(room, indoors) : own;
  });
  // Each length keeps off those before it, too.
  const written = [...boxesOf(words), ...indoors];
  const lengths = (outer ? outerLast(sized.walls) : []).flatMap((wall): Part[] => {
    const outdoors = outer?.get(wall);
    const row = outdoors && hasRow(wall) && openingRow?.(sized, wall, outdoors);
    const middle = archLen(wall) / 2;
    const inside =
      outdoors || isSite ? undefined : lengthPlace(sized, wall, frame as Box, fs, written, things);
    if (inside) written.push(inside.box);
    const found = outdoors
      ? { side: outdoors.side, at: middle, off: row ? BEYOND_ROW : LENGTH_OFF, pushed: outdoors.off }
      : (inside ?? (isSelected('wall', wall.id) && { side: 1, at: middle }));
    if (!found) return [];
    const place = { off: LENGTH_OFF, pushed: 0, isOuter: outdoors !== undefined, ...found };
    const length = part('wall', wall, [place, show.unit, fs], () => wallLength(wall, place, show, fs));
    return row ? [...fixed([row]), length] : [length];
  });
  return [
    ...level.rooms.map((room) => part('room', room, 0, () => roomFloor(room))),
    ...below,
    // A door can be taken hold of by all that it sweeps, but not through what stands there.
    ...placedOpenings(level)
      .filter(({ opening }) => opening.kind === 'door')
      .map(({ opening, wall }) =>
        part('open', opening, [wall, 'catch'], () => polygon(swingOf(opening, wall), 'catch')),
      ),
    ...level.stairs.map((stair) =>
      part('stair', stair, level.height, () => archDrawStair(stair, archStairSteps(level))),
    ),
    ...items.map((item) => part('item', item, 0, () => archSymbol(item))),
    ...fixed(lv === 0 ? archStepsDraw(m) : []),
    ...fixed(stage === 'foundation' && lv === 0 ? [archFoundationDraw(m, level)] : []),
    ...walls.map((wall) => {
      const openings = openingsOf(level, wall);
      const span = archSpan(level.walls, wall);
      return part('wall', wall, [span, openings], () => archDrawWall(wall, span, openings));
    }),
    ...placedOpenings(level).map(({ opening, wall }) =>
      part('open', opening, wall, () => archDrawOpening(opening, wall)),
    ),
    ...lengths,
    ...words.map((own): Part => [own, () => roomLabel(own)]),
    ...fixed(archUtilsDraw(m, level, stage, k)),
  ];
}
