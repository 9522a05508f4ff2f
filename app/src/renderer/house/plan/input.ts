// The pointer, the wheel and the keys on the plan.
import { archDropFlatWalls } from '../../../shared/house/elements.ts';
import { archSame } from '../../../shared/house/geometry.ts';
import { ARCH_SNAP_PX } from '../../../shared/house/grid.ts';
import type { Pt } from '../../../shared/house/model.ts';
import { DOUBLE_PRESS_MS } from '../../base/double-click.ts';
import { DRAG_FROM, lastingDrag, travel } from '../panels/edit-wrap.ts';
import { archDelete } from '../panels/props.ts';
import { type ArchSheetState, archSave, archScale } from '../sheet-state.ts';
import { type Drag, dragOf } from './drags.ts';
import {
  archDraftClick,
  archDraftEnd,
  archHoldRooms,
  archPlaceItem,
  archPlaceOpening,
  archPlaceStair,
  archToolPick,
  snapped,
} from './tools.ts';
import { archAt, archZoomTo, type Plan } from './viewport.ts';

export const WHEEL_ZOOM = 0.0015;
const MIDDLE_BUTTON = 1;

/** What follows a press until the button is up. */
interface Gesture {
  /** The tool's moves change the house. */
  readonly edits?: true;
  move?(event: PointerEvent): void;
  end(event: PointerEvent): void;
}

const away = (press: MouseEvent, now: MouseEvent) => Math.hypot(...travel(press, now));

/** A room that was pressed is selected, unless the press turns out to be a pan. */
function pan({ sheet }: Plan, press: PointerEvent, room?: string): Gesture {
  const { x = 0, y = 0 } = sheet.view ?? {};
  let isMoved = false;
  return {
    move(event) {
      const [dx, dy] = travel(press, event);
      const { k } = archScale(sheet);
      isMoved ||= Math.hypot(dx, dy) > ARCH_SNAP_PX;
      sheet.view = { k, x: x - dx * k, y: y - dy * k };
    },
    end() {
      if (room === undefined || isMoved) return;
      sheet.sel = { type: 'room', id: room };
      sheet.redraw();
    },
  };
}

function dragging(plan: Plan, press: PointerEvent, drag: Drag): Gesture {
  const holdRooms = archHoldRooms(plan.sheet);
  let isMoved = false;
  return {
    edits: true,
    move(event) {
      // A hand that trembles in a click moves nothing.
      isMoved ||= away(press, event) > DRAG_FROM;
      if (isMoved) drag(archAt(plan, event));
    },
    end(event) {
      if (!isMoved) return;
      if (event.type === 'pointerup') drag(archAt(plan, event));
      plan.sheet.m.levels.forEach(archDropFlatWalls);
      holdRooms();
      archSave(plan.sheet);
    },
  };
}

function measuring(plan: Plan, press: PointerEvent): Gesture {
  const { sheet } = plan;
  const start = snapped(sheet, archAt(plan, press), press).p;
  const ends: [Pt, Pt] = [start, start];
  sheet.measure = ends;
  return {
    move(event) {
      sheet.cur = snapped(sheet, archAt(plan, event), event);
      ends[1] = sheet.cur.p;
    },
    end({ altKey }) {
      if (!altKey && !archSame(...ends)) sheet.rulers.push(ends);
      sheet.measure = undefined;
      plan.paint();
    },
  };
}

/** Press, drag and release draws one wall; plain clicks keep the chain going. */
const drawingWall = (plan: Plan, press: PointerEvent): Gesture => ({
  end(event) {
    const { sheet } = plan;
    if (
      sheet.tool !== 'wall' ||
      sheet.draft.length === 0 ||
      event.type !== 'pointerup' ||
      away(press, event) <= ARCH_SNAP_PX
    )
      return;
    archDraftClick(sheet, archAt(plan, event), event);
    archDraftEnd(sheet);
  },
});

function selecting(plan: Plan, press: PointerEvent): Gesture {
  const { sheet } = plan;
  const hit = (press.target as Element).closest<SVGElement>('[data-type]')?.dataset ?? {};
  const start = archAt(plan, press);
  const drag = lastingDrag(sheet, () => dragOf(sheet, hit, start));
  // The well and the septic tank have no panel: Delete would take away what was chosen before them.
  if (!hit.type || hit.type === 'util') sheet.sel = undefined;
  sheet.sel3 = undefined;
  sheet.redraw();
  return drag ? dragging(plan, press, drag) : pan(plan, press, hit.type === 'room' ? hit.id : undefined);
}

function place({ sheet }: Plan, p: Pt, press: PointerEvent): void {
  if (sheet.tool === 'stairs') archPlaceStair(sheet, p);
  else if (sheet.tool === 'item') archPlaceItem(sheet, p);
  else if (sheet.tool === 'door' || sheet.tool === 'window') archPlaceOpening(sheet, sheet.tool, p);
  else archDraftClick(sheet, p, press);
}

const isSecond = (before: PointerEvent | undefined, press: PointerEvent) =>
  !!before && press.timeStamp - before.timeStamp < DOUBLE_PRESS_MS && away(before, press) <= DRAG_FROM;

function begin(plan: Plan, press: PointerEvent, before: PointerEvent | undefined): Gesture | undefined {
  const { sheet } = plan;
  if (press.button === MIDDLE_BUTTON) return pan(plan, press);
  if (sheet.tool === 'select') return selecting(plan, press);
  if (sheet.tool === 'measure') return measuring(plan, press);
  // A double click places one thing: nobody would see the other one under it. Nor does it add a corner, though the first
  // press may have snapped far from it.
  if (!isSecond(before, press)) place(plan, archAt(plan, press), press);
  return sheet.tool === 'wall' ? drawingWall(plan, press) : undefined;
}

/** False for a key that isn't the plan's. */
function onKey(sheet: ArchSheetState, event: KeyboardEvent): boolean {
  const { key } = event;
  if ((key === 'Escape' || key === 'Enter') && sheet.draft.length > 0) archDraftEnd(sheet);
  else if (key === 'Escape') {
    if (sheet.tool === 'measure' || !sheet.sel) sheet.rulers = [];
    sheet.sel = undefined;
    archToolPick(sheet, 'select');
  } else if ((key === 'Delete' || key === 'Backspace') && sheet.sel) archDelete(sheet);
  else return false;
  return true;
}

/** `root` takes the keys; `onZoom` follows a turn of the wheel. */
export function archPlanWire(plan: Plan, root: HTMLElement, onZoom: () => void): void {
  const { sheet, area } = plan;
  let gesture: Gesture | undefined;
  let lastPress: PointerEvent | undefined;
  area.addEventListener('pointerdown', (press) => {
    if (press.button > MIDDLE_BUTTON) return;
    if (press.button === MIDDLE_BUTTON) press.preventDefault();
    root.focus({ preventScroll: true });
    gesture = begin(plan, press, lastPress);
    lastPress = press;
    if (gesture) area.setPointerCapture(press.pointerId);
  });
  area.addEventListener('pointermove', (event) => {
    if (gesture?.move) gesture.move(event);
    else if (sheet.tool === 'select') return;
    else sheet.cur = snapped(sheet, archAt(plan, event), event);
    plan.paint(!gesture?.edits);
  });
  for (const type of ['pointerup', 'pointercancel'] as const) {
    area.addEventListener(type, (event) => {
      gesture?.end(event);
      gesture = undefined;
    });
  }
  area.addEventListener('pointerleave', () => {
    sheet.cur = undefined;
    plan.paint(true);
  });
  area.addEventListener('dblclick', () => sheet.draft.length > 0 && archDraftEnd(sheet));
  const onWheel = (event: WheelEvent) => {
    event.preventDefault();
    archZoomTo(plan, archScale(sheet).k * Math.exp(WHEEL_ZOOM * event.deltaY), archAt(plan, event));
    onZoom();
  };
  area.addEventListener('wheel', onWheel, { passive: false });
  root.addEventListener('keydown', (event) => {
    const isField = (event.target as Element).matches('input:not(.slider), select');
    if (isField && event.key !== 'Escape') return;
    // A half typed size is given up with the tool.
    if (isField) sheet.redraw();
    if (!onKey(sheet, event)) return;
    event.preventDefault();
    event.stopPropagation();
    if (isField) root.focus({ preventScroll: true });
  });
}
