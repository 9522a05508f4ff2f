/**
 * Finished pieces of markup wait in a list while the text around them is still worked on; a placeholder keeps
 * their place. Its sign is a code point that no text may hold, and `withoutPlaceholders` sees to that.
 */
export type Blocks = string[];

const SIGN = '\uFFFF';
const PLACEHOLDER = /\uFFFF(\d+)\uFFFF/g;

export const withoutPlaceholders = (text: string) => text.replaceAll(SIGN, '\uFFFD');
export const holdsPlaceholder = (text: string) => text.includes(SIGN);
export const isPlaceholder = (line: string) => /^\s*\uFFFF\d+\uFFFF\s*$/.test(line);

export function keep(blocks: Blocks, markup: string): string {
  blocks.push(markup);
  return `${SIGN}${blocks.length - 1}${SIGN}`;
}

/** A piece can hold placeholders of earlier pieces only, so filling ends. */
export const fill = (text: string, blocks: Blocks): string =>
  text.replace(PLACEHOLDER, (_, index: string) => fill(blocks[Number(index)] ?? '', blocks));

export const escapeHtml = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** For an attribute, on text whose other signs are escaped already. */
export const escapeQuotes = (escaped: string): string =>
  escaped.replaceAll('"', '&quot;').replaceAll("'", '&#39;');

export const anchorHtml = (address: string, text: string): string =>
  `<a href="${escapeQuotes(address)}" target="_blank" rel="noreferrer">${text}</a>`;

export const HTTP_RE = /^https?:\/\/\S+$/i;
