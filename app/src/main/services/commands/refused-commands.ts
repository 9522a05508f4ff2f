// What an agent hears of a command that can only fail in its copy: installs, changes of git and deletions are the person's.
import { basename, dirname, join, relative, resolve } from 'node:path';
import { scanEveryCommand } from '../../../control-core/commands/line-scanner.ts';
import { programCallsIn } from '../../../control-core/commands/program-walk.ts';
import { cmdParse } from '../../../shared/cmd-parse.ts';
import { textOf } from '../../../shared/values.ts';
import { namesIn } from '../../core/look-up.ts';
import { formOf } from '../../core/mask-form.ts';
import { isThere } from '../../core/safe/index.ts';
import { doorText } from '../control/words/sentences.ts';
import {
  changesOwnHistory,
  gitWordsOf,
  isCommit,
  isInstall,
  isLeftToUser,
  isRead,
  onlyFor,
  splitCommand,
  takesAway,
} from '../task-policy/left-to-user.ts';
import { leavesProjects } from '../task-policy/outside-writes.ts';
import { lineOf, runKindOf } from '../task-policy/run-kind.ts';
import { HISTORY_CLOSED } from './copies/cage-limit.ts';
import { endsAsGoProgram } from './go-program.ts';
import type { CommandRequest, CommandRunResult } from './sandbox/job-types.ts';
import { shellLineOf } from './shell-line.ts';

const refusal = (rule: string) => ({ at: 'command', rule });
type Refusal = ReturnType<typeof refusal>;

const FOR_USER =
  'No command can install packages or change git (add, commit, push), and no plan can allow it; nothing of this command was applied. Finish the rest and give the user the command for their terminal, with a cd to its folder.';
const SAVES_HERE =
  'To save a version they need no terminal: "Save version", under Versions in the menu at the lower left. Name that way, too. The row is there for projects under git. A repository in a subfolder gets it once they add its folder as a project, and a folder without any repository in it once they have run `git init` there in the terminal.';
const IN_A_COPY =
  'To try out a merge or an earlier state, work in a copy: `git clone -q . /tmp/copy && cd /tmp/copy`.';
const WITHOUT_GIT =
  'Nothing ran: no command can change git (add, commit, push), and no plan can allow it. Run the rest of the line without that, and give the user the git command for their terminal, with a cd to its folder.';
const UNDO_BY_HAND =
  'No command can change .git, so nothing was done. To undo your own change, reverse just that by an edit or a command. HEAD is the version that the user saved last: a file taken from there also loses what they and others have changed since. Look at `git diff FILE` first, and only if nothing but your own change stands there, run sh with the line `git show HEAD:./FILE > FILE`.';
const MOVE_PLAINLY =
  'No command can change .git, so git moved nothing. Move the files with plain mv: git finds that out by itself.';
const DELETE_BY_HAND =
  "No command can delete a file of the project, but for one that you have made yourself since the user's last message and nobody has changed since. So nothing was done, and nobody was asked. Mend what refers to these files, and offer the user to move these files into one folder, which they throw away in their file manager; or tell them which ones to delete, with a line for their terminal that begins with a cd to the folder.";
const SERVES =
  'Nothing ran: what a command starts ends with it, and the user can neither see nor reach it. Give them the line for their terminal. To test it yourself, ask it in the line that starts it, as in `npm start & sleep 2; curl -s localhost:8080`. If it ends by itself, put `timeout 60` in front.';
const STASH_CLOSED = `No command can change .git, so \`git stash\` put nothing aside: what ran after it saw the project as it is now, and what stood behind \`&&\` did not run. ${IN_A_COPY}`;

/** Whoever merges or bisects often only wants to see how it goes. */
const TRIES = /\bgit\b[^;&|\n]* (?:apply|bisect|cherry-pick|merge|rebase|revert|switch)\b/;

/** The line for a shell, or the words of a command without one. */
const typedAs = (command: CommandRequest): string | readonly string[] =>
  shellLineOf(command) ?? [basename(command.executable), ...command.argv];
const textTyped = (command: CommandRequest) => [typedAs(command)].flat().join(' ');

/** A stash in front of the tests has a word of its own, after the run. */
const changesGit = (words: readonly string[]) =>
  !['', 'stash'].includes(gitWordsOf(words)[0] ?? '') && isLeftToUser(words);

/** Beside whatever else: `pytest -q && git add -A` would run the tests and then fail. */
const holdsGitChange = (typed: string | readonly string[]): boolean => holds(changesGit, typed);

const holds = (isPart: (words: readonly string[]) => boolean, typed: string | readonly string[]): boolean =>
  (typeof typed === 'string' ? scanEveryCommand(typed) : [typed])?.some(isPart) === true;

export const installs = (command: CommandRequest): boolean => holds(isInstall, typedAs(command));

const INSTALLED_IN_COPY =
  "What this line installed or linked was there for this line only. The user's own project lacks it, so what passed here may fail there: end your answer with the install for their terminal, with a cd to its folder.";

/** After a run that went well: `pnpm install --offline && pnpm check`. */
export const installWord = (command: CommandRequest): string | false =>
  installs(command) && INSTALLED_IN_COPY;

const isFileUndo = (words: readonly string[]) => ['checkout', 'restore'].includes(gitWordsOf(words)[0] ?? '');

const withoutGit = (line: string) => (TRIES.test(line) ? `${WITHOUT_GIT} ${IN_A_COPY}` : WITHOUT_GIT);

const FILE_ENDING = /\.[a-z]\w*$/i;

/** `git checkout main` goes to a branch or a version, unless a file has that name. */
function isSwitch(words: readonly string[], folder: string): boolean {
  const [command, ...rest] = gitWordsOf(words);
  const [name = '', ...more] = rest.filter((word) => word === '--' || !word.startsWith('-'));
  return (
    command === 'checkout' &&
    more.length === 0 &&
    /^[\w@][^*?]*$/.test(name) &&
    !FILE_ENDING.test(name) &&
    !isThere(join(folder, name))
  );
}

/** `npm start` and nothing after it would keep the person waiting until its time is up. */
function endsInApp(typed: string | readonly string[], cwd: string): boolean {
  const lines = (splitCommand(typed)?.parts ?? []).map(({ words }) => words);
  const last = lines.at(-1) ?? [];
  const folder = lines.reduce((at, [program, to = '']) => (program === 'cd' ? resolve(at, to) : at), cwd);
  const isEnded = programCallsIn(last).some(({ program }) => /^(?:timeout|p?kill|killall)$/.test(program));
  return runKindOf(last) === 'LAUNCH' && !isEnded && !endsAsGoProgram(last, folder);
}

/** Before the run, for a line that can't do what it is for: a card would ask the person in vain. */
export function refusedAtOnce(command: CommandRequest, root: string): Refusal | undefined {
  const typed = typedAs(command);
  if (leavesProjects(typeof typed === 'string' ? typed : lineOf(typed)))
    return refusal(doorText('outsideProjects'));
  if (endsInApp(typed, command.cwd)) return refusal(SERVES);
  if (changesOwnHistory(textTyped(command).replaceAll(root, '.'))) return undefined;
  if (onlyFor(isCommit, typed)) return refusal(`${FOR_USER} ${SAVES_HERE}`);
  if (onlyFor(isInstall, typed)) return refusal(FOR_USER);
  if (!onlyFor(isFileUndo, typed))
    return holdsGitChange(typed) ? refusal(withoutGit(textTyped(command))) : undefined;
  // `git checkout -b` begins a branch.
  if (onlyFor(isLeftToUser, typed)) return refusal(FOR_USER);
  const isOfVersion = onlyFor((words) => isSwitch(words, command.cwd), typed);
  return refusal(isOfVersion ? `${FOR_USER} ${IN_A_COPY}` : UNDO_BY_HAND);
}

const TO_NOTHING = /\d?> ?\/dev\/null/g;

/** What a command would delete, from the project's folder. Empty where it does more than delete and read. */
function deletedBy(command: CommandRequest, root: string): string[] {
  const typed = typedAs(command);
  const split = splitCommand(typeof typed === 'string' ? typed.replace(TO_NOTHING, '') : typed);
  if (!root || !split || split.misread || split.parts.some(({ redirect }) => redirect)) return [];
  const names: string[] = [];
  let folder = command.cwd;
  for (const { words } of split.parts) {
    const { code, links } = cmdParse(words);
    if (code === 'delete') {
      // `rmdir` and the form `*/` leave files alone.
      const end = (name: string) => (words[0] === 'rmdir' || name.endsWith('/') ? '/' : '');
      names.push(
        ...(links?.[0]?.paths ?? []).map((name) => relative(root, resolve(folder, name)) + end(name)),
      );
    } else if (words[0] === 'cd') folder = resolve(folder, words[1] ?? '');
    else if (!isRead(words)) return [];
  }
  return names;
}

/** The files and folders of the project that a name with `*` or `?` means. With a slash at its end it means only folders. */
function found(root: string, name: string): string[] {
  const [folder, form, end] = [dirname(name), formOf(basename(name)), name.endsWith('/') ? '/' : ''];
  const names = /[*?[]/.test(name)
    ? namesIn(join(root, folder)).flatMap((each) => (form.test(each) ? [join(folder, each) + end] : []))
    : [name];
  return names.filter((each) => isThere(join(root, each)));
}

/** What a mere deletion in the project would take away there, by its paths. */
export function deletionsIn(command: CommandRequest, root: string): string[] {
  const names = deletedBy(command, root);
  if (names.some((name) => name.startsWith('..'))) return [];
  return names.flatMap((name) => found(root, name)).map((name) => resolve(join(root, name)));
}

/** `rmdir` leaves a folder that holds anything, and so does `rm` alone. */
export const takesFolders = (command: CommandRequest): boolean =>
  /\brm\s(?:[^;&|]*\s)?-(?:\w*r|-recursive)/i.test(textTyped(command)) &&
  !/\brmdir\b/.test(textTyped(command));

/** Before the run. Of what git ignores, too, only the command's copy would be gone. */
export const deletionRefusal = () => refusal(DELETE_BY_HAND);

/** An installer's complaint about the project's own files or about its arguments: that stays a failure. */
const OWN_FAULT =
  /\b(?:EJSONPARSE|EUSAGE|ERESOLVE|EINVALID[A-Z]+|(?:JSON|TOML)DecodeError)\b|no such option|[Uu]nknown (?:command|option)|[Ii]nvalid requirement|requirements file|parse (?:manifest|error)/;
const GIT_MOVE = /\bgit\b[^;&|\n]* mv /;

/** After the run, or without one: for a line that only installs or changes git, beside reads, moves and deletions. */
export function refusedInCopy(
  command: CommandRequest,
  result: CommandRunResult | undefined,
): Refusal | undefined {
  const typed = typedAs(command);
  const said = textOf(result?.value?.stderr) + textOf(result?.value?.stdout);
  if (onlyFor(isLeftToUser, typed)) return OWN_FAULT.test(said) ? undefined : refusal(FOR_USER);
  if (!HISTORY_CLOSED.test(said)) return undefined;
  if (GIT_MOVE.test(textTyped(command))) return refusal(MOVE_PLAINLY);
  return onlyFor(takesAway, typed) || holds(isFileUndo, typed) ? refusal(UNDO_BY_HAND) : undefined;
}

const STASHES = /(?:^|[;&|(\n])\s*git stash(?! (?:list|show))\b/;

/** After the run: git is silent about a stash that failed, and the rest of the line may end well. */
export const stashWord = (command: CommandRequest): string | undefined =>
  STASHES.test(shellLineOf(command) ?? '') ? STASH_CLOSED : undefined;
