import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { asSearched } from '../../../../shared/as-searched.ts';
import type { ChatsFound } from '../../../../shared/channels/chats.ts';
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
  const ids: string[] = [];
  for (const dir of AGENTS.map(agentDir)) {
    for (const name of namesIn(dir).filter((each) => each.endsWith('.jsonl'))) {
      const text = await readFile(join(dir, name), 'utf8').catch(() => '');
      if (own !== searches) return { ok: true, ids: [] };
      // Most journals needn't be parsed.
      const mayHold = asSearched(text).includes(written);
      const said = mayHold ? parseJournal(text, name, Buffer.byteLength(text)).messages : [];
      if (said.some((message) => asSearched(message.text ?? '').includes(wanted)))
        ids.push(basename(name, '.jsonl'));
    }
  }
  return { ok: true, ids };
}
