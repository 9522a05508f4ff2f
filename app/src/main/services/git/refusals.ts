import type { Refusal } from '../../../shared/channels/files.ts';
import type { Params } from '../../../shared/strings/entry.ts';
import { t } from '../../core/i18n.ts';
import type { GitRunResult } from './spawn-git.ts';

export const refuse = (key: string, params?: Params): Refusal => ({ ok: false, error: t(key, params) });

/** The lock that git found in its way. */
export const lockIn = (stderr: string): string | undefined =>
  /Unable to create '(.+\.lock)': File exists/.exec(stderr)?.[1];

/** What anybody may meet, in plain words. */
function known({ stderr }: GitRunResult): Refusal | undefined {
  const lock = lockIn(stderr);
  if (lock) return refuse('main.git.locked', { lock });
  // As of a file that a program in a container has written.
  const [, file] = /^error: open\("(.+)"\): Permission denied$/m.exec(stderr) ?? [];
  if (file) return refuse('main.git.unreadable', { file });
  // The last is all that git says of a file of the work tree.
  return /No space left on device|Out of diskspace|error: unable to write file /.test(stderr)
    ? refuse('main.git.diskFull')
    : undefined;
}

/** Git's own words, or ours when it said nothing. */
export const failed = (result: GitRunResult, key: string): Refusal =>
  known(result) ?? { ok: false, error: result.stderr.trim() || t(key) };

/** For a step in the middle, of which git's own words would tell the person nothing. */
export const failedWithin = (result: GitRunResult, key: string): Refusal => known(result) ?? refuse(key);

/** Hooks tell all that they do. Why they refuse stands where something failed, or else at the end. */
const REASON_LINES = 6;
const TELLS_FAILURE = /(?<![\w-])(?:FAIL(?:ED|URE)?|ERROR|[Ee]rror)(?![\w-])|^\s*[✗✖×]/;
/** `src/draft.ts format ━━━` stands above what is wrong there. */
const NAMES_FILE = /^\S*[^\s/]\.\w+(?::\d+)*(?:\s|$)/;

/** `Checking formatting...` */
const ANNOUNCES = /\.{3}$/;

export function said({ stderr, stdout }: GitRunResult): string {
  const all = (stderr.trim() || stdout).split('\n').flatMap((line) => line.replace(/\s*━*$/, '') || []);
  const told = all.filter((line) => !ANNOUNCES.test(line));
  const lines = told.length > 0 ? told : all;
  const tells = (line = '') => TELLS_FAILURE.test(line);
  const failures =
    lines.length > REASON_LINES
      ? lines.filter((line, at) => tells(line) || (NAMES_FILE.test(line) && tells(lines[at + 1])))
      : [];
  const reason = failures.length > 0 ? failures.slice(0, REASON_LINES) : lines.slice(-REASON_LINES);
  return reason.join('\n').trim();
}
