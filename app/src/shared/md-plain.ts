import { replaceCode, splitAtCode } from './code-blocks.ts';
import { BREAK, FOOTNOTE, QUOTE_MARK, replaceLinks, STRONG } from './md-marks.ts';

const EMPHASIS_OVER_LINES = /(?<![*\p{L}\p{N}_])\*(?!\s)([^*]+)(?<!\s)\*(?![\p{L}\p{N}_])/gu;

/** "[3]" for "[^3]", and no backslash before a line break. Every second piece between backticks is code, where both stay. */
const withPlainSigns = (md: string): string =>
  md
    .split('`')
    .map((piece, at) => (at % 2 === 0 ? piece.replace(FOOTNOTE, '[$1$2]').replace(BREAK, '') : piece))
    .join('`');

const plainProse = (md: string): string =>
  replaceLinks(
    withPlainSigns(md)
      .replace(/(?<!`)(`+)([^`]+)\1/g, '$2')
      .replace(/^#{1,6}[^\S\n]+/gm, '')
      // Before a block of code it would move the first line alone.
      .replace(/(?<![^\n])[^\S\n]+$/, '')
      .replace(STRONG, '$1')
      .replace(EMPHASIS_OVER_LINES, '$1'),
    (link) => link.text || link.source,
  );

/** A quotation may hold code of its own. */
const plainQuotes = (md: string): string =>
  replaceCode(md.replace(QUOTE_MARK, ''), ({ code }) => code, plainProse);

/** Markdown as plain text, for pasting elsewhere, quoting and reading aloud. Code, list marks and tables stay. */
export const mdToPlainPrompt = (md?: string | null): string =>
  replaceCode(md ?? '', ({ code }) => code, plainQuotes)
    .replace(/\n{3,}/g, '\n\n')
    .trim();

const isDivider = (row: string) => /^[\s:|-]*$/.test(row);

/** The rows of all tables of a text, tab-separated, for a spreadsheet. */
export function mdTablesToText(md?: string | null): string {
  return (md ?? '')
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line.length > 1 && line.startsWith('|') && line.endsWith('|'))
    .map((line) => line.slice(1, -1))
    .filter((row) => !isDivider(row))
    .map((row) =>
      row
        .split(/(?<!\\)\|/)
        .map((cell) => cell.trim().replaceAll('\\|', '|'))
        .join('\t'),
    )
    .join('\n');
}

const ROWS = /^[^\S\n]*\|.*\|[^\S\n]*$(?:\n[^\S\n]*\|.*\|[^\S\n]*$)+/gm;

/** A text whose tables are lines of words: with tabs for a text program, with commas for a voice. */
export const withPlainTables = (md: string, between = '\t'): string =>
  splitAtCode(md)
    .map((piece, at) => {
      const plain = (rows: string) =>
        hasMdTable(rows) ? mdTablesToText(rows).replaceAll('\t', between) : rows;
      return at % 2 === 0 ? piece.replace(ROWS, plain) : piece;
    })
    .join('');

/** Whether a text holds the divider row of a table. */
export function hasMdTable(md?: string | null): boolean {
  for (const [run] of (md ?? '').matchAll(/\|[\s:|-]+/g)) {
    const hyphen = run.indexOf('-');
    if (hyphen !== -1 && run.lastIndexOf('|') > hyphen) return true;
  }
  return false;
}
