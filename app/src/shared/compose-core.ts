export interface AskQuote {
  readonly text: string;
}

/** The person's part of an agent turn: what was quoted, then the words, or the fallback when there are none. */
export function buildAskText(text: string, quotes: readonly AskQuote[], fallback: string): string {
  const quoted = quotes.map((quote) => quote.text.replace(/^/gm, '> '));
  return [...quoted, text || fallback].filter(Boolean).join('\n\n');
}
