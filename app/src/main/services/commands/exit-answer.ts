// Exit code 1 is not always a failure: a search found nothing, two files differ, a linter leaves what it can't mend.
import { programCallsOf } from '../../../control-core/commands/program-walk.ts';
import { readArgvRunSignals } from '../../../control-core/commands/verification-run-signals.ts';
import { textOf } from '../../../shared/values.ts';
import type { CommandRequest, CommandRunResult } from './sandbox/job-types.ts';

const COMPARES = /^(?:[efz]?grep|rg|ag|diff|cmp|git (?:grep|diff))$/;
const MENDS = /^--(?:fix|write|autocorrect)/;
/** These say on stderr why they failed. A script or a test run may say it on stdout, or nowhere. */
const TELLS_FAILURE = /^(?:cd|sed|perl|cp|mv|mkdir|find|cat|tee|echo|printf)$/;
const ENDS_EARLY = /(?:[;&|{\n]|\bthen)\s*exit\b|\bset -\w*e/;

const lastCallOf = (line: string) => programCallsOf(line)?.at(-1);

/** Whether the last program of a command has only answered with it, and none before it may have failed. */
export function answersByExit({ executable, argv }: CommandRequest, { value }: CommandRunResult): boolean {
  const line = [executable, ...argv].join(' ');
  const parts = line.split('&&');
  const last = lastCallOf(parts.pop() ?? '');
  if (!last || value?.exitCode !== 1 || ENDS_EARLY.test(line)) return false;
  if (!parts.every((part) => TELLS_FAILURE.test(lastCallOf(part)?.program ?? '') && !part.includes('2>')))
    return false;
  const { program, rest } = last;
  if (COMPARES.test(program === 'git' ? `git ${rest[0]}` : program)) return textOf(value.stderr) === '';
  return rest.some((word) => MENDS.test(word)) && readArgvRunSignals([program, ...rest]).runClass === 'TEST';
}
