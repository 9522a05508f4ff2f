import { withListsWrittenOut } from '../../../control-core/commands/brace-lists.ts';
import { linePlaces } from '../access/line-places.ts';
import { openedText } from '../access/opened-words.ts';
import { secretsNamed, wordsOf } from '../access/secret-patterns.ts';
import { commandLine } from './command-network.ts';
import type { CommandRequest } from './sandbox/job-types.ts';

/** The files of secrets that the words of a command stand for. */
export function secretsOpened(input: CommandRequest, isRead: boolean): string[] {
  const line = withListsWrittenOut(commandLine(input));
  // In a script "*" multiplies.
  const words = wordsOf(openedText(line)).filter((word) => isRead || /\w/.test(word));
  return secretsNamed(words, [input.cwd, ...linePlaces(line, input.cwd)]);
}
