// Advice on whether a delivered answer reads plainly. It counts and matches; it judges no meaning.
import words from '../../../data/control/g11-style-words.json' with { type: 'json' };
import { fenceAfter, splitAtCode } from '../../shared/code-blocks.ts';
import { holding } from './colours.ts';
import { REASON } from './g11-reasons.ts';

const { limits, cyrillic } = words;
const ADDRESS = new RegExp(words.address, 'gi');
const IDENTIFIERS = words.identifiers.map((pattern) => new RegExp(pattern, 'g'));
const LINE_NUMBERS = words.lineNumbers.map((pattern) => new RegExp(pattern, 'i'));
const NOT_CYRILLIC = new RegExp(`[^${cyrillic}]+`, 'gi');
const NOT_LATIN = /[^a-z]+/gi;
// `\b` knows no Cyrillic letters. A term takes any ending.
const JARGON_CYRILLIC = new RegExp(
  `(?<![${cyrillic}])(?:${words.jargonCyrillic.join('|')})[${cyrillic}]*`,
  'gi',
);
const JARGON_LATIN = new RegExp(`\\b(?:${words.jargonLatin.join('|')})\\w*`, 'gi');
const BLANK = /[^\S\n]/;

function splitFences(lines: readonly string[]): { prose: string; longestBlock: number } {
  const prose: string[] = [];
  let longestBlock = 0;
  let blockLines = 0;
  let open = '';
  for (const line of lines) {
    const fence = fenceAfter(line, open);
    blockLines = open && fence ? blockLines + 1 : 0;
    longestBlock = Math.max(longestBlock, blockLines);
    if (!open && !fence) prose.push(line);
    open = fence;
  }
  return { prose: prose.join('\n'), longestBlock };
}

/** Whether an opening bracket is the next thing on the line, walking from a place in one direction. */
function meetsBracket(text: string, from: number, direction: 1 | -1): boolean {
  let at = from;
  while (BLANK.test(text.charAt(at))) at += direction;
  return text[at] === '(';
}

/** A term is explained when its translation follows in brackets, or when it stands in brackets itself. */
function hasUnexplained(prose: string, terms: RegExp): boolean {
  for (const { 0: term, index } of prose.matchAll(terms)) {
    if (!meetsBracket(prose, index + term.length, 1) && !meetsBracket(prose, index - 1, -1)) return true;
  }
  return false;
}

function unexplainedTerm(prose: string): boolean {
  if (hasUnexplained(prose, JARGON_CYRILLIC)) return true;
  const mostlyCyrillic = prose.replace(NOT_CYRILLIC, '').length > prose.replace(NOT_LATIN, '').length;
  return mostlyCyrillic && hasUnexplained(prose, JARGON_LATIN);
}

/** A drawing is a picture to the person, however long its code is. */
const withoutDrawings = (text: string): string =>
  splitAtCode(text)
    .filter((piece, at) => at % 2 === 0 || !/^[`~]+[ \t]*svg\b/i.test(piece))
    .join('');

/** The codes of the measures that fire; none when the text reads plainly. */
export function styleMeasures(answer: string): string[] {
  const text = withoutDrawings(answer);
  const lines = text.split('\n');
  const { prose, longestBlock } = splitFences(lines);
  // The port of a web address is no line number, and its path is no name out of code.
  const plain = prose.replace(ADDRESS, ' ');
  const identifiers = IDENTIFIERS.reduce((sum, pattern) => sum + (plain.match(pattern)?.length ?? 0), 0);
  // In an address a Russian letter is written as six characters.
  const asRead = text.replace(/%[0-9a-f]{2}%[0-9a-f]{2}/gi, 'x');
  const longWord = asRead.split(/\s+/).some((word) => word.length > limits.wordChars);
  return holding({
    [REASON.STYLE_EXCESSIVE_BULK_WARNING]:
      Buffer.byteLength(text) > limits.bulkBytes || lines.length > limits.bulkLines,
    [REASON.STYLE_READABILITY_WARNING]: lines.some((line) => Buffer.byteLength(line) > limits.lineBytes),
    [REASON.STYLE_UNEXPLAINED_TERM_WARNING]: longWord || unexplainedTerm(prose),
    [REASON.STYLE_IDENTIFIER_WARNING]: identifiers >= limits.identifiers,
    [REASON.STYLE_LINE_NUMBER_WARNING]: LINE_NUMBERS.some((pattern) => pattern.test(plain)),
    [REASON.STYLE_CODE_CHUNK_WARNING]: longestBlock >= limits.codeBlockLines,
  });
}
