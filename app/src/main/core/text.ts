/** Without one a program takes each byte of a non-Latin text for a letter. */
export const UTF8_LOCALE = process.platform === 'darwin' ? 'en_US.UTF-8' : 'C.UTF-8';

/** The one limit on a piece of text handed to a model, in UTF-16 units. */
export const AI_TEXT_LIMIT = 8000;

interface UnicodeChunk {
  readonly content: string;
  /** One less than asked when the asked offset fell inside a surrogate pair. */
  readonly offset: number;
  readonly end: number;
  readonly nextOffset: number | undefined;
  readonly truncated: boolean;
  readonly totalChars: number;
}

const isHigh = (unit: number) => unit >= 0xd800 && unit <= 0xdbff;
const isLow = (unit: number) => unit >= 0xdc00 && unit <= 0xdfff;
const splitsPair = (text: string, at: number) =>
  at > 0 && at < text.length && isHigh(text.charCodeAt(at - 1)) && isLow(text.charCodeAt(at));

/** A piece of a text that never splits a character; reading on from `nextOffset` gives the whole text back. */
export function sliceUnicodeChunk(
  value: unknown,
  offset = 0,
  maxUnits = Number.POSITIVE_INFINITY,
): UnicodeChunk {
  const text = String(value ?? '');
  if (!Number.isSafeInteger(offset) || offset < 0)
    throw new RangeError('offset must be a non-negative safe integer');
  if (maxUnits !== Number.POSITIVE_INFINITY && !(Number.isSafeInteger(maxUnits) && maxUnits >= 1))
    throw new RangeError('maxUnits must be a positive safe integer or Infinity');

  let start = Math.min(offset, text.length);
  if (splitsPair(text, start)) start -= 1;
  let end = Math.min(text.length, start + maxUnits);
  if (end > start && splitsPair(text, end)) {
    if (end - start === 1) throw new RangeError('maxUnits is too small for the next Unicode code point');
    end -= 1;
  }
  const truncated = end < text.length;
  return {
    content: text.slice(start, end),
    offset: start,
    end,
    nextOffset: truncated ? end : undefined,
    truncated,
    totalChars: text.length,
  };
}

const FILE_NAME_MAX = 80;

// Control characters, and what a file name can't hold on one system or another.
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const UNSAFE_IN_NAMES = /[\\/:*?"<>|\u0000-\u001f]/g;

/** A title made into a file name that every system takes. */
export function safeBaseName(title: unknown, fallback?: string): string {
  const name = String(title ?? '')
    .replace(UNSAFE_IN_NAMES, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  return sliceUnicodeChunk(name, 0, FILE_NAME_MAX).content || fallback || 'chat';
}

/** Half a character, wherever it came from, makes strict services refuse a whole request. */
export const wholeCharacters = (text: string): string => text.replace(/[\uD800-\uDFFF]/gu, '\uFFFD');

interface SourceCoverage {
  readonly contentMatchesSource: boolean;
  readonly sourceTotalChars: number | undefined;
  readonly sourcePrefixEnd: number | undefined;
}

/** How much of a shown text is still the source's own, counted from the start. */
export function sourceTextCoverage(source: string, shown: string, validEncoding: boolean): SourceCoverage {
  if (!validEncoding)
    return { contentMatchesSource: false, sourceTotalChars: undefined, sourcePrefixEnd: undefined };
  const limit = Math.min(source.length, shown.length);
  let shared = 0;
  while (shared < limit && source.charCodeAt(shared) === shown.charCodeAt(shared)) shared += 1;
  if (shared > 0 && isHigh(source.charCodeAt(shared - 1))) shared -= 1;
  return { contentMatchesSource: source === shown, sourceTotalChars: source.length, sourcePrefixEnd: shared };
}

const ECHO_START = /^[\s#>*«"'\-–—]*(?:создай|преобразуй|rewrite)/i;
const ECHO_MARKS = [
  /промпт-задание/i,
  /верни\s+только/i,
  /сообщение\s+ниже/i,
  /без\s+пояснени/i,
  /message\s+below/i,
  /picture\s+idea\s+below/i,
  /return\s+only/i,
];

/** A model sometimes restates the instruction before the prompt it was asked for: those paragraphs go. */
export function stripPromptEcho(answer: unknown): string {
  const text = String(answer ?? '').trim();
  const paragraphs = text.split(/\r?\n[ \t]*\r?\n/);
  const isEcho = (paragraph: string) =>
    ECHO_START.test(paragraph) && ECHO_MARKS.some((mark) => mark.test(paragraph));
  const first = paragraphs.findIndex((paragraph) => !isEcho(paragraph));
  if (first === 0) return text;
  // An answer that is all echo comes back whole: better raw than empty.
  return (
    paragraphs
      .slice(first === -1 ? paragraphs.length : first)
      .join('\n\n')
      .trim() || text
  );
}
