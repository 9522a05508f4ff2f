// What of a shell line is work whose end the shell has to note: a script of the project, a move of its files or an upload.
import { isAbsolute, resolve } from 'node:path';
import { isFlag } from '../../../../control-core/commands/flags.ts';
import { type ProgramCall, programCallsIn } from '../../../../control-core/commands/program-walk.ts';
import { subCommandReads } from '../../../../control-core/commands/proven-readers.ts';
import { scanLooseSegments } from '../../../../control-core/commands/step-effect-report.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { isThere } from '../../../core/safe/index.ts';
import { effectOf, lineOf } from '../../task-policy/run-kind.ts';

const INTERPRETER = /^(?:python[\d.]*|node|(?:ba|da|z)?sh|ruby|perl|php|Rscript)$/;
/** `bash -n release.sh` */
const ONLY_CHECKS = /^(?:(?:ba|da|z)?sh -n|(?:node|perl|ruby) (?:-w?c|--check)|php -l) /;
const SCRIPT = /\.(?:py|sh|[cm]?[jt]s|rb|pl|php|r)$/i;

/**
 * `./sum.sh` is the script that `cd tools && bash -e ../sum.sh` runs, and `python3 -m tools.sum` runs `tools/sum.py`. Nothing
 * for a call of anything else.
 */
function scriptRun(words: readonly string[], place: string): string | undefined {
  const at = INTERPRETER.test(words[0] ?? '')
    ? words.findIndex((word, index) => index > 0 && !isFlag(word))
    : 0;
  const module = words[at - 1] === '-m' ? `${words[at]?.replaceAll('.', '/')}.py` : '';
  const script = module && isThere(resolve(place || '/', module)) ? module : (words[at] ?? '');
  return SCRIPT.test(script) ? [resolve(place || '/', script), ...words.slice(at + 1)].join(' ') : undefined;
}

const PROJECT_TASK =
  /^(?:(?:npm|pnpm|yarn|bun|composer|cargo|go|dotnet|deno|uv|poetry) run|python[\d.]* -m|npx|make|just|rake|gradlew?|mvnw?|bundle exec|php artisan) /;
/** Of what reaches outside. To fetch something is a look, whose answer the agent tells. */
const UPLOAD =
  /^(?:scp|sftp|rsync|lftp|rclone|twine|sendmail) |^curl .*-[TFd] |\b(?:push|publish|deploy|upload)\b/;
/** `./release.sh --version 1.2`, `mv -v a.md old` and `psql -h db` do more. */
const isQuestion = (words: readonly string[]): boolean =>
  / --?(?:help |version $)/.test(` ${words.join(' ')} `) || /^-[hvV]$/.test(words.join(' '));

/**
 * A script of the project, a move of its files or an upload: only the same makes up for it. Neither tests nor a script
 * that its agent has written into /tmp.
 */
export function isDeed(words: readonly string[]): boolean {
  const { program = '', rest = [] } = programCallsIn(words).at(-1) ?? {};
  const call = [program, ...rest];
  if (isQuestion(rest) || subCommandReads(call) || ONLY_CHECKS.test(call.join(' '))) return false;
  if (['TEST', 'BUILD'].includes(readArgvRunSignals(call).runClass)) return false;
  const script = scriptRun(call, '');
  if (script) return !script.startsWith('/tmp/');
  const isMove = program === 'mv' && takenBy({ program, rest }, '/').length > 0;
  const line = call.join(' ');
  const isUpload = UPLOAD.test(line) && effectOf(lineOf(call)) === 'REACHES_OUTSIDE';
  // `make clean` fails where there is nothing to clear away.
  return isMove || isUpload || (PROJECT_TASK.test(line) && !/[ :]clean$/.test(line));
}

/** `node till.js dog`, but not `python3 letters.py`, a move or an upload. */
export function hasInput(words: readonly string[]): boolean {
  const { program = '', rest = [] } = programCallsIn(words).at(-1) ?? {};
  return scriptRun([program, ...rest], '')?.includes(' ') ?? / -- \S/.test(words.join(' '));
}

function takenBy(call: ProgramCall, place: string): string[] {
  const [program, ...words] = [...(call.program === 'git' ? [] : [call.program]), ...call.rest].filter(
    (word) => !isFlag(word),
  );
  const names = program === 'rm' ? words : program === 'mv' ? words.slice(0, -1) : [];
  const isNamed = (name: string) => !/[*?[{$~]/.test(name) && (place || isAbsolute(name));
  return names.every(isNamed) ? names.map((name) => resolve(place, name)) : [];
}

/** `sort a.txt > "b.txt"` writes `b.txt`. What is printed beside the answer, as by `2> errors.txt`, is no work. */
export const writtenBy = (line: string): string[] =>
  (scanLooseSegments(line.replace(/\s2>>?\s*\S+/g, '')) ?? []).flatMap(({ redirects }) =>
    redirects.map(({ target }) => target),
  );
