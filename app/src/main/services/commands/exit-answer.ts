// Exit code 1 is not always a failure: a search found nothing, two files differ, a linter leaves what it can't mend.
import { programCallsOf } from '../../../control-core/commands/program-walk.ts';
import { withoutQuoted } from '../../../control-core/commands/shell-quoting.ts';
import { readArgvRunSignals } from '../../../control-core/commands/verification-run-signals.ts';
import { textOf } from '../../../shared/values.ts';
import { inOrder } from '../evidence/turn/look-answer.ts';
import type { CommandRequest, CommandRunResult } from './sandbox/job-types.ts';

const COMPARES = /^(?:[efz]?grep|rg|ag|diff|cmp|git (?:grep|diff))$/;
const MENDS = /^--(?:fix|write|autocorrect)/;
/** Programs that write to stderr when they fail. A test run or any other may write to stdout, or nothing. */
const TELLS_FAILURE = /^(?:cd|sed|perl|cp|mv|rm|touch|mkdir|find|cat|tee|echo|printf)$/;
/** They do so, too, unless the script itself chooses the exit code. */
const RUNS_SCRIPT = /^(?:python[\d.]*|node|ruby)$/;
const SCRIPT = /^[^-].*\.(?:py|[cm]?[jt]s|rb)$/;
/** Python's `sys.exit("No such month")` says that on stderr. */
const CHOOSES_EXIT = /(?:exit|quit|abort)(?!\((?:__doc__|[bfru]{0,2}["']))/i;
/** What `diff` prints: it began, so all before it went well. */
const DIFFERENCE = /^(?:\d+(?:,\d+)?[acd]\d|@@ -\d|(?:Binary f|F)iles .* differ$)/m;
/** A line that may end before its last program. */
const ENDS_EARLY = /(?:[;&|{\n]|\bthen)\s*exit\b|\bset -\w*e/;

const lastCallOf = (line: string) => programCallsOf(line)?.at(-1);

/** Reads a script that the command has run: the folders into which the command had gone, then the script's name. */
type ReadScript = (...path: string[]) => string | undefined;

/** The folders into which these parts have gone, one after the other: `cd app && cd src`. */
const foldersOf = (parts: readonly string[]) =>
  parts
    .flatMap((part) => programCallsOf(part) ?? [])
    .flatMap(({ program, rest: [folder = ''] }) => (program === 'cd' ? [folder] : []));

/** Whether stderr would hold something if this part, which stands before an `&&`, had ended the line by its failure. */
function tellsFailure(part: string, readScript: ReadScript): boolean {
  const { program = '', rest: [script = ''] = [] } = lastCallOf(part) ?? {};
  if (part.includes('2>')) return false;
  if (!RUNS_SCRIPT.test(program)) return TELLS_FAILURE.test(program);
  const text = SCRIPT.test(script) ? readScript(script) : undefined;
  return text !== undefined && !CHOOSES_EXIT.test(text);
}

/** Whether exit code 1 is the answer of a command's last program, and not the failure of one before it. */
export function answersByExit(
  { executable, argv }: CommandRequest,
  { value }: CommandRunResult,
  readScript: ReadScript,
): boolean {
  const line = inOrder([executable, ...argv].join(' '));
  const parts = line.split('&&');
  // Behind a ";" the shell goes on, whatever has failed before it: only the parts from there on could have ended the line.
  const from = withoutQuoted(line)
    .split('&&')
    .findLastIndex((part) => /[;\n]/.test(part));
  const last = lastCallOf(parts.pop() ?? '');
  if (!last || value?.exitCode !== 1 || ENDS_EARLY.test(line)) return false;
  const hasCompared = last.program === 'diff' && DIFFERENCE.test(textOf(value.stdout));
  const isTold = parts.every(
    (part, at) =>
      hasCompared ||
      at < from ||
      tellsFailure(part, (name) => readScript(...foldersOf(parts.slice(0, at + 1)), name)),
  );
  if (!isTold) return false;
  const { program, rest } = last;
  if (COMPARES.test(program === 'git' ? `git ${rest[0]}` : program)) return textOf(value.stderr) === '';
  return rest.some((word) => MENDS.test(word)) && readArgvRunSignals([program, ...rest]).runClass === 'TEST';
}
