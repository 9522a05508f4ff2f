// Exit code 1 is not always a failure: a search found nothing, two files differ, a linter leaves what it can't mend.
import { basename } from 'node:path';
import { programCallsIn } from '../../../../control-core/commands/program-walk.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';

const COMPARES = /^(?:[efz]?grep|rg|ag|which|diff|cmp|git (?:grep|diff))$/;
const MENDS = /^--(?:fix|write|autocorrect)/;

/** What Python and Node print of a script that broke off. */
const BROKE_OFF = /^(?:Traceback \(most recent|Node\.js v\d)/m;

/**
 * "cat: notes: No such file or directory": a program of this call says in stderr why it could not go on. Tests and scripts
 * write there, too, when all is well.
 */
export function tellsError(errors: string, call: readonly string[]): boolean {
  const programs = [basename(call[0] ?? ''), ...programCallsIn(call).map(({ program }) => program)];
  const begins = errors.split('\n').map((line) => basename(line.split(': ', 1)[0] ?? ''));
  return BROKE_OFF.test(errors) || begins.some((name) => programs.includes(name));
}

/** Whether exit code 1 is the answer of this call. */
export function answersByExit(call: readonly string[]): boolean {
  const { program = '', rest = [] } = programCallsIn(call).at(-1) ?? {};
  if (COMPARES.test(program === 'git' ? `git ${rest[0]}` : program)) return true;
  return rest.some((word) => MENDS.test(word)) && readArgvRunSignals([program, ...rest]).runClass === 'TEST';
}
