// Splits a shell line for the choice of its road. Unlike the core's scanner it reads any line with closed quotes.

export interface ShellPart {
  words: string[];
  /** A ">" or "<" stands outside quotes, other than a merge of streams. */
  redirect: boolean;
  /** A command substitution stands outside single quotes. */
  subst: boolean;
}

export interface SplitLine {
  parts: ShellPart[];
  /** The parts with a variable or braces, whose words the shell still changes. */
  expanding: ReadonlySet<ShellPart>;
  /** Bash reads the line otherwise than these parts say: a comment, `$'…'`, the definition of a function, `${a[…]}`. */
  misread: boolean;
}

const PLAIN_VARIABLE = /^\$\{(?:\w+|\?|PIPESTATUS\[[\d@]\])\}/;
const STREAM_MERGE = /^>&\d(?:[ \t\n;|&)]|$)/;

/** Null when a quote is left open. */
export const shellParts = (text: unknown): ShellPart[] | null => splitLine(text)?.parts ?? null;

export function splitLine(text: unknown): SplitLine | null {
  if (typeof text !== 'string') return null;
  const parts: ShellPart[] = [];
  const expanding = new Set<ShellPart>();
  let part: ShellPart = { words: [], redirect: false, subst: false };
  let word: string | null = null;
  let quote = '';
  let misread = false;
  const add = (letters: string) => {
    word = (word ?? '') + letters;
  };
  const endWord = () => {
    if (word !== null) part.words.push(word);
    word = null;
  };
  const endPart = () => {
    endWord();
    if (part.words.length > 0 || part.redirect || part.subst) parts.push(part);
    part = { words: [], redirect: false, subst: false };
  };

  for (let at = 0; at < text.length; at++) {
    const char = text.charAt(at);
    const next = text.charAt(at + 1);
    if (quote !== "'") {
      if (char === '`' || (char === '$' && next === '(')) part.subst = true;
      // Bash may take the quoted text in a subscript or a default value for code.
      if (char === '$' && /[[{]/.test(next) && !PLAIN_VARIABLE.test(text.slice(at, at + 80))) misread = true;
      if ((char === '$' && next !== '"') || (!quote && (char === '$' || char === '{'))) expanding.add(part);
    }
    if (char === quote) {
      quote = '';
    } else if (char === '\\' && next && quote !== "'") {
      if (next !== '\n') add(next);
      at++;
    } else if (quote) {
      add(char);
    } else if (char === '"' || char === "'") {
      quote = char;
      add('');
    } else if (';\n|&'.includes(char)) {
      endPart();
    } else if (char === '>' || char === '<') {
      endWord();
      if (STREAM_MERGE.test(text.slice(at, at + 4))) at += 2;
      else part.redirect = true;
    } else if (char === ' ' || char === '\t') {
      endWord();
    } else {
      const opensPart = word === null && part.words.length === 0;
      misread ||=
        (char === '#' && word === null) || (char === '$' && next === "'") || (char === '(' && !opensPart);
      add(char);
    }
  }
  endPart();
  return quote ? null : { parts, expanding, misread };
}
