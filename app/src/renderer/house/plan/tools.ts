// What a press does with a tool in hand.
import { archAddWall } from '../../../shared/house/draw-wall.ts';
import { archAddItem, archNewId } from '../../../shared/house/elements.ts';
import { archKindOf } from '../../../shared/house/furniture.ts';
import { archSame, distance } from '../../../shared/house/geometry.ts';
import {
  ARCH_SNAP_PX,
  archEnds,
  archSnap,
  archSnapAcross,
  archSnapBase,
  archSnapStep,
  archToGrid,
  type Snapped,
} from '../../../shared/house/grid.ts';
import type { ElementType, Opening, Pt } from '../../../shared/house/model.ts';
import { archAddOpening } from '../../../shared/house/openings.ts';
import { archAddRadiators } from '../../../shared/house/radiators.ts';
import { archRoomCorners, archTapeCorners, archWithSteps } from '../../../shared/house/room-corners.ts';
import { archAddRoom, archDivideRooms } from '../../../shared/house/room-floors.ts';
import { archFloorFor } from '../../../shared/house/site.ts';
import { archNewStair } from '../../../shared/house/stairs.ts';
import { archHasFreeEnd } from '../../../shared/house/stretch-partition.ts';
import { t } from '../../base/i18n.ts';
import { archRoomName } from '../names.ts';
import {
  type ArchSheetState,
  archLevel,
  archOpenLevel,
  archSave,
  archScale,
  archSelected,
  archTell,
  archWallsUnder,
  type Tool,
} from '../sheet-state.ts';

export type ToolOptions = Partial<Pick<ArchSheetState, 'wallExt' | 'wallT' | 'stairKind' | 'itemKind'>>;

export function archToolPick(sheet: ArchSheetState, tool: Tool, options: ToolOptions = {}): void {
  Object.assign(sheet, options, { tool, draft: [] });
  if (tool === 'wall') {
    // The thickness that is chosen for the next wall would also become that of a selected one.
    sheet.sel = undefined;
    const { chosenT, wallExt } = sheet;
    sheet.wallT = chosenT.get('next') ?? chosenT.get(wallExt) ?? sheet.wallT;
    chosenT.set(wallExt, sheet.wallT).delete('next');
  }
  sheet.redraw();
}

/** Chooses the thickness of the walls that are drawn next. */
export function archThickness(sheet: ArchSheetState, thickness: number): void {
  sheet.wallT = thickness;
  sheet.chosenT.set(sheet.tool === 'wall' ? sheet.wallExt : 'next', thickness);
  sheet.redraw();
}

/** An outline of a room finds the corners of the walls' faces, or where there are none a wall's end. */
function snapEnds(sheet: ArchSheetState): Pt[] {
  const { walls } = archLevel(sheet);
  return sheet.tool === 'room' ? archRoomCorners(walls) : archEnds([...walls, ...archWallsUnder(sheet)]);
}

export const onGrid = (sheet: ArchSheetState, p: Pt): Pt =>
  p.map((mm) => archToGrid(mm, archSnapStep(archScale(sheet)))) as Pt;

/**
 * While an outline is drawn, the angle snaps too, unless Shift is held. An item keeps to the grid, and the tape measure to
 * the face that it points at, though a corner behind that wall may be near.
 */
export function snapped(sheet: ArchSheetState, p: Pt, { shiftKey }: MouseEvent): Snapped {
  const scale = archScale(sheet);
  if (sheet.tool === 'item') return { p: onGrid(sheet, p), align: { x: false, y: false } };
  if (sheet.tool === 'measure') return archSnapAcross(archTapeCorners(archLevel(sheet).walls), scale, p);
  return archSnap(snapEnds(sheet), scale, p, shiftKey ? undefined : sheet.draft.at(-1));
}

function added(sheet: ArchSheetState, type: ElementType, { id }: { id: string }): void {
  sheet.sel = { type, id };
  archSave(sheet);
}

/** An outline of three corners or more becomes a room; walls were made corner by corner. */
export function archDraftEnd(sheet: ArchSheetState): void {
  const level = archLevel(sheet);
  const { draft } = sheet;
  sheet.draft = [];
  if (sheet.tool !== 'room' || draft.length < 3) {
    sheet.redraw();
    return;
  }
  const pts = archWithSteps(level.walls, draft);
  added(sheet, 'room', archAddRoom(level, pts, archRoomName(level.rooms.length + 1)));
}

export function archDraftClick(sheet: ArchSheetState, p: Pt, event: MouseEvent): void {
  const level = archLevel(sheet);
  const corner = snapped(sheet, p, event).p;
  const [first, last] = [sheet.draft[0], sheet.draft.at(-1)];
  const isAtStart = (point: Pt) => first && distance(point, first) < ARCH_SNAP_PX * archScale(sheet).k;
  if (sheet.tool === 'room' && sheet.draft.length >= 3 && [p, corner].some(isAtStart)) {
    archDraftEnd(sheet);
    return;
  }
  if (last && archSame(last, corner)) return;
  const isClosed = sheet.draft.length >= 3 && first && archSame(first, corner);
  sheet.draft.push(corner);
  if (sheet.tool !== 'wall' || !last) {
    sheet.redraw();
    return;
  }
  const walls = archAddWall(level, { a: last, b: corner, t: sheet.wallT, ext: sheet.wallExt });
  archDivideRooms(level, walls, archRoomName);
  if (!archSave(sheet) || isClosed) archDraftEnd(sheet);
}

/** A partition that reaches the next wall at last parts the room there, as one that is drawn so. The answer looks whether it does. */
export function archHoldRooms(sheet: ArchSheetState): () => void {
  const partition = () =>
    archSelected(
      sheet,
      'wall',
      archLevel(sheet).walls.filter(({ ext }) => !ext),
    );
  const isFree = (wall = partition()) => !!wall && archHasFreeEnd(archLevel(sheet), wall);
  const wasFree = isFree();
  return () => {
    const wall = partition();
    if (wall && wasFree && !isFree(wall)) archDivideRooms(archLevel(sheet), [wall], archRoomName);
  };
}

export function archPlaceOpening(sheet: ArchSheetState, kind: Opening['kind'], p: Pt): void {
  const opening = archAddOpening(archLevel(sheet), kind, p);
  if (typeof opening === 'string') archTell(sheet, t(`arch.${opening}`));
  else added(sheet, 'open', opening);
}

export function archPlaceStair(sheet: ArchSheetState, p: Pt): void {
  const level = archLevel(sheet);
  if (level === sheet.m.levels.at(-1)) {
    archTell(sheet, t('arch.stair.needUpper'));
    return;
  }
  const stair = archNewStair(
    archNewId(level, 'stair'),
    sheet.stairKind,
    level,
    p,
    archSnapBase(archScale(sheet)),
  );
  level.stairs.push(stair);
  sheet.tool = 'select';
  added(sheet, 'stair', stair);
}

/** What would hang in the air opens the floor that it belongs to. */
export function archPlaceItem(sheet: ArchSheetState, p: Pt): void {
  const { itemKind: kind, m, lv } = sheet;
  if (!archKindOf(kind)) return;
  const [x, y] = onGrid(sheet, p);
  const floor = archFloorFor(m.levels, lv, { kind, x, y });
  if (floor !== lv) archOpenLevel(sheet, floor);
  added(sheet, 'item', archAddItem(archLevel(sheet), kind, [x, y]));
}

export function archRadiatorsAuto(sheet: ArchSheetState): void {
  if (archLevel(sheet).walls.length === 0) return;
  const n = archAddRadiators(archLevel(sheet));
  if (n === 0 || archSave(sheet)) archTell(sheet, t(n > 0 ? 'arch.rad.done' : 'arch.rad.none', { n }));
}
