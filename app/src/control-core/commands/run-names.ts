// The names by which an answer may speak of a command: `pnpm check` of `cd web && pnpm run check --silent 2>&1 | tail`.
import { isFlag } from './flags.ts';
import { type ProgramCall, programCallsIn, programCallsOf } from './program-walk.ts';
import { subCommandReads } from './proven-readers.ts';
import { readArgvRunSignals } from './verification-run-signals.ts';

const MAX_WORDS = 6;
/** They run nothing of a project. */
const BESIDE =
  /^(?:cd|export|set|source|\.|mkdir|touch|cp|mv|ln|rm|rmdir|chmod|sed|tee|echo|git|gofmt|kill)$/;
/** `go list -m -versions x`: what fails there is the question. */
const ASKS =
  /^(?:go (?:list|doc|env|mod|version)|p?npm (?:view|info|ls|list|why|outdated)|yarn (?:info|why|list)|pip3? (?:show|index|list)|cargo (?:search|tree|metadata))(?: |$)/;

function wordsOf(program: string, rest: readonly string[]): string[] {
  const words = [program, ...rest.filter((word) => !isFlag(word))];
  return (words[1] === 'run' && words.length > 2 ? words.toSpliced(1, 1) : words).slice(0, MAX_WORDS);
}

/** `pytest tests` may be called `pytest`, but `make check` is never just `make`. */
const shortest = ([program = '', ...rest]: readonly string[]): number =>
  rest.length === 0 || (program !== 'make' && readArgvRunSignals([program]).runClass !== 'NONE') ? 1 : 2;

/** `check` of `pnpm check` */
const scriptOf = ([, script = '']: readonly string[]): string[] =>
  /^[a-z][\w:-]*$/.test(script) ? [script] : [];

/** The calls that run something of a project; null when a quote is left open. */
export function projectRunsOf(command: string | readonly string[]): ProgramCall[] | null {
  const calls = typeof command === 'string' ? programCallsOf(command) : programCallsIn(command);
  return (
    calls?.filter(
      ({ program, rest }) =>
        !BESIDE.test(program) &&
        !subCommandReads([program, ...rest]) &&
        !ASKS.test(wordsOf(program, rest).join(' ')),
    ) ?? null
  );
}

/** For each of these calls, its names from the script's to the whole. */
export function runNamesOf(command: string | readonly string[]): string[][] | null {
  const runs = projectRunsOf(command);
  return (
    runs
      ?.map(({ program, rest }) => wordsOf(program, rest))
      .map((words) => [
        ...scriptOf(words),
        ...words.map((_, at) => words.slice(0, at + 1).join(' ')).slice(shortest(words) - 1),
      ]) ?? null
  );
}
