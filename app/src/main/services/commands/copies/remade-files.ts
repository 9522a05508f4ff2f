// What the person's own watcher makes anew whenever somebody saves a source, as `tsc --watch`, `vite build --watch` or `air` do.
// A command that builds, too, writes the same files: that is no conflict, since what the watcher has left there will do.
import { dirname, join, sep } from 'node:path';
import { outputOf } from '../../../../control-core/commands/program-output.ts';
import { disk, isThere } from '../../../core/safe/index.ts';
import { isCode } from '../../evidence/project/project-snapshot-facts.ts';
import { beginsAsProgram, ignoredOf } from '../../evidence/runs/native-run-check.ts';
import { isBuiltKind, isDatabase, isOfficeKind, isTable, isTypedKind } from '../../files/index.ts';

const HEAD_BYTES = 4;

/** With a slash at their ends: git takes `out/` for a folder also where the project lacks it. */
const foldersAbove = (name: string): string[] =>
  dirname(name)
    .split(sep)
    .map((_, at, names) => `${names.slice(0, at + 1).join(sep)}/`);

/**
 * `ignored`: what a command has written where git ignores it, below `changes`. A file that the line itself names is the agent's
 * own work, and no build.
 */
export async function remadeIn(
  project: string,
  changes: string,
  ignored: readonly string[],
  line: string,
): Promise<ReadonlySet<string>> {
  const isOutput = outputOf(line);
  const outputs = ignored.filter((name) => isOutput(name, true));
  const isProgram = (path: string) => isThere(path) && beginsAsProgram(disk().head(path, HEAD_BYTES));
  const isBuild = (name: string) =>
    (isBuiltKind(name) && !isTypedKind(name)) || isCode(name) || isProgram(join(changes, name));
  const builds = new Set(outputs.filter(isBuild));
  // Beside its programs a build has pages, lists of its files and whatever else.
  const folders = await ignoredOf(project, [...new Set(outputs.flatMap(foldersAbove))]);
  const placeOf = (name: string) => foldersAbove(name).find((folder) => folders.has(folder));
  const places = new Set([...builds].flatMap((name) => placeOf(name) ?? []));
  const isWork = (name: string) => isDatabase(name) || isOfficeKind(name) || isTable(name);
  const isBeside = (name: string) => places.has(placeOf(name) ?? '') && !isWork(name);
  return new Set(outputs.filter((name) => builds.has(name) || isBeside(name) || /\.log$/i.test(name)));
}
