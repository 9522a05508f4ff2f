// Which folders a chat has seen listed, and what they held then.
import { basename, dirname } from 'node:path';
import { folderNames, grownNames, sameNames } from './disk-snapshots.ts';
import { outputListsFolder } from './listing-proof.ts';

export function createFolderListings() {
  /** In this turn or an earlier one of the chat. */
  const listed = new Map<string, readonly string[]>();

  /** The names of a listing that nobody has made stale by adding or removing one. An empty folder has none to miss. */
  function fresh(dir: string): readonly string[] | null {
    const names = folderNames(dir);
    return names?.length === 0 || sameNames(listed.get(dir) ?? [], names) ? names : null;
  }

  return {
    fresh,
    /** What is known of a folder before a write there. One that doesn't exist yet is created by that same write. */
    beforeWrite: (dir: string) => fresh(dir) ?? (folderNames(dir) ? null : []),
    note: (dir: string, names: readonly string[]): void => void listed.set(dir, names),
    noteOutput(dir: string, content: unknown, isFileSearch: boolean): boolean {
      const names = folderNames(dir);
      if (!names || typeof content !== 'string') return false;
      if (!outputListsFolder(dir, names, content, isFileSearch)) return false;
      listed.set(dir, names);
      return true;
    },
    noteEntry: (dir: string, entry: string): void =>
      void listed.set(dir, grownNames(listed.get(dir) ?? [], entry)),
    /** Right before this path is taken away. */
    noteRemoval(real: string): void {
      const names = fresh(dirname(real))?.filter((name) => name !== basename(real));
      if (names) listed.set(dirname(real), names);
    },
    all: (): ReadonlyMap<string, readonly string[]> => new Map(listed),
    clear: (): void => listed.clear(),
  };
}
