// Installs and changes of git are the person's. No road of an agent carries them out, so none is sent from one to the next.
import { installedWords, subcommandOf } from '../../../control-core/commands/installers.ts';
import { programCallsIn } from '../../../control-core/commands/program-walk.ts';
import { cmdParse } from '../../../shared/cmd-parse.ts';
import { effectOf, lineOf } from './run-kind.ts';
import { splitLine } from './shell-parts.ts';

/** Without what throws away edits of files (`restore`, `reset --hard`): an undo that didn't happen is a failure. */
const GIT_CHANGE =
  /^(?:(?:add|am|cherry-pick|commit|fetch|init|merge|pull|push|rebase|revert|rm|switch) |apply (?:.* )?-(?:3|-3way|-index|-cached) |bisect (?!log |view )|checkout -[bB] |stash (?!list |show )|branch (?:[^-]|-[cCdDmM] )|tag (?:[^-]|-[adfms] ))/;

/** `go install ./...` and `cargo install --path .` compile the project itself, and fail at its errors. */
const buildsProject = (program: string, rest: readonly string[]) =>
  ['go', 'cargo'].includes(program) && rest.some((word) => /^(?:--path\b|\.)/.test(word));

export const isRead = (words: readonly string[]): boolean => effectOf(lineOf(words)) === 'READ_ONLY';

const soleCallIn = (words: readonly string[]) => {
  const calls = programCallsIn(words).filter(({ program }) => !['sudo', 'env'].includes(program));
  return calls.length === 1 ? calls[0] : undefined;
};

/** What git is asked to do, where the words ask nothing else: `git -C app reset --hard` gives `reset --hard`. */
export function gitWordsOf(words: readonly string[]): string[] {
  const call = soleCallIn(words);
  return call?.program === 'git' ? subcommandOf(call.rest) : [];
}

const isMove = (words: readonly string[]) => words[0] === 'mv' || gitWordsOf(words)[0] === 'mv';
const GIT_UNDO = ['checkout', 'clean', 'reset', 'restore', 'worktree'];

/** A command's own /tmp is its own to clear. */
export function takesAway(words: readonly string[]): boolean {
  const { code, links } = cmdParse(words);
  const isOfProject = links?.some(({ paths }) => paths.some((path) => !path.startsWith('/tmp/')));
  return (code === 'delete' && isOfProject === true) || GIT_UNDO.includes(gitWordsOf(words)[0] ?? '');
}

/** `npm install --help` and `npm install --dry-run x` only tell something. Yarn installs all the same. */
const isQuestion = (program: string, word: string) =>
  /^(?:-h|--help)$/.test(word) || (word === '--dry-run' && program !== 'yarn');

export function isInstall(words: readonly string[]): boolean {
  const { program = '', rest = [] } = soleCallIn(words) ?? {};
  const isAsked = rest.some((word) => isQuestion(program, word));
  return installedWords(program, rest) !== null && !isAsked && !buildsProject(program, rest);
}

export const isLeftToUser = (words: readonly string[]): boolean =>
  isInstall(words) || (GIT_CHANGE.test(`${gitWordsOf(words).join(' ')} `) && !isRead(words));

export const isCommit = (words: readonly string[]): boolean =>
  ['add', 'commit', 'push'].includes(gitWordsOf(words)[0] ?? '') && !isRead(words);

/** A history that lies there is the command's own to change. */
export const changesOwnHistory = (line: string): boolean =>
  /\/tmp\b|\bmktemp\b|\bTMPDIR\b|\bgit init\b/.test(line);

/** The parts of a shell line; the words of a command without a shell are one. */
export const splitCommand = (command: string | readonly string[]) =>
  typeof command === 'string'
    ? splitLine(command)
    : { parts: [{ words: command, redirect: false }], misread: false };

/** Whether a command holds such a part, and nothing else beside reads, moves and deletions. */
export function onlyFor(
  isPart: (words: readonly string[]) => boolean,
  command: string | readonly string[],
): boolean {
  const line = splitCommand(command);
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
