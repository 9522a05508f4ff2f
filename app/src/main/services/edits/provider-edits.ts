// Holds the file changes that agents ask for, and is the one writer that applies them. It deletes and renames nothing.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../core/attempt.ts';
import { breathe, breatheNoMore } from '../../core/breathe.ts';
import { agent } from '../../core/i18n.ts';
import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { fail } from '../../core/task-values.ts';
import { applyProposal, expectedFile, makeFolder, stageFile } from './apply-proposal.ts';
import {
  BATCH_BACKUPS_MAX,
  backupFile,
  keepLongFile,
  placeOf,
  pruneBackups,
  prunePassing,
  pruneTables,
  retention,
  revertBackup,
} from './backups.ts';
import { isOneBatch } from './batch/batch-record.ts';
import { followProject as followCopies, noteCopies } from './kept-copies.ts';
import { createProposalTable, type ProposalDraft } from './proposal-table.ts';
import { createProposers, type HouseCheck } from './propose.ts';
import * as batch from './provider-edit-batch.ts';
import { checkPath, type Refused, readCurrent, refused } from './write-belt.ts';

export type { Writer } from './backups.ts';
export { PENDING_MAX, type ProposedChange } from './proposal-table.ts';
export type { Registered, Registration } from './propose.ts';
export { appliedTargetFacts, replacementFacts, type TargetFacts, targetFacts } from './target-facts.ts';
export { checkPath, readCurrent };

interface EditsDeps {
  getBackupDir?(): string;
  /** The planner's words on a house file; the empty text for any other file. */
  readonly archCheckText?: HouseCheck;
}

type Decision = { readonly ok: true; readonly status: 'accepted' | 'rejected' } | Refused;

export function createProviderEdits() {
  const table = createProposalTable();
  let deps: EditsDeps = {};
  let lastBatch: Promise<unknown> = Promise.resolve();

  /** One after the other: the record of a batch under way looks like one that a crash has left. */
  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = lastBatch.then(work);
    lastBatch = result.catch(() => undefined);
    return result;
  }

  /** Real, for the batch records are kept under no link. */
  function backupDir(): string {
    const folder = deps.getBackupDir?.();
    if (folder) return resolveSafe(folder);
    throw Object.assign(new Error(agent('main.pe.noBackupDir')), { code: 'TASK_BATCH_STORAGE_REQUIRED' });
  }

  const keptOf = ({ real, keepsOldOf, made }: ProposalDraft, folder: string) => ({
    folder,
    number: table.nextNumber(),
    target: real,
    writer: keepsOldOf,
    isGone: made?.isGone,
  });
  const backUp = (proposal: ProposalDraft, isKept: boolean) => (bytes: Uint8Array) =>
    backupFile(keptOf(proposal, proposal.keepsOldOf ? replacedDir() : backupDir()), bytes, isKept);
  const replacedDir = () => join(backupDir(), 'replaced');
  /** Whether the workspace keeps it here for the person. No yes opens this folder to an agent. */
  const isKeptCopy = (path: string) =>
    deps.getBackupDir !== undefined && isWithin(resolveSafe(path), backupDir());

  async function keepOld(proposal: ProposalDraft, path: string): Promise<void> {
    await breathe();
    const { bytes } = expectedFile(proposal) ?? fail('TASK_BATCH_TARGET_CHANGED');
    await keepLongFile(path, keptOf(proposal, replacedDir()), bytes);
  }

  const pruneOldBackups = () => attempt('[edits] old backups stay', () => pruneBackups(backupDir()));

  /** Applies or withdraws. A failure closes the proposal too, or those that can never land would fill the table. */
  function decide(id: string, accept: boolean): Decision {
    const proposal = table.pending(id);
    if (!proposal) return refused('main.pe.gone');
    if (accept !== true) {
      proposal.status = 'rejected';
      return { ok: true, status: 'rejected' };
    }
    // Its bytes come only with a batch.
    if (proposal.made) fail('TASK_BATCH_INVALID');
    const failure = applyProposal(proposal, backUp(proposal, false));
    if (!failure) pruneOldBackups();
    proposal.status = failure ? 'stale' : 'accepted';
    return failure ?? { ok: true, status: 'accepted' };
  }

  function batchInputOf(id: string): batch.BatchInput {
    const proposal = table.pending(id) ?? fail('TASK_BATCH_PROPOSAL_CHANGED');
    const { kind, real: path, hash: beforeRevision, mode, newText: content, made } = proposal;
    // The batch itself looks at each place: only an edit of a piece has to be put into its text first.
    if (kind === 'directory') return { path, beforeRevision, content: null, mode, kind: 'DIRECTORY' };
    if (made) return { path, beforeRevision, content, made, mode };
    if (kind === 'create' || proposal.replaceWhole) return { path, beforeRevision, content, mode };
    return { ...(table.proposedChange(id) ?? fail('TASK_BATCH_PROPOSAL_CHANGED')), mode };
  }

  /** What is thrown leaves the proposals pending, for the caller to withdraw. */
  async function applyBatch(
    ids: readonly string[],
    identity: batch.BatchIdentity,
    assertCurrent: () => void,
    canWrite: batch.CanWrite,
    onFile = () => {},
  ) {
    if (!isOneBatch(ids)) fail('TASK_BATCH_INVALID');
    const proposals = ids.map((id) => table.pending(id) ?? fail('TASK_BATCH_PROPOSAL_CHANGED'));
    const at = (index: number) => proposals[index] ?? fail('TASK_BATCH_INVALID');
    const kept = new Map<string, ProposalDraft>();
    const copies: string[] = [];
    const result = await batch.commitBatch({
      entries: ids.map(batchInputOf),
      backupDir: backupDir(),
      identity,
      assertCurrent,
      canWrite,
      makeFolder: (index) => makeFolder(at(index)),
      // Not among the backups, which any other edit may clear away before this one has ended.
      placeForOld: (index) => placeOf(keptOf(at(index), replacedDir())),
      async keepOld(index, path) {
        kept.set(path, at(index));
        await keepOld(at(index), path);
      },
      stageFile(index) {
        onFile();
        const proposal = at(index);
        const isFew = proposals.length <= BATCH_BACKUPS_MAX;
        const keep = (bytes: Uint8Array) => {
          if (!isFew && !proposal.keepsOldOf) return;
          const path = backUp(proposal, true)(bytes);
          copies.push(path);
          if (proposal.keepsOldOf) kept.set(path, proposal);
        };
        const file = stageFile(proposal, keep, true);
        if ('ok' in file) throw new Error(file.error);
        return file;
      },
    });
    for (const proposal of proposals) proposal.status = result.ok ? 'accepted' : 'stale';
    const isOver = result.ok || result.code === 'TASK_BATCH_ROLLED_BACK';
    const isCopy = ({ keepsOldOf }: ProposalDraft) => result.ok && keepsOldOf !== undefined;
    // Nothing has changed, and the disk may be full.
    if (isOver && !result.ok) for (const path of copies) rmSync(path, { force: true });
    if (isOver) {
      for (const [path, proposal] of kept) if (!isCopy(proposal)) rmSync(path, { force: true });
      noteCopies([...kept].flatMap(([path, draft]) => (isCopy(draft) ? [[path, draft.real] as const] : [])));
    }
    pruneOldBackups();
    for (const prune of [pruneTables, prunePassing])
      attempt('[edits] old copies stay', () => prune(replacedDir()));
    return { ...result, cleanup: await pruneRecords() };
  }

  async function pruneRecords(): Promise<{ removed: number; retained: number | null; errors: number }> {
    try {
      return await batch.pruneCompleted(backupDir(), retention());
    } catch {
      return { removed: 0, retained: null, errors: 1 };
    }
  }

  return {
    init(given: EditsDeps): void {
      deps = given;
    },
    backupDir,
    replacedDir,
    isKeptCopy,
    /** What the person writes over by hand, though it is newer than what they have worked on. */
    keepReplaced(real: string, bytes: Uint8Array): void {
      const kept = {
        folder: replacedDir(),
        number: table.nextNumber(),
        target: real,
        writer: 'PERSON',
      } as const;
      noteCopies([[backupFile(kept, bytes, false), real]]);
    },
    newRevertBackup: () => revertBackup(backupDir, table.nextNumber()),
    ...createProposers(table, (...change) => deps.archCheckText?.(...change) ?? ''),
    proposedChange: table.proposedChange,
    decide,
    decideBatch: (...given: Parameters<typeof applyBatch>) => inTurn(() => applyBatch(...given)),
    recoverBatch: (identity: batch.ActionIdentity, targets: readonly string[], canWrite: batch.CanWrite) =>
      inTurn(() => batch.recoverOverlapping({ backupDir: backupDir(), identity, targets, canWrite })),
    recoverOwn: (identity: batch.Owner, canWrite: batch.CanWrite) =>
      inTurn(() => batch.recoverOwn(backupDir(), identity, canWrite)),
    recoveryPlan: (target: string) => batch.recoveryPlan(backupDir(), target),
    recoverExact: (target: string, expected: batch.RecoveryPlan, canWrite: batch.CanWrite) =>
      inTurn(() => batch.recoverExact({ backupDir: backupDir(), target, expected, canWrite })),
    unfinishedOf: (sourceIds: readonly string[]) => inTurn(() => batch.unfinishedOf(backupDir(), sourceIds)),
    leaveAsIs: (plan: batch.RecoveryPlan) => inTurn(() => batch.leaveAsIs(backupDir(), plan)),
    followProject(from: string, to: string) {
      followCopies(from, to);
      return inTurn(() => batch.followProject(backupDir(), from, to));
    },
    settleInterrupted: () => inTurn(() => batch.settleInterrupted(backupDir())),
    /** The workspace quits: a batch that has begun ends first, and stands still for nobody. */
    endBatch(): Promise<unknown> {
      breatheNoMore();
      return lastBatch;
    },
  };
}

export const {
  init,
  backupDir,
  replacedDir,
  isKeptCopy,
  keepReplaced,
  newRevertBackup,
  proposeEdit,
  proposeCreate,
  proposeDirectory,
  proposeReplacement,
  proposeMade,
  proposedChange,
  decide,
  decideBatch,
  recoverBatch,
  recoverOwn,
  recoveryPlan,
  recoverExact,
  unfinishedOf,
  leaveAsIs,
  followProject,
  settleInterrupted,
  endBatch,
} = createProviderEdits();
