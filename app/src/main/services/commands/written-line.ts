import { join } from 'node:path';
import { PROJECT } from '../../../control-core/commands/program-output.ts';
import { parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { disk } from '../../core/safe/index.ts';
import { runKindOf } from '../task-policy/run-kind.ts';
import { commandLine } from './command-network.ts';
import type { CommandRequest } from './sandbox/job-types.ts';

const SCRIPT_CALL =
  /(?<![\w./-])(?:npm|pnpm|yarn|bun) (?:-\S+ )*(?:run )?(?:-\S+ )*([\w:.]+[\w:.-]*)(?=\s*(?:$|[;&|>)]|\d>))/gm;

/** Agents name the folder in which they are: `/work/shop/dist`, but not `/work/shop-old`. */
const inProject = (line: string, folder: string): string =>
  line.split(folder).reduce((before, after) => before + (/^[\w.-]/.test(after) ? folder : PROJECT) + after);

/**
 * The line with the runs written out that stand in a script of the project: `npm run check` may build, too. Only what a
 * command leaves is told by it.
 */
export function writtenLine(command: CommandRequest): string {
  // A project may lie in /tmp, where else all is the agent's own.
  const line = inProject(commandLine(command), command.cwd);
  if (line.search(SCRIPT_CALL) < 0) return line;
  const text = orElse(() => disk().bytes(join(command.cwd, 'package.json')).toString(), '');
  const scripts = recordOf(parseRecord(text)?.scripts);
  return line.replace(SCRIPT_CALL, (call, name) => {
    if (runKindOf(call) !== 'TEST') return call;
    const runs = textOf(scripts[name])
      .split(/&&|;/)
      .filter((part) => runKindOf(part) !== 'NONE');
    return runs.join(' && ').trim() || call;
  });
}
