// Which parts of a shell line have surely not done their work.
import { recordOf } from '../../../../shared/values.ts';
import type { Part } from './line-parts.ts';
import { type EndedRun, hasFailed, runsIn } from './run-codes.ts';

const EXPANDS = /[$`*?[{~]/;

/** The shell names a run as it was typed, and of a script in the line only its first row. */
const isOf = ({ calls }: Part, { command }: EndedRun): boolean =>
  calls.some(({ program, rest }) =>
    [program, ...rest].every(
      (word) => EXPANDS.test(word) || command.includes(word.trim().split('\n', 1)[0] ?? ''),
    ),
  );

const isIn = (some: readonly EndedRun[]) => (part: Part) => some.some((run) => isOf(part, run));

/** Those whose run could start: the others say nothing of the project. */
export const begunParts = (parts: readonly Part[], value: unknown): readonly Part[] => {
  const isUnbegun = isIn(runsIn(value).filter(({ neverBegan }) => neverBegan));
  return parts.filter((part) => !isUnbegun(part));
};

/** Those that failed, and those that never ran because of that. */
export function undoneParts(parts: readonly Part[], value: unknown): readonly Part[] {
  const { exitCode } = recordOf(value);
  const runs = runsIn(value);
  const named = parts.filter(isIn(runs.filter(hasFailed)));
  // The code of the line is that of its last part.
  const endsBadly = exitCode === undefined ? named.length === 0 : exitCode !== 0;
  const last = endsBadly ? parts.slice(-1).filter((part) => !isIn(runs)(part)) : [];
  const bad = [...named, ...last];
  let isReached = true;
  return parts.filter((part, at) => {
    const before = parts[at - 1];
    isReached = before?.sign !== '&&' || (isReached && !bad.includes(before));
    return !isReached || bad.includes(part);
  });
}
