import type { TurnEvent } from '../../shared/turn-events.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { inputOf } from '../send/send-button.ts';
import { codexPending, isCompaction, pending } from '../state/turns.ts';
import { colOfInstance, feedOf, focusInput, writeInto } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { agentsPanelFeed } from './agents-drawer.ts';
import { chatIn } from './sub-agents.ts';
import { updateSubAgentDots } from './subagent-dots.ts';
import { pinToBottom } from './turn-place.ts';
import { appendWorkNote } from './work-notes.ts';

type SubAgentEvent = Extract<TurnEvent, { type: 'subagent' }>;

/** Before the turn is looked for: a helper may outlive it. */
export function followSubAgents(data: TurnEvent): void {
  const chat = agentsPanelFeed(data);
  if (data.type !== 'subagent') return;
  updateSubAgentDots(data);
  const col = colOfInstance(data.instanceId);
  // After its turn a helper is told of only in its own chat: the window may show another by now.
  if (pending.has(data.id) || codexPending.has(data.id) || (chat && col && chatIn(col) === chat))
    renderSubAgentStatus(data);
}

/** Tells of a helper that failed or was stopped, and of one that finished after its turn. */
export function renderSubAgentStatus(data: SubAgentEvent): void {
  if (data.status === 'running') return;
  const line = subAgentStatusLine(data);
  const turn = pending.get(data.id) ?? codexPending.get(data.id);
  if (turn && !isCompaction(turn)) {
    // The close of its step tells of a good end.
    if (data.status !== 'done')
      pinToBottom(turn, () => void appendWorkNote(turn, line)?.append(' ', retryButton(data)));
    return;
  }
  const feed = feedOf(colOfInstance(data.instanceId));
  const note = feed && addSysNote(feed, line);
  if (data.status !== 'done') note?.append(' ', retryButton(data));
}

const labelOf = ({ label }: SubAgentEvent): string => label || t('subagent.label');

/** Where no stop was confirmed the line claims none. */
function subAgentStatusLine(data: SubAgentEvent): string {
  const label = labelOf(data);
  if (data.status === 'done') return t('subagent.doneLine', { label });
  if (data.unconfirmed) return t('subagent.unknownLine', { label });
  const reason = data.reason ? ` — ${data.reason}` : '';
  return t(data.status === 'failed' ? 'subagent.failLine' : 'subagent.stopLine', { label, reason });
}

/** Nobody can start a helper again from outside: the request goes into the field, and the person sends it. */
function retryButton(data: SubAgentEvent): HTMLElement {
  const button = el('button', 'linkbtn work-note-act', t('subagent.retryBtn'));
  button.type = 'button';
  button.title = t('subagent.retryTitle');
  button.addEventListener('click', () => {
    const col = colOfInstance(data.instanceId);
    const written = col && inputOf(col)?.value.trimEnd();
    const request = t('subagent.retryText', { label: labelOf(data) });
    writeInto(col, [written, request].filter(Boolean).join('\n'));
    focusInput(col);
  });
  return button;
}
