// A command as its card shows it: the line that a person would type, and where. The record itself stays in the review.
import { basename, relative } from 'node:path';
import type { TypedCommand } from '../../../shared/channels/permissions.ts';
import { programPath } from './sandbox/command-envelope.ts';
import type { CommandRequest } from './sandbox/job-types.ts';
import { shellLineOf } from './shell-line.ts';

const PLAIN = /^[\p{L}\p{N}_./=:@%+,-]+$/u;

/** Quoted for a shell, so that the line does exactly what the card allows. */
const quoted = (word: string) => (PLAIN.test(word) ? word : `'${word.replaceAll("'", `'\\''`)}'`);

/** Only the program that its name alone would start goes by that name. */
function programOf(executable: string): string {
  const name = basename(executable);
  return programPath(name) === executable ? name : executable;
}

export function typedCommand(command: CommandRequest, project: string, root: string): TypedCommand {
  const { executable, argv, cwd } = command;
  const line = shellLineOf(command) ?? [programOf(executable), ...argv].map(quoted).join(' ');
  return { line, project, folder: relative(root, cwd) };
}
