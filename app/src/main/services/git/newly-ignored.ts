// Tables that git ignores since some version stood in the older ones. On the way back they are no obstacle where they are
// as they were then, and on the way forward they stay on the disk.
import { ownTemp, removeFolder } from '../../core/own-temp.ts';
import { restoreNamed } from './moved-out.ts';
import { runGit } from './run-git.ts';

const PORTION = 200;

/** For git a name may be a pattern. */
const LITERALLY = '--literal-pathspecs';

/** `names` are from the repository's root. */
async function* inPortions(
  names: readonly string[],
  root: string,
  env: Record<string, string>,
  ...line: string[]
) {
  for (let at = 0; at < names.length; at += PORTION) {
    const portion = names.slice(at, at + PORTION);
    const { code, stdout } = await runGit([...line, '--', ...portion.map((name) => `./${name}`)], root, env);
    yield { code, stdout, portion };
  }
}

async function namesFrom(portions: ReturnType<typeof inPortions>): Promise<Set<string> | undefined> {
  const names = new Set<string>();
  for await (const { code, stdout } of portions) {
    if (code !== 0) return undefined;
    for (const name of stdout.split('\0').filter(Boolean)) names.add(name);
  }
  return names;
}

/** Those of the files on the disk that are as that version has them. */
export async function filesAsIn(hash: string, root: string, names: readonly string[]): Promise<Set<string>> {
  if (names.length === 0) return new Set();
  const folder = ownTemp('git-index');
  const index = { GIT_INDEX_FILE: `${folder}/index` };
  try {
    if ((await runGit(['read-tree', hash], root, index)).code !== 0) return new Set();
    const known = await namesFrom(inPortions(names, root, index, LITERALLY, 'ls-files', '-z'));
    const differing = await namesFrom(
      inPortions(names, root, index, LITERALLY, 'diff', '-z', '--name-only', '--no-renames'),
    );
    return new Set(differing && [...(known ?? [])].filter((name) => !differing.has(name)));
  } finally {
    await removeFolder(folder);
  }
}

/** Brings back what went from the disk with the step from `before` to the last version, though that one only ignores it. */
export async function keepNewlyIgnored(before: string, root: string): Promise<void> {
  const gone = ['diff', '-z', '--name-only', '--no-renames', '--diff-filter=D', before, 'HEAD'];
  const names = (await runGit(gone, root)).stdout.split('\0').filter(Boolean);
  const ignored: string[] = [];
  // A line for each name, in their order: the file that holds the rule, its line there, and the rule. One with `!` lets in.
  const asked = ['check-ignore', '--no-index', '--verbose', '--non-matching'];
  for await (const { stdout, portion } of inPortions(names, root, {}, ...asked)) {
    const rules = stdout.split('\n');
    ignored.push(...portion.filter((_name, at) => /^[^:]*\.gitignore"?:\d+:(?!!)/.test(rules[at] ?? '')));
  }
  await restoreNamed(ignored, ['--worktree', `--source=${before}`], root);
}
