// A stage is the floating window of one agent window, with all that belongs to it.
import { winMinLayout, winSetMin } from '../base/win-dots.ts';
import { layDocked } from '../files/floating-window.ts';
import { chatProjectPath, projectAt } from '../state/projects.ts';
import { knownInst } from '../state/windows.ts';
import type { PlanMirror } from './plan-mirror.ts';

/** In the page's own pixels. */
export interface Geometry {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

export interface PlanWindow extends HTMLElement {
  /** Where it last stood inside the app. */
  _geom?: Geometry;
  /** It fills the work area; `_before` is where it goes back to. */
  _max?: boolean;
  _before?: Geometry | undefined;
}

interface DetachRecord {
  readonly cw: Window;
  readonly look: { stop(): void };
  readonly name: string;
  /** It is a separate window only for as long as it is minimised. */
  readonly dock: boolean;
  gone?: boolean;
}

export interface PlanStage extends HTMLElement {
  _col: HTMLElement;
  _win: PlanWindow;
  _sheet: HTMLElement;
  _mirror: PlanMirror;
  /** Aborted when the window closes: whoever draws into it hangs their cleaning-up here. */
  _life: AbortController;
  /** The record of what the sheet shows, set by whoever opened it. A studio's has `studio` and `view`. */
  _owner?: object | null;
  /** Set by an owner that has to clean up when something else takes the window. */
  _release?: (() => void) | undefined;
  /** The studio view that a plan's back button returns to. */
  _back?: string | null;
  _detach?: DetachRecord | null;
}

/** The open stages, from the back to the front. */
const stages = new Set<PlanStage>();
/** Between the drawers and the menus. Each window takes two orders: its own and its composer's. */
const LAYERS = { lowest: 11, front: 18 };

export function planStages(): PlanStage[] {
  // A window that the system closes under its open print dialog doesn't report it.
  for (const stage of stages) if (stage._detach?.cw.closed) closePlanWindow(stage);
  return [...stages];
}

export const planStageOf = (col: Element | null | undefined): PlanStage | null =>
  planStages().find((stage) => stage._col === col) ?? null;
export const planStageAround = (element: Element): PlanStage | null =>
  element.closest<PlanStage>('.plan-stage');
export const planIsDetached = (stage?: PlanStage | null): boolean => Boolean(stage?._detach);
export const isPlate = (win: PlanWindow): boolean => win.classList.contains('is-win-min');

/** Whose window this is. */
export function planChatOf({ dataset: { agent = '', instanceId = '' } }: HTMLElement) {
  const chat = knownInst(agent, instanceId)?.chat ?? null;
  return { agent, chat, project: projectAt(chatProjectPath(chat)) ?? null };
}

export function planFront(stage: PlanStage): void {
  if (!stage.isConnected) return;
  stages.delete(stage);
  stages.add(stage);
  layDocked(true);
  document.getElementById('right-drawer')?.classList.remove('is-front');
  // Until it is pressed again, "Select all" and "Print" mean the sheet.
  stage._col.dataset.behind = '';
  for (const [behind, each] of planStages().reverse().entries()) {
    const order = Math.max(LAYERS.lowest, LAYERS.front - 2 * behind);
    each._win.style.zIndex = String(order);
    each._mirror.layer(order === LAYERS.lowest ? order : order + 1);
  }
}

export function planDetachDrop(stage: PlanStage): DetachRecord | null {
  const record = stage._detach ?? null;
  stage._detach = null;
  delete stage._col.dataset.separate;
  stage.classList.remove('is-detached');
  record?.look.stop();
  return record;
}

/** The agent's work goes on. */
export function closePlanWindow(stage?: PlanStage | null): void {
  if (!stage || !stages.delete(stage)) return;
  if (stages.size === 0) layDocked(false);
  const separate = planDetachDrop(stage);
  stage._life.abort();
  stage._mirror.stop();
  stage.remove();
  if (separate && !separate.gone) separate.cw.close();
  winSetMin(stage._win, false);
  winMinLayout();
}
