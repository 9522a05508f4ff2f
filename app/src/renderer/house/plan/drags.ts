// What the select tool drags. Each drag changes the house in place at every move; it is saved at the release.
import { archGoesWith } from '../../../shared/house/buildings.ts';
import { archSlideRooms, archTakeWall } from '../../../shared/house/drag-wall.ts';
import {
  archDir,
  archIsParallel,
  archNearWall,
  archNormal,
  dot,
  minus,
  wallOf,
} from '../../../shared/house/geometry.ts';
import {
  archDragTo,
  archEnds,
  archSnap,
  archSnapBase,
  archSnapStep,
  archToGrid,
} from '../../../shared/house/grid.ts';
import type { Pt, Wall } from '../../../shared/house/model.ts';
import { archEndsAt, archHouseShift, archRefs, archShift, archStackOn } from '../../../shared/house/move.ts';
import { archHoldOpenings, archSlide } from '../../../shared/house/openings.ts';
import { type ArchSheetState, archLevel, archScale, archSelected, archWallsUnder } from '../sheet-state.ts';
import { onGrid } from './tools.ts';

export type Drag = (p: Pt) => void;

/** An outer corner moves whole; a partition's end is torn off by itself. */
function endDrag(sheet: ArchSheetState, end: 'a' | 'b'): Drag | undefined {
  const level = archLevel(sheet);
  const wall = archSelected(sheet, 'wall', level.walls);
  if (!wall) return undefined;
  const was: Pt = [...wall[end]];
  const stack = archStackOn(sheet.m.levels, wall);
  const storeys = stack.map((storey) => storey.level);
  const refs = wall.ext
    ? stack.flatMap((storey) => archEndsAt(storey.level, was, storey.wall))
    : archRefs([wall[end]]);
  // An end that snapped to itself would stick until the pointer tore it loose.
  const others = archEnds([...level.walls, ...archWallsUnder(sheet)]).filter(
    (other) => !refs.some(({ point }) => point === other),
  );
  const settles = storeys.map((storey) => archHoldOpenings(storey, refs));
  const slideRooms = wall.ext ? undefined : archSlideRooms(level, wall, wall[end]);
  return (p) => {
    const by = minus(archSnap(others, archScale(sheet), p).p, was);
    archShift(refs, ...by);
    slideRooms?.(by);
    for (const settle of settles) settle();
  };
}

/** In whole steps, or over a wall of the floor below where that is nearer. */
function wallDrag(sheet: ArchSheetState, wall: Wall, start: Pt): Drag {
  const [u, n] = [archDir(wall), archNormal(wall)];
  const inSteps = (way: number) => archToGrid(way, archSnapBase(archScale(sheet)));
  const overWalls = archWallsUnder(sheet)
    .filter((other) => archIsParallel(wall, other))
    .map(({ a }) => dot(minus(a, wall.a), n));
  const { slant, isLoose, move } = archTakeWall(sheet.m.levels, wall);
  const stopAt = (across: number) =>
    [inSteps(across * slant) / slant, ...overWalls].sort(
      (one, other) => Math.abs(one - across) - Math.abs(other - across),
    )[0] as number;
  return (p) => {
    const [along, across] = [u, n].map((axis) => dot(minus(p, start), axis)) as Pt;
    const isAlong = isLoose && Math.abs(along) > Math.abs(across);
    move(stopAt(across), isAlong ? inSteps(along) : 0);
  };
}

function selectionDrag(sheet: ArchSheetState, start: Pt): Drag | undefined {
  const level = archLevel(sheet);
  const scale = archScale(sheet);
  const wall = archSelected(sheet, 'wall', level.walls);
  if (wall) {
    // A click moves nothing, and adds no step to the outline.
    let drag: Drag | undefined;
    return (p) => {
      drag ??= wallDrag(sheet, wall, start);
      drag(p);
    };
  }
  const opening = archSelected(sheet, 'open', level.openings);
  const host = opening && wallOf(level, opening);
  if (host) {
    const slide = archSlide(level, host, opening);
    return (p) => slide(archNearWall(host, p).s);
  }
  const item = archSelected(sheet, 'item', level.items);
  const thing = item ?? archSelected(sheet, 'stair', level.stairs);
  if (!thing) return undefined;
  const drag = { start, from: [thing.x, thing.y] as Pt };
  return (p) => archDragTo(thing, drag, p, item ? archSnapStep(scale) : archSnapBase(scale));
}

/** On the plot the house is one thing, and so is a garage that stands apart. */
function houseDrag(sheet: ArchSheetState, start: Pt): Drag {
  const { levels } = sheet.m;
  const shift = archHouseShift(levels, archGoesWith(levels, start));
  return (p) => {
    const [dx, dy] = minus(p, start).map((way) => archToGrid(way, archSnapBase(archScale(sheet)))) as Pt;
    shift(dx, dy);
  };
}

/** The drag that a press on a part of the drawing begins; an element is selected by it. */
export function dragOf(sheet: ArchSheetState, { type, id = '' }: DOMStringMap, start: Pt): Drag | undefined {
  if (sheet.stage === 'site' && (type === 'wall' || type === 'open' || type === 'room' || type === 'stair')) {
    sheet.sel = { type, id };
    return houseDrag(sheet, start);
  }
  if (type === 'util') return (p) => Object.assign(sheet.m.site, { [id]: onGrid(sheet, p) });
  if (type === 'end') return endDrag(sheet, id === 'a' ? 'a' : 'b');
  if (type !== 'wall' && type !== 'open' && type !== 'stair' && type !== 'item') return undefined;
  sheet.sel = { type, id };
  return selectionDrag(sheet, start);
}
