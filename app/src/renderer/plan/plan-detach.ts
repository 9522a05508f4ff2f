// A plan window in a window of the system's own. The very same elements move there; their code stays in this page.
import { isBrowserKey } from '../../shared/browser-keys.ts';
import { recordOf } from '../../shared/values.ts';
import { named } from '../base/buttons.ts';
import { appZoom } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { followOpenText } from '../base/open-text.ts';
import { closePopup } from '../base/popup.ts';
import { sameKey } from '../base/same-key.ts';
import { sizeWatchMove } from '../base/size-watch.ts';
import { shareStyles } from '../base/styles.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { keepUndoInField } from '../base/undo-in-field.ts';
import { winMinLayout } from '../base/win-dots.ts';
import { calls } from '../state/calls/index.ts';
import { groupOf } from '../windows/lookups.ts';
import { setActiveTab } from '../windows/tabs.ts';
import { planIconBtn, planLsGet, planLsSet } from './plan-elements.ts';
import { CASCADE, planWinFull, planWinMin, planWinRefit } from './plan-geometry.ts';
import { closePlanWindow, type PlanStage, planDetachDrop, planFront, planStages } from './plan-stage.ts';

const DETACH_KEY = 'vnt.detachWin';
const REMEMBER_MS = 400;
const OUT = ['M14 4h6v6', 'M20 4l-8 8', 'M18 14v6H4V6h6'];
const BACK = ['M10 20H4v-6', 'M4 20l8-8', 'M6 10V4h14v14h-6'];

let opened = 0;

const detachSaved = () => recordOf(planLsGet(DETACH_KEY));

/** Where the system put a window that opened beside another one. */
const besideAt = new WeakMap<Window, { x: number; y: number }>();

function detachRemember(cw: Window, extra?: { media: boolean }): void {
  const { screenX: x, screenY: y, innerWidth: w, innerHeight: h } = cw;
  const put = besideAt.get(cw);
  // Until the person moves it, the place is the other one's. Else both would go further with each start.
  const isMoved = !put || Math.max(Math.abs(x - put.x), Math.abs(y - put.y)) >= CASCADE;
  const size = w > 0 && h > 0 && { w, h };
  planLsSet(DETACH_KEY, { ...detachSaved(), ...size, ...(size && isMoved && { x, y }), ...extra });
}

/** `dock`: only for the time that it spends minimised; the stored place is then neither read nor written. */
export function planDetach(stage?: PlanStage | null, dock = false): boolean {
  if (!stage?.isConnected || stage._detach) return false;
  const { _win: win, _col: col } = stage;
  planWinMin(stage, win, false);
  opened += 1;
  const name = `vnt-media-${opened}`;
  const { features, beside } = placeFor(stage, dock ? {} : detachSaved());
  const cw = window.open('about:blank', name, features);
  if (!cw?.document.body) {
    cw?.close();
    flashStatus(t('chat.planDetachFail'));
    return false;
  }
  if (beside) besideAt.set(cw, { x: cw.screenX, y: cw.screenY });
  const page = cw.document;
  page.title = stage.querySelector('.plan-win-title')?.textContent?.trim() || 'VARNOLT';
  stage._detach = { cw, look: detachLook(page), name, dock };
  page.addEventListener('keydown', forwardKey);
  keepUndoInField(page);
  calls.setupDropAttach(page);
  // The ghost's buttons lead to menus of the real composer, which must be in sight. A minimised window shows none.
  if (!dock && col.classList.contains('is-bg')) setActiveTab(groupOf(col), col.dataset.instanceId ?? '');
  const restore = keepScrolled(stage);
  page.body.append(stage);
  Object.assign(win.style, { left: '', top: '', width: '', height: '' });
  stage.classList.add('is-detached');
  col.dataset.separate = '';
  stage._mirror.remote(true);
  sizeWatchMove();
  restore();
  // In the fonts that only load now a text has another height.
  void page.fonts?.ready.then(restore);
  const isMedia = stage.matches('.is-studio') && stage._sheet.matches('.is-media');
  if (!dock) detachRemember(cw, isMedia ? { media: true } : undefined);
  watchWindow(stage, cw);
  planDetachBtnSync(stage);
  winMinLayout();
  return true;
}

/** In another page all that was scrolled stands at its top: gives an action that puts the text and the chat back. */
function keepScrolled(stage: PlanStage): () => void {
  const places = [...stage._sheet.querySelectorAll('*')].flatMap((element) => {
    const { scrollLeft: left, scrollTop: top } = element;
    return left || top ? [{ element, left, top }] : [];
  });
  const restoreChat = stage._mirror.keepPlace();
  return () => {
    for (const { element, ...place } of places) element.scrollTo(place);
    restoreChat();
  };
}

/** Without a stored place it opens over the spot where it stood. */
function placeFor({ _win }: PlanStage, saved: Readonly<Record<string, unknown>>) {
  const { x, y, w, h } = _win._geom ?? planWinFull();
  const zoom = appZoom();
  const pick = (value: unknown, own: number, above = -Infinity) =>
    Math.round(typeof value === 'number' && value > above ? value : own);
  let left = pick(saved.x, window.screenX + x * zoom);
  let top = pick(saved.y, window.screenY + y * zoom);
  // Never exactly over another one, which would seem to be gone.
  const open = planStages().flatMap(({ _detach }) => (_detach && !_detach.dock ? _detach.cw : []));
  const covers = ({ screenX, screenY }: Window) =>
    Math.abs(screenX - left) < CASCADE && Math.abs(screenY - top) < CASCADE;
  const isCovered = open.some(covers);
  while (open.some(covers)) {
    left += CASCADE;
    top += CASCADE;
  }
  const size = `width=${pick(saved.w, w * zoom, 0)},height=${pick(saved.h, h * zoom, 0)}`;
  return { features: `left=${left},top=${top},${size}`, beside: isCovered };
}

function watchWindow(stage: PlanStage, cw: Window): void {
  const remember = () => {
    if (stage._detach?.cw === cw && !stage._detach.dock) detachRemember(cw);
  };
  let timer: number | undefined;
  cw.addEventListener('resize', () => {
    window.clearTimeout(timer);
    timer = window.setTimeout(remember, REMEMBER_MS);
  });
  // A project's folder may be back that this window misses.
  cw.addEventListener('focus', () => void calls.refreshProjectsAvailability());
  cw.addEventListener('pagehide', () => {
    if (stage._detach?.cw !== cw) return;
    remember();
    stage._detach.gone = true;
    closePlanWindow(stage);
  });
}

/** Outside text fields the main window's keys work in the separate one, too. */
function forwardKey(event: KeyboardEvent): void {
  const target = event.target as HTMLElement;
  // The window cancels these at once, to keep them from the browser; nobody may have handled them yet.
  const guarded = (event.ctrlKey || event.metaKey) && isBrowserKey(event);
  if (
    (event.defaultPrevented && !guarded) ||
    target.isContentEditable ||
    target.matches?.('input, textarea, select')
  )
    return;
  if (!document.dispatchEvent(sameKey(event))) event.preventDefault();
}

/** Gives a separate window the page's styles, signs, theme and text size, and keeps them in step. */
function detachLook(page: Document): { stop(): void } {
  if (page.defaultView) shareStyles(page.defaultView);
  followOpenText(page);
  for (const signs of document.querySelectorAll('body > svg[hidden]'))
    page.body.append(signs.cloneNode(true));
  const pairs = [
    [document.documentElement, page.documentElement],
    [document.body, page.body],
  ] as const;
  const copyMarks = () => {
    for (const [from, to] of pairs) {
      for (const name of to.getAttributeNames()) if (!from.hasAttribute(name)) to.removeAttribute(name);
      for (const { name, value } of from.attributes) to.setAttribute(name, value);
    }
    page.body.classList.add('is-detached-host');
  };
  copyMarks();
  const observer = new MutationObserver(copyMarks);
  for (const [from] of pairs) observer.observe(from, { attributes: true });
  return { stop: () => observer.disconnect() };
}

export function planAttach(stage: PlanStage): void {
  const restore = keepScrolled(stage);
  const separate = planDetachDrop(stage);
  if (!separate) return;
  if (!separate.dock) detachRemember(separate.cw, { media: false });
  closePopup();
  document.body.append(stage);
  stage._mirror.remote(false);
  sizeWatchMove();
  planWinRefit(stage._win);
  restore();
  planFront(stage);
  planDetachBtnSync(stage);
  separate.cw.close();
}

/** Minimises the window like any of the system's; false when no separate window could be opened. */
export function planDock(stage: PlanStage): boolean {
  if (!stage._detach && !planDetach(stage, true)) return false;
  sundrel().detachDock(stage._detach?.name ?? '');
  return true;
}

/** A Media view that was last held in a separate window opens in one again. */
export function planDetachMedia(stage: PlanStage): void {
  if (detachSaved().media === true) planDetach(stage);
}

export function planDetachBtn(stage: PlanStage): HTMLElement {
  const toggle = () => (stage._detach ? planAttach(stage) : planDetach(stage));
  return planIconBtn('plan-detach', svgIcon(OUT), t('chat.planDetach'), toggle);
}

function planDetachBtnSync(stage: PlanStage): void {
  const toggle = stage.querySelector<HTMLElement>('.plan-detach');
  if (!toggle) return;
  toggle.replaceChildren(svgIcon(stage._detach ? BACK : OUT));
  named(toggle, stage._detach ? t('chat.planAttach') : t('chat.planDetach'));
}

export function startSeparateWindows(): void {
  sundrel().onDetachRestored((name) => {
    for (const stage of planStages())
      if (stage._detach?.dock && stage._detach.name === name) planAttach(stage);
  });
  // Their code goes with this page.
  window.addEventListener('pagehide', () => {
    for (const stage of planStages()) stage._detach?.cw.close();
  });
}
