// A script leaves a link where git ignores it, as `out/latest` to the newest report. It is no file that a batch could write.
import { readlinkSync, renameSync, symlinkSync } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { attempt } from '../../../core/attempt.ts';
import { crashHold } from '../../../core/crash-hold.ts';
import { isFolder } from '../../../core/look-up.ts';
import { isSecretFile, isThere, isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { ignoredOf } from '../../evidence/runs/native-run-check.ts';
import { isData, temporaryStem } from '../../files/index.ts';

const isLink = async (path: string): Promise<boolean | null> =>
  lstat(path).then(
    (stat) => stat.isSymbolicLink(),
    () => null,
  );

/** The links that git ignores, but for those that would take a file's place. */
export async function ignoredLinks(
  project: string,
  changes: string,
  names: readonly string[],
): Promise<string[]> {
  const links: string[] = [];
  for (const name of await ignoredOf(project, names))
    if ((await isLink(join(changes, name))) && (await isLink(join(project, name))) !== false)
      links.push(name);
  return links;
}

/**
 * Answers which of them the project has now: only those that stay within it. By others an agent could reach out. Its own
 * `ln` puts no program in a place from which the person runs it.
 */
export async function takeLinks(
  project: string,
  changes: string,
  names: readonly string[],
  isOutput: (name: string) => boolean,
): Promise<string[]> {
  const taken: string[] = [];
  for (const name of names) {
    const path = join(project, name);
    const [folder, to] = [dirname(path), readlinkSync(join(changes, name))];
    const end = resolveSafe(resolve(folder, to));
    const isOpen = isWithin(end, project) && !isSecretFile(end) && resolveSafe(folder) === folder;
    const isPlain = (isFolder(end) || isData(end)) && !/(?:^|\/)\./.test(name);
    if (
      !isOpen ||
      !(isPlain || isOutput(name)) ||
      !isThere(folder) ||
      crashHold() ||
      (await isLink(path)) === false
    )
      continue;
    attempt('[commands] a link stays away', () => {
      const temporary = `${temporaryStem(path)}.tmp`;
      symlinkSync(to, temporary);
      renameSync(temporary, path);
      taken.push(name);
    });
  }
  return taken;
}
