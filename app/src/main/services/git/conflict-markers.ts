import { join } from 'node:path';
import type { Refusal } from '../../../shared/channels/files.ts';
import { gitLine } from '../../../shared/git-line.ts';
import { orElse } from '../../core/attempt.ts';
import { readPlainFile } from '../../core/safe/plain-file.ts';
import { failed, refuse } from './refusals.ts';
import { repoRootOf } from './repo-lock.ts';
import { runGit } from './run-git.ts';

/** A line that begins or ends a conflict. "=======" alone may be a heading's underline. */
const MARKER = /^(?:<{7,}|>{7,})(?:\s|$)/m;

/** The names of the files, each with what the sides of its conflict have of it: 2 lies in the folder, 3 came to it. */
type Sides = ReadonlyMap<string, Readonly<Record<string, string>>>;

/** Of lines such as "mode hash side<tab>name". */
function sidesIn(unmerged: string): Sides {
  const found = new Map<string, Record<string, string>>();
  for (const line of unmerged.split('\0').filter(Boolean)) {
    const [, hash = '', side = ''] = line.split(/[ \t]/, 3);
    const name = line.slice(line.indexOf('\t') + 1);
    found.set(name, { ...found.get(name), [side]: hash });
  }
  return found;
}

const listUnmerged = (root: string) => runGit(['ls-files', '-z', '--unmerged'], root);

/** Staging a file tells git that its conflict is solved, so this comes before any "add" of everything. */
export async function refuseForConflicts(project: string): Promise<Refusal | undefined> {
  // From the root: "add" takes the whole repository, and "ls-files" only the folder it runs in.
  const root = (await repoRootOf(project)) ?? project;
  const unmerged = await listUnmerged(root);
  if (unmerged.code !== 0) return failed(unmerged, 'main.git.statusErr');
  const sides = sidesIn(unmerged.stdout);
  const unmarked = await withoutMarks(root, sides);
  for (const [file, { 2: own, 3: other }] of sides) {
    // One side may have deleted the file or made it a link or a submodule: those hold no markers.
    const text = orElse(() => readPlainFile(join(root, file)).toString('latin1'), '');
    const hasMarks = MARKER.test(text);
    if (!unmarked.includes(file)) {
      if (hasMarks) return refuse('main.git.unsolvedConflict', { file });
    } else if (own && other && (hasMarks || (await hashOf(file, root)) === own)) {
      // As git left it: nobody has chosen yet.
      const line = (...words: string[]) => gitLine(root, ...words, '--', file);
      const keep = (hasMarks ? `${line('checkout', '--ours')} && ` : '') + line('add');
      return refuse('main.git.twoVersions', { file, keep, take: line('checkout', '--theirs') });
    }
  }
  return undefined;
}

const hashOf = async (file: string, root: string): Promise<string> =>
  (await runGit(['hash-object', '--', file], root)).stdout.trim();

/** Such as a photo, or a file that one side deleted: whoever stages them with all others takes one side unseen. */
export const conflictsWithoutMarks = async (root: string): Promise<string[]> =>
  withoutMarks(root, sidesIn((await listUnmerged(root)).stdout));

async function withoutMarks(root: string, sides: Sides): Promise<string[]> {
  const names = [...sides.keys()];
  if (names.length === 0) return names;
  // By a line like "*.svg binary" git marks no text either, and with "merge=lfs" it marks what stands for a photo.
  // It answers with the name, "merge" and the value of each.
  const attributes = (await runGit(['check-attr', '-z', 'merge', '--', ...names], root)).stdout.split('\0');
  const isBinary = (name: string) => orElse(() => readPlainFile(join(root, name)).includes(0), true);
  return names.filter(
    (name, at) =>
      !(sides.get(name)?.[2] && sides.get(name)?.[3]) ||
      ['unset', 'binary', 'lfs'].includes(attributes[3 * at + 2] ?? '') ||
      isBinary(name),
  );
}
