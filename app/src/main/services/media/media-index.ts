// The index of a library folder holds every caption and all lyrics, so one that can't be parsed is never overwritten.
import { dirname } from 'node:path';
import { isNoSpace, messageOf } from '../../../shared/errors.ts';
import { isRecord, recordOf } from '../../../shared/values.ts';
import { warn } from '../../core/log.ts';
import { indented, makeFolders, recordFile, writeDenyReason } from '../files/index.ts';

/** `items` maps a file's name to its entry. Agents can write the file: nothing in it is to be trusted. */
interface MediaIndex<Meta> {
  items: Record<string, Meta | undefined>;
  [other: string]: unknown;
}

const indexFile = (file: string) => recordFile(() => file, { damaged: 'setAside', toText: indented });

const asIndex = <Meta>(stored: Readonly<Record<string, unknown>>): MediaIndex<Meta> => ({
  ...stored,
  items: recordOf(stored.items) as Record<string, Meta>,
});

export const readIndex = <Meta>(file: string): MediaIndex<Meta> => asIndex(indexFile(file).read());

export function entryOf<Meta>(index: MediaIndex<Meta>, name: string): Meta | undefined {
  const entry = index.items[name];
  return isRecord(entry) ? entry : undefined;
}

/**
 * Reads, changes and writes in one step, so two runs lose nothing of each other. False while the disk is full: whoever
 * has made a file tries again then. Another failure only costs the change.
 */
export function changeIndex<Meta>(file: string, change: (index: MediaIndex<Meta>) => void): boolean {
  try {
    if (writeDenyReason(file)) return true;
    makeFolders(dirname(file));
    indexFile(file).change((stored) => {
      const index = asIndex<Meta>(stored);
      change(index);
      return index;
    });
    return true;
  } catch (error) {
    warn('[media] index:', messageOf(error));
    return !isNoSpace(error);
  }
}

export const setEntry = <Meta>(file: string, name: string, meta: Meta): boolean =>
  changeIndex<Meta>(file, ({ items }) => {
    items[name] = meta;
  });
