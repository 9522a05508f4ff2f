// Installs and changes of git are the person's. In a command's copy they can only fail, which is no fault of the work.
import { installedWords, subcommandOf } from '../../../control-core/commands/installers.ts';
import { programCallsIn } from '../../../control-core/commands/program-walk.ts';
import { cmdParse } from '../../../shared/cmd-parse.ts';
import { textOf } from '../../../shared/values.ts';
import { effectOf, lineOf } from '../task-policy/run-kind.ts';
import { splitLine } from '../task-policy/shell-parts.ts';
import type { CommandRequest, CommandRunResult } from './sandbox/job-types.ts';
import { shellLineOf } from './shell-line.ts';

const LEFT_TO_USER = {
  at: 'command',
  rule: 'No command can install packages or change git (add, commit, push), and no plan can allow it; nothing of this command was applied. To rename a file use varnolt_file_move. Otherwise finish the rest and give the user the command to run in their terminal.',
};

/** Without what throws away edits of files (`restore`, `reset --hard`): an undo that didn't happen is a failure. */
const GIT_CHANGE =
  /^(?:(?:add|am|cherry-pick|commit|fetch|init|merge|mv|pull|push|rebase|revert|rm|switch) |checkout -[bB] |stash (?!list |show )|branch (?:[^-]|-[cCdDmM] )|tag (?:[^-]|-[adfms] ))/;
/** An installer's complaint about the project's own files or about its arguments: that stays a failure. */
const OWN_FAULT =
  /\b(?:EJSONPARSE|EUSAGE|ERESOLVE|EINVALID[A-Z]+|(?:JSON|TOML)DecodeError)\b|no such option|[Uu]nknown (?:command|option)|[Ii]nvalid requirement|requirements file|parse (?:manifest|error)/;

/** `go install ./...` and `cargo install --path .` compile the project itself, and fail at its errors. */
const buildsProject = (program: string, rest: readonly string[]) =>
  ['go', 'cargo'].includes(program) && rest.some((word) => /^(?:--path\b|\.)/.test(word));

const isRead = (words: readonly string[]) => effectOf(lineOf(words)) === 'READ_ONLY';

function isLeft(words: readonly string[]): boolean {
  const [call, ...more] = programCallsIn(words).filter(({ program }) => !['sudo', 'env'].includes(program));
  if (!call || more.length > 0) return false;
  if (installedWords(call.program, call.rest)) return !buildsProject(call.program, call.rest);
  return call.program === 'git' && GIT_CHANGE.test(`${subcommandOf(call.rest).join(' ')} `) && !isRead(words);
}

/** The rule for a command that does nothing but this, beside reads and deletions, which have their own rule. */
export function leftToUser(command: CommandRequest, result: CommandRunResult | undefined) {
  const text = shellLineOf(command);
  const words = [command.executable, ...command.argv];
  const line = text === undefined ? { parts: [{ words, redirect: false }], misread: false } : splitLine(text);
  if (!line || line.misread || !line.parts.some((part) => isLeft(part.words))) return undefined;
  const isAlone = line.parts.every(
    (part) =>
      isLeft(part.words) ||
      (!part.redirect && (isRead(part.words) || cmdParse(part.words).code === 'delete')),
  );
  const said = textOf(result?.value?.stderr) + textOf(result?.value?.stdout);
  return isAlone && !OWN_FAULT.test(said) ? LEFT_TO_USER : undefined;
}
