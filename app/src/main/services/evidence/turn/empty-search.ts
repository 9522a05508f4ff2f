// A search that finds nothing ends with exit code 1. After a rename, that is the good answer.
import { programName, scanArguments } from '../../../../control-core/commands/line-scanner.ts';
import { inlineShellScript } from '../../../../control-core/commands/program-walk.ts';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { isSecretFile } from '../../../core/safe/index.ts';

/** These end with another code when they could not search. */
const SEARCHES = /^ *(?:[ef]?grep|rg|git grep) /;
const INTO_FOLDER = /^cd [^\s;&|<>]+ *&& */;
/** Before a pipe, it would hide that a search failed. */
const SILENCED_AT_END = /2>(?: ?\/dev\/null|&1)$/;
const MORE_THAN_WORDS = /[;&<>\n]/;
/** `grep -c` counts what it doesn't find, file by file. */
const NONE = /^(?:(?:.*:)?0)?$/;

/** Whether a shell line is a search and nothing else, as in `cd web && rg a | grep -v b`. */
function isOnlySearch(line: string): boolean {
  if (scanArguments(line) === null) return false;
  const search = withoutQuoted(line.trim()).replace(INTO_FOLDER, '').replace(SILENCED_AT_END, '');
  return search.split('|').every((part) => SEARCHES.test(part) && !MORE_THAN_WORDS.test(part));
}

/** Of a line that ran in an agent's own shell; `output` holds its errors, too. */
export const lineFoundNothing = (line: string, exitCode: unknown, output: unknown): boolean =>
  exitCode === 1 &&
  textOf(output)
    .split('\n')
    .every((row) => NONE.test(row)) &&
  isOnlySearch(line);

const SILENCED = /2> ?\/dev\/null$/;
const SEARCH_ERROR = /^(?:grep|rg): /;
const CLOSED_FILE = /^\w+: (.+): Permission denied(?: \(os error 13\))?$/;

/** Of a line that ended with code 2: a search through a whole project meets the `.env` that the workspace keeps closed. */
export function onlyMissedSecrets(line: string, output: string): boolean {
  if (!isOnlySearch(line)) return false;
  const errors = output.split('\n').filter((row) => SEARCH_ERROR.test(row));
  const isSecret = (error: string) => isSecretFile(CLOSED_FILE.exec(error)?.[1] ?? '');
  return errors.length > 0 ? errors.every(isSecret) : SILENCED.test(line);
}

/** Of a call of the workspace's own command; `value` is that of its answer. */
export function callFoundNothing(call: unknown, value: unknown): boolean {
  const { exitCode, stderr } = recordOf(value);
  if (exitCode !== 1 || textOf(stderr) !== '') return false;
  const { executable, argv } = recordOf(call);
  const [program, words] = [textOf(executable), listOf(argv).map(textOf)];
  const line = inlineShellScript(programName(program), words);
  return line ? isOnlySearch(line) : SEARCHES.test([program, ...words].join(' '));
}
