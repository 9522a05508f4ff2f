// The pointer in 3D: a click selects, the selected item or opening is dragged, anything else turns the house.
import { archFloorOf, clamp, wallOf } from '../../../shared/house/geometry.ts';
import { archDragTo, archSnapBase } from '../../../shared/house/grid.ts';
import type { Owner, Pt } from '../../../shared/house/model.ts';
import { archSlide } from '../../../shared/house/openings.ts';
import {
  arch3dExtents,
  arch3dOnFloor,
  arch3dOnWall,
  arch3dPick,
  arch3dRay,
  type Camera,
  type Ray,
} from '../../../shared/house/scene/camera.ts';
import type { Face } from '../../../shared/house/scene/face.ts';
import { DRAG_FROM, lastingDrag, travel } from '../panels/edit-wrap.ts';
import { WHEEL_ZOOM } from '../plan/input.ts';
import {
  type ArchSheetState,
  archEditSelect,
  archIsSelected,
  archLevel,
  archSave,
  archScale,
  archSelected,
} from '../sheet-state.ts';

/** Radians for each point that the pointer moves. */
const TURN = { yaw: 0.008, pitch: 0.006 };

interface View3d {
  readonly canvas: HTMLElement;
  readonly camera: Camera;
  faces(): readonly Face[];
  /** The house has changed, or only the camera. */
  remesh(): void;
  draw(): void;
  /** Quick pictures while the pointer is down. */
  hold(isDown: boolean): void;
}

/** Moves the selected item over its floor, or the selected opening along its wall. */
function dragOf(sheet: ArchSheetState, pressed: Ray): ((ray: Ray) => void) | undefined {
  const level = archLevel(sheet);
  const item = archSelected(sheet, 'item', level.items);
  if (item) {
    const floor = archFloorOf(sheet.m.levels, sheet.lv);
    const drag = { start: arch3dOnFloor(pressed, floor), from: [item.x, item.y] as Pt };
    // A ray that runs away from the floor meets it behind the eye.
    const meetsFloor = ({ o, d }: Ray) => (floor - o[2]) * d[2] > 0;
    return (ray) => {
      if (meetsFloor(pressed) && meetsFloor(ray))
        archDragTo(item, drag, arch3dOnFloor(ray, floor), archSnapBase(archScale(sheet)));
    };
  }
  const opening = archSelected(sheet, 'open', level.openings);
  const wall = opening && wallOf(level, opening);
  if (!wall) return undefined;
  const offset = opening.at - arch3dOnWall(pressed, wall);
  const slide = archSlide(level, wall, opening);
  return (ray) => slide(offset + arch3dOnWall(ray, wall));
}

/** Most of the house are windows, floors and furniture: who turns it by them would move them away unseen. */
const isMovable = (sheet: ArchSheetState, owner: Owner | undefined): boolean =>
  (owner?.type === 'item' || owner?.type === 'open') && archIsSelected(sheet, owner);

/** The canvas goes on to the next view when `signal` is aborted. */
export function arch3dEdit(sheet: ArchSheetState, view: View3d, signal: AbortSignal): void {
  const { canvas, camera } = view;
  let held:
    | { press: PointerEvent; camera: Camera; owner: Owner | undefined; drag: ReturnType<typeof dragOf> }
    | undefined;
  let isMoved = false;

  function rayAt({ clientX, clientY }: PointerEvent): Ray {
    const { left, top, width, height } = canvas.getBoundingClientRect();
    return arch3dRay(camera, [(clientX - left) / width, (clientY - top) / height], width / height);
  }

  const onPress = (press: PointerEvent) => {
    if (press.button > 1) return;
    const ray = rayAt(press);
    const owner = arch3dPick(view.faces(), ray)?.face.ref;
    view.hold(true);
    const drag = isMovable(sheet, owner) ? lastingDrag(sheet, () => dragOf(sheet, ray)) : undefined;
    held = { press, camera: { ...camera }, owner, drag };
    isMoved = false;
    canvas.setPointerCapture(press.pointerId);
  };
  const onMove = (event: PointerEvent) => {
    if (!held) return;
    const [dx, dy] = travel(held.press, event);
    isMoved ||= Math.hypot(dx, dy) > DRAG_FROM;
    if (isMoved && held.drag) {
      held.drag(rayAt(event));
      view.remesh();
    } else if (isMoved) {
      camera.yaw = held.camera.yaw - TURN.yaw * dx;
      camera.pitch = clamp(held.camera.pitch + TURN.pitch * dy, 0.05, 1.5);
      view.draw();
    }
  };
  const onEnd = () => {
    if (held?.drag && isMoved) archSave(sheet);
    else if (held && !held.drag && !isMoved) archEditSelect(sheet, held.owner);
    held = undefined;
    view.hold(false);
  };
  const onWheel = (event: WheelEvent) => {
    const { size } = arch3dExtents(sheet.m);
    event.preventDefault();
    camera.dist = clamp(camera.dist * Math.exp(WHEEL_ZOOM * event.deltaY), 0.3 * size, 8 * size);
    view.draw();
  };
  canvas.addEventListener('pointerdown', onPress, { signal });
  canvas.addEventListener('pointermove', onMove, { signal });
  for (const type of ['pointerup', 'pointercancel']) canvas.addEventListener(type, onEnd, { signal });
  canvas.addEventListener('wheel', onWheel, { signal, passive: false });
}
