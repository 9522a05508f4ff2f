// Where a plan window stands, and how the person moves, resizes and divides it.
import { recordOf } from '../../shared/values.ts';
import { el } from '../base/el.ts';
import { pageSize, WIN_TOP, winSetMin } from '../base/win-dots.ts';
import { askingCardOf } from '../windows/lookups.ts';
import { CONTROLS, planDrag } from './plan-drag.ts';
import { planLsGet, planLsSet } from './plan-elements.ts';
import {
  type Geometry,
  isPlate,
  type PlanStage,
  type PlanWindow,
  planFront,
  planIsDetached,
  planStageAround,
  planStageOf,
  planStages,
} from './plan-stage.ts';

export const PLAN_WIN_KEY = 'vnt.planWin';
const PLAN_SPLIT_KEY = 'vnt.planSplit';
export const PLAN_WIN_MIN = { w: 640, h: 360 };
/** Wider than the buttons at the end of the title bar: what stays in sight can be dragged. */
export const PLAN_GRIP = 200;
const PLAN_SIDE_MIN = 260;
const PLAN_RESIZE_DIRS = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'];
const EDGE = 8;
export const CASCADE = 28;

/** When the bounds cross, the upper one wins. */
const between = (least: number, value: number, most: number) => Math.min(Math.max(value, least), most);

export function planWinFull(): Geometry {
  const { w, h } = pageSize();
  return { x: EDGE, y: WIN_TOP, w: w - 2 * EDGE, h: h - WIN_TOP - EDGE };
}

/** A view that needs more room names its least width in the window's `data-min-w`. */
const planWinMinW = (win: PlanWindow): number => Number(win.dataset.minW) || PLAN_WIN_MIN.w;

function planWinClamp(wanted: Geometry, minW = PLAN_WIN_MIN.w): Geometry {
  const page = pageSize();
  const full = planWinFull();
  const w = between(minW, wanted.w, full.w);
  return {
    x: between(PLAN_GRIP - w, wanted.x, page.w - PLAN_GRIP),
    y: between(WIN_TOP, wanted.y, page.h - WIN_TOP),
    w,
    h: between(PLAN_WIN_MIN.h, wanted.h, full.h),
  };
}

export function planWinApply(win: PlanWindow, wanted: Geometry): void {
  const stage = planStageAround(win);
  if (stage?._detach) return;
  win._geom = planWinClamp(wanted, planWinMinW(win));
  if (isPlate(win)) return;
  const { x, y, w, h } = win._geom;
  Object.assign(win.style, { left: `${x}px`, top: `${y}px`, width: `${w}px`, height: `${h}px` });
  stage?._mirror.place();
}

/** Puts the window where it belongs, inside the main window's present size. */
export const planWinRefit = (win: PlanWindow): void =>
  planWinApply(win, (!win._max && win._geom) || planWinFull());

/** The screen may be smaller than the one on which the window last stood. */
function inSight({ x, y, ...size }: Geometry, full: Geometry): Geometry {
  const [w, h] = [Math.min(size.w, full.w), Math.min(size.h, full.h)];
  return { x: between(full.x, x, full.x + full.w - w), y: between(full.y, y, full.y + full.h - h), w, h };
}

/** Gives what keeps the window in its place whenever the main window may have changed. One that shrinks pulls it back inside. */
export function planWinFollow(win: PlanWindow): () => void {
  let before = planWinFull();
  return () => {
    const full = planWinFull();
    const isSmaller = full.w < before.w || full.h < before.h;
    before = full;
    // One that fills the work area goes back to where it stood, which is now a smaller screen, too.
    if (isSmaller && win._before) win._before = inSight(win._before, full);
    if (isSmaller && !win._max && win._geom) planWinApply(win, inSight(win._geom, full));
    else planWinRefit(win);
  };
}

/** Where the last one stood, else in the middle; never exactly over an open one. */
export function planWinOpenAt(saved: unknown, others: readonly (Geometry | undefined)[]): Geometry {
  const full = planWinFull();
  const [w, h] = [Math.min(1040, full.w - 32), Math.min(720, full.h - 16)];
  const stored = recordOf(saved);
  const isSound = ['x', 'y', 'w', 'h'].every((key) => Number.isFinite(stored[key]));
  let at = isSound
    ? inSight(saved as Geometry, full)
    : { x: full.x + (full.w - w) / 2, y: full.y + (full.h - h) / 2, w, h };
  const isTaken = () => others.some((other) => other && Math.hypot(other.x - at.x, other.y - at.y) < EDGE);
  while (isTaken()) {
    const [x, y] = [at.x + CASCADE, at.y + CASCADE];
    // The chat's field stands in its lower corner.
    at = { x, y, w: Math.min(at.w, full.x + full.w - x), h: Math.min(at.h, full.y + full.h - y) };
  }
  return at;
}

export function planWinFullToggle(win: PlanWindow): void {
  if (planStageAround(win)?._detach) return;
  win._max = !win._max;
  if (win._max) win._before = win._geom;
  planWinApply(win, (!win._max && win._before) || planWinFull());
}

/** While the window is a plate its composer stands in the chat. */
export function planWinMin(stage: PlanStage, win: PlanWindow, on: boolean): void {
  if (isPlate(win) === on) return;
  winSetMin(win, on);
  if (!on) planWinRefit(win);
  stage._mirror.put(!on);
}

export function planUncover(col: HTMLElement): void {
  const own = planStageOf(col);
  if (own && !isPlate(own._win)) {
    planFront(own);
    return;
  }
  const card = askingCardOf(col)?.getBoundingClientRect();
  const hidesCard = (win: PlanWindow) => {
    const { left, top, right, bottom } = win.getBoundingClientRect();
    return card && left < card.right && card.left < right && top < card.bottom && card.top < bottom;
  };
  for (const stage of planStages())
    if ((stage._win._max || hidesCard(stage._win)) && !planIsDetached(stage))
      planWinMin(stage, stage._win, true);
}

export function planWinWire(stage: PlanStage, win: PlanWindow, bar: HTMLElement): void {
  let from = planWinFull();
  const isFree = () => !win._max && !isPlate(win);
  const begin = () => {
    from = win._geom ?? from;
  };
  const store = () => {
    if (isFree()) planLsSet(PLAN_WIN_KEY, win._geom);
  };
  const shift = (dx: number, dy: number) => {
    if (isFree()) planWinApply(win, { ...from, x: from.x + dx, y: from.y + dy });
  };
  planDrag(bar, 'grabbing', begin, shift, store);
  const onBar = ({ target }: Event) => !(target as Element).closest(CONTROLS);
  bar.addEventListener('click', (event) => onBar(event) && planWinMin(stage, win, false));
  bar.addEventListener('dblclick', (event) => onBar(event) && !isPlate(win) && planWinFullToggle(win));

  for (const direction of PLAN_RESIZE_DIRS) {
    const handle = el('div', `plan-rz plan-rz-${direction}`);
    const start = () => {
      begin();
      win._max = false;
    };
    const resize = (dx: number, dy: number) =>
      planWinApply(win, resized(from, direction, dx, dy, planWinMinW(win)));
    planDrag(handle, `${direction}-resize`, start, resize, store);
    win.append(handle);
  }
}

/** When the size stops at a bound, the opposite edge stays in place. */
function resized(from: Geometry, direction: string, dx: number, dy: number, minW: number): Geometry {
  const next = { ...from };
  if (direction.includes('e')) next.w += dx;
  if (direction.includes('s')) next.h += dy;
  if (direction.includes('w')) {
    next.w = between(minW, from.w - dx, planWinFull().w);
    next.x = from.x + from.w - next.w;
  }
  if (direction.includes('n')) {
    next.h = between(PLAN_WIN_MIN.h, Math.min(from.h - dy, from.y + from.h - WIN_TOP), planWinFull().h);
    next.y = from.y + from.h - next.h;
  }
  return next;
}

export function planSplitWire(body: HTMLElement, sheet: HTMLElement, line: HTMLElement): void {
  const divide = (share: number) => {
    sheet.style.flexBasis = `${Number((share * 100).toFixed(2))}%`;
  };
  const stored = planLsGet(PLAN_SPLIT_KEY);
  divide(typeof stored === 'number' && stored > 0.15 && stored < 0.85 ? stored : 0.58);
  let [whole, from] = [0, 0];
  let share: number | undefined;
  const begin = () => {
    [whole, from, share] = [body.offsetWidth, sheet.offsetWidth, undefined];
  };
  const move = (dx: number) => {
    if (!whole) return;
    share = between(PLAN_SIDE_MIN, from + dx, whole - PLAN_SIDE_MIN) / whole;
    divide(share);
    planStageAround(body)?._mirror.place();
  };
  planDrag(line, 'col-resize', begin, move, () => share && planLsSet(PLAN_SPLIT_KEY, share));
}
