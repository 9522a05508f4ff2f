import { StringDecoder } from 'node:string_decoder';

const DEFAULT_WIDTH = 512;
const DEFAULT_MAX_ROWS = 2000;
const TAB_STOP = 8;
// A sequence that is still open after so many characters is garbage and must not hold the text for ever.
const ESC_GIVEUP = 4096;
const ESC = '\u001b';
const BEL = '\u0007';
const STRING_END = new RegExp(`${BEL}|${ESC}\\\\`);

/** The screen as a person sees it, rebuilt from what a program writes to its terminal. Colours and modes are left out. */
class TermScreen {
  readonly width: number;
  readonly maxRows: number;
  readonly #decoder = new StringDecoder('utf8');
  #rows: string[][] = [];
  #row = 0;
  #column = 0;
  #saved: { row: number; column: number } | undefined;
  #pending = '';

  constructor({ width = 0, maxRows = DEFAULT_MAX_ROWS }: { width?: number; maxRows?: number } = {}) {
    this.width = Math.max(DEFAULT_WIDTH, width);
    this.maxRows = Math.max(1, maxRows);
    this.#moveTo(0, 0);
  }

  feed(chunk: Uint8Array | string | null | undefined): void {
    if (chunk === undefined || chunk === null) return;
    this.#pending += this.#decoder.write(Buffer.from(chunk as Uint8Array));
    this.#apply();
  }

  lines(): string[] {
    return this.#rows.map((row) => row.join('').replace(/ +$/, ''));
  }

  #apply(): void {
    const text = this.#pending;
    let at = 0;
    while (at < text.length) {
      const char = text[at] as string;
      if (char === ESC) {
        const next = this.#escape(text, at);
        if (next === undefined) break;
        at = next;
      } else if (char < ' ' || char === '\u007f') {
        this.#control(char);
        at += 1;
      } else {
        const whole = String.fromCodePoint(text.codePointAt(at) as number);
        this.#print(whole);
        at += whole.length;
      }
    }
    this.#pending = text.slice(at);
  }

  #control(char: string): void {
    if (char === '\r') this.#column = 0;
    else if (char === '\n') this.#lineFeed();
    else if (char === '\b') this.#column = Math.max(0, this.#column - 1);
    else if (char === '\t')
      this.#column = Math.min(this.width - 1, (Math.floor(this.#column / TAB_STOP) + 1) * TAB_STOP);
  }

  /** Applies the sequence at `at` and answers where the text goes on; nothing while it is incomplete. */
  #escape(text: string, at: number): number | undefined {
    const kind = text[at + 1];
    if (kind === undefined) return undefined;
    const orGiveUp = () => (text.length - at > ESC_GIVEUP ? at + 1 : undefined);
    if (kind === '[') {
      let end = at + 2;
      while (end < text.length && /[ -?]/.test(text[end] as string)) end += 1;
      const final = text[end];
      if (final === undefined) return orGiveUp();
      if (final < '@' || final > '~') return end;
      this.#sequence(text.slice(at + 2, end), final);
      return end + 1;
    }
    if (']P^_'.includes(kind)) {
      const end = text.slice(at + 2).search(STRING_END);
      if (end < 0) return orGiveUp();
      return at + 2 + end + (text[at + 2 + end] === BEL ? 1 : 2);
    }
    if ('()*+'.includes(kind)) return at + 2 < text.length ? at + 3 : undefined;
    if (kind === '7') this.#save();
    if (kind === '8') this.#restore();
    return at + 2;
  }

  #sequence(parameters: string, final: string): void {
    const isPrivate = parameters.startsWith('?');
    const numbers = parameters.split(';').map((part) => part.replace(/\D/g, ''));
    const number = (index: number, absent: number) => (numbers[index] ? Number(numbers[index]) : absent);
    const n = number(0, 1);
    if (final === 'A') this.#moveTo(this.#row - n, this.#column);
    else if (final === 'B') this.#moveTo(this.#row + n, this.#column);
    else if (final === 'C') this.#moveTo(this.#row, this.#column + n);
    else if (final === 'D') this.#moveTo(this.#row, this.#column - n);
    else if (final === 'G' || final === '`') this.#moveTo(this.#row, n - 1);
    else if (final === 'd') this.#moveTo(n - 1, this.#column);
    else if (final === 'H' || final === 'f') this.#moveTo(n - 1, number(1, 1) - 1);
    else if (final === 'J') this.#eraseDisplay(number(0, 0));
    else if (final === 'K') this.#eraseLine(number(0, 0));
    else if (final === 's' && !isPrivate) this.#save();
    else if (final === 'u' && !isPrivate) this.#restore();
  }

  #save(): void {
    this.#saved = { row: this.#row, column: this.#column };
  }

  #restore(): void {
    if (this.#saved) this.#moveTo(this.#saved.row, this.#saved.column);
  }

  /** Placing the cursor adds rows down to it but never scrolls. */
  #moveTo(row: number, column: number): void {
    this.#row = Math.min(this.maxRows - 1, Math.max(0, row));
    this.#column = Math.min(this.width - 1, Math.max(0, column));
    while (this.#rows.length <= this.#row) this.#rows.push(this.#blankRow());
  }

  #blankRow = (): string[] => new Array<string>(this.width).fill(' ');

  #print(char: string): void {
    if (this.#column >= this.width) {
      this.#column = 0;
      this.#lineFeed();
    }
    (this.#rows[this.#row] as string[])[this.#column] = char;
    this.#column += 1;
  }

  #lineFeed(): void {
    this.#row += 1;
    if (this.#row >= this.maxRows) {
      this.#rows.shift();
      this.#row = this.maxRows - 1;
      if (this.#saved) this.#saved.row = Math.max(0, this.#saved.row - 1);
    }
    while (this.#rows.length <= this.#row) this.#rows.push(this.#blankRow());
  }

  #eraseLine(mode: number): void {
    const row = this.#rows[this.#row] as string[];
    if (mode === 1) row.fill(' ', 0, this.#column + 1);
    else row.fill(' ', mode === 2 ? 0 : this.#column);
  }

  #eraseDisplay(mode: number): void {
    const whole = mode === 2 || mode === 3;
    if (!whole) this.#eraseLine(mode);
    this.#rows.forEach((row, index) => {
      if (whole || (mode === 1 ? index < this.#row : index > this.#row)) row.fill(' ');
    });
  }
}

export const createTermScreen = (options?: { width?: number; maxRows?: number }): TermScreen =>
  new TermScreen(options);
