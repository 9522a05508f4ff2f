import { basename, join } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { isSecretFile, readPlainFile } from '../../../core/safe/index.ts';
import { zipEntries } from '../../../core/zip-entries.ts';
import { fileState, projectFiles } from './project-files.ts';

/**
 * The first file in a ZIP that neither lies in the project nor is among the `written` ones, which come into it with the
 * archive. Without one it holds nothing that nobody has judged.
 */
export async function strangerIn(
  zip: Buffer,
  project: string,
  written: readonly string[],
  alive: () => void,
): Promise<string | undefined> {
  const entries = orElse(() => [...zipEntries(zip)], undefined);
  if (!entries) return 'a damaged entry';
  const names = new Set(entries.map(({ name }) => basename(name)));
  const known = [
    ...(await projectFiles(project)).names.map((name) => join(project, name)),
    ...written,
  ].filter((path) => names.has(basename(path)) && !isSecretFile(path));
  for (const { name, size, read } of entries) {
    alive();
    const bytes = orElse(() => read(size), undefined);
    // Folders, and the files that are closed to commands.
    let isKnown = bytes?.length === 0;
    for (const path of known.filter((each) => basename(each) === basename(name)))
      isKnown ||= (await fileState(path))?.size === size && bytes?.equals(readPlainFile(path)) === true;
    if (!isKnown) return name;
  }
  return undefined;
}
