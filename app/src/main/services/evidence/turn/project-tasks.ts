// The tasks that a project has by name: what `npm run lint` stands for.
import { join } from 'node:path';
import { isFlag } from '../../../../control-core/commands/flags.ts';
import type { ProgramCall } from '../../../../control-core/commands/program-walk.ts';
import { shellWord } from '../../../../shared/shell-word.ts';
import { parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { isWithin, readPlainFile, resolveSafe } from '../../../core/safe/index.ts';
import { realRoots } from '../../files/index.ts';

export const TASK_RUNNER = /^(?:npm|pnpm|yarn|bun)$/;

const textIn = (folder: string, name: string): string =>
  orElse(() => `${readPlainFile(join(folder, name))}`, '');
const scriptsIn = (folder: string) => recordOf(parseRecord(textIn(folder, 'package.json'))?.scripts);

/** With what was typed behind it. */
export function taskLine({ program, rest }: ProgramCall, folder: string): string {
  if (!TASK_RUNNER.test(program)) return '';
  const at = rest.findIndex((word) => !isFlag(word) && word !== 'run');
  const name = rest[at] ?? '';
  const scripts = scriptsIn(folder);
  const [before, line, after] = [`pre${name}`, name, `post${name}`].map((each) => textOf(scripts[each]));
  const input = rest.slice(at + 1).filter((word) => word !== '--');
  return line ? [before, [line, ...input.map(shellWord)].join(' '), after].filter(Boolean).join(' && ') : '';
}

export function projectOf(folder: string): string | undefined {
  const place = resolveSafe(folder);
  return realRoots()
    .filter((root) => isWithin(place, root))
    .sort((one, other) => other.length - one.length)[0];
}
