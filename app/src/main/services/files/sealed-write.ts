import { isNoSpace } from '../../../shared/errors.ts';
import { type CommitReceipt, writeFileAtomic } from './atomic-write.ts';

/** The seal over the protection settings: it tells a file that was changed behind the workspace's back. */
export interface Seal {
  readonly intact: (file: string) => boolean;
  /** `coming`: where the new content lies that the file is about to get. Answers why it failed. */
  readonly stamp: (file: string, coming?: string) => unknown;
  /** The seal of before the last stamp holds again: that content did not come. */
  readonly takeBack?: () => void;
}

/**
 * The seal goes first. When a full disk doesn't take it the file stays as it was: changed alone, it would look at the
 * next start like somebody else's work.
 */
export function writeSealed(file: string, text: string, mode?: number, seal?: Seal): void {
  let isSealed = false;
  const sealFirst = ({ temporaryPath }: CommitReceipt) => {
    const unsealed = seal?.stamp(file, temporaryPath);
    if (isNoSpace(unsealed)) throw unsealed;
    isSealed = true;
    return true;
  };
  try {
    writeFileAtomic(file, text, { mode, ...(seal && { beforeCommit: sealFirst }) });
  } catch (error) {
    // Another program may hold the old file open.
    if (isSealed && !seal?.intact(file)) seal?.takeBack?.();
    throw error;
  }
}
