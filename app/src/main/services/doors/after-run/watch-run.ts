// What a test or a build writes can't be read off its command line, so the project is compared before and after.
import { isAbsolute } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { readStepEffectSignals } from '../../../../control-core/commands/step-effect-report.ts';
import { agent } from '../../../core/i18n.ts';
import { removeFolder } from '../../../core/own-temp.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import type { RunCheckNote } from '../../control/delivery/journal-words.ts';
import { noteWritten, walked } from '../../evidence/project/project-snapshot.ts';
import { compareSnapshot, type RunSnapshot, takeSnapshot } from '../../evidence/runs/run-snapshot.ts';
import { noteRun, WORD_FILES_MAX } from '../../evidence/runs/task-runs.ts';
import { isAllowedPath } from '../../files/index.ts';
import { lineOnlyRuns } from '../../task-policy/run-kind.ts';
import { nativeStepUnderTask } from '../../task-policy/task-intent-facts.ts';
import { askRevert } from './revert-card.ts';
import { createSorting, type HeldChange } from './sort-changes.ts';
import {
  journalRun,
  type RunFields,
  type RunWatchContext,
  tellAgent,
  type WatchedRun,
} from './watched-run.ts';

export type { RunFields, RunWatchContext };

/** A road waits for this before it lets the step run. Quiet for all but a pure run under a confirmed task; never fails. */
export async function watchRun(fields: RunFields, context: RunWatchContext): Promise<void> {
  // Giving up is a line in the journal and no error, so the step runs all the same.
  const notChecked = (note: RunCheckNote) =>
    journalRun(fields, { runCheckState: 'NOT_CHECKED', runCheckNotes: [note] });
  try {
    const text = fields.effectCommand ?? fields.command ?? '';
    if (!nativeStepUnderTask(fields, readStepEffectSignals(text).effectState) || !lineOnlyRuns(text)) return;
    const intent = fields.readTaskIntent?.();
    const root = intent?.scope?.root;
    // From here on the run is one to be watched, so each way out leaves a note, unlike the silent
    // return above.
    if (!root || !isAbsolute(root) || !isAllowedPath(root)) return notChecked('NO_ROOT');
    if (!context.stepId || !fields.steps) return notChecked('NO_STEP_ID');
    // The caller starts the step once this function resolves. Without the await, the run's first
    // writes could end up in the state that counts as "before".
    const snapshot = await takeSnapshot(resolveSafe(root));
    fields.steps.onFinish(context.stepId, (outcome) => {
      const notes: RunCheckNote[] = [];
      if (context.background) notes.push('BACKGROUND');
      if (outcome === 'RETIRED') notes.push('TURN_ENDED_BEFORE_RESULT');
      // Nobody waits for this promise, so its failure has to end in the journal here. The folder
      // goes only when the check has settled, which includes the card and the revert that reads
      // the stored copies.
      void checkAfterRun({ fields, context }, snapshot, intent.taskId, notes)
        .catch(() => notChecked('COMPARE_FAILED'))
        .finally(() => removeFolder(snapshot.dir));
    });
  } catch {
    notChecked('SNAPSHOT_FAILED');
  }
}

async function checkAfterRun(
  run: WatchedRun,
  snapshot: RunSnapshot,
  taskId: string | null,
  given: readonly RunCheckNote[],
): Promise<void> {
  // The lists are filled in place by sort, so after a failure midway they still hold whatever was
  // sorted until then.
  const { sort, counts, accepted, held, unchecked } = createSorting(run);
  let ignored = 0;
  let failed = false;
  try {
    const comparison = await compareSnapshot(snapshot);
    ignored = comparison.ignored;
    unchecked.push(...comparison.unignored);
    // The watcher may not have reported the run's writes yet.
    for (const { real } of comparison.changes) noteWritten(real);
    if (comparison.changes.length > 0) await walked(snapshot.root);
    for (const change of comparison.changes) {
      sort(change);
      // A run may have changed thousands of files.
      await nextTurn();
    }
  } catch {
    // What was sorted before the failure still gets its word and its card.
    failed = true;
  }
  // askRevert later sets the state on this same record, so it has to be made before the card and
  // handed on.
  const record = noteRun(taskId, { accepted, held: held.map(({ relative }) => relative), unchecked });
  const limits = [...snapshot.notes, ...given];
  // Any limit lowers COMPLETE to PARTIAL, and a failure outranks both. NO_GIT alone gives PARTIAL;
  // with a failed comparison it becomes NOT_CHECKED with both notes.
  const checked = limits.length > 0 ? 'PARTIAL' : 'COMPLETE';
  const outcome = {
    runCheckState: failed ? 'NOT_CHECKED' : checked,
    runCheckNotes: failed ? [...limits, 'COMPARE_FAILED' as const] : limits,
    runCheckCounts: { ...counts, unchecked: unchecked.length, ignored },
  } as const;
  if (held.length === 0) return journalRun(run.fields, outcome);
  // The agent hears of the held changes before the person is asked. A word that can't be delivered
  // only alters the handoff in the journal; the card is shown either way.
  const handed = await tellAgent(run, wordAbout(held));
  journalRun(run.fields, {
    ...outcome,
    handoff: handed ? 'HANDED_TO_MODEL' : 'MODEL_UNREACHABLE',
    doorWord: true,
  });
  await askRevert(run, held, record);
}

function wordAbout(held: readonly HeldChange[]): string {
  // With a maximum of ten, eleven held changes give n = 1: ten words, the line about one more,
  // then the closing request. At ten or fewer, n is not positive and the middle line is left out.
  const n = held.length - WORD_FILES_MAX;
  return [
    ...held.slice(0, WORD_FILES_MAX).map(({ word }) => word),
    ...(n > 0 ? [agent('main.control.afterRunMore', { n })] : []),
    agent('main.control.afterRunAsk'),
  ].join('\n');
}
