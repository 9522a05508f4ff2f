// Exit code 1 is not always a failure: a search found nothing, two files differ, a linter leaves what it can't mend.
import { programCallsOf } from '../../../control-core/commands/program-walk.ts';
import { withoutQuoted } from '../../../control-core/commands/shell-quoting.ts';
import { readArgvRunSignals } from '../../../control-core/commands/verification-run-signals.ts';
import { textOf } from '../../../shared/values.ts';
import type { CommandRequest, CommandRunResult } from './sandbox/job-types.ts';

const COMPARES = /^(?:[efz]?grep|rg|ag|diff|cmp|git (?:grep|diff))$/;
const MENDS = /^--(?:fix|write|autocorrect)/;
/** These say on stderr why they failed. A test run or any other program may say it on stdout, or nowhere. */
const TELLS_FAILURE = /^(?:cd|sed|perl|cp|mv|rm|touch|mkdir|find|cat|tee|echo|printf)$/;
/** So does what these run, but for a script that ends itself. */
const RUNS_SCRIPT = /^(?:python[\d.]*|node|ruby)$/;
const SCRIPT = /^[^-].*\.(?:py|[cm]?[jt]s|rb)$/;
const ENDS_ITSELF = /exit|quit|abort/i;
const ENDS_EARLY = /(?:[;&|{\n]|\bthen)\s*exit\b|\bset -\w*e/;

const lastCallOf = (line: string) => programCallsOf(line)?.at(-1);

/** The text of a script that the command has run, by its name there, behind the folders that the command had gone into. */
type ReadScript = (...path: string[]) => string | undefined;

/** Where the parts have gone by `cd`, each from the one before. */
const foldersOf = (parts: readonly string[]) =>
  parts
    .flatMap((part) => programCallsOf(part) ?? [])
    .flatMap(({ program, rest: [folder = ''] }) => (program === 'cd' ? [folder] : []));

/** `part` is what stands before an `&&`: the shell goes on from there to the last program, or ends with its exit code. */
function tellsFailure(part: string, readScript: ReadScript): boolean {
  const { program = '', rest: [script = ''] = [] } = lastCallOf(part) ?? {};
  if (part.includes('2>')) return false;
  if (!RUNS_SCRIPT.test(program)) return TELLS_FAILURE.test(program);
  const text = SCRIPT.test(script) ? readScript(script) : undefined;
  return text !== undefined && !ENDS_ITSELF.test(text);
}

/** Whether the last program of a command has only answered with it, and none before it may have failed. */
export function answersByExit(
  { executable, argv }: CommandRequest,
  { value }: CommandRunResult,
  readScript: ReadScript,
): boolean {
  const line = [executable, ...argv].join(' ');
  const parts = line.split('&&');
  // Behind a ";" the shell goes on, whatever has failed before it.
  const from = withoutQuoted(line)
    .split('&&')
    .findLastIndex((part) => /[;\n]/.test(part));
  const last = lastCallOf(parts.pop() ?? '');
  if (!last || value?.exitCode !== 1 || ENDS_EARLY.test(line)) return false;
  const isTold = parts.every(
    (part, at) =>
      at < from || tellsFailure(part, (name) => readScript(...foldersOf(parts.slice(0, at + 1)), name)),
  );
  if (!isTold) return false;
  const { program, rest } = last;
  if (COMPARES.test(program === 'git' ? `git ${rest[0]}` : program)) return textOf(value.stderr) === '';
  return rest.some((word) => MENDS.test(word)) && readArgvRunSignals([program, ...rest]).runClass === 'TEST';
}
