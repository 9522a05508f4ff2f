// What the calls of a command work on, whatever their programs and flags: `mkdir a/b` and `mkdir -p a/b` do the same.
import { isFlag } from './flags.ts';
import { programCallsIn, programCallsOf } from './program-walk.ts';
import { subCommandReads } from './proven-readers.ts';

/** One text for each call that isn't a proven read, and none for a call without operands. */
export function operandsOf(command: string | readonly string[]): string[] {
  const calls = (typeof command === 'string' ? programCallsOf(command) : programCallsIn(command)) ?? [];
  return calls
    .filter(({ program, rest }) => !subCommandReads([program, ...rest]))
    .map(({ rest }) => rest.filter((word) => !isFlag(word)).join(' '))
    .filter(Boolean);
}
