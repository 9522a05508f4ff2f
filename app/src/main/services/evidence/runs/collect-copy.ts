/*
 * Compares a project's copy, after a command ran in it, with the baseline from when it was made,
 * and hands new, changed and deleted files to carryOver.
 */
import { dirname, join } from 'node:path';
import { type Collection, carryOver } from './carry-over.ts';
import type { CopiedProject } from './copy-baseline.ts';
import { fileState, inBatches } from './project-files.ts';
import { writtenFiles } from './written-files.ts';

/** What a command changed in its copy, as texts; or the one reason why nothing can be carried over. */
export async function collectCopy(
  copied: CopiedProject,
  attached: readonly string[] = [],
): Promise<Collection> {
  const { root, copy, baseline, hidden, alive } = copied;
  const folders = new Set([...baseline.keys()].flatMap(foldersAbove));
  const found = await writtenFiles(root, copy, hidden, (name) => baseline.has(name) || folders.has(name));
  const present = new Set(found.files);
  const changed = new Set<string>();
  await inBatches(found.files, async (name) => {
    const state = await fileState(join(copy, name));
    // A new file has no baseline entry, so its signature differs from undefined and it counts as
    // changed.
    if (state?.signature !== baseline.get(name)?.clone.signature) changed.add(name);
  });
  return carryOver({
    ...{ project: root, folder: copy, alive, remoded: [], attached },
    ...{ emptyFolders: found.newFolders, special: found.special, dropped: found.dropped },
    files: found.files.filter((name) => changed.has(name)),
    deleted: [...baseline.keys()].filter((name) => !present.has(name)),
    foundAs: (name) => baseline.get(name)?.clone,
    // Here the project's own file is compared, not the clone: a signature other than the
    // baseline's means it changed there meanwhile.
    isOvertaken: async (name) =>
      (await fileState(join(root, name)))?.signature !== baseline.get(name)?.signature,
  });
}

/**
 * Names must be relative, as the recursion ends only at '.': `a/b/c.txt` gives `a/b` and `a`.
 */
function foldersAbove(name: string): string[] {
  const folder = dirname(name);
  return folder === '.' ? [] : [folder, ...foldersAbove(folder)];
}
