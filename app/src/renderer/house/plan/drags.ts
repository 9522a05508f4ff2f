// What the select tool drags. Each drag changes the house in place at every move; it is saved at the release.
import { archGoesWith } from '../../../shared/house/buildings.ts';
import {
  archDir,
  archIsParallel,
  archNearWall,
  archNormal,
  dot,
  minus,
  moved,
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
import {
  archAddSteps,
  archEndsAt,
  archHangingOn,
  archHoldCorners,
  archHouseShift,
  archRefs,
  archShift,
  archSlideOf,
  archStackOn,
  archThingShift,
  archWallRefs,
} from '../../../shared/house/move.ts';
import { archHoldOpenings, archSlide } from '../../../shared/house/openings.ts';
import { archPush } from '../../../shared/house/push.ts';
import { archFitRooms } from '../../../shared/house/room-floors.ts';
import { archRoomSteps } from '../../../shared/house/room-steps.ts';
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
  return (p) => {
    archShift(refs, ...minus(archSnap(others, archScale(sheet), p).p, was));
    for (const settle of settles) settle();
  };
}

/**
 * A wall moves across itself, and all that is joined to it follows. No hand moves quite straight, and a wall that also
 * slid along itself would slant the house or leave a hole; only a partition that ends at no other wall does, when that is
 * the way it is mostly dragged.
 * The floors above go along where they stand on it.
 */
function wallDrag(sheet: ArchSheetState, wall: Wall, start: Pt): Drag {
  const [u, n] = [archDir(wall), archNormal(wall)];
  const stack = archStackOn(sheet.m.levels, wall);
  const dragged = stack.map((storey) => storey.wall);
  for (const storey of stack) archAddSteps(storey.level, storey.wall, dragged);
  const joined = stack.flatMap((storey) =>
    archWallRefs(storey.level, storey.wall).map((ref) => ({
      ref,
      slide: wall.ext ? archSlideOf(storey.level, storey.wall, ref.was) : 0,
    })),
  );
  const refs = joined.map(({ ref }) => ref);
  // The wall that it meets grows in whole steps.
  const slant = Math.hypot(1, joined[0]?.slide ?? 0);
  const ends = refs.filter(({ point }) => point === wall.a || point === wall.b);
  const settles = stack.map(({ level }) => archHoldOpenings(level, refs));
  const closings = stack.map(({ level }) => archHoldCorners(level));
  const outlines = stack.flatMap(({ level }) => level.rooms.map((room) => ({ room, pts: room.pts })));
  const steps = stack.map((storey) => archRoomSteps(storey.level, storey.wall, refs));
  const shiftHanging = archThingShift(stack.flatMap((storey) => archHangingOn(storey.level, storey.wall)));
  const pushes = [...new Set(stack.map(({ level }) => level))].map((level) =>
    archPush(
      level,
      dragged.filter((own) => level.walls.includes(own)),
    ),
  );
  const inSteps = (way: number) => archToGrid(way, archSnapBase(archScale(sheet)));
  const overWalls = archWallsUnder(sheet)
    .filter((other) => archIsParallel(wall, other))
    .map(({ a }) => dot(minus(a, wall.a), n));
  /** In whole steps, or over a wall of the floor below where that is nearer. */
  const stopAt = (across: number) =>
    [inSteps(across * slant) / slant, ...overWalls].sort(
      (one, other) => Math.abs(one - across) - Math.abs(other - across),
    )[0] as number;
  const others = archLevel(sheet).walls.filter((other) => other !== wall);
  const endsAt = (other: Wall) =>
    [wall.a, wall.b].some((end) => archNearWall(other, end).d <= other.t / 2 + 1);
  const isLoose = !wall.ext && !others.some(endsAt);
  return (p) => {
    const [along, across] = [u, n].map((axis) => dot(minus(p, start), axis)) as Pt;
    const way = stopAt(across);
    const aside = moved([0, 0], n, way);
    for (const { ref, slide } of joined) archShift([ref], ...moved(aside, u, slide * way));
    for (const { room, pts } of outlines) room.pts = pts;
    for (const step of steps) step(aside);
    const isAlong = isLoose && Math.abs(along) > Math.abs(across);
    const by = isAlong ? moved(aside, u, inSteps(along)) : aside;
    if (isAlong) archShift(ends, ...by);
    shiftHanging(...by);
    for (const push of pushes) push(by);
    for (const close of closings) close();
    for (const storey of stack) archFitRooms(storey.level, [storey.wall]);
    for (const settle of settles) settle();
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
