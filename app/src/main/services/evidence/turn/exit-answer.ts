// Exit code 1 is not always a failure: a search found nothing, or two files differ.
import { basename } from 'node:path';
import { scanEveryCommand } from '../../../../control-core/commands/line-scanner.ts';
import { programCallsIn } from '../../../../control-core/commands/program-walk.ts';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { effectOf, lineOf } from '../../task-policy/run-kind.ts';

const COMPARES = /^(?:[efz]?grep|rg|ag|which|diff|cmp|git (?:grep|diff)|\[\[?|test|type|hash|command|pgrep)$/;

/** "bash: line 1: cd: web: No such file or directory", which zsh begins with "zsh:cd:1:" or "(eval):cd:1:". */
const SHELL_ERROR = /^(?:(?:\S*\/)?(?:ba|da|z)?sh|\(eval\)):/m;
/** What Python and Node print of a script that broke off. */
export const BROKE_OFF = /^(?:Traceback \(most recent|Node\.js v\d)/m;
/** A hidden error may have ended the line: `cd web 2>/dev/null && rg a`, `(cd web && rg a) 2>/dev/null`. */
const MAY_HIDE_END = /\)\s*(?:2>|&>)|(?:2>|&>)\s*\S+\s+\S/;
/** Whoever asks a server wants to know whether it works. */
const ASKS_SERVER = /\bcurl\b/;
/** `diff <(sort a) <(sort b)` */
const READ_FROM = /<\(([^()]*)\)/g;

/** The calls of a line; none when a quote is left open. */
export const callsIn = (line: string) => scanEveryCommand(line.replace(READ_FROM, '*')) ?? [];

/** `diff <(sort a) <(sort b)` with what it compares in front: `sort a; sort b; diff - -`. */
const inOrder = (line: string): string =>
  [...[...line.matchAll(READ_FROM)].map(([, part]) => part), line.replace(READ_FROM, '-')].join('; ');

/** Whether a line does nothing but look at files. */
export const looksAtFiles = (line: string): boolean =>
  effectOf(inOrder(line)) === 'READ_ONLY' && !ASKS_SERVER.test(line);

/**
 * "cat: notes: No such file or directory": a program of this call says in stderr why it could not go on. Tests and scripts
 * write there, too, when all is well.
 */
export function tellsError(errors: string, call: readonly string[]): boolean {
  const programs = programCallsIn(call).map(({ program }) => program);
  const begins = errors.split('\n').map((line) => basename(line.split(': ', 1)[0] ?? ''));
  return SHELL_ERROR.test(errors) || BROKE_OFF.test(errors) || begins.some((name) => programs.includes(name));
}

export const programOf = (words: readonly string[]) => programCallsIn(words).at(-1)?.program ?? '';

/** A search that found nothing, or a look that found a difference, has done its work. */
export const saysNo = (call: readonly string[]): boolean => {
  const { program = '', rest = [] } = programCallsIn(call).at(-1) ?? {};
  return COMPARES.test(program === 'git' ? `git ${rest[0]}` : program);
};

/** `bash -n release.sh` */
const ONLY_CHECKS = /^(?:(?:ba|da|z)?sh -n|(?:perl|ruby) -w?c|php -l) /;
const UPLOAD =
  /^(?:scp|sftp|rsync|lftp|rclone|twine|sendmail) |^curl .*-[TFd] |\b(?:push|publish|deploy|upload)\b/;
/** These answer by their code, or fail where all is already as they were to make it. */
const MAY_FAIL =
  /^(?:let|expr|read|true|false|wait|kill|pkill|killall|mkdir|rmdir|rm|touch|ln|chmod|export|set|unset|trap|exit|return|source|git(?! apply)|npm (?:audit|outdated))(?: |$)| --(?:help|version)\b|[ :]clean$/;
/** They print what goes into a file. */
const PRINTS = /^(?:cat|echo|printf)$/;
const INTO_FILE = /(?<!2)>(?!&| ?\/dev\/)/;
export const goesIntoFile = (typed: string): boolean => INTO_FILE.test(withoutQuoted(typed));

/** A test, a check or a build; a part that was to do something else; or a look or a question, whose code is no failure. */
export function kindOf(words: readonly string[], typed = ''): 'RUN' | 'DEED' | 'LOOK' {
  const { program = '', rest = [] } = programCallsIn(words).at(-1) ?? {};
  const call = [program, ...rest].join(' ');
  if (['TEST', 'BUILD'].includes(readArgvRunSignals(words).runClass) || ONLY_CHECKS.test(call)) return 'RUN';
  const effect = effectOf(lineOf(words));
  if (effect === 'REACHES_OUTSIDE') return UPLOAD.test(call) ? 'DEED' : 'LOOK';
  if (program === 'cd' || (PRINTS.test(program) && goesIntoFile(typed))) return 'DEED';
  return !program || effect === 'READ_ONLY' || MAY_FAIL.test(call) || saysNo(words) ? 'LOOK' : 'DEED';
}

/**
 * Whether exit code 1 of a line that ran in an agent's own shell only says "nothing found" or "there is a difference". `said`
 * holds its errors, too.
 */
export function lookSaidNo(line: string, exitCode: unknown, said: string): boolean {
  const mayHideError = MAY_HIDE_END.test(withoutQuoted(line)) || tellsError(said, ['sh', '-c', line]);
  return exitCode === 1 && looksAtFiles(line) && !mayHideError;
}
