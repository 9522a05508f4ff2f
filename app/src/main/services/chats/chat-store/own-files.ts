import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing } from '../../../../shared/errors.ts';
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
      if (isMissing(error)) return '';
      throw error;
    });
    // An attachment's field or line ends with the path. A mere mention in a text keeps nothing.
    own = own.filter((path) => !messages.includes(JSON.stringify(path).slice(1)));
  }
  return own;
}
