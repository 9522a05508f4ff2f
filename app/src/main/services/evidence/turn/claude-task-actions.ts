// How Claude's tool calls ended, and their entries in the journal of the task that the turn works under.
import { listOf, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { hash } from '../../../core/task-values.ts';
import { soleTextOf } from '../reads/claude-blocks.ts';
import { callInputOf } from './call-fingerprint.ts';
import type { StepWord } from './trace-recorder.ts';
import { appAnswerOutcome } from './workspace-answer.ts';

type Frame = Readonly<Record<string, unknown>>;
type ActionKind = 'COMMAND' | 'FILE_CHANGE' | 'TOOL';
type ProvenOutcome = Exclude<StepWord, 'HELD_BY_DOOR'>;

/** What is used here of a task's action recorder. */
export interface ActionJournal {
  begin(actionRef: string, kind: ActionKind, input: unknown): unknown;
  finish(actionRef: string, outcome: ProvenOutcome | 'DECLINED', result: unknown): unknown;
  markIncomplete(): void;
}

const ACTION_KINDS = new Map<string, ActionKind>([
  ['Bash', 'COMMAND'],
  ['Edit', 'FILE_CHANGE'],
  ['Write', 'FILE_CHANGE'],
  ['MultiEdit', 'FILE_CHANGE'],
]);

/** Claude marks every failure and refusal, but leaves `is_error` out when most of its tools succeed. */
export function claudeToolOutcome(block: { readonly is_error?: unknown } | null | undefined): ProvenOutcome {
  if (!block) return 'UNKNOWN';
  if (block.is_error === undefined || block.is_error === false) return 'SUCCEEDED';
  return block.is_error === true ? 'FAILED' : 'UNKNOWN';
}

/** `callArgs`: the arguments of the call that this block ends. */
export const appToolOutcome = (
  block: Frame,
  appToolIds: ReadonlySet<string>,
  callArgs: string | undefined,
): StepWord | null =>
  appToolIds.has(textOf(block.tool_use_id))
    ? appAnswerOutcome(soleTextOf(block) ?? '', parseRecord(callArgs ?? ''))
    : null;

/** Never raises: what can't be written marks the task's record of actions as incomplete. */
export function observeClaudeTaskActions(
  recorder: ActionJournal | null | undefined,
  event: Frame,
  excludedNames: Iterable<string> = [],
  openRecorder: () => ActionJournal | null | undefined = () => null,
  heldAtDoor: (callId: string) => boolean = () => false,
): void {
  if (event.isReplay || !textOf(event.session_id)) return;
  const excluded = new Set(excludedNames);
  // The parent keeps the calls of sub-agents apart from the main agent's and from each other.
  const refOf = (callId: string) =>
    `claude:${hash([event.session_id, event.parent_tool_use_id || null, callId])}`;
  let journal = recorder;

  function start({ id, name, input }: Frame): void {
    if (!textOf(id) || typeof name !== 'string' || excluded.has(name)) return;
    journal ??= openRecorder();
    journal?.begin(refOf(textOf(id)), ACTION_KINDS.get(name) ?? 'TOOL', {
      name,
      input: callInputOf(name, input) ?? null,
    });
  }

  function end(block: Frame): void {
    const id = textOf(block.tool_use_id);
    if (!id || !journal) return;
    const outcome = claudeToolOutcome(block);
    const neverRan = outcome !== 'SUCCEEDED' && heldAtDoor(id);
    journal.finish(refOf(id), neverRan ? 'DECLINED' : outcome, {
      content: block.content ?? null,
      isError: block.is_error ?? null,
    });
  }

  try {
    for (const block of listOf(recordOf(event.message).content).map(recordOf)) {
      if (event.type === 'assistant' && block.type === 'tool_use') start(block);
      if (event.type === 'user' && block.type === 'tool_result') end(block);
    }
  } catch {
    journal?.markIncomplete();
  }
}
