// The writes of one proposal. Everything is looked at once more: the person may have thought for an hour.
import { constants, fchmodSync, fstatSync, fsyncSync, lstatSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { codeOf, messageOf } from '../../../shared/errors.ts';
import { crashHold } from '../../core/crash-hold.ts';
import { agent } from '../../core/i18n.ts';
import { withExact } from '../../core/safe/index.ts';
import { fail } from '../../core/task-values.ts';
import { fsyncDirSafe, writeFileAtomic } from '../files/index.ts';
import { type ProposalDraft, textAfter } from './proposal-table.ts';
import { directoryReceipt, type Receipt } from './provider-edit-batch.ts';
import { checkPath, type Refused, refused } from './write-belt.ts';

export type BeforeCommit = (receipt: Receipt) => boolean;

export interface NotApplied extends Refused {
  /** A folder's name was taken, so the batch must not count that folder as its own. */
  readonly effect?: 'NONE';
}

/** Nothing when the change is on disk. */
export function applyProposal(
  proposal: ProposalDraft,
  backUp: (bytes: Uint8Array) => void,
  beforeCommit: BeforeCommit | undefined,
): NotApplied | undefined {
  const { kind, real } = proposal;
  const belt = checkPath(real, kind === 'directory');
  if (!belt.ok) return belt;
  // A link was put in the way: it leads to another file than the one that was judged.
  if (belt.real !== real) return refused('main.pe.fileChanged');
  const options = { checkParent: true, ...(beforeCommit && { beforeCommit }) };
  try {
    if (kind === 'directory') {
      makeFolder(proposal, beforeCommit ?? fail('TASK_BATCH_DIRECTORY_RECEIPT_REQUIRED'));
    } else if (kind === 'create') {
      if (lstatSync(real, { throwIfNoEntry: false })) return refused('main.pe.fileAppeared');
      mkdirSync(dirname(real), { recursive: true });
      writeFileAtomic(real, proposal.newText, { ...options, createOnly: true, mode: proposal.mode });
    } else {
      const old = expectedFile(proposal);
      if (!old) return refused('main.pe.fileChanged');
      backUp(old.bytes);
      writeFileAtomic(real, textAfter(proposal, old.bytes.toString()), {
        // The person may save the file while the backup and the new text go to the disk. A batch looks by itself.
        beforeCommit() {
          if (expectedFile(proposal)) return true;
          throw new Error(agent('main.pe.fileChanged'));
        },
        ...options,
        mode: old.mode,
      });
    }
    return undefined;
  } catch (error) {
    const isTaken = kind === 'directory' && codeOf(error) === 'EEXIST';
    return {
      ...refused('main.pe.applyFailed', { err: messageOf(error) }),
      ...(isTaken && { effect: 'NONE' }),
    };
  }
}

/** The target, while it holds what the edit was proposed against. */
function expectedFile({ real, hash }: ProposalDraft): { mode: number; bytes: Buffer } | undefined {
  return withExact(real, constants.O_RDONLY, (fd) => {
    const stat = fstatSync(fd);
    const file = stat.isFile() ? { mode: stat.mode, bytes: readFileSync(fd) } : undefined;
    return file && sha256Hex(file.bytes) === hash ? file : undefined;
  });
}

function makeFolder({ real, mode = 0o777 }: ProposalDraft, beforeCommit: BeforeCommit): void {
  if (crashHold()) throw new Error(agent('main.errnet.hold'));
  fsyncDirSafe(dirname(real));
  mkdirSync(real, { mode });
  const made = directoryReceipt(real);
  const assertSame = (device: unknown, inode: unknown) => {
    if (String(device) !== made.device || String(inode) !== made.inode) fail('TASK_BATCH_DIRECTORY_CHANGED');
  };
  // The process's mask took some bits away.
  if (made.mode !== mode) {
    withExact(real, constants.O_RDONLY | constants.O_DIRECTORY, (fd) => {
      const { dev, ino } = fstatSync(fd, { bigint: true });
      assertSame(dev, ino);
      fchmodSync(fd, mode);
      fsyncSync(fd);
    });
  }
  const receipt = directoryReceipt(real);
  assertSame(receipt.device, receipt.inode);
  if (beforeCommit(receipt) !== true) fail('TASK_BATCH_DIRECTORY_RECEIPT_REQUIRED');
  fsyncDirSafe(dirname(real));
}
