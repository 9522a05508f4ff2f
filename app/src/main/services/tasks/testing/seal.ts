/*
 * Runs the workspace's seal check for a test's task memory, with a reversible byte swap as its
 * encryption and a confirmation that answers no by default. `directory` must lie directly in the
 * user data folder, since its parent is taken for that.
 */
import { dirname } from 'node:path';
import type { ConfirmDangerous } from '../../access/native-confirm.ts';
import { verifyAtStart } from '../../control/control-file-seal.ts';
import { unfinishedAppend } from '../memory/journal-marker.ts';

const secrets = {
  isEncryptionAvailable: () => true,
  getSelectedStorageBackend: () => 'box',
  encryptString: (text: string) => Buffer.from(text).reverse(),
  // `reverse` works in place, so the blob is copied first and the caller's bytes stay as they are.
  decryptString: (blob: Buffer) => Buffer.from(blob).reverse().toString(),
};

/** What a start of the workspace does before it reads the task memory. */
export const startSeal = (directory: string, confirm: ConfirmDangerous = async () => false) =>
  verifyAtStart({
    ...{ secrets, confirm, getUserDataDir: () => dirname(directory) },
    unfinishedAppend: () => unfinishedAppend(directory),
  });
