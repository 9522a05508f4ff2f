// What may become a fact, and when two texts mean the same one.
import { sliceUnicodeChunk } from '../../core/text.ts';

const FACT_MAX_LEN = 200;
const FACT_MIN_LEN = 2;
/** A long text is cut at a word's end, unless that leaves less than this. */
const WORD_CUT_FROM = 40;
/** A shorter text to forget must be the whole fact: "a" stands in nearly every one. */
const FORGET_PART_MIN_LEN = 3;

const SECRET_FORMS = [
  /\bsk-[\w-]{16,}/,
  /\bghp_[A-Za-z0-9]{20,}/,
  /\bAKIA[A-Z0-9]{12,}\b/,
  /[0-9a-f]{24,}/i,
  /парол|password|api[ _-]?key|секрет|secret\s*key/i,
];

function looksSecret(text: string): boolean {
  const digits = text.replace(/\D/g, '').length;
  const isBase64 = /[A-Za-z0-9+/]{24,}/.test(text) && digits > 0 && /[A-Z]/.test(text);
  const isCardNumber = digits >= 13 && digits <= 19 && /\d[\d -]{11,}\d/.test(text);
  return isBase64 || isCardNumber || SECRET_FORMS.some((form) => form.test(text));
}

/** One short line; the empty text for what must not be kept. */
export function sanitizeFact(raw = ''): string {
  const whole = raw.replace(/[⟦⟧\s]+/g, ' ').trim();
  const head = sliceUnicodeChunk(whole, 0, FACT_MAX_LEN).content;
  const wordEnd = head.length < whole.length ? head.lastIndexOf(' ') : 0;
  const text = (wordEnd > WORD_CUT_FROM ? head.slice(0, wordEnd) : head).trim();
  return text.length < FACT_MIN_LEN || looksSecret(text) ? '' : text;
}

/** The words alone, whatever their case and punctuation. "+" and "#" stay: C, C++ and C# are three languages. */
export function factKey(text: string): string {
  const words = text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .match(/[\p{L}\p{N}+#]+/gu);
  return words?.join(' ') ?? text;
}

/** A text to forget names every fact that holds its words, whole and in their order. */
export function namesFact(forgetText: string, factText: string): boolean {
  const [part, fact] = [factKey(forgetText), factKey(factText)];
  return part === fact || (part.length >= FORGET_PART_MIN_LEN && ` ${fact} `.includes(` ${part} `));
}
