// Whether a command that ran looked into a file, or only at its name.
import { dirname, extname, join, resolve } from 'node:path';
import { programCallsOf } from '../../../../control-core/commands/program-walk.ts';
import { subCommandReads } from '../../../../control-core/commands/proven-readers.ts';
import { listOf, parseRecord, textOf } from '../../../../shared/values.ts';
import { baseName, resolveSafe } from '../../../core/safe/index.ts';
import { fileSnapshot } from './disk-snapshots.ts';
import { maskedFiles } from './printed-files.ts';

const NAMES_ONLY =
  /(?<=^|[;&|(\n])\s*(?:\S*\/)?(?:ls|find|fd|tree|stat|file|du|test|\[|rm|mv|cp|ln|touch|chmod|chown|mkdir|echo|printf|git (?:add|rm|mv|status|log|ls-files))(?= )[^;&|()\n]*/g;
/** Hands the names that it found to another program. */
const HANDS_ON = /\bxargs\b| -exec/;
/** The name of a module, as Python and JavaScript import it. */
const IMPORT = /(?:^[ \t]*(?:from|import)[ \t]+|\b(?:from|import|require)\b[ (]*['"])([\w./-]+)/gm;
/** So many of the files that a line names are taken for scripts with modules: it runs few, but a mask names many. */
const SCRIPTS_MAX = 5;

function lineOf(argsJson: string): string {
  const { command, executable, argv } = parseRecord(argsJson) ?? {};
  if (!textOf(executable)) return textOf(command) || argsJson;
  return [executable, ...listOf(argv)].join(' ').replace(/^\S*sh -\w*c /, '');
}

/** Where the modules may lie that a script imports from its own project. */
function modulesOf(script: string): string[] {
  const ending = extname(script);
  const names = Array.from(fileSnapshot(script)?.text.matchAll(IMPORT) ?? [], ([, name = '']) => name);
  return [...new Set(names)]
    .flatMap((name) => [name, name + ending, name.replaceAll('.', '/') + ending])
    .map((file) => resolveSafe(join(dirname(script), file)));
}

/** Masks, scripts that name the file, and their modules are followed where the call says in which folder it ran. */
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
  const calls = programCallsOf(looking) ?? [];
  const runs = calls.some(({ program, rest }) => !subCommandReads([program, ...rest]));
  if (named.includes(path)) return true;
  if (!runs) return false;
  if (named.some((file) => fileSnapshot(file)?.text.includes(name))) return true;
  // A module that only imports the file doesn't look into it.
  return named
    .slice(0, SCRIPTS_MAX)
    .flatMap(modulesOf)
    .some((file) => file !== path && fileSnapshot(file)?.text.replace(IMPORT, '').includes(name));
}
