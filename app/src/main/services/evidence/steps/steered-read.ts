// A line that only reads, in a project that makes more of it: its files can be a stranger's, and the agent's own shell has
// the network. The workspace's own command has none, sees no login of git, and runs such a line as it stands.
import { dirname, isAbsolute, join, resolve } from 'node:path';
import {
  beginsWithPattern,
  callsOf,
  canBeSteered,
  runs,
} from '../../../../control-core/commands/steered-reads.ts';
import { readStepEffectSignals } from '../../../../control-core/commands/step-effect-signals.ts';
import { orElse } from '../../../core/attempt.ts';
import { isExistingFile, isFolder, namesIn } from '../../../core/look-up.ts';
import { buildEnv, disk, isWithin, resolveSafe, toAbsolute } from '../../../core/safe/index.ts';
import { withFolders } from '../../access/line-places.ts';
import { openedWords } from '../../access/opened-words.ts';
import { closedNames, enabledRoots, isMadeFile, isMadeKind, isRepository } from '../../files/index.ts';
import { maskedFiles } from '../reads/printed-files.ts';

const GIT_TIMEOUT_MS = 2000;
const GIT_OUTPUT_MAX = 2 ** 28;
const SUBMODULES_MAX = 50;
/** Settings of a repository that name a program which a mere question starts. */
const NAMES_PROGRAM =
  /^(?:core\.(?:fsmonitor|alternaterefscommand)|diff\.external|diff\..*\.(?:command|textconv)|(?:filter|lfs)\..*\.(?:clean|smudge|process|path)|gpg\.(?:.*\.)?program)$/;
/** What a partial clone lacks, git fetches by these. */
const FETCHES =
  /^(?:core\.(?:sshcommand|gitproxy|askpass)|remote\..*\.(?:uploadpack|vcs)|protocol\..*allow|credential\..*helper)$/;
const ASKED = '^(core|diff|filter|lfs|gpg|remote|protocol|credential|http)[.]';
/** `https://ann:password@…` or `https://TOKEN@…`, not `https://ann@…`. */
const LOGIN = /\bhttps?:\/\/(?:[^/\s:@]*:[^/\s@]+|[^/\s@]{20,})@|^\s*extraheader\b/im;
/** Git's files in which the addresses of the remotes stand. A submodule's lie in `.git/modules`. */
const SETTINGS_FILE = /[/\\]\.git[/\\](?:.*[/\\])?(?:config|FETCH_HEAD)/i;
/** A search that goes into hidden folders or stands in `.git`, a pattern for its files, and files that no word names. */
const READS_HIDDEN =
  /(?:grep|diff)(?: .*)? -(?:\w*r|.*recurs)|rg(?: .*)? -(?:\w*[u.]|-hid|-unr)|(?:rg|diff) (?:.*\/)?\.git(?:[\s/]|$)|(?:^|[\s/])\.(?:g(?:i(?:t(?:\/\S*)?)?)?)?[*?[]| -exec|xargs |[\uE000\uE001]/is;
/** Flags of `grep` that take no further word. */
const PLAIN_FLAG = /^(?:-[EFHIchilnorsw]+|--include=.*)$/;
/** A switch, and what `git lfs install --local` writes. */
const OWN_VALUE = /^(?:true|false|git-lfs (?:clean|smudge|filter-process)(?: --skip)?(?: -- %f)?)$/;
/** A folder that only the run itself will tell. */
const UNTOLD = /[*?[{\uE000\uE001]/;

/** For the line at hand: a loop asks the same again and again. */
const answers = new Map<string, readonly string[]>();

function askGit(folder: string, args: readonly string[]): readonly string[] {
  const question = [folder, ...args].join('\0');
  const known = answers.get(question);
  if (known) return known;
  const limits = { timeout: GIT_TIMEOUT_MS, maxBuffer: GIT_OUTPUT_MAX };
  const options = { env: buildEnv(), encoding: 'utf8', ...limits } as const;
  const output = orElse(() => disk().git(folder, ['-c', 'core.fsmonitor=false', ...args], options), '');
  const answer = output.split('\0');
  answers.set(question, answer);
  return answer;
}

/** The person's own settings, which hold in every folder, stay out of it. */
function settingsOf(folder: string): { key: string; value: string }[] {
  const words = askGit(folder, ['config', '-z', '--show-scope', '--get-regexp', ASKED]);
  return words.flatMap((word, at) => {
    const [key = '', value = ''] = word.split('\n');
    return ['local', 'worktree'].includes(words[at - 1] ?? '') ? { key, value } : [];
  });
}

function repositoryNamesProgram(folder: string): boolean {
  const settings = settingsOf(folder);
  const isPartial = settings.some(({ key }) => key.endsWith('.promisor'));
  return settings.some(
    ({ key, value }) =>
      !OWN_VALUE.test(value) && (NAMES_PROGRAM.test(key) || (isPartial && FETCHES.test(key))),
  );
}

const holdsLogin = (folder: string): boolean =>
  settingsOf(folder).some(({ key, value }) => LOGIN.test(value) || key.endsWith('.extraheader'));

/** What `grep -rn TODO src` searches, or nothing when any other word could be a place, too. */
function searchedNames(words: readonly string[]): string[] {
  const [program, ...rest] = openedWords(words);
  const names = rest.filter((word) => !PLAIN_FLAG.test(word));
  return program === 'grep' && !names.some((name) => /^[-~]/.test(name) || UNTOLD.test(name)) ? names : [];
}

/** Whether one of the paths lies around or below the folder. */
function meets(paths: readonly string[], folder: string): boolean {
  const real = resolveSafe(folder);
  return paths.map(resolveSafe).some((path) => isWithin(path, real) || isWithin(real, path));
}

/** In the settings of any repository of the projects that the line reaches, or only of those that it searches. */
function isLoginBelow(reached: readonly string[], searched: readonly string[]): boolean {
  // There lie the settings of the submodules, too.
  const isAll = searched.length === 0 || searched.some((path) => /[/\\]\.git(?:[/\\]|$)/i.test(path));
  return enabledRoots()
    .filter((root) => meets([...reached, ...searched], root))
    .flatMap((root) => ['.git', ...closedNames(root).filter(isRepository)].map((name) => join(root, name)))
    .filter((place) => isAll || meets(searched, place))
    .some((place) =>
      // That of a submodule is a file, which only git follows.
      isExistingFile(place)
        ? holdsLogin(dirname(place))
        : LOGIN.test(orElse(() => disk().bytes(join(place, 'config')).toString(), '')),
    );
}

/** Python takes a module of the folder in which it stands for its own: `json.py`. */
const hasModules = (folder: string): boolean =>
  namesIn(folder).some(
    (name) =>
      /\.(?:pyc?|so)$/.test(name) ||
      namesIn(join(folder, name)).some((inner) => inner.startsWith('__init__.')),
  );

/** There `cargo --version` starts the `cargo` of a folder that the project names. */
const namesToolchain = (folder: string): boolean =>
  ['rust-toolchain', 'rust-toolchain.toml'].some((name) =>
    /\bpath\b/.test(orElse(() => disk().bytes(join(folder, name)).toString(), '')),
  ) ||
  (dirname(folder) !== folder && namesToolchain(dirname(folder)));

const HEAD_BYTES = 16;

/** `identify` starts the program for a drawing, which opens what that names, also where it is called `a.png`. */
const areAllPhotos = (folders: readonly string[], name: string): boolean => {
  const files = folders.flatMap((folder) => maskedFiles(folder, name).map((found) => resolve(folder, found)));
  return files.length > 0 && files.every((file) => isMadeFile(file, disk().head(file, HEAD_BYTES)));
};

/** `git status`, `git describe --dirty` and others ask each submodule by its own settings. */
function submodulesOf(folder: string): string[] {
  const found = [folder];
  for (const place of found) {
    if (found.length > SUBMODULES_MAX) break;
    const links = askGit(place, ['ls-files', '-s', '-z', ':/']).filter((entry) =>
      entry.startsWith('160000 '),
    );
    found.push(...links.map((entry) => join(place, entry.slice(entry.indexOf('\t') + 1))).filter(isFolder));
  }
  return found.slice(1);
}

/** `cwd`: where the line stands. `targets`: where it goes. */
export function isSteeredRead(line: string, cwd: string, targets: readonly string[]): boolean {
  const places = [...new Set([cwd, ...targets])].filter((path) => isAbsolute(path) && isFolder(path));
  answers.clear();
  /** The line goes to a folder that it doesn't name. */
  let isLost = false;
  const isUntold = (word: string) => UNTOLD.test(word) && !isFolder(resolve(cwd, word));

  function meetsHostile(words: readonly string[]): boolean {
    isLost ||= callsOf(words).some(({ program, rest }) => program === 'cd' && rest.some(isUntold));
    const inPlaces = (names: readonly string[]) =>
      places.flatMap((place) => names.map((name) => resolveSafe(toAbsolute(name, place))));
    // Among the targets is where the links lead that it follows.
    const files = [...inPlaces(words), ...targets];
    if (files.some((file) => SETTINGS_FILE.test(file) && holdsLogin(dirname(file)))) return true;
    if (words.includes('-m') && runs(words, /^python/))
      return isLost || places.length === 0 || words.includes('-execdir') || places.some(hasModules);
    if (runs(words, /^(?:cargo|rust(?:c|up|fmt|doc))$/))
      return isLost || places.length === 0 || places.some(namesToolchain);
    if (runs(words, /^identify$/))
      return isLost || !words.filter(isMadeKind).every((name) => areAllPhotos(places, name));
    if (!runs(words, /^git$/)) {
      const opened = openedWords(words);
      return (
        READS_HIDDEN.test([...opened, ...inPlaces(opened)].join(' ')) &&
        isLoginBelow([cwd || '/', ...targets], inPlaces(isLost ? [] : searchedNames(words)))
      );
    }
    const below = words.filter((_, at) => words[at - 1] === '-C');
    if (isLost || places.length === 0 || below.some(isUntold) || words.includes('-execdir')) return true;
    // A later `-C` looks for copies, as in `git diff -C HEAD`.
    const folders = places.flatMap((place) =>
      ['', ...below].map((_, at) => resolve(place, ...below.slice(0, at))),
    );
    if (words.some((word) => ['remote', 'config', '--no-index'].includes(word)) && folders.some(holdsLogin))
      return true;
    const asked = new Set(folders.flatMap((folder) => [folder, ...submodulesOf(folder)]));
    return asked.size > SUBMODULES_MAX || [...asked].some(repositoryNamesProgram);
  }
  const { effectState } = readStepEffectSignals(
    withFolders(line, cwd),
    (words) => canBeSteered(words) || meetsHostile(words),
  );
  return (
    effectState !== 'READ_ONLY' ||
    (beginsWithPattern(line) &&
      (isLost || places.some((place) => namesIn(place).some((name) => name.startsWith('-')))))
  );
}
