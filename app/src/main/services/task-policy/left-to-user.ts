// Installs and changes of git are the person's. No road of an agent carries them out, so none is sent from one to the next.
import { installedWords, subcommandOf } from '../../../control-core/commands/installers.ts';
import { programCallsIn } from '../../../control-core/commands/program-walk.ts';
import { cmdParse } from '../../../shared/cmd-parse.ts';
import { effectOf, lineOf } from './run-kind.ts';
import { splitLine } from './shell-parts.ts';

/** Without what throws away edits of files (`restore`, `reset --hard`): an undo that didn't happen is a failure. */
const GIT_CHANGE =
  /^(?:(?:add|am|cherry-pick|commit|fetch|init|merge|pull|push|rebase|revert|rm|switch) |checkout -[bB] |stash (?!list |show )|branch (?:[^-]|-[cCdDmM] )|tag (?:[^-]|-[adfms] ))/;

/** `go install ./...` and `cargo install --path .` compile the project itself, and fail at its errors. */
const buildsProject = (program: string, rest: readonly string[]) =>
  ['go', 'cargo'].includes(program) && rest.some((word) => /^(?:--path\b|\.)/.test(word));

export const isRead = (words: readonly string[]): boolean => effectOf(lineOf(words)) === 'READ_ONLY';
const isMove = (words: readonly string[]) => /^(?:git )?mv /.test(words.join(' '));
const GIT_UNDO = /^git (?:-\S+ )*(?:checkout|clean|reset|restore|worktree) /;

/** A command's own /tmp is its own to clear. */
export function takesAway(words: readonly string[]): boolean {
  const { code, links } = cmdParse(words);
  const isOfProject = links?.some(({ paths }) => paths.some((path) => !path.startsWith('/tmp/')));
  return (code === 'delete' && isOfProject === true) || GIT_UNDO.test(words.join(' '));
}

export function isLeftToUser(words: readonly string[]): boolean {
  const [call, ...more] = programCallsIn(words).filter(({ program }) => !['sudo', 'env'].includes(program));
  if (!call || more.length > 0) return false;
  if (installedWords(call.program, call.rest)) return !buildsProject(call.program, call.rest);
  return call.program === 'git' && GIT_CHANGE.test(`${subcommandOf(call.rest).join(' ')} `) && !isRead(words);
}

const COMMIT = /(?:^|[ /])git (?:.* )?(?:add|commit|push)(?: |$)/;
export const isCommit = (words: readonly string[]): boolean =>
  isLeftToUser(words) && COMMIT.test(words.join(' '));

/** A history that lies there is the command's own to change. */
export const changesOwnHistory = (line: string): boolean =>
  /\/tmp\b|\bmktemp\b|\bTMPDIR\b|\bgit init\b/.test(line);

/** Whether a command holds such a part, and nothing else beside reads, moves and deletions. */
export function onlyFor(
  isPart: (words: readonly string[]) => boolean,
  command: string | readonly string[],
): boolean {
  const line =
    typeof command === 'string'
      ? splitLine(command)
      : { parts: [{ words: command, redirect: false }], misread: false };
  return (
    line !== null &&
    !line.misread &&
    line.parts.some(({ words }) => isPart(words)) &&
    line.parts.every(
      ({ words, redirect }) =>
        isLeftToUser(words) || (!redirect && (takesAway(words) || isMove(words) || isRead(words))),
    )
  );
}
