// What the select tool drags. Each drag changes the house in place at every move; it is saved at the release.
import {
  archEndsAt,
  archHoldOpenings,
  archRefs,
  archShift,
  archSlide,
  archWallRefs,
  type EndRef,
} from '../../../shared/house/edits.ts';
import { archNearWall, minus, wallOf } from '../../../shared/house/geometry.ts';
import {
  archDragTo,
  archEnds,
  archSnap,
  archSnapBase,
  archSnapStep,
  archToGrid,
} from '../../../shared/house/grid.ts';
import type { Pt } from '../../../shared/house/model.ts';
import { type ArchSheetState, archLevel, archScale, archSelected } from '../sheet-state.ts';
import { onGrid } from './tools.ts';

export type Drag = (p: Pt) => void;

function shifting(A: ArchSheetState, refs: EndRef[], offsetAt: (p: Pt) => Pt): Drag {
  const settleOpenings = archHoldOpenings(archLevel(A), refs);
  return (p) => {
    archShift(refs, ...offsetAt(p));
    settleOpenings();
  };
}

/** An outer corner moves whole; a partition's end is torn off by itself. */
function endDrag(A: ArchSheetState, end: 'a' | 'b'): Drag | undefined {
  const level = archLevel(A);
  const wall = archSelected(A, 'wall', level.walls);
  if (!wall) return undefined;
  const was: Pt = [...wall[end]];
  const refs = wall.ext ? archEndsAt(level, was) : archRefs([wall[end]]);
  // An end that snapped to itself would stick until the pointer tore it loose.
  const others = archEnds(level.walls).filter((other) => !refs.some(({ point }) => point === other));
  return shifting(A, refs, (p) => minus(archSnap(others, archScale(A), p).p, was));
}

function selectionDrag(A: ArchSheetState, start: Pt): Drag | undefined {
  const [level, scale] = [archLevel(A), archScale(A)];
  const wall = archSelected(A, 'wall', level.walls);
  const inSteps = (p: Pt) => minus(p, start).map((mm) => archToGrid(mm, archSnapBase(scale))) as Pt;
  if (wall) return shifting(A, archWallRefs(level, wall), inSteps);
  const opening = archSelected(A, 'open', level.openings);
  const host = opening && wallOf(level, opening);
  if (host) return (p) => archSlide(host, opening, archNearWall(host, p).s);
  const item = archSelected(A, 'item', level.items);
  const thing = item ?? archSelected(A, 'stair', level.stairs);
  if (!thing) return undefined;
  const drag = { start, from: [thing.x, thing.y] as Pt };
  return (p) => archDragTo(thing, drag, p, item ? archSnapStep(scale) : archSnapBase(scale));
}

/** The drag that a press on a part of the drawing begins; an element is selected by it. */
export function dragOf(A: ArchSheetState, { type, id = '' }: DOMStringMap, start: Pt): Drag | undefined {
  if (type === 'util') return (p) => Object.assign(A.m.site, { [id]: onGrid(A, p) });
  if (type === 'end') return endDrag(A, id === 'a' ? 'a' : 'b');
  if (type !== 'wall' && type !== 'open' && type !== 'stair' && type !== 'item') return undefined;
  A.sel = { type, id };
  return selectionDrag(A, start);
}
