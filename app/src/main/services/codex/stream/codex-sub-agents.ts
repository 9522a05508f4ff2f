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
};

const ACTIVITIES: Readonly<Record<string, SubAgentStatus>> = {
  started: 'running',
  interacted: 'running',
  interrupted: 'stopped',
};

const wordOf = (words: Readonly<Record<string, SubAgentStatus>>, raw: unknown) =>
  Object.hasOwn(words, codexNorm(raw)) ? words[codexNorm(raw)] : undefined;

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
    const status = wordOf(STATES, isRecord(state) ? state.status : state) ?? statusByTool(item);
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

/** The only sign that a sub-agent works between its start and the parent's wait. */
export function applySubAgentActivity(core: CodexCore, turn: CodexTurn, item: Frame): void {
  const agentId = textOf(item.agentThreadId);
  const status = wordOf(ACTIVITIES, item.kind);
  if (agentId && status) setSubAgent(core, turn, agentId, status, codexAgentName(textOf(item.agentPath)));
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

/** Nobody said how these ended, and after the turn's end nobody will. `halt`: their work has no taker any more. */
export function stopUnconfirmedSubAgents(core: CodexCore, turn: CodexTurn, halt: boolean): void {
  for (const [agentId, agent] of turn.subAgents) {
    if (agent.status !== 'running') continue;
    agent.status = 'stopped';
    const turnId = core.childTurns.get(agentId)?.turnId;
    const isHalted = halt && turnId !== undefined;
    if (isHalted) {
      core.childTurns.delete(agentId);
      core.wire
        .rpcSend('turn/interrupt', { threadId: agentId, turnId })
        .catch(() => undefined)
        .finally(() => endCommands(core, agentId));
    }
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
