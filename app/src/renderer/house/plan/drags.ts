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

function shifting(sheet: ArchSheetState, refs: EndRef[], offsetAt: (p: Pt) => Pt): Drag {
  const settleOpenings = archHoldOpenings(archLevel(sheet), refs);
  return (p) => {
    archShift(refs, ...offsetAt(p));
    settleOpenings();
  };
}

/** An outer corner moves whole; a partition's end is torn off by itself. */
function endDrag(sheet: ArchSheetState, end: 'a' | 'b'): Drag | undefined {
  const level = archLevel(sheet);
  const wall = archSelected(sheet, 'wall', level.walls);
  if (!wall) return undefined;
  const was: Pt = [...wall[end]];
  const refs = wall.ext ? archEndsAt(level, was) : archRefs([wall[end]]);
  // An end that snapped to itself would stick until the pointer tore it loose.
  const others = archEnds(level.walls).filter((other) => !refs.some(({ point }) => point === other));
  return shifting(sheet, refs, (p) => minus(archSnap(others, archScale(sheet), p).p, was));
}

function selectionDrag(sheet: ArchSheetState, start: Pt): Drag | undefined {
  const level = archLevel(sheet);
  const scale = archScale(sheet);
  const wall = archSelected(sheet, 'wall', level.walls);
  const inSteps = (p: Pt) => minus(p, start).map((mm) => archToGrid(mm, archSnapBase(scale))) as Pt;
  if (wall) return shifting(sheet, archWallRefs(level, wall), inSteps);
  const opening = archSelected(sheet, 'open', level.openings);
  const host = opening && wallOf(level, opening);
  if (host) return (p) => archSlide(host, opening, archNearWall(host, p).s);
  const item = archSelected(sheet, 'item', level.items);
  const thing = item ?? archSelected(sheet, 'stair', level.stairs);
  if (!thing) return undefined;
  const drag = { start, from: [thing.x, thing.y] as Pt };
  return (p) => archDragTo(thing, drag, p, item ? archSnapStep(scale) : archSnapBase(scale));
}

/** The drag that a press on a part of the drawing begins; an element is selected by it. */
export function dragOf(sheet: ArchSheetState, { type, id = '' }: DOMStringMap, start: Pt): Drag | undefined {
  if (type === 'util') return (p) => Object.assign(sheet.m.site, { [id]: onGrid(sheet, p) });
  if (type === 'end') return endDrag(sheet, id === 'a' ? 'a' : 'b');
  if (type !== 'wall' && type !== 'open' && type !== 'stair' && type !== 'item') return undefined;
  sheet.sel = { type, id };
  return selectionDrag(sheet, start);
}
