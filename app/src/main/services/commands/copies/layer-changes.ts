// What a command changed is simply what lies in its layer.
import { lstat } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { isFolder } from '../../../core/look-up.ts';
import { disk, isThere, isWithin } from '../../../core/safe/index.ts';
import { untracked } from '../../engines/project-secrets.ts';
import { carryOver, ignoredOf, writtenFiles } from '../../evidence/runs/native-run-check.ts';
import { lacksSettings } from './built-settings.ts';
import { filesIn, missingIn } from './gone-files.ts';
import { builtBy, comeUnjudged, isCache, mayGoBy, reportsIn } from './ignored-files.ts';
import { ignoredLinks } from './ignored-links.ts';
import { isBuildStore, programsIn } from './kept-build.ts';
import { sortOpen } from './open-files.ts';
import type { Found, Layer } from './open-project.ts';
import { remadeIn } from './remade-files.ts';

const GROUP_WRITES = 0o020n;

const isEmptyFolder = (path: string) => isFolder(path) && disk().list(path).length === 0;
const look = (path: string) => lstat(path, { bigint: true }).catch(() => null);

export async function collectLayer(layer: Layer, alive: () => void): Promise<Found> {
  const { project, changes } = layer.view;
  const leadsToNamed = (name: string) => layer.named.some((path) => isWithin(path, join(project, name)));
  const reports = reportsIn(layer.line).map((place) => resolve(project, place));
  const isReport = (path: string) => reports.some((place) => isWithin(path, place) || isWithin(place, path));
  const isKept = (name: string) =>
    leadsToNamed(name) ||
    ((layer.keepsIgnored === true || isReport(join(project, name))) && !isCache(project, changes, name));
  const written = await writtenFiles(project, changes, layer.hidden, isKept);
  const { newFolders, shared, special, ...found } = written;
  const links = await ignoredLinks(project, changes, special);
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
  const unkept = await ignoredOf(
    project,
    missing.filter((name) => !isKept(name)),
  );
  const deleted = [...new Set([...found.deleted, ...missing.filter((name) => !unkept.has(name))])];
  /** Where a folder was before the one around it moved. */
  const placeBefore = (folder: string) =>
    folder
      .split(sep)
      .flatMap((_, at, names) => (at > 0 ? deleted.map((gone) => join(gone, ...names.slice(at))) : []))
      .find((old) => isThere(join(project, old)));
  // What git ignores or hides stays in the old folder, and only its empty copy would come along.
  const emptyFolders: string[] = [];
  for (const folder of newFolders) {
    const old = placeBefore(folder);
    // `mv docs guide; mkdir -p plans/img`: a copy of `docs/img` would hold its files.
    const isNoCopy = async (of: string) =>
      isEmptyFolder(join(changes, folder)) && (await filesIn(layer, of)).length > 0;
    if (old === undefined || isEmptyFolder(join(project, old)) || (await isNoCopy(old)))
      emptyFolders.push(folder);
  }
  // `mv docs/* guide/`: an empty folder among the files holds nothing that could be lost.
  const movedFolders = deleted.filter(
    (name) =>
      emptyFolders.some((folder) => basename(folder) === basename(name)) &&
      isEmptyFolder(join(project, name)),
  );
  const innerFolders = emptyFolders.flatMap((folder) => placeBefore(folder) ?? []);
  const gone = deleted.filter((name) => !movedFolders.includes(name));
  const goneFiles = (await Promise.all(gone.map((name) => filesOf(layer, name)))).flat();
  const ignored = await ignoredOf(project, [...found.files, ...goneFiles]);
  const { line, ownPrograms = [] } = layer;
  const isBuilt = builtBy(line, ownPrograms);
  const comes = comeUnjudged(changes, line, ownPrograms);
  const isUnjudged = (name: string) => ignored.has(name) && comes(name);
  const open = await sortOpen(
    project,
    changes,
    { files: found.files, deleted: goneFiles },
    (name) => ignored.has(name) && isBuilt(name),
  );
  const lacking = await lacksSettings(
    layer,
    found.files.filter((name) => ignored.has(name) && isBuilt(name)),
    found.files.filter((name) => !ignored.has(name)),
  );
  if (lacking.length > 0 && layer.isOnlyCheck) return collectLayer({ ...layer, keepsIgnored: false }, alive);
  const mayGo = mayGoBy(
    layer.line,
    found.files.filter((name) => ignored.has(name)),
  );
  const isOwnFile = (name: string) => layer.isOwnFile?.(join(project, name), true) === true;
  // The person may count on what was there when they last wrote.
  const isNewest = (name: string) => layer.isOwnFile?.(join(project, name)) === true;
  // To open a file for writing copies it into the layer, with the time of its last change.
  const isOnlyOpened = async (name: string) =>
    ((await look(join(changes, name)))?.mtimeNs ?? started) < started;
  // What the same line has built may be copied like the programs that lie in the project.
  const builds = found.dropped.filter((name) => isBuildStore(project, name));
  const programs = builds.flatMap((name) => programsIn(join(changes, name)).map((own) => join(name, own)));
  const built = [...found.files.filter(isUnjudged), ...programs.filter(isBuilt)];
  let remade: ReturnType<typeof remadeIn> | undefined;
  async function isRemade(name: string): Promise<boolean> {
    remade ??= remadeIn(project, changes, [...ignored], line);
    return (await remade).has(name);
  }
  const carried = await carryOver({
    ...{ ...found, project, folder: changes, alive, emptyFolders },
    attached: [...layer.attached, ...built.map((name) => join(changes, name))],
    special: special.filter((name) => !links.includes(name)),
    dropped: [...found.dropped, ...links],
    files: open.files,
    remoded: remoded.filter((name) => !anew.has(name)),
    movedFolders: [...movedFolders, ...innerFolders],
    deleted: open.deleted,
    unfit: [
      ...open.unfit,
      ...lacking.map((name) => ({ name, why: 'built without its settings, which are closed to agents' })),
    ],
    mayGo: new Set(
      goneFiles.filter(
        (name) => isNewest(name) || (ignored.has(name) && (leadsToNamed(name) || mayGo(name))),
      ),
    ),
    isOwnFile,
    isUnjudged,
    async isOvertaken(name) {
      const path = join(project, name);
      if (await look(path)) return changedSince(path);
      // Git keeps it and the project lacks it: someone has just deleted it.
      return (await changedSince(dirname(path))) && untracked(project, [name]).length === 0;
    },
    isAsGood: async (name) => (await isRemade(name)) || isOnlyOpened(name),
  });
  const changed = new Set('code' in carried ? open.files : carried.changes.map(({ relative }) => relative));
  const unchanged: string[] = [];
  for (const name of open.files)
    if (!changed.has(name) && isThere(join(project, name)) && !(await isOnlyOpened(name)))
      unchanged.push(name);
  const ownFiles = found.files.filter(isOwnFile);
  return { ...carried, links, additions: open.additions, ownFiles, unchanged };
}

/** What comes of a folder that is gone, or its own name when that is nothing. A file is itself. */
async function filesOf(layer: Layer, name: string): Promise<string[]> {
  const names = await filesIn(layer, name);
  const ignored = layer.keepsIgnored ? new Set() : await ignoredOf(layer.view.project, names);
  const kept = names.filter((inner) => !ignored.has(inner));
  return kept.length > 0 ? kept : [name];
}
