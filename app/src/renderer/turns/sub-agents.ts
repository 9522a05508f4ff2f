// What is known of every window's helpers. They stay after their turn, until a new chat starts in the window.
import type { TurnEvent } from '../../shared/turn-events.ts';
import { codexPending, pending } from '../state/turns.ts';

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

/** By window, then by helper, each in the order of appearance. */
export const agentsByInst = new Map<string, Map<string, AgentRecord>>();

export const agentsRunning = (records: Iterable<AgentRecord>): number =>
  [...records].filter(({ status }) => status === 'running').length;

/** Takes an event of a helper, and names the window that it belongs to. */
export function noteSubAgentEvent(data: TurnEvent): string | undefined {
  if (!('agentId' in data) || !data.agentId) return undefined;
  const instanceId =
    data.type === 'subagent'
      ? data.instanceId
      : (pending.get(data.id) ?? codexPending.get(data.id))?.instanceId;
  if (!instanceId) return undefined;
  const records = agentsByInst.get(instanceId) ?? new Map<string, AgentRecord>();
  const fresh = {
    label: '',
    model: '',
    status: 'running',
    startedAt: performance.now(),
    endedAt: 0,
    steps: [],
  };
  const record = records.get(data.agentId) ?? fresh;
  agentsByInst.set(instanceId, records.set(data.agentId, record));
  apply(record, data);
  record.steps.splice(0, record.steps.length - AGENT_STEPS_MAX);
  return instanceId;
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
