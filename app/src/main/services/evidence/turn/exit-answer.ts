// Exit code 1 is not always a failure: a search found nothing, two files differ, a linter leaves what it can't mend.
import { programCallsIn } from '../../../../control-core/commands/program-walk.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';

const COMPARES = /^(?:[efz]?grep|rg|ag|which|diff|cmp|git (?:grep|diff))$/;
const MENDS = /^--(?:fix|write|autocorrect)/;

/** Whether exit code 1 is the answer of this call. `errors`: what its line wrote to stderr. */
export function answersByExit(call: readonly string[], errors = ''): boolean {
  const { program = '', rest = [] } = programCallsIn(call).at(-1) ?? {};
  if (COMPARES.test(program === 'git' ? `git ${rest[0]}` : program)) return errors === '';
  return rest.some((word) => MENDS.test(word)) && readArgvRunSignals([program, ...rest]).runClass === 'TEST';
}
