// The names by which an answer may speak of a command: `pnpm check` of `cd web && pnpm run check --silent 2>&1 | tail`.
import { isFlag } from './flags.ts';
import { programCallsIn, programCallsOf } from './program-walk.ts';
import { subCommandReads } from './proven-readers.ts';
import { readArgvRunSignals } from './verification-run-signals.ts';

const MAX_WORDS = 6;
/** They run nothing of a project. */
const BESIDE = new Set(
  'cd export set source . mkdir touch cp mv ln rm rmdir chmod sed tee echo git gofmt goimports prettier curl kill'.split(
    ' ',
  ),
);

function wordsOf(program: string, rest: readonly string[]): string[] {
  const words = [program, ...rest.filter((word) => !isFlag(word))];
  return (words[1] === 'run' && words.length > 2 ? words.toSpliced(1, 1) : words).slice(0, MAX_WORDS);
}

/** `pytest tests` may be called `pytest`, but `make check` is never just `make`. */
const shortest = ([program = '', ...rest]: readonly string[]): number =>
  rest.length === 0 || (program !== 'make' && readArgvRunSignals([program]).runClass !== 'NONE') ? 1 : 2;

/** For each call that runs something, its names from the shortest to the whole; null when a quote is left open. */
export function runNamesOf(command: string | readonly string[]): string[][] | null {
  const calls = typeof command === 'string' ? programCallsOf(command) : programCallsIn(command);
  if (!calls) return null;
  return calls
    .filter(({ program, rest }) => !BESIDE.has(program) && !subCommandReads([program, ...rest]))
    .map(({ program, rest }) => wordsOf(program, rest))
    .map((words) => words.map((_, at) => words.slice(0, at + 1).join(' ')).slice(shortest(words) - 1));
}
