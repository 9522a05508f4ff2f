// An agent must have read what it changes, or its own words could take the place of a text that it never saw: by `sed`, by a
// redirect, or by a program that it writes into the line. What any other program puts out, nobody can read before it ran.
import { basename, normalize, resolve } from 'node:path';
import effects from '../../../data/control/step-effect-words.json' with { type: 'json' };
import verbs from '../../../data/control/step-verb-words.json' with { type: 'json' };
import { withListsWrittenOut } from './brace-lists.ts';
import { isFlag } from './flags.ts';
import { cutLine } from './line-scanner.ts';
import { type ProgramCall, programCallsIn } from './program-walk.ts';
import { subCommandReads } from './proven-readers.ts';
import { readArgvRunSignals } from './verification-run-signals.ts';

/** They write what their line tells them, and nothing of their own. */
const AS_TOLD = new Set([
  ...effects.changing,
  ...effects.destructive,
  ...Object.keys(effects.fileWriters),
  ...verbs.hiddenVerbPrograms,
  ...['git', 'find', 'xargs', 'tar', 'cpio', 'ed', 'ex', 'export', 'set', 'echo', 'printf', 'cat'],
]);
const INTERPRETERS = new Set([...verbs.stdinInterpreters, 'bun', 'tsx', 'ts-node', 'Rscript', 'julia']);
/** PHP's own sign is `-r`, by which Node only loads a file first. */
const INLINE = /^(?:-[a-z]*[ce]|-p|--eval|--print|php -r)$/i;
/** They start the program that stands behind them: `npx rimraf out`, `uv run python -c …` */
const LAUNCHES = /^(?:p?npx|bunx|uvx|(?:p?npm|yarn|bun) (?:exec|dlx|x)|(?:uv|poetry|pipenv) run)$/;
const HERE_DOCUMENT = /<<-?[ \t]*\\?(["']?)([\w.-]+)\1[^\n]*\n(.*?)\n[ \t]*\2[ \t]*(?=\n|$)/gs;
/** Where a line names its files so, it may mean any. */
const ANY_FILE = /\$(?:[\w({]|$)|`|^~|^(?:git|find|xargs|patch|tar|unzip|cpio)$/;
/** So may a program that lists files, or takes a whole folder away. */
const LOOKS_FOR_FILES =
  /rmtree|\brm(?:Sync)?\(|rm_rf?|glob|walk|listdir|scandir|iterdir|readdir|subprocess|child_process|[}'"]\.\w{1,5}['"`]/;
/**
 * `for n in $(seq 40); do cp new.docx $n.docx; done` may mean any. After `for n in 12 13` all names stand in the line, but not
 * those of `letter$n.docx`.
 */
const countsThroughFiles = (line: string): boolean =>
  [...line.matchAll(/([\p{L}\p{N}}]?)\$\{?(\w+)\}?"?\.\w/gu)].some(
    ([, before, name]) => before || !new RegExp(`\\bfor ${name} in [^$\`*?{;\n]+[;\n]`).test(line),
  );
/** What `subprocess` runs may be a script that writes files of its own. */
export const looksForFiles = (line: string): boolean =>
  (LOOKS_FOR_FILES.test(line) && !/subprocess|child_process/.test(line)) ||
  /\w\*|\*\./.test(line) ||
  countsThroughFiles(line);
/** `node -p "require('./dist/cart.js').total()"` runs that file. */
const RUNS_FILE = /\b(?:require|import) ?\( ?(['"`])[^'"`]*\1 ?\)|\b(?:from|import) (['"])[^'"]*\2/g;
/** Nor is a file written by `open('list.csv').read()`, `pd.read_csv('list.csv')` or `readFileSync('list.csv')`. */
const READS_FILE =
  /\bopen\((['"])[^'"]*\1(?:, ?(?:encoding=)?['"](?:r[bt]?|[\w-]{4,})['"])*\)\.read|\bread(?:_\w+|File(?:Sync)?)\((['"])[^'"]*\2/g;
/** The shell's own words, in contrast to a program: `while read name; do echo "$name"; done < names > notes.md` */
const SHELL_WORD = /^(?:for|select|done|case|esac)$/;
/** The name by which a line calls the folder of its project. */
export const PROJECT = '/project';
const LOCK_FILE = /[.-]lock\b/;

/** Whether a word with this folder in front may mean a file at that place. */
function mayStandAt(folder: string, place: string): boolean {
  if (!folder.endsWith('/') || /[*?[{$%]/.test(folder)) return true;
  const told = `/${normalize(folder).replace(/^(?:\.*\/)+/, '')}`;
  return place.endsWith(told) || (folder.startsWith('/') && told.endsWith(place));
}

const placeOf = (path: string) => `/${path.slice(0, -basename(path).length)}`;

const MASK_SIGN = /[*?]|\[[^\]]*\]/;

/** `src/a*.ts` and `src/[a-c]bc.ts` may mean `src/abc.ts`, and `s/4/['Ida']/` no file: only a star stands for several letters. */
function isMaskOf(word: string, path: string): boolean {
  const [name, mask] = [basename(path), basename(word)];
  const pieces = mask.split(MASK_SIGN);
  const [first = '', last = ''] = [pieces[0], pieces.at(-1)];
  const length = pieces.join('').length + pieces.length - 1;
  return (
    pieces.length > 1 &&
    (mask.includes('*') || name.length === length) &&
    name.startsWith(first) &&
    name.endsWith(last) &&
    mayStandAt(word.slice(0, -mask.length), placeOf(path))
  );
}

const PATH_CHARS = 500;

/** Whether a word or a program's text speaks of this very file, and not of another one of that name. */
function speaksOf(text: string, path: string): boolean {
  const name = basename(path);
  for (let at = name ? text.indexOf(name) : -1; at >= 0; at = text.indexOf(name, at + 1)) {
    const before = text.slice(Math.max(0, at - PATH_CHARS), at);
    if (mayStandAt(/[^\s'"`=:,;()<>|&]*$/.exec(before)?.[0] ?? '', placeOf(path))) return true;
  }
  return false;
}

/** A whole folder, and not only something in it. */
function speaksOfFolder(text: string, name: string): boolean {
  const pieces = text.split(name);
  return pieces.some(
    (after, at) => at > 0 && !/[\w-]$/.test(pieces[at - 1] ?? '') && !/^(?:[\w.-]|\/[\w.-])/.test(after),
  );
}

/** A program that lay in no file before this line: the agent has written it for this. */
function isOwnProgram({ program, rest }: ProgramCall, written: readonly string[]): boolean {
  const at = rest.findIndex((word) => !isFlag(word));
  const file = rest[at] ?? '-';
  const isInFile = !/^(?:-$|<)/.test(file) && !written.includes(basename(file));
  const isInline = (word: string) => INLINE.test(word) || INLINE.test(`${program} ${word}`);
  return (
    written.includes(program) ||
    (INTERPRETERS.has(program) && !(isInFile && !rest.slice(0, at).some(isInline)))
  );
}

function startedBy(words: readonly string[]): readonly ProgramCall[] {
  const calls = programCallsIn(words);
  const { program = '', rest = [] } = calls.at(-1) ?? {};
  /** How many of its words belong to the launcher. */
  const own = [program, `${program} ${rest[0]}`].findIndex((name) => LAUNCHES.test(name));
  const at = rest.findIndex((word, place) => place >= own && !isFlag(word));
  return own < 0 || at < 0 ? calls : programCallsIn(rest.slice(at));
}

/** Perl and Ruby also change files themselves, by `-i`. */
export const isAsTold = ({ program, rest }: ProgramCall): boolean =>
  AS_TOLD.has(program) && !(INTERPRETERS.has(program) && !rest.some((word) => /^-\w*i/.test(word)));

const CARRIERS = new Set(['cp', 'mv', 'ln', 'install', 'rsync']);
const isToFile = (words: readonly string[]): boolean =>
  /\.\w+$/.test(words.at(-1) ?? '') && !words.some((word) => /^-\w*[arR]/.test(word));

const namesTargetFirst = (words: readonly string[]): boolean =>
  words.some((word) => /^-(?:\w*t|-target)/.test(word));

/** Into /tmp, and so nothing of the project changes, whatever is copied. */
const isCarriedOut = (words: readonly string[]): boolean =>
  /^\/tmp\/(?!.*\.\.)/.test(words.at(-1) ?? '') && !namesTargetFirst(words);

/** `s/a/b/w notes.md` */
const WRITES_BESIDE = /(?:^|[;{}\n]|[/|#,!@][gpiImM\d]*)\s*[wWe]\s*\S/;

/** Of `sed` the files. What it puts into them is no name, such as `${site.phone}` of a template. */
function withoutScript(words: readonly string[]): readonly string[] {
  const isScript = (at: number) => /^(?:-\w*e|--expression)$/.test(words[at - 1] ?? '');
  const scripts = words.some((_, at) => isScript(at))
    ? words.filter((_, at) => isScript(at))
    : words
        .slice(1)
        .filter((word) => !isFlag(word))
        .slice(0, 1);
  return words.filter((word) => !scripts.includes(word) || WRITES_BESIDE.test(word));
}

/** What a sub-command changes, by its words: into a folder a file is copied under its own name. */
function changedBy(words: readonly string[]): readonly string[] {
  if (/^(?:do|then|else)$/.test(words[0] ?? '')) return changedBy(words.slice(1));
  if (words[0] === 'sed') return withoutScript(words);
  if (/^(?:git mv|tar -?\w*c\w*) /.test(words.join(' '))) return words.slice(1);
  if (!CARRIERS.has(words[0] ?? '')) return words;
  if (words[0] === 'cp' && isCarriedOut(words)) return [];
  if (words[0] !== 'cp' || namesTargetFirst(words))
    return isToFile(words) ? words : [...words, ...words.map((word) => basename(word))];
  const [target = '', ...copied] = words.slice(1).toReversed();
  return [target, ...(isToFile(words) ? [] : copied.map((word) => `${target}/${basename(word)}`))];
}

/** Whether it may bring in a folder from elsewhere, such as /tmp, where nobody judges what an agent writes. */
function carriesIn({ program, rest }: ProgramCall, folder: string): boolean {
  if (!CARRIERS.has(program) || isToFile(rest)) return false;
  const places = rest.filter((word) => !isFlag(word));
  const isTemporary = (word: string) => resolve(folder, word).startsWith('/tmp/');
  if (isCarriedOut(rest.map((word) => (isFlag(word) ? word : resolve(folder, word))))) return false;
  return places.some((word) => isTemporary(word) || (word.startsWith('/') && !word.startsWith(folder)));
}

const isFolder = (word: string): boolean => !/[^./]\.\w+$|\*$/.test(word);

/** The folders into which it puts others with all that lies in them, by name: `cp -r new/. src`. "" is the project's own. */
function filledBy({ program, rest }: ProgramCall, folder: string): string[] {
  const places = rest
    .filter((word) => !isFlag(word))
    .map((word) => (isFolder(word) ? resolve(folder, word) : word));
  const target = places.pop();
  const fills = program !== 'ln' && CARRIERS.has(program) && places.some(isFolder);
  return fills && target && !target.startsWith('/tmp/') ? [target === PROJECT ? '' : basename(target)] : [];
}

/** The names of the programs that a sub-command may run out of /tmp, where all is the agent's. */
const temporaryIn = (words: readonly string[], folder: string): string[] =>
  words
    .filter((word) => /[./]/.test(word) && resolve(folder, word).startsWith('/tmp/'))
    .map((word) => basename(word));

/** What the agent's own words in a line name. Nothing where no other program may have written something beside them. */
function toldBesideProgram(
  line: string,
  made: readonly string[],
  changed: readonly string[],
):
  | { readonly told: readonly string[]; readonly filled: readonly string[]; readonly mayBeAny: boolean }
  | undefined {
  const told: string[] = [];
  const filled: string[] = [];
  const written = [...made];
  /** Those of the agent's programs whose words are not in the line. */
  const unseen = [...made];
  let folder = PROJECT;
  let [mayBeAny, runs, writes] = [false, false, false];
  const parts = cutLine(withListsWrittenOut(line), { strict: false, redirects: 'output', opensGroups: true });
  for (const { words, redirects } of parts ?? []) {
    if (words[0] === 'cd') folder = resolve(folder, words[1] ?? '');
    const temporary = temporaryIn(words, folder).filter((name) => !written.includes(name));
    unseen.push(...temporary);
    written.push(...temporary);
    const calls = SHELL_WORD.test(words[0] ?? '') || subCommandReads(words) ? [] : startedBy(words);
    const isOwn = calls.some((call) => isOwnProgram(call, written));
    const carries = calls.some((call) => carriesIn(call, folder));
    filled.push(...calls.flatMap((call) => filledBy(call, folder)));
    const isProgram = !(isOwn || carries) && calls.length > 0 && !calls.some(isAsTold);
    if (isProgram) {
      runs = true;
      // A test rarely writes.
      writes ||= readArgvRunSignals(words).runClass !== 'TEST';
      continue;
    }
    const targets = redirects.map(({ target }) => target).filter((target) => !/^(?:&|\/dev\/)/.test(target));
    const isNew = (target: string) =>
      !changed.some((path) => resolve(folder, target) === `${PROJECT}/${path}`);
    written.push(...targets.filter(isNew).map((target) => basename(target)));
    const texts = isOwn
      ? [...words, ...[...line.matchAll(HERE_DOCUMENT)].map(([, , , text = '']) => text)]
      : [];
    const named = [...(calls.length > 0 && !isOwn ? changedBy(words) : []), ...targets];
    // To run a program is not to write it.
    const own = texts.filter((text) => !written.includes(basename(text)));
    told.push(...own.map((text) => text.replace(RUNS_FILE, '').replace(READS_FILE, '')), ...named);
    mayBeAny ||=
      named.some((word) => ANY_FILE.test(word)) ||
      carries ||
      texts.some((text) => LOOKS_FOR_FILES.test(text) || unseen.includes(basename(text)));
  }
  return parts && runs && (told.length === 0 || writes) ? { told, filled, mayBeAny } : undefined;
}

/**
 * Tells of the files that a line has changed whether such a program wrote them. A folder's name ends with a slash. `made`: the
 * names of programs that the agent itself has made of late, and whose words are not in the line. `isBuild`: nobody writes it by
 * hand, so it counts as the agent's only where its words name it. `changed`: files that were there before the line. A program
 * among them stays one of the project, whether `sed` or a whole new text has changed it.
 */
export function outputOf(
  line: string,
  made: readonly string[] = [],
  changed: readonly string[] = [],
): (path: string, isBuild?: boolean) => boolean {
  const words = toldBesideProgram(line, made, changed);
  if (!words) return () => false;
  const { told, filled, mayBeAny } = words;
  // `assets/style.css` is not the one in `public`.
  const meant = told.map((word) => changed.find((path) => path === normalize(word)));
  return (path, isBuild = false) => {
    const name = basename(path);
    const speaks = (word: string) => (path.endsWith('/') ? speaksOfFolder(word, name) : speaksOf(word, path));
    const isNamed = told.some((word, at) =>
      meant[at] ? meant[at] === path : speaks(word) || isMaskOf(word, path),
    );
    const isFilled = filled.some((folder) => !folder || `/${path}`.includes(`/${folder}/`));
    return !isNamed && (!(mayBeAny || isFilled) || isBuild || LOCK_FILE.test(name));
  };
}
