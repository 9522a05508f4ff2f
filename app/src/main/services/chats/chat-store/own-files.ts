import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing } from '../../../../shared/errors.ts';
import { orElse } from '../../../core/attempt.ts';
import { namesIn } from '../../../core/look-up.ts';
import { AGENTS } from './ids.ts';
import { agentDir, journalPath } from './places.ts';

/** Those of the attached files that no other chat has. A branch names the files of the chat that it came from. */
export async function ownFilesOf(agent: string, chatId: string, paths: readonly string[]): Promise<string[]> {
  const journals = AGENTS.flatMap((each) =>
    namesIn(agentDir(each)).map((name) => join(agentDir(each), name)),
  );
  let own = [...paths];
  for (const journal of journals) {
    if (own.length === 0) break;
    if (!journal.endsWith('.jsonl') || journal === journalPath(agent, chatId)) continue;
    const messages = await readFile(journal).catch((error) => {
      if (isMissing(error)) return Buffer.alloc(0);
      throw error;
    });
    own = own.filter((path) => !isAttachedIn(messages, path));
  }
  return own;
}

/** An attachment's field or line ends with the path. A mere mention in a text keeps nothing, nor does a step like `cat PATH`. */
function isAttachedIn(messages: Buffer, path: string): boolean {
  const end = JSON.stringify(path).slice(1);
  const withoutSteps = (line: string) =>
    JSON.stringify(JSON.parse(line, (key, value) => (key === 'work' ? undefined : value)));
  return (
    messages.includes(end) &&
    messages
      .toString()
      .split('\n')
      // A damaged line may be about the file.
      .some((line) => line.includes(end) && orElse(() => withoutSteps(line), line).includes(end))
  );
}
