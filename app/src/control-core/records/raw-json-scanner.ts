/*
 * Walks a JSON text once, left to right, by recursive descent, and refuses it at the first fault
 * in grammar, nesting, member names or Unicode. The parsing methods share one cursor, `#at`: each
 * starts at its first character and leaves the cursor just behind what it read, while `#value`
 * picks the method for what comes next and is called again for nested values. A `scan` that
 * returns is the proof; nothing is handed back except `sawLargeNumber`, which is complete only
 * then. The cursor is not rewound, so an instance serves one scan: a second would start at the end
 * and report an empty text.
 */
import {
  isHighSurrogate,
  isLowSurrogate,
  isNoncharacter,
  refuseJson,
  refuseUnicode,
} from './exact-json-rules.ts';

const unitOf = (character: string): number => character.charCodeAt(0);
const QUOTE = unitOf('"');
const BACKSLASH = unitOf('\\');
const SHORT_ESCAPES = '"\\/bfnrt';
/** Characters of a text that need no closer look; most texts consist of nothing else. */
const PLAIN_RUN = /[ !#-[\]-\ud7ff]*/y;
const isDigit = (unit: number): boolean => unit >= 0x30 && unit <= 0x39;

/** Proves that a text is exact JSON without building anything. It stops at the first fault from the left. */
export class RawJsonScanner {
  /** Whether some number has an exponent or so many digits that it may lie beyond a double. */
  sawLargeNumber = false;
  readonly #text: string;
  readonly #maxDepth: number;
  #at = 0;

  constructor(text: string, maxDepth: number) {
    this.#text = text;
    this.#maxDepth = maxDepth;
  }

  scan(): void {
    this.#skipSpace();
    if (this.#at === this.#text.length) this.#syntax('Raw JSON is empty.');
    this.#value(0);
    this.#skipSpace();
    if (this.#at < this.#text.length) this.#syntax('Unexpected trailing content.');
  }

  #syntax(message: string, offset = this.#at): never {
    refuseJson('EXACT_JSON_SYNTAX', message, { offset });
  }

  /** The code unit at the position, or -1 at the end. */
  #peek(): number {
    return this.#at < this.#text.length ? this.#text.charCodeAt(this.#at) : -1;
  }

  /**
   * Moves on only on a match. At the end `#peek` gives -1, which equals no character, so callers
   * need no bounds check.
   */
  #take(character: string): boolean {
    if (this.#peek() !== unitOf(character)) return false;
    this.#at++;
    return true;
  }

  #skipSpace(): void {
    for (let unit = this.#peek(); unit === 0x20 || unit === 0x0a || unit === 0x0d || unit === 0x09; ) {
      this.#at++;
      unit = this.#peek();
    }
  }

  #value(depth: number): void {
    const first = this.#text[this.#at];
    if (first === '"') this.#string();
    else if (first === '{') this.#record(this.#open(depth));
    else if (first === '[') this.#list(this.#open(depth));
    else if (first === 't') this.#literal('true');
    else if (first === 'f') this.#literal('false');
    else if (first === 'n') this.#literal('null');
    else if (first === '-' || isDigit(this.#peek())) this.#number();
    else this.#syntax('Expected a JSON value.');
  }

  /**
   * `depth` counts the containers already open. With a limit of 2, `[[1]]` passes and a third
   * bracket is refused at its own offset. The space behind the bracket is skipped here so that the
   * caller can test at once for an empty container.
   */
  #open(depth: number): number {
    if (depth >= this.#maxDepth) {
      const details = { offset: this.#at, maxDepth: this.#maxDepth };
      refuseJson('EXACT_JSON_MAX_DEPTH', 'Raw JSON exceeds the configured nesting-depth limit.', details);
    }
    this.#at++;
    this.#skipSpace();
    return depth + 1;
  }

  #record(depth: number): void {
    if (this.#take('}')) return;
    const names = new Set<string>();
    // A comma obliges another member: in `{"a":1,}` the loop runs again and `#memberName` refuses
    // the brace.
    do {
      this.#skipSpace();
      this.#memberName(names);
      this.#skipSpace();
      if (!this.#take(':')) this.#syntax('Expected a colon after the object member name.');
      this.#skipSpace();
      this.#value(depth);
      this.#skipSpace();
    } while (this.#take(','));
    if (!this.#take('}')) this.#syntax('Expected a comma or closing brace in the object.');
  }

  #memberName(names: Set<string>): void {
    const offset = this.#at;
    if (this.#peek() !== QUOTE) this.#syntax('Expected an object member name.');
    const escaped = this.#string();
    const name: string = escaped
      ? JSON.parse(this.#text.slice(offset, this.#at))
      : this.#text.slice(offset + 1, this.#at - 1);
    if (names.has(name)) {
      const message = 'Duplicate object member names are not permitted in exact JSON.';
      refuseJson('EXACT_JSON_DUPLICATE_KEY', message, { offset });
    }
    names.add(name);
  }

  #list(depth: number): void {
    if (this.#take(']')) return;
    do {
      this.#skipSpace();
      this.#value(depth);
      this.#skipSpace();
    } while (this.#take(','));
    if (!this.#take(']')) this.#syntax('Expected a comma or closing bracket in the array.');
  }

  /** Answers whether the text held an escape. */
  #string(): boolean {
    const start = this.#at;
    // The pattern is sticky and shared by all scanners, so its start must be set before each test.
    // It can match nothing, hence never fails and resets: for `"ab"` at 0, `lastIndex` goes from 1
    // to 3, the closing quote.
    PLAIN_RUN.lastIndex = start + 1;
    PLAIN_RUN.test(this.#text);
    this.#at = PLAIN_RUN.lastIndex;
    let escaped = false;
    // A high surrogate that still waits for its partner; 0 means none.
    let high = 0;
    let highAt = 0;
    while (this.#at < this.#text.length) {
      const offset = this.#at++;
      let unit = this.#text.charCodeAt(offset);
      if (unit === QUOTE) return high ? refuseUnicode('surrogate', { offset: highAt }) : escaped;
      if (unit < 0x20) this.#syntax('Unescaped control character in a JSON string.', offset);
      if (unit === BACKSLASH) {
        escaped = true;
        // The decoded unit runs through the same checks as a raw one, so an escaped half may pair
        // with a raw half.
        unit = this.#escape();
      }
      if (high) {
        if (!isLowSurrogate(unit)) refuseUnicode('surrogate', { offset: highAt });
        // Joins the halves into one code point: 0xd83d and 0xde00 give 0xf400 + 0x200 + 0x10000 =
        // 0x1f600.
        if (isNoncharacter(((high - 0xd800) << 10) + (unit - 0xdc00) + 0x10000))
          refuseUnicode('noncharacter', { offset: highAt });
        high = 0;
      } else if (unit >= 0xd800) {
        if (isLowSurrogate(unit)) refuseUnicode('surrogate', { offset });
        if (isNoncharacter(unit)) refuseUnicode('noncharacter', { offset });
        if (isHighSurrogate(unit)) [high, highAt] = [unit, offset];
      }
    }
    return this.#syntax('Unterminated JSON string.', start);
  }

  /** Reads what follows a backslash. A short escape answers its letter: it only has to be no surrogate. */
  #escape(): number {
    const letter = this.#text[this.#at];
    if (letter === undefined) this.#syntax('Unterminated escape sequence in a JSON string.');
    if (letter !== 'u') {
      if (!SHORT_ESCAPES.includes(letter)) this.#syntax('Invalid escape sequence in a JSON string.');
      this.#at++;
      return unitOf(letter);
    }
    // The cursor stands on the `u`. Near the end of the text the slice is shorter than four
    // characters and the pattern refuses it.
    const digits = this.#text.slice(this.#at + 1, this.#at + 5);
    if (!/^[0-9a-fA-F]{4}$/.test(digits)) this.#syntax('Invalid Unicode escape sequence in a JSON string.');
    this.#at += 5;
    return Number.parseInt(digits, 16);
  }

  #literal(word: string): void {
    // Looks at the word alone. `truex` passes here and is refused by the caller, which finds the
    // `x` where the value should have ended.
    if (!this.#text.startsWith(word, this.#at)) this.#syntax('Invalid JSON literal.');
    this.#at += word.length;
  }

  #number(): void {
    const start = this.#at;
    this.#take('-');
    if (!this.#take('0')) this.#digits('Invalid JSON number.');
    else if (isDigit(this.#peek())) this.#syntax('Leading zero in a JSON number.');
    if (this.#take('.')) this.#digits('A JSON fraction requires a digit.');
    if (this.#take('e') || this.#take('E')) {
      if (!this.#take('+')) this.#take('-');
      this.#digits('A JSON exponent requires a digit.');
      this.sawLargeNumber = true;
    }
    // The largest double is about 1.8e308, so a number without an exponent cannot exceed it in 300
    // characters.
    if (this.#at - start > 300) this.sawLargeNumber = true;
  }

  #digits(missing: string): void {
    if (!isDigit(this.#peek())) this.#syntax(missing);
    while (isDigit(this.#peek())) this.#at++;
  }
}
