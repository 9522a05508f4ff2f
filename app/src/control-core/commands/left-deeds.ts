// Whether a command commits, deletes or installs. In this workspace that is left to the person.
import lists from '../../../data/control/verification-run-words.json' with { type: 'json' };
import { LEFT_DEEDS, type LeftDeed } from '../reports/trace-shapes.ts';
import { isWordList } from './command-input.ts';
import { installedWords, subcommandOf } from './installers.ts';
import { type ProgramCall, programCallsIn, programCallsOf } from './program-walk.ts';

function isDeed(deed: LeftDeed, { program, rest }: ProgramCall): boolean {
  if (deed === 'INSTALL') return installedWords(program, rest) !== null;
  const [word = ''] = program === 'git' ? subcommandOf(rest) : [program];
  return lists.leftDeeds[deed].includes(word);
}

/** For a shell line, or for the words of a call that no shell reads. */
export function leftDeedsOf(command: string | readonly unknown[]): LeftDeed[] {
  const calls =
    typeof command === 'string' ? programCallsOf(command) : isWordList(command) && programCallsIn(command);
  return calls ? LEFT_DEEDS.filter((deed) => calls.some((call) => isDeed(deed, call))) : [];
}
