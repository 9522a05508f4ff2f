// Whether a command that ran looked into a file, or only at its name.
import { resolve } from 'node:path';
import { isAsTold } from '../../../../control-core/commands/program-output.ts';
import { programCallsOf } from '../../../../control-core/commands/program-walk.ts';
import { subCommandReads } from '../../../../control-core/commands/proven-readers.ts';
import { listOf, parseRecord, textOf } from '../../../../shared/values.ts';
import { baseName, resolveSafe } from '../../../core/safe/index.ts';
import { isData } from '../../files/index.ts';
import { runKindOf } from '../../task-policy/run-kind.ts';
import { fileSnapshot } from './disk-snapshots.ts';
import { maskedFiles } from './printed-files.ts';

const NAMES_ONLY =
  /(?<=^|[;&|(\n])\s*(?:\S*\/)?(?:ls|find|fd|tree|stat|file|du|test|\[|rm|mv|cp|ln|touch|chmod|chown|mkdir|echo|printf|git (?:add|rm|mv|status|log|ls-files))(?= )[^;&|()\n]*/g;
/** Hands the names that it found to another program. */
const HANDS_ON = /\bxargs\b| -exec/;

function lineOf(argsJson: string): string {
  const { command, executable, argv } = parseRecord(argsJson) ?? {};
  if (!textOf(executable)) return textOf(command) || argsJson;
  return [executable, ...listOf(argv)].join(' ').replace(/^\S*sh -\w*c /, '');
}

/** Masks, and scripts that name the file, are followed where the call says in which folder it ran. */
export function looksInto(path: string, argsJson: string): boolean {
  const line = lineOf(argsJson);
  const looking = HANDS_ON.test(line) ? line : line.replace(NAMES_ONLY, '');
  const name = baseName(path);
  if (looking.includes(name)) return true;
  const cwd = textOf(parseRecord(argsJson)?.cwd);
  const words = cwd ? looking.split(/[\s'"=;&|()<>]+/).filter(Boolean) : [];
  const named = words
    .flatMap((word) => maskedFiles(cwd, word))
    .map((file) => resolveSafe(resolve(cwd, file)));
  if (named.includes(path)) return true;
  const calls = programCallsOf(looking) ?? [];
  const programs = calls.filter(({ program, rest }) => !subCommandReads([program, ...rest]));
  // Through its modules and settings a program may open any table. Of tests and builds nobody expects that.
  if (isData(path) && runKindOf(looking) === 'NONE' && !programs.every(isAsTold)) return true;
  return programs.length > 0 && named.some((file) => fileSnapshot(file)?.text.includes(name));
}
