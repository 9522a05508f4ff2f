// The one cutter of shell lines. Nothing is expanded or guessed: a line that can't be read gives null.

interface Redirect {
  target: string;
  truncates: boolean;
}

export interface LinePart {
  words: string[];
  redirects: Redirect[];
}

interface CutMode {
  /** Refuses the line at anything that the shell would expand, run or pass over before a program sees it. */
  strict: boolean;
  /** Which redirections are taken out of the words. */
  redirects: 'none' | 'output' | 'all';
  /** Brackets and backquotes end a sub-command, so that what stands inside them is one too. */
  opensGroups?: boolean;
  /** Told of each here-document its first and last place, and whether the shell hands it on as it stands (`<<'EOF'`). */
  onDocument?: (from: number, to: number, isLiteral: boolean) => void;
}

// A comment could hide a quote sign and with it a line break, so "#" refuses too.
const REFUSED = '$~`\\(){}#\r';
/** Before these a `$` is just a letter: `ls | grep md$`. */
const BEHIND_WORD = /^[ \t\n)|;&<>]?$/;
const ESCAPABLE = /[(){}!;*?[\]\n]/;
const ESCAPED_IN_QUOTES = '"\\$`';
const HERE_DOCUMENT = /<<-?[ \t]*\\?(["']?)([\w.-]{1,200})\1/y;
const PLAIN_RUN = /[^\s"'$~`\\(){}#;|&<>]+/y;
const PROGRAM = /^(?:[\p{L}\p{N}_.+@][\p{L}\p{N}_.+@-]*|\[\[?|:)$/u;

export const ASSIGNMENT = /^[A-Za-z_]\w*=/;

/** The line's sub-commands as lists of words; null when a word could mean something else to the shell. */
export const scanSubCommands = (text: string): string[][] | null =>
  wordsOf(cutLine(text, { strict: true, redirects: 'none' }));

/** The same without the redirections: exactly the words that each program is handed. */
export const scanArguments = (text: string): string[][] | null =>
  wordsOf(cutLine(text, { strict: true, redirects: 'all' }));

/** Any line whose quotes are closed, with the output redirections of each sub-command apart. */
export const scanLooseSegments = (text: string): LinePart[] | null =>
  cutLine(text, { strict: false, redirects: 'output' });

/** Every sub-command of any line whose quotes are closed, also those in brackets; redirections left out. */
export const scanEveryCommand = (text: string): string[][] | null =>
  wordsOf(cutLine(text, { strict: false, redirects: 'all', opensGroups: true }));

/** The text less the here-documents that the shell hands on as they stand. */
export const withoutLiteralDocuments = (text: string): string =>
  withDocuments(text, (document, isLiteral) => (isLiteral ? '' : document));

const COMMAND_OR_QUOTE = /\$\((?:[^()]|\([^()]*\))*\)|['"]/g;

/** In the others a quote sign is a letter like any, and hides no `$(…)`: "Don't forget: $(date)". */
export const withoutDocumentQuotes = (text: string): string =>
  withDocuments(text, (document, isLiteral) =>
    isLiteral ? document : document.replace(COMMAND_OR_QUOTE, (found) => (found.length > 1 ? found : ' ')),
  );

function withDocuments(text: string, edit: (document: string, isLiteral: boolean) => string): string {
  if (!text.includes('<<')) return text;
  let written = '';
  let end = 0;
  const onDocument = (from: number, to: number, isLiteral: boolean) => {
    written += text.slice(end, from) + edit(text.slice(from, to), isLiteral);
    end = to;
  };
  cutLine(text, { strict: false, redirects: 'all', onDocument });
  return written + text.slice(end);
}

/** The name of the program that a sub-command's first word runs; empty when it names none. */
export function programName(word: string): string {
  const name = word.slice(word.lastIndexOf('/') + 1);
  return PROGRAM.test(name) && !ASSIGNMENT.test(word) ? name : '';
}

const wordsOf = (parts: LinePart[] | null) => parts?.map((part) => part.words) ?? null;

export function cutLine(text: string, mode: CutMode): LinePart[] | null {
  // A shell drops this letter, and so joins what we would read apart.
  if (mode.strict && text.includes('\0')) return null;
  const line = collector();
  let hereDocuments: { endWord: string; isLiteral: boolean }[] = [];

  for (let at = 0; at < text.length; at++) {
    PLAIN_RUN.lastIndex = at;
    if (PLAIN_RUN.test(text)) {
      line.add(text.slice(at, PLAIN_RUN.lastIndex));
      at = PLAIN_RUN.lastIndex - 1;
      continue;
    }
    const char = text.charAt(at);
    const next = text.charAt(at + 1);
    if (mode.strict && (char === '<' ? next === '<' : isRefused(text, at, line.inWord()))) return null;

    if (char === '"' || char === "'" || (char === '$' && next === "'")) {
      const quoted = readQuoted(text, at, mode.strict);
      if (!quoted) return null;
      line.add(quoted.letters, true);
      at = quoted.end;
    } else if (char === '\\') {
      if (next !== '\n') line.add(next, true);
      at++;
    } else if (char === '#' && !line.inWord()) {
      at = endOfLine(text, at) - 1;
    } else if (char === ' ' || char === '\t') {
      line.endWord();
    } else if (char === '\n') {
      line.endPart();
      for (const { endWord, isLiteral } of hereDocuments) {
        const end = endOfHereDocument(text, at, endWord);
        mode.onDocument?.(at, end, isLiteral);
        at = end;
      }
      hereDocuments = [];
    } else if (char === '<' && next === '<') {
      HERE_DOCUMENT.lastIndex = at;
      const opener = HERE_DOCUMENT.exec(text);
      if (opener) hereDocuments.push({ endWord: opener[2] ?? '', isLiteral: /["'\\]/.test(opener[0]) });
      else if (mode.redirects === 'all') line.openRedirect('input');
      else line.add('<<');
      at += opener ? opener[0].length - 1 : text.charAt(at + 2) === '<' ? 2 : 1;
    } else if (char === '<' && mode.redirects === 'all') {
      line.openRedirect('input');
    } else if (char === '>' && mode.redirects !== 'none') {
      line.openRedirect(next === '>' || text.charAt(at - 1) === '<' ? 'appends' : 'truncates');
      if (next === '>' || next === '|') at++;
      if (text.charAt(at + 1) === '&') line.add(text.charAt(++at));
    } else if (char === '>') {
      line.add(char);
      if (next === '&' || next === '|') line.add(text.charAt(++at));
    } else if (char === ';' || char === '|' || char === '&') {
      if (mode.strict && char === '&' && next !== '&') return null;
      if (char === '&' && next === '>') line.endWord();
      else line.endPart();
      if (char === next) at++;
    } else if (mode.opensGroups && '()`'.includes(char)) {
      line.endPart();
    } else {
      line.add(char);
    }
  }
  line.endPart();
  return line.parts;
}

/** Whether a sign could mean something else to the shell than itself. */
function isRefused(text: string, at: number, inWord: boolean): boolean {
  const char = text.charAt(at);
  const next = text.charAt(at + 1);
  // Only in front of a word, or of a value, does "~" stand for a folder: `git diff HEAD~1`.
  if (char === '~' && inWord) return '=:'.includes(text.charAt(at - 1));
  if (char === '$') return !BEHIND_WORD.test(next);
  // `find . \( -name a -o -name b \) -exec grep -l x {} \;`
  if (char === '\\') return !ESCAPABLE.test(next);
  if (char === '{' || char === '}') return !text.startsWith('{}', char === '{' ? at : at - 1);
  return REFUSED.includes(char);
}

function collector() {
  const parts: LinePart[] = [];
  let part: LinePart = { words: [], redirects: [] };
  let word: string | null = null;
  let wasQuoted = false;
  let pending: 'truncates' | 'appends' | 'input' | null = null;

  function endWord() {
    if (word === null) return;
    // In `>& file` the sign ends before the blank, and the file is still to come.
    const onlySign = pending !== null && word === '&' && !wasQuoted;
    if (pending === null) part.words.push(word);
    else if (pending !== 'input' && !onlySign)
      part.redirects.push({ target: word, truncates: pending === 'truncates' });
    if (!onlySign) pending = null;
    word = null;
    wasQuoted = false;
  }

  return {
    parts,
    endWord,
    inWord: () => word !== null,
    add(letters: string, quoted = false) {
      word = (word ?? '') + letters;
      wasQuoted ||= quoted;
    },
    openRedirect(kind: NonNullable<typeof pending>) {
      // Digits right in front of the sign are the number of a descriptor.
      if (pending === null && !wasQuoted && word !== null && /^\d+$/.test(word)) word = null;
      endWord();
      pending = kind;
    },
    endPart() {
      endWord();
      pending = null;
      if (part.words.length === 0 && part.redirects.length === 0) return;
      parts.push(part);
      part = { words: [], redirects: [] };
    },
  };
}

/**
 * In double quotes a `$` is just a letter before these, as in the patterns "(,|$)" and "end$\|start". Not before a
 * broken line: the shell joins it first, and may then read `$(`.
 */
const PLAIN_DOLLAR = /\$(?:[" \t\n)|/]|\\.)/y;

function isPlainDollar(text: string, at: number): boolean {
  PLAIN_DOLLAR.lastIndex = at;
  return PLAIN_DOLLAR.test(text);
}

/** What the quote that opens at `start` holds, and where it closes. */
function readQuoted(text: string, start: number, strict: boolean): { letters: string; end: number } | null {
  if (text.charAt(start) === "'") {
    const end = text.indexOf("'", start + 1);
    return end < 0 ? null : { letters: text.slice(start + 1, end), end };
  }
  const quote = text.charAt(start) === '$' ? "'" : '"';
  const first = start + (quote === '"' ? 1 : 2);
  const unescaped = (pair: string, letter: string) =>
    letter === '\n' ? '' : ESCAPED_IN_QUOTES.includes(letter) || letter === quote ? letter : pair;
  for (let at = first; at < text.length; at++) {
    const char = text.charAt(at);
    if (char === quote) return { letters: text.slice(first, at).replace(/\\(.)/gs, unescaped), end: at };
    if (char === '\\') at++;
    else if (strict && (char === '`' || (char === '$' && !isPlainDollar(text, at)))) break;
  }
  return null;
}

function endOfLine(text: string, from: number): number {
  const end = text.indexOf('\n', from);
  return end < 0 ? text.length : end;
}

function endOfHereDocument(text: string, lineBreak: number, endWord: string): number {
  let at = lineBreak;
  while (at < text.length) {
    const start = at + 1;
    at = endOfLine(text, start);
    if (text.slice(start, at).trim() === endWord) break;
  }
  return at;
}
