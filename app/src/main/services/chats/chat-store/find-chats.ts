import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { asSearched, soughtIn, wordsOf } from '../../../../shared/as-searched.ts';
import type { ChatsFound } from '../../../../shared/channels/chats.ts';
import { mdToPlainPrompt } from '../../../../shared/md-plain.ts';
import { withXmlSigns } from '../../../../shared/xml-signs.ts';
import { namesIn } from '../../../core/look-up.ts';
import { AGENTS } from './ids.ts';
import { parseJournal } from './journal.ts';
import { agentDir } from './places.ts';

/** The chat shows it as a picture, in which only the labels can be read. */
const DRAWING = /^```svg\s*$(.*?)^```/gms;
const labelsIn = (text: string): string =>
  text.replace(DRAWING, (_, svg) => withXmlSigns(svg.replace(/<style.*?<\/style>|<[^>]*>/gs, ' ')));

let searches = 0;

/** The chats in which this was said, of all agents. One journal is in memory at a time, and a newer search ends this one. */
export async function findChats(query: string): Promise<ChatsFound> {
  searches += 1;
  const own = searches;
  const wanted = asSearched(query);
  const written = wordsOf(wanted).map((word) => JSON.stringify(word).slice(1, -1));
  const found: Record<'whole' | 'loose', Record<string, string>> = { whole: {}, loose: {} };
  for (const dir of AGENTS.map(agentDir)) {
    for (const name of namesIn(dir).filter((each) => each.endsWith('.jsonl'))) {
      const text = await readFile(join(dir, name), 'utf8').catch(() => '');
      if (own !== searches) return { ok: true, snippets: {} };
      // Most journals needn't be parsed.
      const read = asSearched(text);
      const mayHold = written.every((word) => read.includes(word));
      const { messages } = mayHold ? parseJournal(text, name, Buffer.byteLength(text)) : { messages: [] };
      const texts = messages.map(({ text: words = '' }) => labelsIn(words));
      const whole = texts.findLast((words) => soughtIn(words, wanted)?.isWhole);
      const said = whole ?? texts.findLast((words) => soughtIn(words, wanted));
      if (said === undefined) continue;
      const snippet = soughtIn(mdToPlainPrompt(said), wanted)?.snippet ?? '';
      found[whole === undefined ? 'loose' : 'whole'][basename(name, '.jsonl')] = snippet;
    }
  }
  return { ok: true, snippets: Object.keys(found.whole).length > 0 ? found.whole : found.loose };
}
