// What a press does with a tool in hand.
import {
  archAddItem,
  archAddOpening,
  archAddRadiators,
  archNewId,
  archSame,
} from '../../../shared/house/edits.ts';
import { archKindOf } from '../../../shared/house/furniture.ts';
import { distance } from '../../../shared/house/geometry.ts';
import {
  ARCH_SNAP_PX,
  archEnds,
  archFaceCorners,
  archSnap,
  archSnapBase,
  archSnapStep,
  archToGrid,
} from '../../../shared/house/grid.ts';
import type { ElementType, Opening, Pt } from '../../../shared/house/model.ts';
import { archNewStair } from '../../../shared/house/stairs.ts';
import { t } from '../../base/i18n.ts';
import { type ArchSheetState, archLevel, archSave, archScale, archTell, type Tool } from '../sheet-state.ts';

export type ToolOptions = Partial<Pick<ArchSheetState, 'wallExt' | 'wallT' | 'stairKind' | 'itemKind'>>;

export function archToolPick(A: ArchSheetState, tool: Tool, options: ToolOptions = {}): void {
  Object.assign(A, options, { tool, draft: [] }).redraw();
}

/** An outline of a room also finds the corners of the walls' faces; of all these points the nearest counts. */
function snapEnds(A: ArchSheetState, p: Pt): Pt[] {
  const { walls } = archLevel(A);
  if (A.tool !== 'room') return archEnds(walls);
  const away = new Map([...archFaceCorners(walls), ...archEnds(walls)].map((end) => [end, distance(end, p)]));
  return [...away].sort((one, other) => one[1] - other[1]).map(([end]) => end);
}

/** While an outline is drawn, the angle snaps too, unless Shift is held. */
export const snapped = (A: ArchSheetState, p: Pt, { shiftKey }: MouseEvent) =>
  archSnap(snapEnds(A, p), archScale(A), p, shiftKey ? undefined : A.draft.at(-1));

export const onGrid = (A: ArchSheetState, p: Pt): Pt =>
  p.map((mm) => archToGrid(mm, archSnapStep(archScale(A)))) as Pt;

function added(A: ArchSheetState, type: ElementType, { id }: { id: string }): void {
  A.sel = { type, id };
  archSave(A);
}

/** An outline of three corners or more becomes a room; walls were made corner by corner. */
export function archDraftEnd(A: ArchSheetState): void {
  const [level, pts] = [archLevel(A), A.draft];
  A.draft = [];
  if (A.tool !== 'room' || pts.length < 3) {
    A.redraw();
    return;
  }
  const room = { id: archNewId(level, 'room'), name: t('arch.room.new', { n: level.rooms.length + 1 }), pts };
  level.rooms.push(room);
  added(A, 'room', room);
}

export function archDraftClick(A: ArchSheetState, p: Pt, event: MouseEvent): void {
  const [level, corner] = [archLevel(A), snapped(A, p, event).p];
  const [first, last] = [A.draft[0], A.draft.at(-1)];
  const isAtStart = (point: Pt) => first && distance(point, first) < ARCH_SNAP_PX * archScale(A).k;
  if (A.tool === 'room' && A.draft.length >= 3 && [p, corner].some(isAtStart)) {
    archDraftEnd(A);
    return;
  }
  if (last && archSame(last, corner)) return;
  A.draft.push(corner);
  if (A.tool !== 'wall' || !last) {
    A.redraw();
    return;
  }
  level.walls.push({
    id: archNewId(level, 'wall'),
    a: [...last],
    b: [...corner],
    t: A.wallT,
    ext: A.wallExt,
  });
  if (!archSave(A)) archDraftEnd(A);
}

export function archPlaceOpening(A: ArchSheetState, kind: Opening['kind'], p: Pt): void {
  const opening = archAddOpening(archLevel(A), kind, p);
  if (typeof opening === 'string') archTell(A, t(`arch.${opening}`));
  else added(A, 'open', opening);
}

export function archPlaceStair(A: ArchSheetState, p: Pt): void {
  const level = archLevel(A);
  if (level === A.m.levels.at(-1)) {
    archTell(A, t('arch.stair.needUpper'));
    return;
  }
  const stair = archNewStair(archNewId(level, 'stair'), A.stairKind, level, p, archSnapBase(archScale(A)));
  level.stairs.push(stair);
  A.tool = 'select';
  added(A, 'stair', stair);
}

export function archPlaceItem(A: ArchSheetState, p: Pt): void {
  if (archKindOf(A.itemKind)) added(A, 'item', archAddItem(archLevel(A), A.itemKind, onGrid(A, p)));
}

export function archRadiatorsAuto(A: ArchSheetState): void {
  if (archLevel(A).walls.length === 0) return;
  const n = archAddRadiators(archLevel(A));
  if (n === 0 || archSave(A)) archTell(A, t(n > 0 ? 'arch.rad.done' : 'arch.rad.none', { n }));
}
