// What the agent hears of a command's changes: they are in the project, or they are not, and then why.
import { relative } from 'node:path';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { breathe } from '../../core/breathe.ts';
import { isFolder } from '../../core/look-up.ts';
import { isThere } from '../../core/safe/index.ts';
import { frozen, taskCodeOf } from '../../core/task-values.ts';
import type { CopyChange } from '../actions/manifest.ts';
import { linksLeft } from '../actions/moved-links.ts';
import { isBuild } from '../actions/own-output.ts';
import { readCurrent } from '../edits/provider-edits.ts';
import { isTypedKind, movesWhole } from '../files/index.ts';
import { refusedInCopy } from './refused-commands.ts';
import type { CommandRequest, CommandRunResult } from './sandbox/job-types.ts';

/** "UNCONFIRMED": writing was tried, and some, none or all of the changes may be in the project. */
type CommandPublication = 'NOT_APPLIED' | 'UNCONFIRMED';
export type Publisher = (changes: readonly CopyChange[]) => unknown;
/** `files` are those that the reason is about, from the project's folder. The sentence for the agent names them. */
export type Pending = (
  code: string,
  publication?: CommandPublication,
  files?: readonly string[],
) => CommandRunResult;

export const extended = (
  result: CommandRunResult,
  value: object,
  summary: object = {},
): CommandRunResult => ({
  outcome: result.outcome,
  value: { ...result.value, ...value },
  summary: { ...result.summary, ...summary },
});

interface Unpublished {
  readonly code: string;
  readonly publication?: CommandPublication | undefined;
  readonly files?: readonly string[] | undefined;
  /** Where the changes are kept for recovery. */
  readonly keptAt?: string | undefined;
}

const NONE_KEPT = 'Nothing that the line changed was applied.';

/** A command that succeeded without its changes being published is never reported as a success. */
export function pendingOf(
  command: CommandRequest,
  result: CommandRunResult | undefined,
  { code, publication = 'NOT_APPLIED', files = [], keptAt }: Unpublished,
): CommandRunResult {
  const commandOutcome = result?.outcome ?? 'UNKNOWN';
  const refusal = publication === 'NOT_APPLIED' && refusedInCopy(command, result);
  const note = commandOutcome === 'FAILED' && files.length > 0 && textOf(result?.value?.note);
  return {
    outcome: commandOutcome === 'SUCCEEDED' ? 'UNKNOWN' : commandOutcome,
    value: {
      ...result?.value,
      commandOutcome,
      publication,
      ...(files.length > 0 && { files }),
      ...(note && { note: `${note} ${NONE_KEPT}` }),
      // Only where files may be damaged: no command can look there, and held changes come back with the same call.
      ...(keptAt && publication === 'UNCONFIRMED' && { recoveryDirectory: keptAt }),
      ...(refusal && { refusal }),
    },
    // The runner's own failure says more than that the command did not succeed.
    summary: { commandOutcome, publication, code, ...result?.summary },
  };
}

/** Of more files these tell what kind they are. */
const APPLIED_NAMED = 40;

interface Applied {
  readonly root: string;
  readonly notes: readonly (string | false)[];
  /** How many files the command wrote beside them that no command brings back. */
  readonly missed: number;
  readonly proof: object;
}

/** A slip of the script, such as a loop that ended early, shows there first. Many a list is as long each month. */
const lengthOf =
  (root: string) =>
  ({ path, made }: CopyChange): string => {
    const { before, lines, size = 0 } = made ?? {};
    const isOther = before && (lines !== before.lines || size * 2 < before.size);
    return isOther && lines !== undefined
      ? `${relative(root, path)} had ${before.lines} lines (${before.size} bytes) and now has ${lines} (${size}).`
      : '';
  };

/** Once the changes are in the project. */
export function appliedAnswer(
  result: CommandRunResult,
  changes: readonly CopyChange[],
  { root, notes, missed, proof }: Applied,
): CommandRunResult {
  const files = changes.filter(({ operation }) => operation !== 'create_directory');
  const newFolders = changes.length - files.length;
  const counts = {
    appliedFiles: changes.length,
    ...(newFolders > 0 && { newFolders }),
    ...(missed > 0 && { ignoredOutputFiles: missed }),
  };
  const namesOf = (some: readonly CopyChange[]) => some.map(({ path }) => relative(root, path));
  const written = files.filter(({ made }) => !made?.isGone);
  // Among the hundred files of a build nobody would find the one that was mended.
  const work = written.filter((change) => !isBuild(change) || isTypedKind(change.path));
  const builtFiles = written.length - work.length;
  const names = namesOf((work.length > 0 ? work : written).slice(0, APPLIED_NAMED));
  const gone = files.filter(({ made }) => made?.isGone);
  const deletedNames = gone.length <= APPLIED_NAMED ? namesOf(gone) : [];
  const moves = changes.flatMap(({ path, movedFrom }) => (movedFrom ? [{ from: movedFrom, to: path }] : []));
  const movedNames = moves.length <= APPLIED_NAMED ? moves.map(({ from }) => relative(root, from)) : [];
  const note = [textOf(result.value?.note), ...notes, ...changes.map(lengthOf(root)), linksLeft(moves)]
    .filter(Boolean)
    .join(' ');
  return extended(
    result,
    {
      ...counts,
      ...(names.length > 0 && { appliedNames: names }),
      ...(builtFiles > 0 && (work.length > 0 ? { builtFiles } : { onlyBuilt: true })),
      ...(deletedNames.length > 0 && { deletedNames }),
      ...(movedNames.length > 0 && { movedNames }),
      ...(note && { note }),
    },
    { ...counts, ...proof },
  );
}

type Published =
  { readonly held: CommandRunResult } | { readonly held?: undefined; readonly proof: { impact?: unknown } };

export async function publishChanges(
  changes: readonly CopyChange[],
  publish: Publisher,
  pending: Pending,
  alive: () => void,
): Promise<Published> {
  if (changes.length === 0) return { proof: {} };
  alive();
  const answer = await publish(changes.map((change) => Object.freeze(change)));
  const { ok, impact } = recordOf(answer);
  if (answer !== true && !(ok === true && recordOf(impact).verified === true))
    return { held: heldAnswer(recordOf(answer), pending) };
  // What can't be looked at is not confirmed: from here on nothing may be called "not applied" any more.
  if (!(await areInProject(changes)))
    return { held: pending('TASK_WORKCOPY_APPLY_UNCONFIRMED', 'UNCONFIRMED') };
  return { proof: answer === true ? {} : { impact: frozen(impact) } };
}

/** By the person, on the card for a file. */
const DECLINED = 'TASK_EXECUTION_DECLINED';

function heldAnswer({ code, recoveryRef, text, files }: Readonly<Record<string, unknown>>, pending: Pending) {
  if (/^TASK_BATCH_[A-Z_]+$/.test(textOf(code)) && /^[0-9a-f-]{36}$/.test(textOf(recoveryRef))) {
    const publication = code === 'TASK_BATCH_ROLLED_BACK' ? 'NOT_APPLIED' : 'UNCONFIRMED';
    return extended(pending(textOf(code), publication), { recoveryRef, ...(textOf(text) && { note: text }) });
  }
  // Here all was written, and only the proof of it is missing.
  if (code === 'TASK_IMPACT_RESULT_CHANGED') return pending('TASK_WORKCOPY_APPLY_UNCONFIRMED', 'UNCONFIRMED');
  if (code === 'TASK_WORKCOPY_OTHER_DISK') return pending(code, 'UNCONFIRMED', listOf(files).map(textOf));
  // A refusal with words comes before the first write.
  const held = pending(code === DECLINED ? DECLINED : 'TASK_WORKCOPY_CHANGES_NOT_APPLIED');
  // To read a whole lock file would be in vain where the install itself is the person's.
  return extended(held, textOf(text) && !held.value?.refusal ? { doorWord: text } : {});
}

/** Beside the code the agent learns which operation or target its plan lacks. Whatever is thrown comes before a write. */
export function thrownAnswer(
  error: unknown,
  pending: Pending,
  files: readonly string[] = [],
): CommandRunResult {
  const { fields: refusal } = recordOf(error);
  const held = pending(taskCodeOf(error) ?? 'TASK_WORKCOPY_INSPECTION_FAILED', 'NOT_APPLIED', files);
  return extended(held, refusal ? { refusal } : {});
}

/** Whether somebody has changed the file since the command read it. */
export function isOvertaken({ path, beforeRevision, made }: CopyChange): boolean {
  if (beforeRevision === null) return false;
  const now = orElse(() => readCurrent(path, !!made), undefined);
  return !now?.ok || now.hash !== beforeRevision;
}

async function areInProject(changes: readonly CopyChange[]): Promise<boolean> {
  for (const change of changes) {
    await breathe();
    if (!orElse(() => isInProject(change), false)) return false;
  }
  return true;
}

function isInProject({ path, content, isWhole, made }: CopyChange): boolean {
  if (made?.isGone) return !isThere(path);
  if (content === null) return isFolder(path);
  if (isWhole) return movesWhole(path);
  const now = readCurrent(path, !!made);
  return now.ok && (made ? now.hash === made.hash : now.content === content);
}

/** A lock file that `cargo test` has written says nothing about the tests. */
const RUN_SUCCEEDED =
  'The run itself succeeded. Only the files that it wrote were not taken over; go on without them unless they are part of the work.';
/** A script that was run only to see whether it works now writes its usual output, too. */
const FILES_HELD =
  'The command itself ended well, and its output counts. Only the files that it wrote are held: unless the task can do without them, do what follows, and then make this same call again, which runs nothing a second time.';

/** Many an agent gives up at a refusal, so it first hears that the command itself has worked. */
export function ranWellWord(
  { outcome }: CommandRunResult,
  { value, summary }: CommandRunResult,
  { onlyRuns, onlyWrote }: { readonly onlyRuns: boolean; readonly onlyWrote: boolean },
): { doorWord?: string } {
  if (outcome !== 'SUCCEEDED' || value?.publication !== 'NOT_APPLIED' || summary.code === DECLINED) return {};
  const doorWord = textOf(value.doorWord);
  const word = onlyRuns ? RUN_SUCCEEDED : onlyWrote && doorWord ? FILES_HELD : '';
  return word ? { doorWord: [word, doorWord].filter(Boolean).join('\n') } : {};
}
