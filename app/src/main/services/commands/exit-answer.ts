// Exit code 1 is not always a failure: a search found nothing, two files differ, a linter leaves what it can't mend.
import { programCallsIn } from '../../../control-core/commands/program-walk.ts';
import { readArgvRunSignals } from '../../../control-core/commands/verification-run-signals.ts';
import { textOf } from '../../../shared/values.ts';
import type { CommandRequest, CommandRunResult } from './sandbox/job-types.ts';

const COMPARES = /^(?:[efz]?grep|rg|ag|diff|cmp|git (?:grep|diff))$/;
const MENDS = /^--(?:fix|write|autocorrect)/;

/** Whether the last program of a command has only answered with it. What failed before a search says so on stderr. */
export function answersByExit(command: CommandRequest, { value }: CommandRunResult): boolean {
  const last = programCallsIn([command.executable, ...command.argv]).at(-1);
  if (!last || value?.exitCode !== 1) return false;
  const { program, rest } = last;
  if (COMPARES.test(program === 'git' ? `git ${rest[0]}` : program)) return textOf(value.stderr) === '';
  return rest.some((word) => MENDS.test(word)) && readArgvRunSignals([program, ...rest]).runClass === 'TEST';
}
