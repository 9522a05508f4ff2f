// What is known of the helpers of every chat. They stay after their turn.
import type { TurnEvent } from '../../shared/turn-events.ts';
import { t } from '../base/i18n.ts';
import { codexPending, isCompaction, pending } from '../state/turns.ts';
import { type Chat, knownInst } from '../state/windows.ts';
import { colOfInstance } from '../windows/lookups.ts';

const AGENT_STEPS_MAX = 300;

export interface AgentStep {
  readonly toolId?: string;
  readonly text: string;
  state: 'note' | 'run' | 'ok' | 'fail';
}

export interface AgentRecord {
  label: string;
  model: string;
  status: string;
  readonly startedAt: number;
  /** 0 while it runs. */
  endedAt: number;
  readonly steps: AgentStep[];
}

/** By chat, then by helper in the order of appearance. */
const helpers = new WeakMap<Chat, Map<string, AgentRecord>>();
/** The chats of the turns that had helpers. */
const chatOfTurn = new Map<string, Chat>();

export const chatIn = ({ dataset }: HTMLElement): Chat | null | undefined =>
  knownInst(dataset.agent ?? '', dataset.instanceId ?? '')?.chat;

/** The helpers of the chat that the window shows. */
export const helpersIn = (col: HTMLElement): AgentRecord[] => {
  const chat = chatIn(col);
  return chat ? [...(helpers.get(chat)?.values() ?? [])] : [];
};

export const agentsRunning = (records: Iterable<AgentRecord>): number =>
  [...records].filter(({ status }) => status === 'running').length;

/** What the helper of a running turn was asked to do. */
export const helperLabel = (chat: Chat | null, agentId = ''): string =>
  (chat && helpers.get(chat)?.get(agentId)?.label) || t('subagent.label');

/** A helper may outlive its turn, and its window may show another chat by then. */
function chatOf(data: TurnEvent): Chat | null | undefined {
  const turn = pending.get(data.id) ?? codexPending.get(data.id);
  if (turn && !isCompaction(turn)) return turn.chat;
  const known = chatOfTurn.get(data.id);
  const col = known || data.type !== 'subagent' ? null : colOfInstance(data.instanceId);
  const shown = col && chatIn(col);
  // A reloaded page knows the turn by its saved answer.
  return known ?? (shown?.messages.some(({ appTurnId }) => appTurnId === data.id) ? shown : undefined);
}

/** Takes an event of a helper, and answers its chat. */
export function noteSubAgentEvent(data: TurnEvent): Chat | undefined {
  if (!('agentId' in data) || !data.agentId) return undefined;
  const chat = chatOf(data);
  if (!chat) return undefined;
  chatOfTurn.set(data.id, chat);
  const records = helpers.get(chat) ?? new Map<string, AgentRecord>();
  const fresh = {
    label: '',
    model: '',
    status: 'running',
    startedAt: performance.now(),
    endedAt: 0,
    steps: [],
  };
  const record = records.get(data.agentId) ?? fresh;
  helpers.set(chat, records.set(data.agentId, record));
  apply(record, data);
  record.steps.splice(0, record.steps.length - AGENT_STEPS_MAX);
  return chat;
}

function apply(record: AgentRecord, data: TurnEvent): void {
  if (data.type === 'tool') record.steps.push({ toolId: data.toolId, text: data.label, state: 'run' });
  else if (data.type === 'note') record.steps.push({ text: data.text, state: 'note' });
  else if (data.type === 'tool_done') {
    const step = record.steps.find(({ toolId }) => toolId === data.toolId);
    if (step) step.state = data.ok === false ? 'fail' : 'ok';
  } else if (data.type === 'subagent') {
    if ('model' in data && data.model) record.model = data.model;
    if (data.heartbeat) return;
    record.label = data.label || record.label;
    record.status = data.status;
    record.endedAt = data.status === 'running' ? 0 : record.endedAt || performance.now();
  }
}
