// A command as its card shows it: the line that a person would type, and where. The record itself stays in the review.
import { basename, relative } from 'node:path';
import type { TypedCommand } from '../../../shared/channels/permissions.ts';
import { HOLDS_IN_DOUBLE, shellWord } from '../../../shared/shell-word.ts';
import { programFrom } from '../engines/tool-labels.ts';
import { programPath } from './sandbox/command-envelope.ts';
import type { CommandRequest } from './sandbox/job-types.ts';
import { shellLineOf } from './shell-line.ts';

const SCRIPTED = /^(?:python[\d.]*|node|perl|ruby)$/;

/**
 * A script with quotes of both kinds stands as it was written, in the way in which one would type it: after `-`, which reads
 * it from the lines below. Nothing where it needs no such thing.
 */
function withScriptBelow(
  program: string,
  [flag = '', script = '', ...more]: readonly string[],
): string | undefined {
  const isBelow =
    SCRIPTED.test(basename(program)) &&
    /^-[ce]$/.test(flag) &&
    more.length === 0 &&
    script.includes("'") &&
    !HOLDS_IN_DOUBLE.test(script) &&
    !/^EOF$/m.test(script);
  return isBelow ? `${shellWord(program)} - <<'EOF'\n${script.trimEnd()}\nEOF` : undefined;
}

/** Only the program that its name alone would start goes by that name; one below the folder goes by the way from there. */
function programOf({ executable, cwd }: CommandRequest): string {
  const name = basename(executable);
  if (programPath(name) === executable) return name;
  return programFrom(cwd, executable);
}

export function typedCommand(command: CommandRequest, project: string, root: string): TypedCommand {
  const { argv, cwd } = command;
  const program = programOf(command);
  const line =
    shellLineOf(command) ?? withScriptBelow(program, argv) ?? [program, ...argv].map(shellWord).join(' ');
  return { line, project, folder: relative(root, cwd) };
}
