// Whoever mends a program tries how it refuses a wrong input, and then it has to end with an error. Whether that was meant only
// the answer tells: "Both are refused now", with the program's own words.
import { recordOf, textOf } from '../../../../shared/values.ts';
import { BROKE_OFF } from './exit-answer.ts';
import { statementsOf } from './run-codes.ts';

/** A program of the project, however it is started: `./target/debug/till price dog`, `npm run till -- price dog`. */
const OWN_PROGRAM =
  /^\s*(?:\w+=\S* |time |timeout \S+ |npx |uv run |bundle exec )*(?:(?:\/\S+\/)?(?:node|tsx|deno|bun|python[\d.]*|ruby|php|java)\b|(?:cargo|go|dotnet|npm|pnpm|yarn|make) run\b|\.{0,2}[\w-]+\/|\.\.?\/)/;
/** What only starts the program says so at its end. */
const LAUNCHER =
  /^(?:npm (?:error|ERR!|warn|notice)|\s*(?:Finished|Running|Compiling) |exit status \d|make: )/;
/** 126 and more: it never ran, or was ended. */
const LAST_OWN_CODE = 125;
/** A check that lists the files with faults refuses nothing, and the answer names them anyway. */
const ONLY_FILE = /^\S*[./]\S+$/;
const TOLD_LENGTH = { least: 8, most: 300 };

/** With what words the program at the end of a line has refused its input: the first and the last that it said. */
export function refusalIn(line: string, value: unknown): readonly string[] {
  const { exitCode, stdout, stderr } = recordOf(value);
  const last = statementsOf(line).findLast(({ text }) => text.trim())?.text ?? '';
  const isEnded = Number(exitCode) > 0 && Number(exitCode) <= LAST_OWN_CODE;
  const said = `${textOf(stdout)}\n${textOf(stderr)}`;
  if (!isEnded || !OWN_PROGRAM.test(last) || BROKE_OFF.test(said)) return [];
  const linesOf = (text: unknown) =>
    textOf(text)
      .split('\n')
      .filter((row) => row.trim() && !LAUNCHER.test(row));
  const errors = linesOf(stderr);
  // A line that prints its errors beside the rest: `node till.js dog 2>&1`.
  const words = errors.length > 0 ? [errors[0], errors.at(-1)] : [linesOf(stdout).at(-1)];
  return [...new Set(words.map((word = '') => word.trim()))].filter(
    (word) => word.length >= TOLD_LENGTH.least && word.length <= TOLD_LENGTH.most && !ONLY_FILE.test(word),
  );
}
