// To many a look a bad exit code is an answer: the two files differ, there is no such file, nothing is left of the list.
import { programName } from '../../../../control-core/commands/line-scanner.ts';
import { inlineShellScript } from '../../../../control-core/commands/program-walk.ts';
import { shellWord } from '../../../../shared/shell-word.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { isSecretFile } from '../../../core/safe/index.ts';
import { lookSaidNo, looksAtFiles } from './exit-answer.ts';

/** For what the person reads of a step. `said` is all that the line printed, its errors included. */
export function lookWentWell(line: string, exitCode: unknown, said: string): boolean {
  if (exitCode === 2) return onlyMissedSecrets(line, said);
  // `[ -f notes.txt ] && cat notes.txt`
  return (exitCode === 1 && said === '' && looksAtFiles(line)) || lookSaidNo(line, exitCode, said);
}

const SILENCED = /2> ?\/dev\/null$/;
const SEARCH_ERROR = /^(?:grep|rg): /;
const CLOSED_FILE = /^\w+: (.+): Permission denied(?: \(os error 13\))?$/;

/** Of a line that ended with code 2: a search through a whole project meets the `.env` that the workspace keeps closed. */
function onlyMissedSecrets(line: string, output: string): boolean {
  const errors = output.split('\n').filter((row) => SEARCH_ERROR.test(row));
  const isSecret = (error: string) => isSecretFile(CLOSED_FILE.exec(error)?.[1] ?? '');
  return looksAtFiles(line) && (errors.length > 0 ? errors.every(isSecret) : SILENCED.test(line));
}

/** A call of the workspace's own command as one would type it. One in a wrong form has no line. */
export function lineOfCall(call: unknown): string {
  const { executable, argv } = recordOf(call);
  const [program, words] = [textOf(executable), listOf(argv).map(textOf)];
  if (!program) return '';
  return inlineShellScript(programName(program), words) ?? [program, ...words].map(shellWord).join(' ');
}
