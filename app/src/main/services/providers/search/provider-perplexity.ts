// Perplexity's footnote [N] means the Nth source: its list is never reordered, and repeats in it stay.
import { countOf, listOf, recordOf } from '../../../../shared/values.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { type Message, responsesContent } from '../chat-messages.ts';
import type { FunctionTool } from '../tools/tool-types.ts';
import { type SourceItem, sanitizeSourceUrl, sourceItems } from './sources.ts';

const PERPLEXITY_MAX_SOURCES = 30;

/** The fuller list wins, since every footnote needs its source; a tie goes to the one with titles. */
function perplexitySources(lists: {
  readonly citations?: unknown;
  readonly search_results?: unknown;
}): SourceItem[] {
  const results = sourceItems(listOf(lists.search_results));
  const citations = sourceItems(listOf(lists.citations).map((url) => ({ url })));
  return citations.length > results.length ? citations : results;
}

const maxFootnoteRef = (text: string): number =>
  [...text.matchAll(/\[(\d{1,3})\]/g)].reduce((highest, [, n]) => Math.max(highest, Number(n)), 0);

/** A source beyond the highest footnote is not named in the text. */
const capPerplexitySources = (list: readonly SourceItem[], text: string): SourceItem[] =>
  list.slice(0, Math.min(maxFootnoteRef(text) || list.length, PERPLEXITY_MAX_SOURCES));

/** The list as a window may show it. */
export const safeSources = (list: readonly SourceItem[], text: string): SourceItem[] =>
  capPerplexitySources(list, text).map(({ title, url }) => ({
    title: redactSecrets(title),
    url: sanitizeSourceUrl(redactSecrets(url)),
  }));

export const buildPerplexitySources = (
  citations: unknown,
  searchResults: unknown,
  text: string,
): SourceItem[] => safeSources(perplexitySources({ citations, search_results: searchResults }), text);

/** The sources of a streamed answer. Its chunks repeat and grow their lists; a shorter one never replaces a longer. */
export function followSources(send: (list: SourceItem[]) => void) {
  const longest = { citations: [] as readonly unknown[], search_results: [] as readonly unknown[] };
  let text = '';
  let sent = 0;

  function sendIfLongerThan(length: number): void {
    if (Math.max(longest.citations.length, longest.search_results.length) <= length) return;
    const list = buildPerplexitySources(longest.citations, longest.search_results, text);
    if (list.length <= length) return;
    sent = list.length;
    send(list);
  }

  return {
    note(chunk: Readonly<Record<string, unknown>>, piece: string): void {
      text += piece;
      for (const name of ['citations', 'search_results'] as const)
        if (listOf(chunk[name]).length > longest[name].length) longest[name] = listOf(chunk[name]);
    },
    sendIfGrown: () => sendIfLongerThan(sent),
    sendAll: () => sendIfLongerThan(0),
  };
}

/** The system text travels apart, as the request's instructions. */
export const perplexityAgentInput = (messages: readonly Message[]): object[] =>
  messages
    .filter(({ role }) => role === 'user' || role === 'assistant')
    .map(({ role, content }) => ({ type: 'message', role, content: responsesContent(content) }));

export const perplexityAgentTools = (tools: readonly FunctionTool[]): object[] => [
  { type: 'web_search' },
  ...tools.map((tool) => ({ type: 'function', ...tool.function })),
];

export function perplexityAgentUsage(usage: unknown, window: number) {
  const { input_tokens, output_tokens, input_tokens_details } = recordOf(usage);
  const { cached_tokens, cache_read_input_tokens } = recordOf(input_tokens_details);
  const cached = countOf(cached_tokens) || countOf(cache_read_input_tokens);
  return { used: countOf(input_tokens), output: countOf(output_tokens), cached, window };
}

export function addPerplexityAgentSources(target: SourceItem[], records: readonly unknown[]): void {
  for (const item of sourceItems(records))
    if (!target.some(({ url, title }) => url === item.url && title === item.title)) target.push(item);
}
