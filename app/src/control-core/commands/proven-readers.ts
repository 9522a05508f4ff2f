import lists from '../../../data/control/step-effect-words.json' with { type: 'json' };
import { FILE_QUESTIONS } from './file-questions.ts';
import { carriesMark, isFlag, tableOf } from './flags.ts';
import { programName } from './line-scanner.ts';
import { readsThisMachine } from './local-requests.ts';
import { PACKAGE_QUESTIONS } from './package-questions.ts';
import { psShowsEnvironments } from './ps-words.ts';
import { awkReads, jqReads, sqliteReads, streamEditorReads } from './script-readers.ts';
import { ANY_WORDS, isPrinted } from './substitutions.ts';

interface Runner {
  plain: string[];
  value: string[];
  /** The runner's own first bare word may be a duration. */
  leadingNumber: boolean;
  /** The runner adds words from its input to the program's arguments. */
  inputArguments: boolean;
}

/** A sub-command of git that asks or changes, by what follows it. */
interface GitQuestion {
  plain: string[];
  /** With one of these, every further word belongs to the question. */
  listing: string[];
  /** Otherwise a question has no bare word, or one of this form. */
  word?: string;
}

const READING = new Set(lists.reading);
const READING_FIRST_ARGUMENT = tableOf(lists.readingFirstArgument);
const READER_WRITING_FLAGS = tableOf(lists.readerWritingFlags);
const READER_OUTPUT_OPERANDS = tableOf<{ at: number; value: string[] }>(lists.readerOutputOperands);
const VERSION_QUESTIONS = tableOf(lists.versionQuestions);
const GIT_QUESTIONS = tableOf<GitQuestion>(lists.gitQuestions);
const RUNS_NAMED_PROGRAM = tableOf<Runner>(lists.runsNamedProgram);

const MAX_RUNNER_DEPTH = 4;
const KEYWORDS = ['if', 'then', 'elif', 'else', 'fi', 'while', 'until', 'do', 'done', '!'];
/** `base=main`: a name that steers no shell. */
const OWN_VALUE = /^(?!\w*path=)[a-z_]\w*=/;
/** `LC_ALL=C sort`: in which language a program answers. */
const LOCALE = /^(?:LC_[A-Z]+|LANG)=[\w.@-]*$/;
const SYSTEM_PROGRAM = /^\/(?:usr\/)?bin\/[a-z][a-z0-9-]*$/;
// The shell's printf sets a variable with %n, and that variable may be PATH.
const PRINTF_ASSIGNS = /%[^%a-zA-Z]*[hjlLtz]*n/;
const PRINTF_NUMBER = /%[^%a-zA-Z*]*(?:\*|[hjlLtz]*[diouxXaAeEfFgG])/;
const PLAIN_NUMBER = /^[-+]?\d+(?:\.\d+)?$/;

const PARTS_LINE = /^IFS=[^\w$`]{0,3}$/;
/** In `[[ … ]]` the shell works out both sides of these, and `a[$(x)]` would run x. */
const COUNTS = /^-(?:eq|ne|[lg][te]|[vtR])$/;

export const RUNNER_DURATION = /^\d+(?:\.\d+)?[smhd]?$/;

/** Whether one sub-command, given as the words its program is handed, can only look. */
export function subCommandReads(given: readonly string[], depth = 0, fromInput = false): boolean {
  const start = given.findIndex((word) => !KEYWORDS.includes(word) && !LOCALE.test(word));
  // It parts the line itself: `while IFS= read -r name`, `while IFS=, read -r name fee`.
  const isWhole = PARTS_LINE.test(given[start] ?? '') && given[start + 1] === 'read';
  const words = withoutPlace(start < 0 ? [] : given.slice(isWhole ? start + 1 : start));
  const [first, second] = words;
  if (first === undefined || words.every((word) => OWN_VALUE.test(word))) return true;
  if (first === 'read') return words.slice(1).every((word) => /^(?:-r|(?!\w*path$)[a-z_]\w*)$/.test(word));
  const program = programName(first);
  if (!program || (first.includes('/') && !SYSTEM_PROGRAM.test(first))) return false;

  if (program === '[[') return words.at(-1) === ']]' && !words.some((word) => COUNTS.test(word));

  const runner = RUNS_NAMED_PROGRAM.get(program);
  if (runner) {
    // Behind `xargs`, the input can name the program that a second runner starts.
    const named = depth < MAX_RUNNER_DEPTH && !fromInput ? namedProgramWords(words, runner) : null;
    return named !== null && subCommandReads(named, depth + 1, runner.inputArguments);
  }
  const flagsEnd = words.indexOf('--');
  const isLaterPrinted = flagsEnd > 0 && !fromInput && words.findIndex(isPrinted) > flagsEnd;
  // Behind "--" no name is a flag: `sed -n -e 1,80p -- "$f"`.
  if (lists.streamEditors.includes(program) && isLaterPrinted)
    return streamEditorReads(words.slice(0, flagsEnd));
  // Such words could carry a writing flag, an output file or a script.
  const isFormatted = program === 'printf' && !/^-|\uE000/.test(second ?? '');
  if (fromInput || (!isFormatted && words.some((word) => word.includes(ANY_WORDS))))
    return (
      READING.has(program) &&
      !READER_WRITING_FLAGS.has(program) &&
      !READER_OUTPUT_OPERANDS.has(program) &&
      program !== 'ps'
    );

  if (program === 'curl') return readsThisMachine(words);

  // Questions of programs that change something as soon as another word follows.
  const line = [program, ...words.slice(1)].join(' ');
  if (lists.wholeReads.includes(line) || isQuestion(program, words.slice(1))) return true;
  if (program === 'git' && asksGit(second, words.slice(2))) return true;
  // Alone only: with a file after it, `javac -version` compiles.
  if (words.length === 2 && VERSION_QUESTIONS.get(second ?? '')?.includes(program)) return true;
  if (lists.streamEditors.includes(program)) return streamEditorReads(words);
  if (lists.awkPrograms.includes(program)) return awkReads(words);
  if (program === 'sqlite3') return sqliteReads(words);
  if (shellWorksOutAWord(program, words) || (program === 'ps' && psShowsEnvironments(words))) return false;
  if (program === 'jq' && !jqReads(words)) return false;
  const looks =
    READING.has(program) || READING_FIRST_ARGUMENT.get(program)?.includes(second?.toLowerCase() ?? '');
  const own = program === 'find' ? withoutReadingCalls(words, depth) : words;
  return looks === true && !readerWritesByFlag(program, own) && !readerWritesByOperand(program, words);
}

function isQuestion(program: string, words: readonly string[]): boolean {
  const given = words.map((word) => `\0${word}`).join('');
  const forms = [FILE_QUESTIONS.get(program), PACKAGE_QUESTIONS.get(program)];
  return forms.some((form) => form !== undefined && new RegExp(`^(?:${form})$`).test(given));
}

/** `git tag --sort=-v:refname`, `git config user.name`, `git branch --contains HEAD` */
function asksGit(subcommand: string | undefined, words: readonly string[]): boolean {
  const question = GIT_QUESTIONS.get(subcommand ?? '');
  if (!question) return false;
  const { plain, listing, word: form = '^$' } = question;
  const flags = words.filter(isFlag).map((word) => word.replace(/=.*|\d+$/s, ''));
  const bare = words.filter((word) => !isFlag(word)).join(' ');
  return (
    flags.every((flag) => plain.includes(flag) || listing.includes(flag)) &&
    (bare === '' || new RegExp(form).test(bare) || flags.some((flag) => listing.includes(flag)))
  );
}

/** The words of `find` less each call of a program that only looks: `-exec grep -l x {} +`. */
function withoutReadingCalls(words: readonly string[], depth: number): readonly string[] {
  const kept: string[] = [];
  for (let at = 0; at < words.length; at++) {
    const word = words[at] ?? '';
    if (word === '-exec' || word === '-execdir') {
      const end = words.findIndex(
        (other, place) => place > at && (other === ';' || (other === '+' && words[place - 1] === '{}')),
      );
      // With "+" it stands for many files, and some programs write the second.
      const call = words.slice(at + 1, end).map((own) => (own === '{}' && words[end] === '+' ? './*' : own));
      if (end < 0 || depth >= MAX_RUNNER_DEPTH || !subCommandReads(call, depth + 1)) return words;
      at = end;
    } else kept.push(word);
  }
  return kept;
}

/** `git -C repo --no-pager log` looks as much as `git log`; git's other options can name a program. */
function withoutPlace(words: readonly string[]): readonly string[] {
  // It is the same program.
  if (/^python3? -m pip /.test(words.join(' '))) return words.slice(2);
  if (programName(words[0] ?? '') !== 'git') return words;
  let at = 1;
  while (words[at] === '-C' || words[at] === '--no-pager') at += words[at] === '-C' ? 2 : 1;
  return at === 1 ? words : [...words.slice(0, 1), ...words.slice(at)];
}

/** Where zsh expects a number, it calculates: `PATH=0` would set the variable, `a[$(x)]` would run x. */
function shellWorksOutAWord(program: string, words: readonly string[]): boolean {
  if (program === 'test' || program === '[')
    return words.some((word, at) => word === '-t' && !PLAIN_NUMBER.test(words[at + 1] ?? ''));
  if (program !== 'printf') return false;
  const others = words.slice(1).filter((word) => !PLAIN_NUMBER.test(word));
  return (
    words.some((word) => PRINTF_ASSIGNS.test(word)) ||
    (others.length > 1 && words.some((word) => PRINTF_NUMBER.test(word)))
  );
}

/** The program that a runner starts, with its arguments; null behind a flag that the runner doesn't list. */
function namedProgramWords(words: readonly string[], runner: Runner): string[] | null {
  for (let at = 1; at < words.length; at++) {
    const word = words[at] ?? '';
    if (word === '--') return words.slice(at + 1);
    if (!isFlag(word)) return words.slice(runner.leadingNumber && RUNNER_DURATION.test(word) ? at + 1 : at);
    for (let letter = 1; letter < word.length; letter++) {
      const flag = `-${word.charAt(letter)}`;
      if (runner.plain.includes(flag)) continue;
      if (!runner.value.includes(flag)) return null;
      if (letter === word.length - 1) at++;
      break;
    }
  }
  return [];
}

// A flag listed with a capital is compared as written: `git grep -O` starts a pager, `-o` does not.
function readerWritesByFlag(program: string, words: readonly string[]): boolean {
  const flags = words.filter(isFlag);
  // `git log -S'LOCATION'`, `git log -GLOCATION`: the rest of the word is sought. `git grep -G` takes none.
  const valueLetters = program === 'git' ? (words[1] === 'grep' ? 'S' : 'SG') : '';
  return (READER_WRITING_FLAGS.get(program) ?? []).some((mark) =>
    flags.some((word) => carriesMark(/[A-Z]/.test(mark) ? word : word.toLowerCase(), mark, valueLetters)),
  );
}

function readerWritesByOperand(program: string, words: readonly string[]): boolean {
  const rule = READER_OUTPUT_OPERANDS.get(program);
  if (!rule) return false;
  let operands = 0;
  let flagsEnded = false;
  for (let at = 1; at < words.length; at++) {
    const word = words[at] ?? '';
    // `uniq *.txt` over two files writes the second.
    if (/[*?[]/.test(word)) return true;
    if (flagsEnded || !isFlag(word)) {
      operands++;
      flagsEnded = true;
    } else if (word === '--') flagsEnded = true;
    else if (rule.value.includes(word)) at++;
  }
  return operands >= rule.at;
}
