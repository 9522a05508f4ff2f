// `pnpm exec prettier --write src`, `npm run lint`, `npm ci`: after such a run nobody knows whether the tests pass.
import lists from '../../../data/control/verification-run-words.json' with { type: 'json' };
import { installedWords } from './installers.ts';
import type { ProgramCall } from './program-walk.ts';
import { projectRunsOf } from './run-names.ts';

const { managers, programs, scripts, targets } = lists.testless;
/** What follows a program or a script is its own. `make format test` would start another target. */
const TESTLESS = new RegExp(
  `^(?:(?:${managers} )?(?:${programs})(?= |$)|${managers} (?:${scripts})(?= |$)|${targets} (?:${scripts})$)`,
);

const isTestless = ({ program, rest }: ProgramCall): boolean =>
  installedWords(program, rest) !== null || TESTLESS.test([program, ...rest].join(' '));

/** Whether a command runs something of a project, and surely no test. */
export function runsNoTest(command: string | readonly string[]): boolean {
  const runs = projectRunsOf(command) ?? [];
  return runs.length > 0 && runs.every(isTestless);
}
