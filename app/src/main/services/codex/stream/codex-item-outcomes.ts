import { isAbsolute } from 'node:path';
import type { StepOutcome } from '../../../../shared/turn-events.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { lookSaidNo } from '../../evidence/turn/exit-answer.ts';
import { hidesFailedRun } from '../../evidence/turn/hidden-failure.ts';
import { lookWentWell } from '../../evidence/turn/look-answer.ts';
import type { StepWord } from '../../evidence/turn/turn-steps.ts';
import { isWorkspaceTool, pathsOfCall } from '../../evidence/turn/watched-turn.ts';
import { appAnswerOutcome, commandEnd, trialOutcome } from '../../evidence/turn/workspace-answer.ts';
import type { Frame } from '../server/codex-frames.ts';
import { PICTURE_TOOL } from '../turn/codex-picture-tool.ts';
import { cmdShellBody } from './codex-cmd-labels.ts';

const BY_STATUS: Readonly<Record<string, StepOutcome>> = {
  completed: 'SUCCEEDED',
  failed: 'FAILED',
  declined: 'DECLINED',
};

/** What the server's own word for an item's end proves. */
export const outcomeOf = ({ status }: Frame): StepOutcome =>
  (Object.hasOwn(BY_STATUS, textOf(status)) && BY_STATUS[textOf(status)]) || 'UNKNOWN';

/** Without an exact exit code a command proved nothing. */
export function commandOutcome(item: Frame): StepOutcome {
  if (item.type !== 'commandExecution') return 'UNKNOWN';
  if (lookSaidNo(cmdShellBody(item.command), item.exitCode, textOf(item.aggregatedOutput)))
    return 'SUCCEEDED';
  if (item.status !== 'completed') return outcomeOf(item);
  if (!Number.isInteger(item.exitCode)) return 'UNKNOWN';
  return item.exitCode === 0 && !hidesFailedRun(item.command, item.aggregatedOutput) ? 'SUCCEEDED' : 'FAILED';
}

/** As the person reads it: a look whose answer is "no" has done its work. */
export function shownCommandOutcome(item: Frame): StepOutcome {
  const { exitCode, aggregatedOutput } = item;
  const isAnswer = lookWentWell(cmdShellBody(item.command), exitCode, textOf(aggregatedOutput));
  return isAnswer ? 'SUCCEEDED' : commandOutcome(item);
}

export const fileChangeOutcome = (item: Frame): StepOutcome =>
  item.type === 'fileChange' ? outcomeOf(item) : 'UNKNOWN';

/** A call as the turn's step memory keeps it. */
export interface TraceStep {
  readonly name: string;
  /** What tells one call from another. */
  readonly argsJson: string;
  /** Everything that it is about; the first is its target for the belt. */
  readonly paths: readonly string[];
}

const kindOf = ({ kind }: Frame): string => textOf(isRecord(kind) ? kind.type : kind).toLowerCase();

export function fileChangeStep(item: Frame): TraceStep {
  const changes = listOf(item.changes).map(recordOf);
  const kinds = changes.map(kindOf);
  const kind = ['update', 'add'].find((word) => kinds.includes(word)) ?? 'other';
  const bodies = changes.map((change) => [
    textOf(change.path),
    change.diff ?? change.unified_diff ?? change.content ?? null,
  ]);
  const paths = changes.map(({ path }) => textOf(path)).filter((path) => isAbsolute(path));
  return { name: `fileChange:${kind}`, argsJson: JSON.stringify(bodies), paths };
}

/** The workspace's own tools come under their bare names in a new thread, and through its task server in an old one. */
function toolNameOf({ type, server, tool }: Frame): string {
  // A look at a picture is no step that a guard judges.
  const isLook = tool === PICTURE_TOOL.name && /^(?:varnolt_task_.*)?$/.test(textOf(server));
  if (isLook) return '';
  if (type === 'mcpToolCall') return mcpCallName(textOf(server), textOf(tool));
  return type === 'dynamicToolCall' ? textOf(tool) : '';
}

export function itemStep(item: Frame): TraceStep | null {
  if (item.type === 'fileChange') return fileChangeStep(item);
  const name = toolNameOf(item);
  const args = isRecord(item.arguments) ? item.arguments : null;
  return name ? { name, argsJson: JSON.stringify(args), paths: pathsOfCall(name, args) } : null;
}

/** What one of the workspace's own tools has answered. */
function workspaceAnswer(item: Frame): string | undefined {
  if (!isWorkspaceTool(toolNameOf(item))) return undefined;
  const [part] = listOf(item.contentItems ?? recordOf(item.result).content);
  return textOf(recordOf(part).text);
}

/** What a command has printed, by whichever tool it ran. */
export const answerOf = (item: Frame): string =>
  textOf(item.aggregatedOutput) || (workspaceAnswer(item) ?? '');

export const workspaceCommandEnd = (item: Frame) => commandEnd(workspaceAnswer(item) ?? '', item.arguments);

/** It says in its answer how it ended. */
export function workspaceToolOutcome(item: Frame): StepWord | StepOutcome | undefined {
  const answer = workspaceAnswer(item);
  if (answer === undefined) return undefined;
  return appAnswerOutcome(answer, item.arguments) ?? (item.success === false ? 'FAILED' : outcomeOf(item));
}

/** The outcome that counts for the turn's evidence, where it differs from that one. */
export const workspaceTrial = (item: Frame, hasEnded: Parameters<typeof trialOutcome>[2]) =>
  trialOutcome(workspaceAnswer(item) ?? '', item.arguments, hasEnded);

export const mcpCallName = (server: string, tool: string): string => `mcp__${server}__${tool}`;
