// What a command sees of git: the project's whole history, which it can't change, and no login.
import { writeFileSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { isExistingFile, isFolder, namesIn } from '../../../core/look-up.ts';
import { disk, isSurelySecret, isThere, redactSecrets, resolveSafe } from '../../../core/safe/index.ts';
import { lstatSync, readFileSync } from '../../../core/safe/patient-fs.ts';
import { BLANK_SETTINGS, blankAttributes } from '../../engines/blank-secrets.ts';
import { trackedSecrets } from '../../engines/project-secrets.ts';
import { closedNames, enabledRoots, isRepository } from '../../files/index.ts';
import { runGit } from '../../git/git.ts';
import type { Shown } from '../sandbox/job-types.ts';

/** These may hold a login: in an address, in a header, or in the program that answers for one. */
const WITH_LOGINS = ['config', 'config.worktree', 'FETCH_HEAD'];
const hasLogins = (path: string): boolean => WITH_LOGINS.includes(basename(path));
const LOGIN_SETTING = /^[ \t]*(?:extraheader|helper|askpass|cookiefile)\b.*(?:\\\n.*)*$/gim;
const LOGIN_IN_ADDRESS = /:\/\/[^/\s@]*@/g;

const withoutLogins = (settings: string): string =>
  redactSecrets(settings.replace(LOGIN_SETTING, '').replace(LOGIN_IN_ADDRESS, '://'));

/** The folder of a repository, or of one work tree of it. Anything else that `.git` may name stays closed. */
const isGitFolder = (folder: string): boolean => isExistingFile(join(folder, 'HEAD'));

/** Those that `.git` stands for: its own, and in a linked work tree also the one that all of them share. */
export function gitFolders(place: string): string[] {
  if (isFolder(place)) return [resolveSafe(place)];
  const named = /^gitdir: (.+)$/m.exec(orElse(() => disk().bytes(place).toString(), ''))?.[1];
  if (!named) return [];
  const own = resolveSafe(resolve(dirname(place), named));
  const shared = orElse(() => disk().bytes(join(own, 'commondir')).toString().trim(), '.');
  return [...new Set([own, resolveSafe(resolve(own, shared))])].filter(isGitFolder);
}

/** Also of the repositories inside the project. The copies without logins are written into `folder`. */
export function gitView(root: string, folder: string): Shown[] {
  const places = ['.git', ...closedNames(root).filter(isRepository)]
    .map((name) => join(root, name))
    .filter((place) => gitFolders(place).length > 0);
  const folders = [...new Set(places.flatMap(gitFolders))];
  const covers = folders
    .flatMap((git) => [git, ...submodules(join(git, 'modules'))])
    .flatMap((git) => namesIn(git).map((name) => join(git, name)))
    .filter((path) => (hasLogins(path) || isSurelySecret(path)) && isExistingFile(path));
  return [
    ...[...new Set([...places, ...folders])].map((path) => ({ from: path, at: path })),
    ...[...new Set(covers)].map((path, index) => {
      const from = join(folder, `git-${index}`);
      writeFileSync(from, hasLogins(path) ? withoutLogins(readFileSync(path, 'utf8')) : '');
      return { from, at: path };
    }),
  ];
}

/** The folders of submodules, which may lie deeper, as `modules/lib/one`. */
function submodules(folder: string): string[] {
  return namesIn(folder).flatMap((name) => {
    const path = join(folder, name);
    if (!lstatSync(path).isDirectory()) return [];
    return isGitFolder(path) ? [path, ...submodules(join(path, 'modules'))] : submodules(path);
  });
}

const SHOWN_SETTINGS = ['user.name', 'user.email', 'core.autocrlf', 'init.defaultbranch'];

/** The files of a home that give git the person's name and their own ignore rules. */
export async function personsGitSettings(): Promise<Record<string, string>> {
  const { stdout } = await runGit(['config', '--global', '--includes', '-z', '--list'], '/');
  const settings = new Map(
    stdout.split('\0').map((entry) => {
      const end = entry.indexOf('\n');
      return [entry.slice(0, end), entry.slice(end + 1)];
    }),
  );
  const shown = {
    ...Object.fromEntries([...settings].filter(([key]) => SHOWN_SETTINGS.includes(key))),
    ...{ ...BLANK_SETTINGS, 'core.excludesFile': '~/.gitignore', 'core.attributesFile': '~/.gitattributes' },
  };
  const lines = Object.entries(shown).map(([key, value]) => {
    const at = key.lastIndexOf('.');
    return `[${key.slice(0, at)}]\n\t${key.slice(at + 1)} = ${JSON.stringify(value)}\n`;
  });
  return {
    '.gitconfig': lines.join(''),
    '.gitignore': await ignoreRules(textOf(settings.get('core.excludesfile'))),
    '.gitattributes': blankAttributes(trackedSecrets(enabledRoots())),
  };
}

async function ignoreRules(named: string): Promise<string> {
  const home = process.env.HOME ?? '';
  const path = named
    ? named.replace(/^~(?=\/)/, home)
    : join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'git/ignore');
  return isThere(path) ? orElse(() => readFileSync(path, 'utf8'), '') : '';
}
