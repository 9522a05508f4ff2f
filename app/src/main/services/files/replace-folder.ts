// A folder gets a whole new content in one step: a kill or a full disk leaves the old one.
import { randomBytes } from 'node:crypto';
import { crashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import { removeFolder } from '../../core/own-temp.ts';
import { isThere } from '../../core/safe/index.ts';
import { chmodSync, mkdirSync, renameSync, statSync } from '../../core/safe/patient-fs.ts';
import { temporaryStem } from './atomic-write.ts';
import { isAllowedPath } from './path-belt.ts';
import { forgetTemporary, noteTakenName, noteTemporary } from './unfinished-writes.ts';

function temporaryFor(folder: string): string {
  const path = `${temporaryStem(folder)}.${randomBytes(6).toString('hex')}.tmp`;
  noteTemporary(path);
  return path;
}

/** `fill` puts the new content into an empty folder, and on disk. If it fails, nothing has changed. */
export async function replaceFolder(folder: string, fill: (empty: string) => Promise<void>): Promise<void> {
  if (!isAllowedPath(folder)) throw new Error(t('main.files.destOutside'));
  if (crashHold()) throw new Error(t('main.errnet.hold'));
  const [next, old] = [temporaryFor(folder), temporaryFor(folder)];
  try {
    mkdirSync(next);
    await fill(next);
    if (isThere(folder)) {
      chmodSync(next, statSync(folder).mode & 0o7777);
      noteTakenName(old, folder);
      renameSync(folder, old);
    }
    try {
      renameSync(next, folder);
    } catch (error) {
      if (isThere(old)) renameSync(old, folder);
      throw error;
    }
  } finally {
    for (const left of [next, old]) {
      await removeFolder(left);
      forgetTemporary(left);
    }
  }
}
