import { nextOf } from './next-of.ts';

// What is strong, what is emphasis and what is a link: the renderer and the plain copy must agree on it.

/** Its text may hold single asterisks, so `**bold with *stress* inside**` is one piece. */
export const STRONG = /\*\*(?!\s)([^*]+(?:\*(?!\*)[^*]+)*)(?<!\s)\*\*/g;
export const EMPHASIS = /(?<![*\p{L}\p{N}_])\*(?!\s)([^*\n]+)(?<!\s)\*(?![\p{L}\p{N}_])/gu;

/** A line that is broken on purpose, as in a letter's signature, ends with a backslash. So may "C:\". */
export const BREAK = /(?<!\\|\b[A-Z]:)\\(?=\n)/g;

/** "[^3]" in a text, and "[^3]:" in front of the note itself. */
export const FOOTNOTE = /^\[\^(\d{1,3})\]:|\[\^(\d{1,3})\]/gm;

export const QUOTE_MARK = /^[^\S\n]{0,3}>[^\S\n]?/gm;

interface MdLink {
  readonly source: string;
  readonly image: boolean;
  readonly text: string;
  readonly address: string;
}

const PICTURE = /\.(png|jpe?g|gif|webp|svg)$/i;
const DOCUMENT = /\.(md|html?|txt|csv|pdf|docx?|xlsx?)$/i;
/** The renderer has escaped its text already. */
const ANGLE = /^(?:<|&lt;)/;

/** "wiki/Mercury_(planet)", "chart (1).png": such brackets belong to the address. */
const AFTER_BRACKETS = /[^()\n]*\)/y;

/** Markdown puts an address with blanks in angle brackets, which are no part of it. */
const bareAddress = (written: string): string =>
  ANGLE.test(written) ? written.replace(ANGLE, '').replace(/(?:>|&gt;)$/, '') : written;

/**
 * Replaces `[text](address)` and `![text](address)`. A path from the root or the home folder may hold blanks, and
 * so may a picture's, a document's and what stands in `<>`; any other address none. Scanned by hand: a pattern would go back for every "[" of a long text.
 */
export function replaceLinks(text: string, replace: (link: MdLink) => string): string {
  const closing = nextOf(text, /\]/);
  const end = nextOf(text, /\)/);
  const bracket = nextOf(text, /\(/);
  const blank = nextOf(text, /\s/);
  const lineEnd = nextOf(text, /\n/);
  let shown = '';
  let done = 0;
  for (let open = text.indexOf('['); open !== -1; ) {
    const close = closing(open + 1);
    if (close === Number.POSITIVE_INFINITY) break;
    const start = close + 2;
    const first = text[close + 1] === '(' ? end(start) : 0;
    if (first === Number.POSITIVE_INFINITY) break;
    const image = open > done && text[open - 1] === '!';
    const isEnd = (stop: number) => {
      const mayHoldBlanks =
        text[start] === '/' ||
        ANGLE.test(text.slice(start, start + 4)) ||
        text.startsWith('~/', start) ||
        (image ? PICTURE : DOCUMENT).test(text.slice(Math.max(start, stop - 5), stop));
      return stop > start && stop < (mayHoldBlanks ? lineEnd : blank)(start);
    };
    AFTER_BRACKETS.lastIndex = first + 1;
    const hasBrackets = bracket(start) < first && AFTER_BRACKETS.test(text);
    const stop = hasBrackets && isEnd(AFTER_BRACKETS.lastIndex - 1) ? AFTER_BRACKETS.lastIndex - 1 : first;
    if (isEnd(stop)) {
      const from = image ? open - 1 : open;
      const link = { source: text.slice(from, stop + 1), image, text: text.slice(open + 1, close) };
      shown += text.slice(done, from) + replace({ ...link, address: bareAddress(text.slice(start, stop)) });
      done = stop + 1;
      open = text.indexOf('[', done);
    } else {
      // Every "[" before this "]" fails with it.
      open = text.indexOf('[', close + 1);
    }
  }
  return shown + text.slice(done);
}
