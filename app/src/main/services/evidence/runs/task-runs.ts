// What the runs of each task did to its files, for the card that accepts the task's result. Memory only.
import { dropOldest } from '../../../core/drop-oldest.ts';
import { firstNames } from '../../../core/first-names.ts';
import { t } from '../../../core/i18n.ts';

/** The most files named in one word to the agent or one line of a card. */
export const WORD_FILES_MAX = 10;
const TASKS_KEPT = 64;
const RUNS_PER_TASK = 16;

/** Paths are relative to the task's root. */
export interface RunRecord {
  readonly accepted: readonly string[];
  readonly held: readonly string[];
  readonly unchecked: readonly string[];
  /** What became of the held files. */
  state: 'ASKED' | 'KEPT' | 'REVERTED' | 'PART_REVERTED' | null;
}

const runsByTask = new Map<string, readonly RunRecord[]>();

export function noteRun(taskId: string | null | undefined, lists: Omit<RunRecord, 'state'>): RunRecord {
  const run: RunRecord = { ...lists, state: lists.held.length > 0 ? 'ASKED' : null };
  if (taskId && run.accepted.length + run.held.length + run.unchecked.length > 0) {
    runsByTask.set(taskId, [...(runsByTask.get(taskId) ?? []), run].slice(-RUNS_PER_TASK));
    dropOldest(runsByTask, TASKS_KEPT);
  }
  return run;
}

/** Null when no run of the task changed a file. */
export function runChangesForReview(taskId: string | null | undefined): string | null {
  const runs = runsByTask.get(taskId ?? '');
  if (!runs) return null;
  const lines = runs.flatMap(({ accepted, held, unchecked, state }) => [
    ...lineOf('ACCEPTED', accepted),
    ...lineOf(state, held),
    ...lineOf('UNCHECKED', unchecked),
  ]);
  return [t('main.control.runChangesHead'), ...lines].join('\n');
}

function lineOf(word: string | null, paths: readonly string[]): string[] {
  const files = firstNames(paths, WORD_FILES_MAX);
  return paths.length > 0 ? [t(`main.control.runChanges.${word}`, { files })] : [];
}
