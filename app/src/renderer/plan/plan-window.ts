// The floating window of an agent window: a sheet on the left, the chat on the right. Plan and studios draw the sheet.

import { NEW_CHAT_SENTINEL } from '../../shared/utils-text.ts';
import { named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { winDotsEl } from '../base/win-dots.ts';
import { iconMark } from '../chats/icon-mark.ts';
import { keepFocus } from '../media-kit/keep-focus.ts';
import { projectTitle } from '../state/projects.ts';
import type { Chat } from '../state/windows.ts';
import { agentLabel } from '../windows/agents.ts';
import { groupOf } from '../windows/lookups.ts';
import { barOf } from '../windows/tabs-bar.ts';
import { planAttach, planDetachBtn, planDock } from './plan-detach.ts';
import { planAgentIcon, planIconText, planLsGet } from './plan-elements.ts';
import {
  PLAN_WIN_KEY,
  planSplitWire,
  planWinApply,
  planWinFollow,
  planWinFullToggle,
  planWinMin,
  planWinOpenAt,
  planWinWire,
} from './plan-geometry.ts';
import { planMirrorOpen } from './plan-mirror.ts';
import {
  closePlanWindow,
  isPlate,
  type PlanStage,
  type PlanWindow,
  planChatOf,
  planFront,
  planStageOf,
  planStages,
} from './plan-stage.ts';
import './plan-window.css';

/** Empty for a chat that has no name yet. */
export function chatOwnName(chat: Chat | null): string {
  const name = chat?.customTitle || chat?.title || '';
  return name === NEW_CHAT_SENTINEL ? '' : name;
}

/**
 * Opens the window, or brings it forward, and gives its sheet. The caller draws it and sets the stage's `_owner`;
 * the owner before is released, unless it is the one named.
 */
export function openPlanWindow(col: HTMLElement, owner?: object): HTMLElement {
  const stage = planStageOf(col) ?? buildStage(col);
  if (stage._owner !== owner) stage._release?.();
  const wasWide = stage.classList.contains('studio-wide');
  stage.classList.remove('is-studio', 'studio-wide');
  planWinMin(stage, stage._win, false);
  if (wasWide) stage._mirror.put(true);
  if (stage._detach?.dock) planAttach(stage);
  stage._detach?.cw.focus();
  planFront(stage);
  drawNames(stage);
  return stage._sheet;
}

function buildStage(col: HTMLElement): PlanStage {
  const others = planStages().map(({ _win }) => _win._geom);
  const sheet = el('div', 'plan-sheet');
  const line = el('div', 'plan-split');
  line.title = t('chat.planSplit');
  const slot = el('div', 'plan-stage-chat');
  const body = el('div', 'plan-win-body', sheet, line, slot);
  const spacer = el('span', 'plan-sheet-sp');
  const bar = el('div', 'plan-win-bar', el('span', 'plan-win-title'), spacer);
  const win: PlanWindow = el('div', 'plan-window', bar, body);
  const shell = el('div', 'plan-stage', win);
  document.body.append(shell);
  const stage: PlanStage = Object.assign(shell, {
    _col: col,
    _win: win,
    _sheet: sheet,
    _life: new AbortController(),
    _mirror: planMirrorOpen(col, slot, el('div', 'plan-chat-head')),
  });
  bar.prepend(dotsOf(stage));
  bar.append(planDetachBtn(stage));
  planLiftHead(sheet, bar, spacer);
  planWinWire(stage, win, bar);
  planSplitWire(body, sheet, line);
  planWinApply(win, planWinOpenAt(planLsGet(PLAN_WIN_KEY), others));
  followSurroundings(stage);
  return stage;
}

function dotsOf(stage: PlanStage): HTMLElement {
  const win = stage._win;
  const dots = winDotsEl({
    close: () => closePlanWindow(stage),
    min() {
      const wasPlate = isPlate(win);
      if (!planDock(stage)) planWinMin(stage, win, !wasPlate);
    },
    full() {
      planWinMin(stage, win, false);
      planWinFullToggle(win);
    },
  });
  named(dots.firstElementChild as HTMLElement, t('chat.planSheetClose'));
  return dots;
}

function followSurroundings(stage: PlanStage): void {
  const { _win: win, _col: col } = stage;
  const { signal } = stage._life;
  win.addEventListener('pointerdown', () => planFront(stage), true);
  const onColPress = ({ target }: Event) => {
    if ((target as Element).closest('.plan-composer-out > .composer-row:not(.composer-ghost)'))
      planFront(stage);
    else delete col.dataset.behind;
  };
  col.addEventListener('pointerdown', onColPress, { capture: true, signal });
  const refit = planWinFollow(win);
  window.addEventListener('resize', refit, { signal });
  // The text size stands on the body; another chat shows in the feed's rows.
  const look = new MutationObserver(refit);
  look.observe(document.body, { attributeFilter: ['style'] });
  const rows = new MutationObserver(() => drawNames(stage));
  rows.observe(stage.querySelector('.plan-mirror-feed') ?? win, { childList: true });
  // A chat that is renamed gets its new name in the tab.
  const screen = groupOf(col);
  if (screen) rows.observe(barOf(screen), { childList: true, subtree: true });
  signal.addEventListener('abort', () => {
    look.disconnect();
    rows.disconnect();
    delete col.dataset.behind;
  });
}

function drawNames(stage: PlanStage): void {
  const { agent, chat, project } = planChatOf(stage._col);
  const ofAgent = (name: string) =>
    planIconText('plan-win-part', planAgentIcon(agent), name || agentLabel(agent));
  const title = project
    ? planIconText('plan-win-part', iconMark(project, 'folder'), projectTitle(project))
    : ofAgent('');
  stage.querySelector('.plan-win-title')?.replaceChildren(title);
  stage.querySelector('.plan-chat-head')?.replaceChildren(ofAgent(chatOwnName(chat)));
}

/** From now on a head row that is put into the sheet shows in the title bar, in place of the one before. */
function planLiftHead(sheet: HTMLElement, bar: HTMLElement, spacer: HTMLElement): void {
  const headIn = (parent: Element) => [...parent.children].find((child) => child.matches('.plan-sheet-head'));
  new MutationObserver(() => {
    const head = headIn(sheet);
    if (!head) return;
    keepFocus(bar, () => {
      headIn(bar)?.remove();
      spacer.before(head);
    });
  }).observe(sheet, { childList: true });
}
