// An older version may not know yet what git is to ignore. On the way back to it those files would come up as new ones: the
// next step would save them, and the way forward would then take them from the disk. So git goes on passing them over, by the
// repository's own list that goes nowhere else, until a version ignores them again.
import { join } from 'node:path';
import { attempt } from '../../core/attempt.ts';
import { isExistingFile } from '../../core/look-up.ts';
import { isThere } from '../../core/safe/index.ts';
import { mkdirSync, readFileSync } from '../../core/safe/patient-fs.ts';
import { writeFileAtomic } from '../files/index.ts';
import { sharedGitFolderOf } from './git-folder.ts';
import { literalRule } from './left-out.ts';
import { runGit } from './run-git.ts';

const FIRST = '# Ignored by a newer version than this one';
const LAST = '# End of that list';
const LISTED = new RegExp(`\\n${FIRST}\\n[^]*?\\n${LAST}\\n`);

/** Of a folder that git doesn't know at all only the name, with a slash behind it. */
async function unknownIn(root: string, ...which: string[]): Promise<string[]> {
  const unknown = ['ls-files', '-z', '--others', '--directory', '--exclude-standard', ...which];
  return (await runGit(unknown, root)).stdout.split('\0').filter(Boolean);
}

async function passOver(root: string, names: readonly string[]): Promise<void> {
  const git = await sharedGitFolderOf(root);
  if (!git) return;
  attempt('[git] what an older version does not ignore comes up as new', () => {
    const list = join(git, 'info/exclude');
    const old = isThere(list) ? readFileSync(list, 'utf8') : '';
    const rules = names.length > 0 ? `\n${[FIRST, ...names.map(literalRule), LAST].join('\n')}\n` : '';
    const text = old.replace(LISTED, '') + rules;
    if (text === old || (isThere(list) && !isExistingFile(list))) return;
    mkdirSync(join(git, 'info'), { recursive: true });
    writeFileAtomic(list, text);
  });
}

/** `go` leads to another version. */
export async function keepingIgnored<Result>(root: string, go: () => Promise<Result>): Promise<Result> {
  const ignored = await unknownIn(root, '--ignored');
  if (ignored.length === 0) return go();
  // Before the way, and not only after it: a crash may come between.
  await passOver(root, ignored);
  try {
    return await go();
  } finally {
    await passOver(root, []);
    const isIn = (name: string, place: string) =>
      name === place || (place.endsWith('/') && name.startsWith(place));
    const left = (await unknownIn(root)).flatMap((name) =>
      ignored.some((place) => isIn(name, place)) ? name : ignored.filter((place) => isIn(place, name)),
    );
    await passOver(root, left);
  }
}
