// The workspace's own file tools. They hold no writer of their own: the edit service writes, inside the executor's order.
import { randomUUID } from 'node:crypto';
import { mkdirSync, rmdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { recordOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { log } from '../../core/log.ts';
import { disk, isThere } from '../../core/safe/index.ts';
import { fail } from '../../core/task-values.ts';
import { actionRefFor } from '../control/control-delivery-runtime.ts';
import { routeIdFor } from '../doors/control-action-throat.ts';
import * as edits from '../edits/provider-edits.ts';
import { noteWritten, postCreationScan, walked } from '../evidence/project/project-snapshot.ts';
import { takenBackWord } from '../evidence/reads/taken-back.ts';
import { isStudio, isTypedKind, isWritablePath } from '../files/index.ts';
import { stateOf } from './agents-left.ts';
import { notePutBack } from './below-answer.ts';
import {
  type ActionIdentity,
  type ControlledActionResult,
  createControlledExecutor,
  type Dispatched,
} from './controlled-executor.ts';
import { type FileChange, followFileChange, KIND_OF, OPERATION_OF } from './file-change.ts';
import { type FileTurn, forMove, isOpen, mayWrite } from './file-turn.ts';
import { workAfterTool } from './hand-work.ts';
import { keepState } from './kept-states.ts';
import { deleteOwn, noteOwnWrite } from './own-files.ts';
import { type Publication, publish } from './publication.ts';

export { type FileAccess, fileAccessForTurn } from './file-access.ts';
export type { CopyChange } from './manifest.ts';
export { filesAsFound } from './own-output.ts';
export type { FileTurn, Publication };

/** A refusal before the executor has only `ok`, `code` and perhaps `text`. */
export type FileActionResult = Partial<ControlledActionResult> & {
  readonly ok: boolean;
  readonly houseCheck?: string;
};

/**
 * Each method closes over the one turn, so every check reads that turn's state as it is when the
 * call comes. Edits, creations and directories share `act`, while deletions and publications go to
 * their own modules.
 */
export function createControlledFileActions(turn: FileTurn) {
  return Object.freeze({
    edit: (args: unknown) => act(turn, () => proposeEdit(turn, args)),
    create: (args: unknown, movedFrom?: string) => create(turn, args, movedFrom),
    // `mode` stands after the spread, so a mode among the arguments is overridden. The result is
    // what the process would give a new folder: with a umask of 0o022, 0o777 becomes 0o755.
    directory: (args: unknown) =>
      act(turn, () => edits.proposeDirectory({ ...(args as object), mode: 0o777 & ~process.umask() })),
    deleteOwn: (paths: readonly string[], takesFolders: boolean) => deleteOwn(turn, paths, takesFolders),
    publish: (changes: unknown, publication: Publication) => publish(turn, changes, publication),
  });
}

export type FileActions = ReturnType<typeof createControlledFileActions>;

/**
 * A refused edit also hears what `takenBackWord` has to say about its path. The arguments may have
 * failed their check here, so the path is read through `recordOf`.
 */
function proposeEdit({ readMap, houseFaults }: FileTurn, args: unknown): edits.Registration {
  const registered = edits.proposeEdit(args, houseFaults);
  if (registered.ok) return registered;
  return {
    ...registered,
    text: (registered.text ?? '') + takenBackWord(readMap.ownChanges(), recordOf(args).path),
  };
}

/** A studio's folder comes with its first document, and goes again when that isn't written. */
async function create(turn: FileTurn, args: unknown, movedFrom?: string): Promise<FileActionResult> {
  // Both are set inside `propose` and read in `finally`. `act` calls `propose` only once the turn
  // is open and may write, so a turn refused before that leaves no folder behind.
  let studio = '';
  let made: string | undefined;
  const propose = () => {
    const registered = edits.proposeCreate(args, null, movedFrom !== undefined);
    studio = registered.ok ? dirname(registered.proposal.path) : '';
    // The folder two levels up has to exist, so at most two levels are made. For /p/a/b/doc with
    // only /p there, `studio` is /p/a/b and `made` is /p/a, the first folder that `mkdirSync` had
    // to create. The clean-up then takes the inner one first. `made` stays undefined when the
    // studio was there already, and so nothing is removed.
    if (isStudio(studio) && isThere(dirname(dirname(studio))))
      made = orElse(() => mkdirSync(studio, { recursive: true }), undefined);
    return registered;
  };
  try {
    // The `await` matters: without it `finally` would run while the document is still waiting to
    // be written, and would remove its empty folder.
    return await act(turn, propose, movedFrom);
  } finally {
    // A folder stays while there is anything in it.
    if (made) for (const folder of new Set([studio, made])) orElse(() => rmdirSync(folder), undefined);
  }
}

async function act(
  turn: FileTurn,
  propose: () => edits.Registration,
  movedFrom?: string,
): Promise<FileActionResult> {
  if (!isOpen(turn)) return { ok: false, code: 'TASK_TURN_CLOSED' };
  if (!mayWrite(turn)) return { ok: false, code: 'TASK_FILE_MODE_DENIED' };
  // From here on a proposal may be pending. A refused one returns before the `try`, and a
  // registered one is settled in `finally`, whatever throws in between.
  const registered = propose();
  if (!registered.ok) return { ...registered, code: 'TASK_FILE_PREFLIGHT_FAILED' };
  const { proposal, houseCheck } = registered;
  try {
    const operation = OPERATION_OF[proposal.kind];
    const { actionRef } = actionRefFor(
      routeIdFor(turn.providerId, KIND_OF[proposal.kind]),
      randomUUID(),
      'PROPOSAL',
    );
    const change = followFileChange(movedFrom ? forMove(turn, movedFrom) : turn, registered, actionRef);
    // Carries the writer's error out of `dispatch`, for the answer put together after the executor
    // has finished.
    let writerWord: string | undefined;
    const executor = createControlledExecutor({
      actions: turn.actions,
      isAlive: turn.isAlive,
      signal: turn.signal,
      authorize: (request) => change.authorize({ ...request, movedFrom }),
      operations: {
        [operation]: {
          kind: 'FILE_CHANGE',
          // `execute` below gets an empty object, since the input comes from the registration.
          normalize: () => inputOf(registered),
          check: (_input, _identity, phase) => change.check(phase),
          async dispatch(_input, { identity }) {
            const written = await write(turn, registered, change, identity);
            // Reads the file back from disk, so it has to come after the write, and only after one
            // that succeeded.
            if (written.ok) noteToolWrite(turn, registered, movedFrom);
            if (written.ok) change.noteWritten();
            turn.readMap.followPerson(proposal.path);
            writerWord = 'error' in written ? written.error : undefined;
            return reportOf(registered, change, written);
          },
        },
      },
    });
    await walked(proposal.path);
    const result = await executor.execute(actionRef, operation, {});
    // Looked up only when the revision no longer matched. An empty word counts as none, and
    // `change.word()` then gives the reason.
    const gone =
      result.code === 'TASK_FILE_REVISION_CHANGED' && takenBackWord(turn.readMap.ownChanges(), proposal.path);
    const held = gone
      ? `The file changed while this call waited, and nothing was written. Read it again, then make your change on what it holds now.${gone}`
      : change.word();
    const done = result.ok ? change.remark() : writerWord;
    // An action that never started tells why it was held. One that started tells the remark on
    // success, or else the writer's error. An empty text adds no field, so the result keeps what
    // it had.
    const text = result.started ? done : held;
    return { ...result, ...(text && { text }), ...(result.started && houseCheck && { houseCheck }) };
  } finally {
    // No proposal outlives its call; one that was written is no longer pending.
    edits.decide(proposal.proposalId, false);
  }
}

/**
 * `before` is the hash that the edit was registered against, or null for something new. A moved
 * file gets no comparison of work, as its text is only carried over. `after` is left out for a
 * directory, or when the file can't be read back.
 */
function noteToolWrite(turn: FileTurn, { proposal, context }: edits.Registered, movedFrom?: string): void {
  const { kind, path, oldText, newText } = proposal;
  const now = kind === 'directory' ? undefined : edits.readCurrent(path, true);
  const before = kind === 'edit' ? context.hash : null;
  const text = isTypedKind(path) && !movedFrom ? edits.readCurrent(path) : undefined;
  // The old text isn't kept anywhere here, so it is rebuilt by putting `oldText` back in place of
  // `newText`. The replacement is a function because a plain string would have its dollar patterns
  // expanded: "$&" in `oldText` would turn into the matched text.
  const old =
    text?.ok && before ? { revision: before, text: text.content.replace(newText, () => oldText) } : null;
  const work = text?.ok ? workAfterTool(turn, path, old, text.content) : undefined;
  noteOwnWrite(turn.made, { path, before, movedFrom, work, ...(now?.ok && { after: now.hash }) });
  if (work && text?.ok && now?.ok) keepState(stateOf(now.hash), { text: text.content });
  if (work?.isKept) notePutBack(turn, path);
}

/** From the registered proposal alone, never from the arguments. */
function inputOf({ proposal: { kind, path, oldText, newText, mode }, context }: edits.Registered): object {
  // An edit carries the hash it was based on, so the input names the exact state that it changes.
  if (kind === 'edit') return { path, oldText, newText, revision: context.hash };
  return kind === 'directory'
    ? { path, mode, type: 'DIRECTORY' }
    : { path, content: newText, ...(mode !== undefined && { mode }) };
}

/** A stop can't cut it in half: what was written by then is taken back. */
async function write(
  turn: FileTurn,
  { proposal }: edits.Registered,
  change: FileChange,
  identity: ActionIdentity,
) {
  const { path, proposalId } = proposal;
  // Asked again here because the turn may have closed while the person's consent was awaited. Both
  // cases throw the same code.
  const assertAlive = () => {
    if (!isOpen(turn) || !mayWrite(turn)) fail('TASK_TURN_CLOSED');
  };
  assertAlive();
  // A file that needs no impact proof is written directly. Directories, and changes that need the
  // proof, go through a batch, whose result carries the `recoveryRef` that `reportOf` looks for.
  if (proposal.kind !== 'directory' && !change.needsImpactProof()) return edits.decide(proposalId, true);
  const canRecover = (target: string) => {
    assertAlive();
    return target === path && isWritablePath(path);
  };
  // Whatever an earlier attempt under this identity left at the path is settled before the new
  // batch starts. `canRecover` lets it touch this one path only, and throws once the turn is
  // closed.
  await edits.recoverBatch(identity, [path], canRecover);
  return edits.decideBatch([proposalId], identity, assertAlive, canRecover);
}

/** The target is as it was, so it surely was not written, as on a full or read-only disk. */
function isUntouched({ proposal: { kind, path }, context }: edits.Registered): boolean {
  // For a new file or folder, untouched means that nothing is there. A look that throws proves
  // nothing and counts as false.
  if (kind !== 'edit') return orElse(() => disk().lstat(path) === undefined, false);
  const current = edits.readCurrent(path);
  return current.ok && current.hash === context.hash;
}

/** A write that isn't confirmed may still have happened, so it is called failed only where the file shows it. */
function reportOf(
  registered: edits.Registered,
  change: FileChange,
  written: Awaited<ReturnType<typeof write>>,
): Dispatched {
  const { proposal } = registered;
  const applied = written.ok;
  noteWritten(proposal.path);
  // A write that succeeded but fails this check is reported as UNKNOWN with
  // `TASK_IMPACT_RESULT_CHANGED`, since something did reach the disk.
  const isProven = applied && change.verifyImpactResult();
  const duplicatePostScan = applied && proposal.kind === 'create' ? postCreationScan(proposal.path) : null;
  if (duplicatePostScan)
    log(
      `[duplicate] post-scan: same-name entries beside the new file = ${duplicatePostScan.sameNameSiblings}`,
    );
  const facts = { applied, impact: change.impactReceipt(isProven), duplicatePostScan };
  const batch = 'recoveryRef' in written ? written : undefined;
  const code = applied && !isProven ? 'TASK_IMPACT_RESULT_CHANGED' : batch?.code;
  // FAILED needs both a refusal from the writer and an unchanged target. An edit that was refused
  // while the file keeps its old hash is FAILED; with another hash it is UNKNOWN. A batch that
  // isn't ok but names no error stays UNKNOWN too, even if the file looks the same.
  const hasFailed = !applied && (!batch || Boolean(batch.error)) && isUntouched(registered);
  return {
    outcome: isProven ? 'SUCCEEDED' : hasFailed ? 'FAILED' : 'UNKNOWN',
    value: { ...facts, ...(batch && { recoveryRef: batch.recoveryRef }) },
    summary: { ...facts, ...(code && { code }) },
  };
}
