// What a run tells the guards' memory of its turn: every call with its end, what was read, what was said of a cause.
import { resolve } from 'node:path';
import type { StepOutcome } from '../../../../shared/turn-events.ts';
import { parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { wasShown } from '../../../core/shown-temp.ts';
import { outsideReadable } from '../../engines/claude-cage.ts';
import { turnBelt } from '../../engines/turn-belt.ts';
import { allTextOf, soleTextOf } from '../../evidence/reads/claude-blocks.ts';
import { forgetSeen } from '../../evidence/reads/seen-earlier.ts';
import { appToolOutcome, claudeToolOutcome } from '../../evidence/turn/claude-task-actions.ts';
import { hidesFailedRun, hidesPassedTests } from '../../evidence/turn/hidden-failure.ts';
import { lookWentWell } from '../../evidence/turn/look-answer.ts';
import { runsIn } from '../../evidence/turn/run-codes.ts';
import type { CallOutcome } from '../../evidence/turn/turn-steps.ts';
import { isWorkspaceTool, pathsOfCall, watchNewTurn } from '../../evidence/turn/watched-turn.ts';
import { trialOutcome } from '../../evidence/turn/workspace-answer.ts';
import type { ClaudeCore, TurnPrompt } from '../claude-core.ts';
import { blocksOf, type ClaudeTurnPayload, type ClaudeWin, type Frame } from '../claude-types.ts';
import { PERM_SAFE_TOOLS } from '../launch/claude-launch-args.ts';
import type { ClaudeRun } from '../run/claude-run-state.ts';

/** Changes are never marked at the step door, and the workspace's own tools have doors of their own. */
const mustPassStepDoor = (name: string) => name === 'Bash' || /^mcp__(?!varnolt_)/.test(name);

export function watchTurn(
  { ports }: ClaudeCore,
  win: ClaudeWin,
  { opts }: ClaudeTurnPayload,
  prompt: TurnPrompt,
): void {
  const { chatId = '' } = opts;
  const belt = turnBelt('claude', chatId);
  watchNewTurn(win, {
    belt: (path) => belt(path) || wasShown(chatId, path),
    readAnywhere: prompt.level === 'full' && prompt.policy.perm === 'auto' ? outsideReadable : undefined,
    onPastDoor(id, name) {
      if (mustPassStepDoor(name))
        ports.rememberStepPastDoor({ providerId: 'claude', requestId: `${win.instanceId}-${id}` });
    },
  });
}

/** A call opens with its block or with its question, whichever comes first. The agent's check-list is no step. */
export function beginCall(run: ClaudeRun, id: string, name: string, input: unknown): void {
  if (PERM_SAFE_TOOLS.has(name)) return;
  if (isWorkspaceTool(name)) run.appToolIds.add(id);
  const paths = pathsOfCall(name, input);
  run.steps.begin(id, name, JSON.stringify(input ?? {}), paths[0], paths);
}

const outcomeOf = (run: ClaudeRun, block: Frame) =>
  appToolOutcome(block, run.appToolIds, run.steps.callById(textOf(block.tool_use_id))?.callArgs) ??
  claudeToolOutcome(block);

/** Of a shell line that runs tests, their own word counts, whatever the line's last command made of its end. */
function provenOutcome(run: ClaudeRun, block: Frame): CallOutcome {
  const outcome = outcomeOf(run, block);
  const call = run.steps.callById(textOf(block.tool_use_id));
  if (run.appToolIds.has(textOf(block.tool_use_id)))
    return (
      trialOutcome(soleTextOf(block) ?? '', parseRecord(call?.callArgs ?? ''), run.steps.hasTested) ?? outcome
    );
  if (call?.callName !== 'Bash') return outcome;
  const line = parseRecord(call.callArgs)?.command;
  if (hidesFailedRun(line, allTextOf(block))) return 'FAILED';
  return outcome === 'FAILED' && hidesPassedTests(line, allTextOf(block)) ? 'SUCCEEDED' : outcome;
}

/** The program puts the code of a failed command in front of what it printed. */
const FAILED_COMMAND = /^Exit code (\d+)(?:\n([\s\S]*))?$/;

function wasGoodLook(run: ClaudeRun, block: Frame): boolean {
  const call = run.steps.callById(textOf(block.tool_use_id));
  const [, code, said = ''] = FAILED_COMMAND.exec(allTextOf(block)) ?? [];
  const line = textOf(parseRecord(call?.callArgs ?? '')?.command);
  return call?.callName === 'Bash' && lookWentWell(line, Number(code), said);
}

/** The word of the feed: a call that was refused, by the door or by the person, did not fail. */
export function shownOutcome(run: ClaudeRun, block: Frame): StepOutcome {
  const outcome = outcomeOf(run, block);
  if (outcome === 'FAILED' && wasGoodLook(run, block)) return 'SUCCEEDED';
  const wasRefused = outcome !== 'SUCCEEDED' && run.steps.wasRefused(textOf(block.tool_use_id));
  return wasRefused || outcome === 'HELD_BY_DOOR' ? 'DECLINED' : outcome;
}

/** A step that the person's Stop cut off has not failed: left open, the window marks it as stopped. */
export const wasStopped = ({ proc }: ClaudeRun, { ok }: { readonly ok?: boolean }): boolean =>
  proc.stoppedByUser && !ok;

/** The program runs in an empty folder of its own: a search that names no whole path is meant for the chat's project. */
export function inProject({ payload }: ClaudeRun, tool: string, input: Frame): Frame {
  const { path, pattern } = input;
  const folder = payload.opts.project?.folder;
  const isWhole = [path, tool === 'Glob' && pattern].some((name) => /^[/~]/.test(textOf(name)));
  return folder && ['Glob', 'Grep'].includes(tool) && !isWhole
    ? { ...input, path: resolve(folder, textOf(path)) }
    : input;
}

const READ_FIELDS: Readonly<Record<string, string>> = { Read: 'file_path', Grep: 'path' };

/** A file that the turn's commands have left in their /tmp is read as the copy that is shown to the program. */
export function inTemporary({ task, payload }: ClaudeRun, tool: string, input: Frame): Frame {
  const field = READ_FIELDS[tool];
  const copy =
    field && task?.showTemporary(textOf(input[field]), turnBelt('claude', payload.opts.chatId ?? ''));
  return copy ? { ...input, [field]: copy } : input;
}

/** The program's own words for a call of a tool that it doesn't offer, such as one from an earlier mode of the chat. */
const isToolMissing = (block: Frame): boolean =>
  block.is_error === true && allTextOf(block).startsWith('<tool_use_error>Error: No such tool available:');

/** One frame of the main agent or of a sub-agent. */
export function noteEvidence(run: ClaudeRun, frame: Frame): void {
  if (frame.subtype === 'compact_boundary') {
    run.readMap.forget(textOf(frame.uuid));
    forgetSeen(run.payload.opts.sessionId ?? '');
  }
  for (const block of blocksOf(frame)) {
    if (frame.type === 'assistant' && block.type === 'text') run.steps.noteText(block.text);
    if (frame.type === 'assistant' && block.type === 'tool_use') {
      beginCall(run, textOf(block.id), textOf(block.name), block.input);
      run.reads.begin({ ...block, input: inProject(run, textOf(block.name), recordOf(block.input)) });
    }
    if (frame.type === 'user' && block.type === 'tool_result') {
      run.reads.finish(block, frame.tool_use_result);
      if (isToolMissing(block)) run.steps.missTool(textOf(block.tool_use_id));
      const runs = run.appToolIds.has(textOf(block.tool_use_id))
        ? runsIn(parseRecord(soleTextOf(block) ?? '')?.value)
        : [];
      run.steps.finish(textOf(block.tool_use_id), provenOutcome(run, block), runs);
    }
  }
}
