// What a command changed is simply what lies in its layer.
import { lstat } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import { isFolder } from '../../../core/look-up.ts';
import { disk, isThere, isWithin } from '../../../core/safe/index.ts';
import { untracked } from '../../engines/project-secrets.ts';
import {
  type Collection,
  carryOver,
  ignoredOf,
  isUnfit,
  writtenFiles,
} from '../../evidence/runs/native-run-check.ts';
import { filesIn, missingIn } from './gone-files.ts';
import { ignoredFiles } from './ignored-files.ts';
import type { Layer } from './open-project.ts';

const GROUP_WRITES = 0o020n;

const isEmptyFolder = (path: string) => isFolder(path) && disk().list(path).length === 0;
const look = (path: string) => lstat(path, { bigint: true }).catch(() => null);

export async function collectLayer(layer: Layer, alive: () => void): Promise<Collection> {
  const { project, changes } = layer.view;
  const named: string[] = [];
  for (const path of layer.named)
    if (!(await isUnfit(join(changes, relative(project, path))))) named.push(path);
  const leadsToNamed = (name: string) => named.some((path) => isWithin(path, join(project, name)));
  const collect = () => writtenFiles(project, changes, layer.hidden, leadsToNamed);
  let written = await collect();
  const { kept, gone: alsoGone, left, settled } = await ignoredFiles(layer, written);
  named.push(...kept.map((name) => join(project, name)));
  if (kept.length > 0) written = await collect();
  const { newFolders, shared, ignored, ...found } = written;
  const started = (await lstat(layer.started, { bigint: true })).ctimeNs;
  const changedSince = async (path: string) => ((await look(path))?.ctimeNs ?? 0n) >= started;
  const remoded: string[] = [];
  for (const name of shared) {
    const [now, before] = [await look(join(changes, name)), await look(join(project, name))];
    // `git archive HEAD~ | tar x` lets the group write in each folder that it fills.
    const isFilled = now?.mtimeNs !== before?.mtimeNs;
    if (((now?.mode ?? 0n) ^ (before?.mode ?? 0n)) & ~(isFilled ? GROUP_WRITES : 0n)) remoded.push(name);
  }
  // `rm -r out; mkdir out` gives it the permissions of today, which nobody meant.
  const anew = await ignoredOf(project, remoded);
  const missing = await missingIn(layer, shared);
  const unkept = await ignoredOf(project, missing);
  const deleted = [...new Set([...found.deleted, ...missing.filter((name) => !unkept.has(name))])];
  /** Where a folder was before the one around it moved. */
  const placeBefore = (folder: string) =>
    folder
      .split(sep)
      .flatMap((_, at, names) => (at > 0 ? deleted.map((gone) => join(gone, ...names.slice(at))) : []))
      .find((old) => isThere(join(project, old)));
  // What git ignores or hides stays in the old folder, and only its empty copy would come along.
  const emptyFolders = newFolders.filter((folder) => {
    const old = placeBefore(folder);
    return old === undefined || isEmptyFolder(join(project, old));
  });
  // `mv docs/* guide/`: an empty folder among the files holds nothing that could be lost.
  const movedFolders = deleted.filter(
    (name) =>
      emptyFolders.some((folder) => basename(folder) === basename(name)) &&
      isEmptyFolder(join(project, name)),
  );
  const innerFolders = emptyFolders.flatMap((folder) => placeBefore(folder) ?? []);
  const gone = deleted.filter((name) => !movedFolders.includes(name));
  const goneFiles = (await Promise.all(gone.map((name) => filesOf(layer, name)))).flat();
  const carried = await carryOver({
    ...{ ...found, project, folder: changes, alive, emptyFolders, attached: layer.attached },
    remoded: remoded.filter((name) => !anew.has(name)),
    movedFolders: [...movedFolders, ...innerFolders],
    deleted: [...goneFiles, ...alsoGone],
    // The plan may name some that git ignores.
    mayGo: new Set([...alsoGone, ...(await ignoredOf(project, goneFiles))]),
    async isOvertaken(name) {
      const path = join(project, name);
      if (await look(path)) return changedSince(path);
      // Git keeps it and the project lacks it: someone has just deleted it.
      return (await changedSince(dirname(path))) && untracked(project, [name]).length === 0;
    },
  });
  const isTold = (name: string) => left.includes(name) || settled.includes(name);
  return { ...carried, left, dropped: carried.dropped.filter((name) => !isTold(name)) };
}

/** What git keeps of a folder that is gone, or its own name when that is nothing. A file is itself. */
async function filesOf(layer: Layer, name: string): Promise<string[]> {
  const names = await filesIn(layer, name);
  const ignored = await ignoredOf(layer.view.project, names);
  const kept = names.filter((inner) => !ignored.has(inner));
  return kept.length > 0 ? kept : [name];
}
