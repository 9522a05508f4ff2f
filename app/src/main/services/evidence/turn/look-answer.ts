// To many a look exit code 1 is the answer "no": the two files differ, there is no such file, nothing is left of the list.
import { programName } from '../../../../control-core/commands/line-scanner.ts';
import { inlineShellScript } from '../../../../control-core/commands/program-walk.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { effectOf } from '../../task-policy/run-kind.ts';

/** One comparison and nothing else: what it prints is the difference. For an error it has another code. */
const COMPARISON = /^ *(?:diff|cmp|git diff) [^;&|<>\n]*$/;
/** Whoever asks a server wants to know whether it works. */
const ASKS_SERVER = /\bcurl\b/;

/** For what the person reads of a step. `said` is all that the line printed, its errors included. */
export const lookSaidNo = (line: string, exitCode: unknown, said: string): boolean =>
  exitCode === 1 &&
  (said === '' || COMPARISON.test(line)) &&
  !ASKS_SERVER.test(line) &&
  effectOf(line) === 'READ_ONLY';

/** A call of the workspace's own command as one would type it. */
export function lineOfCall(call: unknown): string {
  const { executable, argv } = recordOf(call);
  const [program, words] = [textOf(executable), listOf(argv).map(textOf)];
  return inlineShellScript(programName(program), words) ?? [program, ...words].join(' ');
}
