/*
 * Asks the person on one card about the changes of a finished run that were held, and on a yes
 * puts the old contents back file by file. askRevert waits for askPerson, hands the changes to
 * revertOne one after another, then sets the state of the run's record, writes a journal line and
 * tells the agent. A file that can't be restored doesn't stop the rest; it turns the result into
 * PART_REVERTED.
 */
import { mkdirSync, unlinkSync } from 'node:fs';
import { dirname } from 'node:path';
import { crashHold } from '../../../core/crash-hold.ts';
import { agent, t } from '../../../core/i18n.ts';
import { isThere, isWithin, readPlainFile } from '../../../core/safe/index.ts';
import type { RevertBackup } from '../../edits/backups.ts';
import { newRevertBackup } from '../../edits/provider-edits.ts';
import { noteWritten } from '../../evidence/project/project-snapshot.ts';
import { fileState } from '../../evidence/runs/project-files.ts';
import type { RunChange } from '../../evidence/runs/run-snapshot.ts';
import type { RunRecord } from '../../evidence/runs/task-runs.ts';
import { isWritablePath, realRoots, writeFileAtomic } from '../../files/index.ts';
import { acceptOrReject, request } from '../../permissions/permissions.ts';
import { journalRun, tellAgent, type WatchedRun } from './watched-run.ts';

/** A guard can't stop a write that has happened: the person decides whether it stays. */
export async function askRevert(
  run: WatchedRun,
  held: readonly RunChange[],
  record: RunRecord,
): Promise<void> {
  // A project that the run itself removed comes back, but none that is renamed while the card stands.
  const standing = realRoots().filter(isThere);
  const decision = await askPerson(run, held);
  if (decision !== 'REVERT') {
    record.state = 'KEPT';
    journalRun(run.fields, { runCheckState: 'KEPT', runCheckCounts: { held: held.length } });
    // Of a card that nobody decided the agent hears nothing.
    if (decision === 'KEEP') await tellAgent(run, agent('main.control.afterRunKept', { list: listOf(held) }));
    return;
  }
  const backUp = newRevertBackup();
  const reverted: RunChange[] = [];
  const notes: ('CHANGED_AGAIN' | 'REVERT_FAILED')[] = [];
  for (const change of held) {
    // A throw in one file's revert becomes a note, so the loop still reaches the files after it.
    const outcome = await revertOne(change, backUp, standing).catch(() => 'REVERT_FAILED' as const);
    if (outcome === 'REVERTED') reverted.push(change);
    else notes.push(outcome);
  }
  record.state = notes.length === 0 ? 'REVERTED' : 'PART_REVERTED';
  const runCheckCounts = { held: held.length, reverted: reverted.length, skipped: notes.length };
  // The journal says REVERTED for a partial revert too; the notes and counts carry the difference.
  // Of three held files with one changed again, it gets reverted 2 and skipped 1, while the record
  // says PART_REVERTED.
  journalRun(run.fields, { runCheckState: 'REVERTED', runCheckNotes: notes, runCheckCounts });
  if (reverted.length > 0)
    await tellAgent(run, agent('main.control.afterRunReverted', { list: listOf(reverted) }));
}

const listOf = (changes: readonly RunChange[]): string => changes.map(({ real }) => real).join(', ');

async function askPerson(
  { context }: WatchedRun,
  held: readonly RunChange[],
): Promise<'REVERT' | 'KEEP' | null> {
  const names = held.map(({ relative }) => relative);
  const { allow, choice, closedReason, message, remote } = await request({
    ...context.card,
    kind: 'question',
    label: t('main.perm.runChanged'),
    detail: names.length === 1 ? names.join() : String(names.length),
    reviewText: [...names, '', t('main.perm.runChangedReview')].join('\n'),
    qOptions: acceptOrReject('undo'),
    keepAfterTurn: true,
  });
  // Only an allowed answer without closedReason, message or remote counts as a decision. Anything
  // else is null, which leaves the files as they are.
  if (!allow || closedReason || message || remote) return null;
  if (choice === 'accept') return 'REVERT';
  return choice === 'reject' ? 'KEEP' : null;
}

async function revertOne(
  { real, relative, before, after }: RunChange,
  backUp: RevertBackup,
  standing: readonly string[],
): Promise<'REVERTED' | 'CHANGED_AGAIN' | 'REVERT_FAILED'> {
  // For a file that the run deleted, both sides are undefined as long as it is still absent, so
  // the revert goes on.
  if ((await fileState(real))?.signature !== after?.signature) return 'CHANGED_AGAIN';
  // A root that stood when the card opened and is gone now would be created anew by the mkdirSync
  // below.
  if (standing.some((root) => isWithin(real, root) && !isThere(root))) return 'REVERT_FAILED';
  // A file that existed before but has no stored copy must stop here: the unlink branch below is
  // for files that the run created.
  if (!isWritablePath(real) || crashHold() || (before && !before.clone)) return 'REVERT_FAILED';
  // What was found may be the person's own work.
  if (after) backUp(relative, readPlainFile(real));
  if (before?.clone) {
    mkdirSync(dirname(real), { recursive: true });
    writeFileAtomic(real, readPlainFile(before.clone), { mode: before.mode, checkParent: true });
  } else unlinkSync(real);
  noteWritten(real);
  return 'REVERTED';
}
