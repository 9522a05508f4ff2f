// The helpers of the chats that the windows show: in the right drawer, and their number in the top bar and in each head.
import type { TurnEvent } from '../../shared/turn-events.ts';
import { button, firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { setMd } from '../base/set-md.ts';
import { getModelName } from '../composer/provider-settings.ts';
import { windowModelId } from '../composer/window-model.ts';
import { rightDrawerMode, setRightDrawer } from '../frame/side-drawers.ts';
import { runsOnCodex } from '../state/agents.ts';
import type { Chat } from '../state/windows.ts';
import { tabTitleFor } from '../windows/tabs.ts';
import {
  type AgentRecord,
  type AgentStep,
  agentsRunning,
  helpersIn,
  noteSubAgentEvent,
} from './sub-agents.ts';
import { subAgentDotClass } from './subagent-dots.ts';
import './agents-drawer.css';

/** The one helper whose run is open. */
let opened: AgentRecord | undefined;
/** For each row drawn: brings its time and model up to date. */
let tickers: (() => void)[] = [];

/**
 * The columns are read from the page at each call, so a window that has left it no longer counts,
 * and the drawer's groups follow the order of the columns.
 */
const windows = () => [...document.querySelectorAll<HTMLElement>('.agent-col')];
const everyRecord = () => windows().flatMap(helpersIn);

/** Takes an event of a helper, and answers its chat. */
export function agentsPanelFeed(data: TurnEvent): Chat | undefined {
  // The event has to be noted first, since the tickers and the redraw below both read the records.
  // Without a chat in the answer nothing is redrawn.
  const chat = noteSubAgentEvent(data);
  // A pulse draws no rows anew: that would lose a click between press and release.
  if (chat && data.type === 'subagent' && data.heartbeat) for (const tick of tickers) tick();
  else if (chat) agentsRefresh();
  return chat;
}

export function agentsRefresh(): void {
  for (const col of windows()) countIn(col);
  const running = agentsRunning(everyRecord());
  const counter = document.querySelector('#toggle-agents .toggle-count');
  counter?.replaceChildren(String(running));
  counter?.toggleAttribute('hidden', running === 0);
  agentsDrawerRender();
}

/**
 * A window gets its button with its first helper. Later the button stays in the head and is only
 * hidden while the window has none.
 */
function countIn(col: HTMLElement): void {
  const own = helpersIn(col);
  const head = col.querySelector('.agent-agents') ?? (own.length > 0 ? addHeadButton(col) : undefined);
  head?.classList.toggle('is-hidden', own.length === 0);
  head?.classList.toggle('live', agentsRunning(own) > 0);
  // Running helpers go before the total: with 2 of 5 running the button says 2, and once all have
  // ended it says 5.
  head?.replaceChildren(t('agents.btn', { n: agentsRunning(own) || own.length }));
}

function addHeadButton(col: HTMLElement): Element | undefined {
  const head = col.querySelector('.agent-head');
  const show = (event: Event) => {
    event.stopPropagation();
    setRightDrawer('agents');
    // The groups are looked up after the switch of the drawer, because agentsDrawerRender draws
    // none while the drawer shows something else.
    const groups = [...document.querySelectorAll<HTMLElement>('.agents-group')];
    groups
      .find(({ dataset }) => dataset.iid === col.dataset.instanceId)
      ?.scrollIntoView({ block: 'nearest' });
  };
  const made = button('agent-agents', show);
  made.title = t('agents.title');
  // Without a close button the second argument is null, and insertBefore then appends at the end
  // of the head.
  return head?.insertBefore(made, head.querySelector('.agent-close'));
}

/**
 * Builds the whole list anew from the records. Scroll position and focus would be lost with the
 * old elements, so both are read before the replacement and put back after it.
 */
export function agentsDrawerRender(): void {
  const list = document.getElementById('agents-list');
  // Emptied even when nothing is drawn below, so that a pulse doesn't go on updating rows of an
  // earlier drawing. Each rowOf call adds its own ticker again.
  tickers = [];
  if (!list || rightDrawerMode() !== 'agents') return;
  const { scrollTop } = list;
  const topsOf = () => [...list.querySelectorAll<HTMLElement>('.agents-row-top')];
  // The buttons are replaced, so the focus is remembered as a position in the list. It is -1 when
  // no row had it, and then the lookup at the end finds nothing to focus.
  const focused = topsOf().indexOf(document.activeElement as HTMLElement);
  const groups = windows().flatMap((col) => {
    const records = helpersIn(col);
    return records.length > 0 ? [groupOf(col, records)] : [];
  });
  const all = everyRecord().length;
  const run = agentsRunning(everyRecord());
  document
    .getElementById('agents-summary')
    ?.replaceChildren(all > 0 ? t('agents.summary', { all, run }) : '');
  const bar = el('div', 'agents-progress');
  bar.title = t('agents.progress', { done: all - run, all });
  // The share of helpers that have ended: 5 in all with 2 running give 0.6. An empty list divides
  // by 1 instead of 0.
  bar.style.setProperty('--done', String((all - run) / (all || 1)));
  list.replaceChildren(all > 0 ? bar : el('div', 'drawer-note', t('agents.drawerEmpty')), ...groups);
  list.scrollTop = scrollTop;
  topsOf()[focused]?.focus({ preventScroll: true });
}

function groupOf(col: HTMLElement, records: readonly AgentRecord[]): HTMLElement {
  // The numbers start at 1 in each window.
  const rows = records.map((record, at) => rowOf(record, at + 1, col));
  const group = el('section', 'agents-group', el('div', 'agents-group-title cut', tabTitleFor(col)), ...rows);
  group.dataset.iid = col.dataset.instanceId;
  return group;
}

function rowOf(record: AgentRecord, number: number, col: HTMLElement): HTMLElement {
  // Compared by identity, so a row stays open across redraws as long as helpersIn hands out the
  // same record object.
  const isOpen = record === opened;
  const toggle = () => {
    // One variable holds the open record, so opening a row closes the one that was open before.
    opened = isOpen ? undefined : record;
    agentsDrawerRender();
  };
  const model = el('span', 'agents-row-model cut');
  const time = el('span', 'agents-row-meta');
  // Changes only the text of two spans that are already in the row, which leaves the button under
  // the pointer in place during a pulse.
  const tick = () => {
    model.textContent = modelNameOf(record, col);
    time.textContent = agentsElapsed(record);
  };
  tick();
  tickers.push(tick);
  const dot = el('span', subAgentDotClass(record.status), String(number));
  const name = el('span', 'agents-row-name', record.label || t('subagent.label'));
  const top = button('agents-row-top', firstPress(toggle), dot, name, model, time);
  top.title = t(`agents.status.${record.status}`);
  top.setAttribute('aria-expanded', String(isOpen));
  if (isOpen) {
    const none: AgentStep = { state: 'note', text: t('agents.noSteps') };
    const steps = (record.steps.length > 0 ? record.steps : [none]).map(stepOf);
    return el('div', 'agents-row open', top, el('div', 'agents-steps', ...steps));
  }
  // A closed row shows the last step that is not a note, and no second line when there are only
  // notes.
  const latest = record.steps.findLast(({ state }) => state !== 'note');
  return el('div', 'agents-row', top, latest ? el('div', 'agents-row-now cut', latest.text) : '');
}

function stepOf({ state, text }: AgentStep): HTMLElement {
  const step = el('div', `agents-step ${state}`, text);
  if (state === 'note') setMd(step, text);
  return step;
}

/**
 * Both times are on the clock of performance.now(), and a helper without an end is measured up to
 * now. Rounding comes before the split into minutes, so 59.6 seconds become 1 minute 0 and never
 * 60 seconds; 125 seconds become 2 minutes 5.
 */
function agentsElapsed({ startedAt, endedAt }: AgentRecord): string {
  const seconds = Math.max(0, Math.round(((endedAt || performance.now()) - startedAt) / 1000));
  const minutes = seconds >= 60 ? `${Math.floor(seconds / 60)} ${t('agents.min')} ` : '';
  return `${minutes}${seconds % 60} ${t('agents.sec')}`;
}

/** The Codex engine names no model: its helpers run on that of their window. */
function modelNameOf({ model }: AgentRecord, { dataset }: HTMLElement): string {
  const { agent = '', instanceId = '' } = dataset;
  // With neither a model of its own nor a Codex window the id is false, and the row shows an empty
  // name.
  const id = model || (runsOnCodex(agent) && windowModelId(agent, instanceId));
  return id ? getModelName(id) : '';
}
