// What the workspace's own tools say of their calls: how a command ended, what it changed, and what was only tried.
import { basename, resolve } from 'node:path';
import { isWordList } from '../../../../control-core/commands/command-input.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { countOf, listOf, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { asListed } from '../../files/index.ts';
import { lineBeginsWithRun } from '../../task-policy/run-kind.ts';
import { firstRunPassed } from './hidden-failure.ts';
import { lineOfCall } from './look-answer.ts';
import { onlyPutsAside } from './run-codes.ts';
import type { StepWord } from './trace-recorder.ts';

type Value = Readonly<Record<string, unknown>>;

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
export const passedOnTrial = (line: string, { exitCode, unkeptFiles, droppedFiles }: Value): boolean =>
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
export const placesOf = ({ project }: Value, names: unknown): string[] =>
  listOf(names)
    .map(textOf)
    .map((name) => (project ? asListed(resolve(textOf(project), name)) : name));

/** Where the files lie that a command has changed in vain. Each is told with the reason: "data/till.csv (too large)". */
export const lostPlacesOf = (value: Value, names: unknown): string[] =>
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
