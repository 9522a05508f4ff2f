// To many a look a bad exit code is an answer: the two files differ, there is no such file, nothing is left of the list.
import { programName } from '../../../../control-core/commands/line-scanner.ts';
import { inlineShellScript } from '../../../../control-core/commands/program-walk.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { effectOf } from '../../task-policy/run-kind.ts';
import { onlyMissedSecrets } from './empty-search.ts';

/** The line ends with a comparison: what that prints is the difference. For an error it has another code. */
const COMPARISON = /(?:^|[;\n]) *(?:diff|cmp|git diff) [^;&|<>\n]*$/;
/** `diff <(sort a) <(sort b)` */
export const READ_FROM = /<\(([^()]*)\)/g;
/** Whoever asks a server wants to know whether it works. */
const ASKS_SERVER = /\bcurl\b/;

/** `diff <(sort a) <(sort b)` with what it compares in front: `sort a; sort b; diff - -`. */
const inOrder = (line: string): string =>
  [...[...line.matchAll(READ_FROM)].map(([, part]) => part), line.replace(READ_FROM, '-')].join('; ');

/** For what the person reads of a step. `said` is all that the line printed, its errors included. */
export function lookWentWell(asked: string, exitCode: unknown, said: string): boolean {
  if (exitCode === 2) return onlyMissedSecrets(asked, said);
  if (exitCode !== 1) return false;
  const line = inOrder(asked);
  return (said === '' || COMPARISON.test(line)) && !ASKS_SERVER.test(line) && effectOf(line) === 'READ_ONLY';
}

/** A call of the workspace's own command as one would type it. */
export function lineOfCall(call: unknown): string {
  const { executable, argv } = recordOf(call);
  const [program, words] = [textOf(executable), listOf(argv).map(textOf)];
  return inlineShellScript(programName(program), words) ?? [program, ...words].join(' ');
}
