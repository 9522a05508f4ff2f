import { codeOf, isMissing } from '../../../shared/errors.ts';
import { parseRecord } from '../../../shared/values.ts';
import { readPlainFile } from '../../core/safe/index.ts';
import { type Seal, writeSealed } from './sealed-write.ts';
import { setAside } from './set-aside.ts';

type StoredRecord = Readonly<Record<string, unknown>>;

interface RecordFileOptions {
  /**
   * What the next write does with a file that can't be read. `setAside` keeps it under another name beside the new one;
   * `replace` is for what the workspace finds out anew by itself.
   */
  readonly damaged: 'setAside' | 'replace';
  readonly mode?: number;
  readonly toText?: (record: object) => string;
  /** Any other record counts as damaged. */
  readonly isKnownShape?: (record: StoredRecord) => boolean;
  /** A file that was changed behind the workspace's back counts as damaged. */
  readonly seal?: Seal | undefined;
  readonly tellDamage?: (error: unknown) => void;
}

/** For a file that people or agents read too. */
export const indented = (record: object): string => JSON.stringify(record, null, 2);

/** The file is not to blame for these, and may be read the next time. */
const PASSING = ['EMFILE', 'ENFILE', 'EIO', 'ENOMEM'];

/**
 * A small file that holds one JSON record and is written whole. A missing or damaged one reads as an empty record, so
 * its owner takes every field for what is safe when it isn't there.
 */
export function recordFile(path: () => string, options: RecordFileOptions) {
  const { damaged, mode, toText = JSON.stringify, isKnownShape, seal, tellDamage } = options;
  /** Not known before the first read. */
  let isDamaged: boolean | undefined;

  function load(isForChange = false): StoredRecord {
    try {
      if (seal?.intact(path()) === false) throw new Error('changed outside the app after the seal check');
      const stored = parseRecord(readPlainFile(path()).toString());
      if (!stored || isKnownShape?.(stored) === false) throw new Error('unknown store shape');
      isDamaged = false;
      return stored;
    } catch (error) {
      if (isForChange && PASSING.includes(codeOf(error))) throw error;
      isDamaged = !isMissing(error);
      if (isDamaged) tellDamage?.(error);
      return {};
    }
  }

  function write(record: object): void {
    if (damaged === 'setAside') {
      if (isDamaged === undefined) load();
      if (isDamaged) setAside(path());
    }
    writeSealed(path(), toText(record), mode, seal);
    isDamaged = false;
  }

  return {
    read: (): StoredRecord => load(),
    /** Throws when the disk doesn't take it. */
    write,
    /** Reads, changes and writes in one step. Throws also while the file can't be read for a passing reason. */
    change: (next: (stored: StoredRecord) => object): void => write(next(load(true))),
  };
}
