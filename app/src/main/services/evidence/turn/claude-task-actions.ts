// How Claude's tool calls ended, and their entries in the journal of the task that the turn works under.
import { basename, resolve } from 'node:path';
import { isWordList } from '../../../../control-core/commands/command-input.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { countOf, listOf, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { hash } from '../../../core/task-values.ts';
import { asListed } from '../../files/index.ts';
import { lineBeginsWithRun } from '../../task-policy/run-kind.ts';
import { soleTextOf } from '../reads/claude-blocks.ts';
import { callInputOf } from './call-fingerprint.ts';
import { firstRunPassed } from './hidden-failure.ts';
import { lineOfCall } from './look-answer.ts';
import { onlyPutsAside } from './run-codes.ts';
import type { StepWord } from './trace-recorder.ts';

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

/**
 * Whether a command has done its work, though its code or what became of its files may say otherwise: a test says whether
 * it passed, unless it tested a change that is gone.
 */
export function hasDoneItsWork(call: unknown, value: unknown): boolean {
  const { commandOutcome, isChangeLost, publication, appliedFiles } = recordOf(value);
  const hasWorked = commandOutcome === 'SUCCEEDED';
  // Somebody else has written into the same files a moment later.
  if (hasWorked && publication === 'UNCONFIRMED' && countOf(appliedFiles) > 0) return true;
  return hasWorked && isChangeLost !== true && runClassOf(call) === 'TEST';
}

function runClassOf(call: unknown) {
  const { executable, argv } = recordOf(call);
  const words = [executable, ...listOf(argv)];
  return isWordList(words) ? readArgvRunSignals(words).runClass : null;
}

/** A command ran in its copy, and the door or a rule let none of its changes into the project: a later try can settle that. */
export function isPublicationHeld(value: unknown): boolean {
  const { doorWord, refusal, commandOutcome, publication } = recordOf(value);
  const isLeftOut = commandOutcome === 'SUCCEEDED' && publication === 'NOT_APPLIED';
  return isLeftOut || textOf(doorWord) !== '' || refusal !== undefined;
}

/** What one of the workspace's own tools says of itself in its answer; null when the text is no such answer. */
export function appAnswerOutcome(text: string, call: unknown): StepWord | null {
  const { ok, started, outcome, code, value } = parseRecord(text) ?? {};
  if (typeof ok !== 'boolean') return null;
  // Held before it ran: it changed nothing, and is neither a failure nor a success.
  if (started === false || (!ok && outcome === undefined && typeof code === 'string')) return 'HELD_BY_DOOR';
  if (hasDoneItsWork(call, value)) return 'SUCCEEDED';
  if (isPublicationHeld(value)) return 'HELD_BY_DOOR';
  if (outcome === 'SUCCEEDED' || outcome === 'FAILED' || outcome === 'UNKNOWN') return outcome;
  return ok ? 'SUCCEEDED' : 'FAILED';
}

/** Tests passed beside changes, or a link to a library, that the line had made before and that are gone. */
export const passedOnTrial = (line: string, { exitCode, unkeptFiles, droppedFiles }: Frame): boolean =>
  exitCode === 0 && !lineBeginsWithRun(line) && listOf(unkeptFiles).length + listOf(droppedFiles).length > 0;

/**
 * Tests of a change which is gone say nothing of the project: somebody tried whether they notice a fault, or whether a mend
 * helps. For the turn's evidence that was no run, unless the same line had tested the project before. Where none of the turn's
 * tests `hasEnded` otherwise, the trial is all that "The tests pass" can speak of.
 */
export function trialOutcome(
  answer: string,
  call: unknown,
  hasEnded: (word: 'SUCCEEDED' | 'FAILED') => boolean,
): 'INTERRUPTED' | 'UNKNOWN' | undefined {
  const { ok, value: told } = parseRecord(answer) ?? {};
  const value = recordOf(told);
  const { commandOutcome, isChangeLost, stdout } = value;
  if (ok === true && passedOnTrial(lineOfCall(call), value) && runClassOf(call) === 'TEST')
    return hasEnded('FAILED') ? 'INTERRUPTED' : undefined;
  if (commandOutcome !== 'FAILED' || runClassOf(call) !== 'TEST') return undefined;
  if (onlyPutsAside(lineOfCall(call), value)) return hasEnded('SUCCEEDED') ? 'INTERRUPTED' : undefined;
  if (isChangeLost !== true) return undefined;
  if (!lineBeginsWithRun(lineOfCall(call))) return hasEnded('SUCCEEDED') ? 'INTERRUPTED' : undefined;
  return firstRunPassed(stdout) ? 'UNKNOWN' : undefined;
}

/**
 * Where the files of such a list lie, which a command's answer names from its project's folder. The chat may belong to
 * another project, with a file of the same name.
 */
export const placesOf = ({ project }: Frame, names: unknown): string[] =>
  listOf(names)
    .map(textOf)
    .map((name) => (project ? asListed(resolve(textOf(project), name)) : name));

/** Where the files lie that a command has changed in vain. Each is told with the reason: "data/till.csv (too large)". */
export const lostPlacesOf = (value: Frame, names: unknown): string[] =>
  placesOf(value, names).map((file) => file.replace(/ \([^()]*\)$/, ''));

/**
 * What the window is told beside the end of the workspace's own command: how many files it changed, and that it has
 * done its work, as a build has that passed though a file that it wrote was held, or a look whose answer is "no".
 */
export function commandEnd(answer: string, call: unknown) {
  const value = recordOf(parseRecord(answer)?.value);
  const applied = countOf(value.appliedFiles);
  // New folders and deleted files are counted among them, and tell something only where no other file was changed.
  const written = applied - countOf(value.newFolders) - listOf(value.deletedNames).length || applied;
  // A letter among others that has only been saved again is not done. An order for the margins of all changes no word.
  const all = placesOf(value, value.appliedNames);
  const savedAgain = placesOf(value, value.savedAgain);
  const others = all.filter((name) => !savedAgain.includes(name));
  const names = others.length > 0 ? others : all;
  const changed = written - (all.length - names.length) - countOf(value.builtFiles);
  const goneNames = [value.movedNames, value.deletedNames, value.goneFolders].flatMap((names) =>
    placesOf(value, names),
  );
  const hasBuilt =
    value.commandOutcome === 'SUCCEEDED' && value.isChangeLost !== true && runClassOf(call) === 'BUILD';
  const unseenProjects = listOf(value.otherProjects).map((root) => basename(textOf(root)));
  const isDone = hasBuilt || hasDoneItsWork(call, value);
  return {
    ...(changed > 0 && { changed }),
    ...(names.length > 0 && { changedNames: names }),
    ...(value.onlyBuilt === true && { onlyBuilt: true as const }),
    ...(goneNames.length > 0 && { goneNames }),
    ...(unseenProjects.length > 0 && { unseenProjects }),
    ...(isDone && ({ ok: true, outcome: 'SUCCEEDED' } as const)),
  };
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
