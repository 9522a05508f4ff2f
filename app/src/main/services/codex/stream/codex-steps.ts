import { recordOf, textOf } from '../../../../shared/values.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { COMPUTER_SERVER, taskStepKind } from '../../engines/tool-labels.ts';
import { madeGoodBy } from '../../evidence/turn/made-good.ts';
import { stepsOf } from '../../evidence/turn/turn-steps.ts';
import { shotEvent } from '../../mcp/computer/saved-shots.ts';
import { noteSearch, noteStepEnd, noteStepStart, stepFields } from '../approvals/codex-evidence.ts';
import { mcpCallPastDoor, mcpToolOutcome } from '../approvals/codex-mcp-approvals.ts';
import type { CodexCore } from '../codex-core.ts';
import type { Frame } from '../server/codex-frames.ts';
import { armTurnIdle } from '../turn/codex-idle.ts';
import type { Caller } from '../turn/codex-registry.ts';
import { type CallTurn, type CodexTurn, isStopWanted, send } from '../turn/codex-turn.ts';
import { cmdShellBody } from './codex-cmd-labels.ts';
import { CODEX_ITEM_TERMINAL, type StepSpec, webQuery } from './codex-feed-items.ts';
import {
  answerOf,
  commandOutcome,
  fileChangeOutcome,
  shownCommandOutcome,
  workspaceCommandEnd,
  workspaceToolOutcome,
  workspaceTrial,
} from './codex-item-outcomes.ts';

const usesScreen = (item: Frame) => item.type === 'mcpToolCall' && item.server === COMPUTER_SERVER;

/** Opens and closes one step of the feed, each once, however often the server repeats its item. */
export function applyStepItem(core: CodexCore, turn: CodexTurn, item: Frame, spec: StepSpec): void {
  const toolId = textOf(item.id);
  const isOpen = turn.toolStarted.has(toolId) || open(core, turn, item, spec);
  if (isOpen && !spec.instant && CODEX_ITEM_TERMINAL.has(item.status) && !turn.toolDone.has(toolId))
    close(core, turn, item);
}

function open(core: CodexCore, turn: CodexTurn, item: Frame, spec: StepSpec): boolean {
  const act = spec.act(item);
  const toolId = textOf(item.id);
  if (!act || !toolId) return false;
  turn.toolStarted.add(toolId);
  const label = redactSecrets(act.label);
  const actName = redactSecrets(act.name);
  send(turn, {
    type: 'tool',
    toolId,
    label,
    actKind: act.kind,
    actName,
    ...(act.files && { files: act.files }),
    ...(act.movedFrom && { movedFrom: act.movedFrom }),
    ...(act.runs && { runs: act.runs }),
    ...(act.folder && { folder: act.folder }),
    ...(usesScreen(item) && { screen: true }),
  });
  if (!CODEX_ITEM_TERMINAL.has(item.status)) noteStepStart(turn, item);
  if (spec.instant) {
    turn.toolDone.add(toolId);
    if (item.type === 'webSearch') noteSearch(core, turn, item);
    send(turn, { type: 'tool_done', toolId, ok: true });
  }
  armTurnIdle(core, turn);
  return true;
}

/** Tells the turn's evidence how a step ended. */
function noteOutcome(core: CodexCore, turn: CodexTurn, item: Frame, thread: CallTurn) {
  const toolId = textOf(item.id);
  thread.toolDone.add(toolId);
  turn.taskCalls.get(toolId)?.abort();
  if (mcpCallPastDoor(thread, item)) core.ports.evidence.rememberStepPastDoor(stepFields(turn, toolId));
  const outcome =
    item.type === 'commandExecution'
      ? commandOutcome(item)
      : item.type === 'fileChange'
        ? fileChangeOutcome(item)
        : mcpToolOutcome(thread, item);
  const word =
    outcome === 'DECLINED'
      ? outcome
      : (workspaceTrial(item, stepsOf(turn).hasTested) ?? workspaceToolOutcome(item) ?? outcome);
  // The person's Stop proves nothing against a step: "The tests pass" stays true when the next run is cut off.
  if (word) noteStepEnd(turn, item, word === 'FAILED' && isStopWanted(turn) ? 'UNKNOWN' : word);
  return outcome;
}

/** A sub-agent's steps are not shown, but what it tried and read counts as the turn's. */
export function noteSubAgentStep(core: CodexCore, { turn, thread }: Caller, item: Frame): void {
  if (thread.toolDone.has(textOf(item.id))) return;
  if (item.type === 'agentMessage') stepsOf(turn).noteText(item.text);
  if (item.type === 'webSearch') {
    // It begins without a word of what it looks for.
    const { query, url } = webQuery(item);
    if (!query && !url) return;
    thread.toolDone.add(textOf(item.id));
    noteSearch(core, turn, item);
  } else if (CODEX_ITEM_TERMINAL.has(item.status)) noteOutcome(core, turn, item, thread);
  else noteStepStart(turn, item);
}

function close(core: CodexCore, turn: CodexTurn, item: Frame): void {
  const toolId = textOf(item.id);
  const isCommand = item.type === 'commandExecution';
  const outcome = noteOutcome(core, turn, item, turn);
  const isGood = isCommand ? outcome === 'SUCCEEDED' : item.status === 'completed';
  // What the person's Stop cut off has not failed: left open, the window marks it as stopped.
  if (isStopWanted(turn) && !isGood) return;
  const own = workspaceToolOutcome(item);
  // A held call changed nothing: the person isn't told of a failure. An old thread still asks for a plan where none is
  // needed, and that is no work that was held.
  const held = taskStepKind(textOf(item.tool)) ? 'DECLINED' : 'UNKNOWN';
  const told = isCommand ? shownCommandOutcome(item) : own === 'HELD_BY_DOOR' ? held : own;
  const isProven = told === 'SUCCEEDED' || told === 'FAILED';
  const ended = stepsOf(turn).endedCall(toolId);
  const call = ended && isCommand ? { ...ended, args: cmdShellBody(item.command) } : ended;
  send(turn, {
    ...{ type: 'tool_done', toolId },
    ...(told
      ? { outcome: told, ...(isProven && { ok: told === 'SUCCEEDED' }), ...workspaceCommandEnd(item) }
      : { ok: item.status === 'completed' }),
    ...madeGoodBy(stepsOf(turn), toolId, call, answerOf(item)),
  });
  const shot = usesScreen(item) && shotEvent(recordOf(item.result).content);
  if (shot) send(turn, shot);
  armTurnIdle(core, turn);
}
