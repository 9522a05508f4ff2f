// Which parts of a shell line have surely not done their work.
import { recordOf } from '../../../../shared/values.ts';
import type { Part } from './line-parts.ts';
import { type EndedRun, hasFailed, runsIn } from './run-codes.ts';

const EXPANDS = /[$`*?[{~]/;

/** The shell names a run as it was typed, and of a script in the line only its first row. */
const isOf = ({ calls }: Part, { command }: EndedRun): boolean =>
  calls.some(({ program, rest }) =>
    [program, ...rest].every((word) =>
      // `python3 - <<E` is no `python3 -m unittest`.
      word === '-'
        ? / -(?: |$)/.test(command)
        : EXPANDS.test(word) || command.includes(word.trim().split('\n', 1)[0] ?? ''),
    ),
  );

const isIn = (some: readonly EndedRun[]) => (part: Part) => some.some((run) => isOf(part, run));

/** Those that have come to a bad result. What could not start has none. */
export function failedParts(parts: readonly Part[], value: unknown): readonly Part[] {
  const { exitCode } = recordOf(value);
  const runs = runsIn(value);
  // `npm run lint; npx eslint --fix; npm run lint`
  const endedWell = ({ command }: EndedRun) =>
    runs.findLast((run) => run.command === command)?.exitCode === 0;
  const failed = runs.filter((run) => hasFailed(run) && !run.neverBegan && !endedWell(run));
  const named = parts.filter(isIn(failed));
  // The code of the line is that of its last part, unless it broke off before.
  const hasBrokenOff = runs.some((run) => run.exitCode === exitCode);
  const endsBadly = exitCode === undefined ? named.length === 0 : exitCode !== 0 && !hasBrokenOff;
  return [...named, ...(endsBadly ? parts.slice(-1).filter((part) => !isIn(runs)(part)) : [])];
}

/** Those that failed, and those that never ran because of that. */
export function undoneParts(parts: readonly Part[], value: unknown): readonly Part[] {
  const slips = parts.filter(isIn(runsIn(value).filter(({ neverBegan }) => neverBegan)));
  const bad = [...failedParts(parts, value), ...slips];
  let isReached = true;
  return parts.filter((part, at) => {
    const before = parts[at - 1];
    isReached = before?.sign !== '&&' || (isReached && !bad.includes(before));
    return !isReached || bad.includes(part);
  });
}
