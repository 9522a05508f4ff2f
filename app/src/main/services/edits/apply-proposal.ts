// The writes of one proposal. Everything is looked at once more: the person may have thought for an hour.
import { constants } from 'node:fs';
import { dirname } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { crashHold } from '../../core/crash-hold.ts';
import { agent } from '../../core/i18n.ts';
import { withExact } from '../../core/safe/index.ts';
import { fstatSync, lstatSync, mkdirSync, readFileSync } from '../../core/safe/patient-fs.ts';
import { fail } from '../../core/task-values.ts';
import {
  fsyncDirSafe,
  keepShownPictures,
  makeFolders,
  prepareFile,
  setMode,
  type WaitingFile,
} from '../files/index.ts';
import { filmEditProblem } from './film-edit.ts';
import { type ProposalDraft, textAfter } from './proposal-table.ts';
import { directoryReceipt, type Receipt } from './provider-edit-batch.ts';
import { checkPath, notWritten, type Refused, refused } from './write-belt.ts';

/** A refusal, or nothing when the change is on disk. */
export function applyProposal(
  proposal: ProposalDraft,
  backUp: (bytes: Uint8Array) => void,
): Refused | undefined {
  try {
    const file = stageFile(proposal, backUp);
    if ('ok' in file) return file;
    try {
      const folder = dirname(proposal.real);
      fsyncDirSafe(folder);
      // The person may save the file while the backup and the new text go to the disk.
      if (proposal.kind === 'edit' && !expectedFile(proposal)) throw new Error(agent('main.pe.fileChanged'));
      file.publish();
      fsyncDirSafe(folder);
      return undefined;
    } finally {
      file.close();
    }
  } catch (error) {
    return notWritten(error);
  }
}

/** Writes the file's new text, which then waits for its name. Of a made file its bytes are still to come. */
export function stageFile(
  proposal: ProposalDraft,
  backUp: (bytes: Uint8Array) => void,
  isFlushedLater = false,
): WaitingFile | Refused {
  const { kind, real, newText, mode } = proposal;
  const belt = checkProposed(proposal);
  if (!belt.ok) return belt;
  if (kind === 'create') {
    if (lstatSync(real, { throwIfNoEntry: false })) return refused('main.pe.fileAppeared');
    const error = filmEditProblem(real, newText);
    if (error) return { ok: false, error };
    keepShownPictures(newText);
    makeFolders(dirname(real));
    return prepareFile(real, newText, {
      checkParent: true,
      createOnly: true,
      mode,
      isFlushedLater,
    });
  }
  const old = expectedFile(proposal);
  if (!old) return refused('main.pe.fileChanged');
  const options = { checkParent: true, mode: old.mode, isFlushedLater };
  // The batch has kept the old bytes.
  if (proposal.made) return prepareFile(real, '', options);
  backUp(old.bytes);
  const text = textAfter(proposal, old.bytes.toString());
  keepShownPictures(text);
  return prepareFile(real, text, options);
}

function checkProposed({ kind, real, isMoved, made }: ProposalDraft) {
  const belt = checkPath(real, kind === 'directory' || isMoved || !!made);
  // A link was put in the way: it leads to another file than the one that was judged.
  return belt.ok && belt.real !== real ? refused('main.pe.fileChanged') : belt;
}

/** The target, while it holds what the edit was proposed against. */
export function expectedFile({ real, hash }: ProposalDraft): { mode: number; bytes: Buffer } | undefined {
  return withExact(real, constants.O_RDONLY, (fd) => {
    const stat = fstatSync(fd);
    const file = stat.isFile() ? { mode: stat.mode, bytes: readFileSync(fd) } : undefined;
    return file && sha256Hex(file.bytes) === hash ? file : undefined;
  });
}

/** Throws EEXIST when the name was taken, so that nobody counts that folder as their own. */
export function makeFolder(proposal: ProposalDraft): Receipt {
  const { real, mode = 0o777 } = proposal;
  if (!checkProposed(proposal).ok) fail('TASK_BATCH_PATH_CHANGED');
  if (crashHold()) throw new Error(agent('main.errnet.hold'));
  mkdirSync(real, { mode });
  const made = directoryReceipt(real);
  // The process's mask took some bits away.
  if (made.mode === mode) return made;
  const assertSame = (device: unknown, inode: unknown) => {
    if (String(device) !== made.device || String(inode) !== made.inode) fail('TASK_BATCH_DIRECTORY_CHANGED');
  };
  withExact(real, constants.O_RDONLY | constants.O_DIRECTORY, (fd) => {
    const { dev, ino } = fstatSync(fd, { bigint: true });
    assertSame(dev, ino);
    setMode(fd, mode);
  });
  const receipt = directoryReceipt(real);
  assertSame(receipt.device, receipt.inode);
  return receipt;
}
