import type { SubAgentStatus } from '../../../../shared/turn-events.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';
import { stepFields } from '../approvals/codex-evidence.ts';
import type { CodexCore } from '../codex-core.ts';
import { codexNorm, type Frame } from '../server/codex-frames.ts';
import { endCommands } from '../server/codex-server-turns.ts';
import { armTurnIdle } from '../turn/codex-idle.ts';
import { liveTurns } from '../turn/codex-registry.ts';
import { type CodexTurn, isStopWanted, send } from '../turn/codex-turn.ts';
import { doorWordToCodex } from './codex-answer.ts';

const SUBAGENT_BEAT_MS = 1_000;
const LABEL_CHARS = 80;

const STATES: Readonly<Record<string, SubAgentStatus>> = {
  running: 'running',
  pendinginit: 'running',
  completed: 'done',
  errored: 'failed',
  notfound: 'failed',
  interrupted: 'stopped',
  shutdown: 'stopped',
  // The states of a turn.
  inprogress: 'running',
  failed: 'failed',
};

const statusOf = (raw: unknown) =>
  Object.hasOwn(STATES, codexNorm(raw)) ? STATES[codexNorm(raw)] : undefined;

/** A sub-agent's turn names the turn that it works for: what it asks is judged, and what it reads counts, as that one's. */
export function noteSubTurn(core: CodexCore, threadId: string, { id, rootTurnId }: Frame): void {
  const turn = core.codexTurns.get(core.turnToOur.get(textOf(rootTurnId)) ?? '');
  if (!turn || !textOf(id) || threadId === turn.threadId) return;
  turn.subTurns.set(threadId, {
    threadId,
    turnId: textOf(id),
    toolDone: new Set(),
    get finished() {
      return turn.finished || turn.stopAsked;
    },
  });
}

/** A call of the parent that concerns its sub-agents. */
export function applyCollabItem(core: CodexCore, turn: CodexTurn, item: Frame): void {
  const agents = new Set(listOf(item.receiverThreadIds).map(String).filter(Boolean));
  const label = sliceUnicodeChunk(redactSecrets(textOf(item.prompt)), 0, LABEL_CHARS).content;
  for (const agentId of agents) {
    const states = recordOf(item.agentsStates);
    const state = Object.hasOwn(states, agentId) ? states[agentId] : undefined;
    const status = statusOf(isRecord(state) ? state.status : state) ?? statusByTool(item);
    if (status) setSubAgent(core, turn, agentId, status, label);
  }
  // The server hands the task over without asking: a secret in it is told to the agent afterwards.
  core.ports.evidence.subAgentTaskWord(turn, stepFields(turn, item.id), item.prompt, (word) =>
    doorWordToCodex(core, turn, word),
  );
}

/** A parent that waits is no proof that its child works. */
function statusByTool({ tool, status }: Frame): SubAgentStatus | undefined {
  const name = codexNorm(tool);
  if (name === 'closeagent' && status === 'completed') return 'stopped';
  if (name === 'spawnagent' && status === 'failed') return 'failed';
  return ['spawnagent', 'sendinput', 'resumeagent'].includes(name) ? 'running' : undefined;
}

/** Newer models start and call their sub-agents by name. */
export function applySubAgentActivity(core: CodexCore, turn: CodexTurn, item: Frame): void {
  const agentId = textOf(item.agentThreadId);
  const kind = codexNorm(item.kind);
  const label = codexAgentName(textOf(item.agentPath));
  if (!agentId) return;
  if (kind === 'started') setSubAgent(core, turn, agentId, 'running', label);
  else if (kind === 'interrupted') setSubAgent(core, turn, agentId, 'stopped', label);
  // One of an earlier message: it may only be told something, which sets it to no work.
  else if (!turn.subAgents.has(agentId)) turn.subAgents.set(agentId, { status: 'done', label, beatAt: 0 });
}

/** A sub-agent works as long as its own turn, which also tells how it ended: of a failure nothing else does. */
export function applySubAgentTurn(core: CodexCore, threadId: string, { status }: Frame): void {
  const turn = liveTurns(core).find(({ subAgents }) => subAgents.has(threadId));
  const now = statusOf(status);
  if (turn && now) setSubAgent(core, turn, threadId, now, '');
}

/** "/root/task1/task_3" → "Task 3". */
function codexAgentName(agentPath: string): string {
  const segments = agentPath.split('/').map((segment) => segment.trim());
  const last = segments.findLast((segment) => segment && segment !== 'root') ?? '';
  const name = last
    .replace(/[_\-\s]+/g, ' ')
    .trim()
    .toLowerCase();
  return redactSecrets(name.charAt(0).toUpperCase() + name.slice(1));
}

function setSubAgent(
  core: CodexCore,
  turn: CodexTurn,
  agentId: string,
  status: SubAgentStatus,
  label: string,
): void {
  const { instanceId, subAgents } = turn;
  const known = subAgents.get(agentId);
  if (known?.status === status) {
    const now = Date.now();
    if (status !== 'running' || now - known.beatAt < SUBAGENT_BEAT_MS) return;
    known.beatAt = now;
    send(turn, { type: 'subagent', agentId, status, label: known.label, instanceId, heartbeat: true });
    return;
  }
  // It keeps the name under which the person met it.
  const agent = { status, label: known?.label || label, beatAt: 0 };
  subAgents.set(agentId, agent);
  send(turn, { type: 'subagent', agentId, status, label: agent.label, instanceId });
  subAgentStep(core, turn, agentId, status);
}

/** One step of the feed for each sub-agent; while it is open, silence counts as work. */
function subAgentStep(core: CodexCore, turn: CodexTurn, agentId: string, status: SubAgentStatus): void {
  const toolId = `sub:${agentId}`;
  if (!turn.toolStarted.has(toolId)) {
    turn.toolStarted.add(toolId);
    const label = t('main.tool.subagent');
    send(turn, { type: 'tool', toolId, label, actKind: 'subagent', actName: '' });
  }
  if (status !== 'running' && !turn.toolDone.has(toolId)) {
    turn.toolDone.add(toolId);
    if (status === 'done' || !isStopWanted(turn))
      send(turn, { type: 'tool_done', toolId, ok: status === 'done' });
  }
  armTurnIdle(core, turn);
}

/** False when no turn of this sub-agent is known. */
function haltSubAgent(core: CodexCore, agentId: string): boolean {
  const turnId = core.childTurns.get(agentId)?.turnId;
  if (turnId === undefined) return false;
  core.wire
    .rpcSend('turn/interrupt', { threadId: agentId, turnId })
    .catch(() => undefined)
    .finally(() => endCommands(core, agentId));
  return true;
}

export function haltSubAgents(core: CodexCore, { subAgents }: CodexTurn): void {
  for (const [agentId, { status }] of subAgents) if (status === 'running') haltSubAgent(core, agentId);
}

/** Some were told to stop with their turn, and have yet to confirm it. */
export const areHalting = (
  { childTurns }: CodexCore,
  { stopAsked, finished, subAgents }: CodexTurn,
): boolean =>
  stopAsked &&
  !finished &&
  [...subAgents].some(([agentId, { status }]) => status === 'running' && childTurns.has(agentId));

/** Nobody said how these ended, and after the turn's end nobody will. `halt`: their work has no taker any more. */
export function stopUnconfirmedSubAgents(core: CodexCore, turn: CodexTurn, halt: boolean): void {
  for (const [agentId, agent] of turn.subAgents) {
    if (agent.status !== 'running') continue;
    agent.status = 'stopped';
    const isHalted = halt && haltSubAgent(core, agentId);
    if (isHalted) core.childTurns.delete(agentId);
    send(turn, {
      type: 'subagent',
      agentId,
      status: 'stopped',
      unconfirmed: true,
      label: agent.label,
      reason: t(isHalted ? 'main.codex.subagentStopSent' : 'main.codex.subagentTurnEnded'),
      instanceId: turn.instanceId,
    });
    subAgentStep(core, turn, agentId, 'stopped');
  }
}
