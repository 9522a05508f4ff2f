import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { asSearched, snippetOf } from '../../../../shared/as-searched.ts';
import type { ChatsFound } from '../../../../shared/channels/chats.ts';
import { mdToPlainPrompt } from '../../../../shared/md-plain.ts';
import { namesIn } from '../../../core/look-up.ts';
import { AGENTS } from './ids.ts';
import { parseJournal } from './journal.ts';
import { agentDir } from './places.ts';

let searches = 0;

/** The chats in which this was said, of all agents. One journal is in memory at a time, and a newer search ends this one. */
export async function findChats(query: string): Promise<ChatsFound> {
  searches += 1;
  const own = searches;
  const wanted = asSearched(query);
  const written = JSON.stringify(wanted).slice(1, -1);
  const snippets: Record<string, string> = {};
  for (const dir of AGENTS.map(agentDir)) {
    for (const name of namesIn(dir).filter((each) => each.endsWith('.jsonl'))) {
      const text = await readFile(join(dir, name), 'utf8').catch(() => '');
      if (own !== searches) return { ok: true, snippets: {} };
      // Most journals needn't be parsed.
      const mayHold = asSearched(text).includes(written);
      const { messages } = mayHold ? parseJournal(text, name, Buffer.byteLength(text)) : { messages: [] };
      const said = messages.findLast((message) => asSearched(message.text ?? '').includes(wanted));
      if (said) snippets[basename(name, '.jsonl')] = snippetOf(mdToPlainPrompt(said.text), wanted) ?? '';
    }
  }
  return { ok: true, snippets };
}
