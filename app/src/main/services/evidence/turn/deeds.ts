// What a call runs in truth, however it is typed: `npm run report` is what its line in package.json says, and `npx tsx a.ts`
// is `node a.ts`. And whether that reaches others: a push, a mailing, an upload.
import { basename, isAbsolute, resolve } from 'node:path';
import { isFlag } from '../../../../control-core/commands/flags.ts';
import { ADDRESS_HERE } from '../../../../control-core/commands/local-requests.ts';
import type { ProgramCall } from '../../../../control-core/commands/program-walk.ts';
import { orElse } from '../../../core/attempt.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import { isThere, isWithin, readPlainFile, resolveSafe } from '../../../core/safe/index.ts';
import { realRoots } from '../../files/index.ts';
import { type Part, partsOf } from './line-parts.ts';
import { TASK_RUNNER, taskLine } from './project-tasks.ts';

export interface Deed {
  /** As the person reads it. */
  readonly typed: string;
  /** A script by its path, anything else by its first words. */
  readonly what: string;
  /** Its other words, without flags. */
  readonly input: readonly string[];
  /** Empty for a script. */
  readonly folder: string;
  readonly reachesOthers: boolean;
}

/** They only start the script behind them. */
const STARTS =
  /^(?:npx|bunx|tsx|(?:ts-|vite-)?node|bun|deno|uv|poetry|run|exec|python[\d.]*|(?:ba|da|z)?sh|ruby|perl|php|Rscript)$/;
/** `./send.sh --help`, `npm publish --dry-run` and `bash -n release.sh` do nothing. */
const ONLY_TRIES =
  / --(?:help|dry-run|check)(?: |$)| --version$|^\S+(?: \S+)? -[hvV]$|^(?:(?:ba|da|z)?sh -n|(?:perl|ruby) -w?c|php -l) /;

const SENDS_BY_NAME = /^(?:send|mail|publish|push|deploy|release|upload)(?![a-z])/;
const SENDS =
  /^(?:scp|sftp|lftp|rclone|twine|sendmail|mailx?|rsync .*\w:|curl .*-[TFd]|\S+ (?:run )?(?:push|publish|deploy|upload)\b)/;
const SENDS_BY_CODE = /\b(?:smtplib|nodemailer|sendmail|sendMail|ftplib|paramiko)\b|["'](?:git )?push["' ]/;

function deedOf({ typed, rest }: ProgramCall, folder: string): Deed | undefined {
  const words = [typed, ...rest];
  const line = [basename(typed), ...rest].join(' ');
  if (ONLY_TRIES.test(line)) return undefined;
  const at = words.findIndex((word) => !isFlag(word) && !STARTS.test(basename(word)));
  const name = words[at] ?? '';
  const path = resolve(folder || '/', words[at - 1] === '-m' ? `${name.replaceAll('.', '/')}.py` : name);
  if (isExistingFile(path)) {
    const code = () => orElse(() => `${readPlainFile(path)}`, '');
    const reachesOthers = SENDS_BY_NAME.test(basename(path)) || SENDS_BY_CODE.test(code());
    const input = words.slice(at + 1).filter((word) => !isFlag(word));
    return { typed: words.join(' '), what: path, input, folder: '', reachesOthers };
  }
  const plain = line.split(' ').filter((word) => !isFlag(word));
  const reachesOthers = SENDS.test(line) && !words.some((word) => ADDRESS_HERE.test(word));
  const named = plain[1] === 'run' && TASK_RUNNER.test(plain[0] ?? '') ? 3 : 2;
  const [what, input] = [plain.slice(0, named).join(' '), plain.slice(named)];
  return { typed: line, what, input, folder, reachesOthers };
}

const DEPTH_MAX = 4;

/** What has run well, too, where a part of a line has: `npm run build` in an `npm test` that begins with it. */
export function ranWithin({ calls, folder }: Part, depth = 0): Part[] {
  const parts = calls.flatMap((call) => partsOf({ line: taskLine(call, folder), folder }));
  const known = parts.filter(({ sign }, at) => sign === '&&' || at === parts.length - 1);
  return depth < DEPTH_MAX ? known.flatMap((part) => [part, ...ranWithin(part, depth + 1)]) : [];
}

/** All that a part of a line runs. */
export function deedsOf({ calls, folder, code, text }: Part, depth = 0): Deed[] {
  if (SENDS_BY_CODE.test(code))
    return [{ typed: text.split('\n', 1)[0] ?? '', what: 'code', input: [], folder, reachesOthers: true }];
  return calls.flatMap((call) => {
    const line = depth < DEPTH_MAX && taskLine(call, folder);
    const typed = [call.program, ...call.rest].join(' ');
    if (!line) return deedOf(call, folder) ?? [];
    return partsOf({ line, folder }).flatMap((part) =>
      deedsOf(part, depth + 1).map((deed) => ({ ...deed, typed })),
    );
  });
}

/** `git push` and `git push -u origin main` are one push, but a letter to Ann is none to Ben. */
export const isSameDeed = (one: Deed, other: Deed): boolean =>
  one.what === other.what &&
  one.folder === other.folder &&
  (one.input.every((word) => other.input.includes(word)) ||
    other.input.every((word) => one.input.includes(word)));

/** `cargo run` and `make letters`, which run the project's code without naming a file of it. */
const OWN_TASK = /^(?:(?:cargo|go|dotnet|swift|npm|pnpm|yarn|bun) run|make|just|rake)(?: |$)/;

export const isInProject = (path: string): boolean =>
  realRoots().some((root) => path !== root && isWithin(resolveSafe(path), root));

export const isOwnScript = ({ what }: Deed): boolean =>
  isAbsolute(what) ? isThere(what) && isInProject(what) : OWN_TASK.test(what);
