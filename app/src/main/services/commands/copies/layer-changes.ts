// What a command changed is simply what lies in its layer.
import { lstat, readdir } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import { isFolder } from '../../../core/look-up.ts';
import { disk, isThere, isWithin } from '../../../core/safe/index.ts';
import { untracked } from '../../engines/project-secrets.ts';
import {
  type Collection,
  carryOver,
  haveSameBytes,
  ignoredOf,
  isUnfit,
  projectFiles,
  writtenFiles,
} from '../../evidence/runs/native-run-check.ts';
import {
  hasSkippedSegment,
  isData,
  isMadeKind,
  JUDGED_MAX_BYTES,
  MADE_MAX_BYTES,
} from '../../files/index.ts';
import type { ProjectView } from '../sandbox/job-types.ts';
import { lookThrough } from './look-through.ts';

export interface Layer {
  readonly view: ProjectView;
  /** A file that was made right before the command began. */
  readonly started: string;
  readonly hidden: ReadonlySet<string>;
  readonly named: readonly string[];
  readonly attached: readonly string[];
  readonly keepsResults?: boolean | undefined;
}

/** More of them are a cache, and would hold up whatever else the command has changed. */
const RESULTS_MAX = { files: 40, bytes: MADE_MAX_BYTES };
const TEXTS = /\.(?:[ct]sv|html?|md|svg|txt)$/i;
/** A page without its new script would no longer work, nor a Go project whose `vendor` has only the list of its libraries. */
const OF_A_BUILD = /\.(?:[cm]?js|css|map|pyc|class|o|go|rs|php|rb)$|pyvenv\.cfg$/i;

const isResult = (file: string) => isMadeKind(file) || TEXTS.test(file);
const isServiceName = (name: string) =>
  hasSkippedSegment(name) || name.split('/').some((part) => part.startsWith('.'));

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
  const results = await resultsIn(layer, written.dropped);
  const kept = [
    ...results.kept,
    ...(layer.keepsResults ? await movesIn(layer.view, written, results.kept) : []),
  ];
  named.push(...kept);
  if (kept.length > 0) written = await collect();
  const { newFolders, shared, ...found } = written;
  // Of a folder alone nobody would learn that the new readings are missing.
  found.dropped.push(...results.left);
  const started = (await lstat(layer.started, { bigint: true })).ctimeNs;
  const changedSince = async (path: string) => ((await look(path))?.ctimeNs ?? 0n) >= started;
  const remoded: string[] = [];
  for (const name of shared) {
    const [now, before] = [await look(join(changes, name)), await look(join(project, name))];
    // `git archive HEAD~ | tar x` lets the group write in each folder that it fills.
    const isFilled = now?.mtimeNs !== before?.mtimeNs;
    if (((now?.mode ?? 0n) ^ (before?.mode ?? 0n)) & ~(isFilled ? GROUP_WRITES : 0n)) remoded.push(name);
  }
  const deleted = [...new Set([...found.deleted, ...(await missingIn(layer, shared))])];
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
  return carryOver({
    ...{ ...found, project, folder: changes, alive, remoded, emptyFolders, attached: layer.attached },
    movedFolders: [...movedFolders, ...innerFolders],
    deleted: (await Promise.all(gone.map((name) => filesOf(layer, name)))).flat(),
    async isOvertaken(name) {
      const path = join(project, name);
      if (await look(path)) return changedSince(path);
      // Git keeps it and the project lacks it: someone has just deleted it.
      return (await changedSince(dirname(path))) && untracked(project, [name]).length === 0;
    },
  });
}

/** What a script draws or writes for the person, and what they have sent along to be kept, in places that git ignores. */
async function resultsIn(layer: Layer, dropped: readonly string[]) {
  const { project, changes } = layer.view;
  const sizeOf = (path: string) => disk().stat(path)?.size ?? 0;
  async function isSent(file: string): Promise<boolean> {
    const path = join(changes, file);
    const same = layer.attached.filter((sent) => sizeOf(sent) > 0 && sizeOf(sent) === sizeOf(path));
    return (await Promise.all(same.map((sent) => haveSameBytes(sent, path)))).includes(true);
  }
  const found: string[] = [];
  for (const name of layer.keepsResults ? dropped.filter((each) => !isServiceName(each)) : []) {
    const inner = name.endsWith('/') ? (await projectFiles(join(changes, name))).names : [''];
    const isBuilt = inner.some((file) => OF_A_BUILD.test(file));
    for (const file of inner.map((each) => join(name, each)))
      if ((!isBuilt && isResult(file)) || (await isSent(file))) found.push(file);
  }
  const [kept, left]: [string[], string[]] = [[], []];
  if (found.length > RESULTS_MAX.files) return { kept, left };
  let bytes = 0;
  for (const file of found) {
    const path = join(changes, file);
    bytes += Math.max(sizeOf(path), sizeOf(join(project, file)));
    const isTooLong = sizeOf(path) > JUDGED_MAX_BYTES && !isMadeKind(file) && !isData(file);
    const isKept = (!isTooLong && !(await isUnfit(path))) || (await isSent(file));
    if (isKept) kept.push(join(project, file));
    else left.push(file);
  }
  const isTooMuch = bytes > RESULTS_MAX.bytes;
  return {
    kept: isTooMuch ? [] : kept,
    left: (isTooMuch ? found : left).filter((file) => !dropped.includes(file)),
  };
}

/**
 * Both places of each file that was moved out of a folder that git ignores, or within one. Not where something else that
 * was written there stays away: a build may give its script a new name, and the old page would lack it.
 */
async function movesIn(
  { project, changes }: ProjectView,
  written: Awaited<ReturnType<typeof writtenFiles>>,
  results: readonly string[],
) {
  const made = written.files.map((name) => join(project, name));
  const gone = written.stayed.map((name) => join(project, name));
  const madeInside: string[] = [];
  const folders = written.dropped.filter((name) => name.endsWith('/') && !isServiceName(name));
  for (const folder of folders)
    for (const entry of await readdir(join(changes, folder), { recursive: true, withFileTypes: true })) {
      const path = join(project, relative(changes, join(entry.parentPath, entry.name)));
      if (entry.isCharacterDevice()) gone.push(path);
      else if (entry.isFile()) madeInside.push(path);
    }
  if (gone.length === 0 || gone.length > RESULTS_MAX.files) return [];
  const writtenAt = (path: string) => join(changes, relative(project, path));
  const sizeOf = (path: string) => disk().stat(path)?.size ?? 0;
  const sizes = new Map([...made, ...madeInside].map((path) => [path, sizeOf(writtenAt(path))]));
  const placeOf = new Map<string, string>();
  for (const old of gone) {
    const size = isFolder(old) ? 0 : sizeOf(old);
    const alike = size > 0 ? [...sizes].filter(([path, each]) => each === size && !placeOf.has(path)) : [];
    for (const [path] of alike)
      if (!isThere(path) && (await haveSameBytes(writtenAt(path), old))) {
        placeOf.set(path, old);
        break;
      }
  }
  const left = madeInside.filter((path) => !placeOf.has(path) && !results.includes(path));
  const built = folders
    .map((folder) => join(project, folder))
    .filter((folder) => left.some((path) => isWithin(path, folder)));
  return [...placeOf]
    .filter((move) => !move.some((path) => built.some((folder) => isWithin(path, folder))))
    .flat();
}

/** What git keeps of a folder that is gone, or its own name when that is nothing. A file is itself. */
async function filesOf({ view: { project }, hidden }: Layer, name: string): Promise<string[]> {
  if (!isFolder(join(project, name))) return [name];
  const { names } = await projectFiles(join(project, name));
  const seen = names.map((inner) => join(name, inner)).filter((inner) => !hidden.has(inner));
  const ignored = await ignoredOf(project, seen);
  const kept = seen.filter((inner) => !ignored.has(inner));
  return kept.length > 0 ? kept : [name];
}

/**
 * A folder that was removed and made anew hides all that the project has in it, and only the kernel can tell: it shows
 * the project once more, as the command left it.
 */
async function missingIn({ view, hidden }: Layer, folders: readonly string[]): Promise<string[]> {
  if (folders.length === 0) return [];
  const named = folders.map((name) => `./${name}`);
  const find = ['find', ...named, '-mindepth', '1', '-maxdepth', '1', '-print0'];
  const left = new Set(
    (await lookThrough(view, find, true)).split('\0').map((name) => name.slice('./'.length)),
  );
  const before = await Promise.all(
    folders.map(async (folder) =>
      (await readdir(join(view.project, folder)).catch(() => [])).map((name) => join(folder, name)),
    ),
  );
  const missing = before
    .flat()
    .filter((name) => !left.has(name) && !hidden.has(name) && !hasSkippedSegment(name));
  const ignored = await ignoredOf(view.project, missing);
  return missing.filter((name) => !ignored.has(name));
}
