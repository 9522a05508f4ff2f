// Installs and changes of git are the person's. In a command's copy they can only fail, which is no fault of the work.
import { basename, dirname, join, relative, resolve } from 'node:path';
import { cmdParse } from '../../../shared/cmd-parse.ts';
import { textOf } from '../../../shared/values.ts';
import { namesIn } from '../../core/look-up.ts';
import { isThere } from '../../core/safe/index.ts';
import { formOf } from '../access/word-places.ts';
import {
  changesOwnHistory,
  isCommit,
  isLeftToUser,
  isRead,
  onlyFor,
  takesAway,
} from '../task-policy/left-to-user.ts';
import { splitLine } from '../task-policy/shell-parts.ts';
import type { CommandRequest, CommandRunResult } from './sandbox/job-types.ts';
import { shellLineOf } from './shell-line.ts';

const LEFT_TO_USER = {
  at: 'command',
  rule: 'No command can install packages or change git (add, commit, push), and no plan can allow it; nothing of this command was applied. Finish the rest and give the user the command for their terminal, with a cd to its folder.',
};

const UNDO_BY_HAND = {
  at: 'command',
  rule: 'No command can change .git, so nothing was done. To take a file back, read it as it is now, then run sh with the line `git show HEAD:./FILE > FILE`.',
};
const MOVE_PLAINLY = {
  at: 'command',
  rule: 'No command can change .git, so git moved nothing. Move the files with plain mv: git finds that out by itself.',
};
const GIT_MOVE = /\bgit\b[^;&|\n]* mv /;
const STASHES = /(?:^|[;&|(\n])\s*git stash(?! (?:list|show))\b/;
const IN_A_COPY = 'To try an earlier state, work in a copy of it: `git clone -q . /tmp/before`.';
const STASH_CLOSED = `No command can change .git, so \`git stash\` put nothing aside: what ran after it saw the project as it is now, and what stood behind \`&&\` did not run. ${IN_A_COPY}`;

/** Git is silent about that, and the rest of the line may end well. */
export const stashWord = (command: CommandRequest): string | undefined =>
  STASHES.test(shellLineOf(command) ?? '') ? STASH_CLOSED : undefined;

/** Git locks the history even to bring back one file of it. */
const HISTORY_CLOSED = /\.git\/[^\n]*: Read-only file system/;

const SAVES_HERE =
  'To save a version they need no terminal: "Save version", under Versions in the menu at the lower left. Name that way, too. A folder without git gets that row once they have run `git init` there in the terminal.';

const isFileUndo = (words: readonly string[]) =>
  /^git (?:-C \S+ |-\S+ )*(?:checkout|restore) /.test(words.join(' '));

/** `git checkout main` goes to a branch or a version, unless a file has that name. */
const CHECKOUT_OF_ONE = /^git (?:-\S+ )*checkout (?:-\S+ )*([\w@][^\s*?]*)$/;
const FILE_ENDING = /\.[a-z]\w*$/i;
function isSwitch(words: readonly string[], folder: string): boolean {
  const [, name = ''] = CHECKOUT_OF_ONE.exec(words.join(' ')) ?? [];
  return name !== '' && !words.includes('--') && !FILE_ENDING.test(name) && !isThere(join(folder, name));
}

/** The rule for a line that only commits or takes files back: whoever is asked for it on a card would say yes in vain. */
export function refusedAtOnce(command: CommandRequest, root: string): typeof LEFT_TO_USER | undefined {
  const line = shellLineOf(command) ?? [basename(command.executable), ...command.argv];
  if (changesOwnHistory([line].flat().join(' ').replaceAll(root, '.'))) return undefined;
  if (onlyFor(isCommit, line)) return { ...LEFT_TO_USER, rule: `${LEFT_TO_USER.rule} ${SAVES_HERE}` };
  if (!onlyFor(isFileUndo, line)) return undefined;
  // `git checkout -b` begins a branch.
  if (onlyFor((words) => isSwitch(words, command.cwd), line))
    return { ...LEFT_TO_USER, rule: `${LEFT_TO_USER.rule} ${IN_A_COPY}` };
  return onlyFor(isLeftToUser, line) ? LEFT_TO_USER : UNDO_BY_HAND;
}

const DELETE_BY_HAND = {
  at: 'command',
  rule: 'No command can delete a file of the project, so nothing was done and nobody was asked. Mend what refers to these files, and offer the user to move these files into one folder, which they throw away in their file manager; or tell them which ones to delete, with a line for their terminal that begins with a cd to the folder.',
};

const TO_NOTHING = /\d?> ?\/dev\/null/g;

/** What a command names that does nothing but delete, beside reads, from the project's folder. */
function deletedBy({ executable, argv, cwd }: CommandRequest, root: string): string[] {
  const line = shellLineOf({ executable, argv, cwd });
  const split =
    line === undefined
      ? { parts: [{ words: [basename(executable), ...argv], redirect: false }], misread: false }
      : splitLine(line.replace(TO_NOTHING, ''));
  if (!root || !split || split.misread || split.parts.some(({ redirect }) => redirect)) return [];
  const names: string[] = [];
  let folder = cwd;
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

/** What of it the project has. With a slash at its end a name means only a folder. */
function found(root: string, name: string): string[] {
  const [folder, form, end] = [dirname(name), formOf(basename(name)), name.endsWith('/') ? '/' : ''];
  const names = /[*?[]/.test(name)
    ? namesIn(join(root, folder)).flatMap((each) => (form.test(each) ? [join(folder, each) + end] : []))
    : [name];
  return names.filter((each) => isThere(join(root, each)));
}

/** The rule for a mere deletion in the project. Of what git ignores, too, only the command's copy would be gone. */
export function refusedDeletion(
  command: CommandRequest,
  root: string,
  tell: (path: string) => void = () => {},
) {
  const names = deletedBy(command, root);
  if (names.some((name) => name.startsWith('..'))) return undefined;
  const there = names.flatMap((name) => found(root, name));
  if (there.length === 0) return undefined;
  for (const name of there) tell(resolve(join(root, name)));
  return DELETE_BY_HAND;
}

/** An installer's complaint about the project's own files or about its arguments: that stays a failure. */
const OWN_FAULT =
  /\b(?:EJSONPARSE|EUSAGE|ERESOLVE|EINVALID[A-Z]+|(?:JSON|TOML)DecodeError)\b|no such option|[Uu]nknown (?:command|option)|[Ii]nvalid requirement|requirements file|parse (?:manifest|error)/;

/** The rule for a command that does nothing but this, beside reads, moves and deletions, which have their own rule. */
export function leftToUser(command: CommandRequest, result: CommandRunResult | undefined) {
  const said = textOf(result?.value?.stderr) + textOf(result?.value?.stdout);
  const line = shellLineOf(command) ?? [basename(command.executable), ...command.argv];
  if (onlyFor(isLeftToUser, line)) return OWN_FAULT.test(said) ? undefined : LEFT_TO_USER;
  if (!HISTORY_CLOSED.test(said)) return undefined;
  if (GIT_MOVE.test([line].flat().join(' '))) return MOVE_PLAINLY;
  return onlyFor(takesAway, line) ? UNDO_BY_HAND : undefined;
}
