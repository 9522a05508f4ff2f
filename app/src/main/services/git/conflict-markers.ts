import { join } from 'node:path';
import type { Refusal } from '../../../shared/channels/files.ts';
import { orElse } from '../../core/attempt.ts';
import { readPlainFile } from '../../core/safe/plain-file.ts';
import { failed, refuse } from './refusals.ts';
import { repoRootOf } from './repo-lock.ts';
import { runGit } from './run-git.ts';

/** A line that begins or ends a conflict. "=======" alone may be a heading's underline. */
const MARKER = /^(?:<{7,}|>{7,})(?:\s|$)/m;

/** Each side of a conflict has a line of its own: "mode hash side<tab>name". */
const nameIn = (line: string): string => line.slice(line.indexOf('\t') + 1);

/** Staging a file tells git that its conflict is solved, so this comes before any "add" of everything. */
export async function refuseForConflicts(project: string): Promise<Refusal | undefined> {
  // From the root: "add" takes the whole repository, and "ls-files" only the folder it runs in.
  const root = (await repoRootOf(project)) ?? project;
  const unmerged = await runGit(['ls-files', '-z', '--unmerged'], root);
  if (unmerged.code !== 0) return failed(unmerged, 'main.git.statusErr');
  const names = unmerged.stdout.split('\0').map(nameIn);
  for (const file of new Set(names.filter(Boolean))) {
    // One side may have deleted the file or made it a link or a submodule: those hold no markers.
    const text = orElse(() => readPlainFile(join(root, file)).toString('latin1'), '');
    if (MARKER.test(text)) return refuse('main.git.unsolvedConflict', { file });
  }
  return undefined;
}

/** Such as a photo, or a file that one side deleted: whoever stages them with all others takes one side unseen. */
export async function conflictsWithoutMarks(root: string): Promise<string[]> {
  const { stdout } = await runGit(['ls-files', '-z', '--unmerged'], root);
  const sides = stdout
    .split('\0')
    .filter((line) => / [23]\t/.test(line))
    .map(nameIn);
  const names = [...new Set(sides)];
  if (names.length === 0) return names;
  // By a line like "*.svg binary" git marks no text either. It answers with the name, "merge" and the value of each.
  const attributes = (await runGit(['check-attr', '-z', 'merge', '--', ...names], root)).stdout.split('\0');
  const isBinary = (name: string) => orElse(() => readPlainFile(join(root, name)).includes(0), true);
  return names.filter(
    (name, at) =>
      sides.indexOf(name) === sides.lastIndexOf(name) ||
      ['unset', 'binary'].includes(attributes[3 * at + 2] ?? '') ||
      isBinary(name),
  );
}
