import {
  CMD_DEEP_FLAGS,
  CMD_FILTERS,
  CMD_FLAGS,
  CMD_VERBS,
  type CmdVerb,
  type FlagRow,
} from './cmd-tables.ts';

export { CMD_VERBS } from './cmd-tables.ts';

/** One link of a pipe. */
export interface CmdLink {
  prog: string;
  /** The program word as written, to check which file on disk it names. */
  word: string;
  /** The objects as written: neither expanded nor resolved. */
  paths: string[];
  pattern: string;
  flags: string;
  /** Works on the whole tree under its objects. */
  deep: boolean;
}

export interface CmdParseResult {
  code: CmdVerb | 'other';
  /** None exactly when the code is `other`. */
  links: CmdLink[] | null;
}

const CMD_META = /[;&<>`(){}$\n\r]/;
const CMD_SYS_BIN_DIRS = ['/bin/', '/usr/bin/'];
const CMD_SIMPLE_PIPE = '|';

const CHARS = String.raw`\p{L}\p{M}\p{N}._\-/+,:@`;
const TOKEN = `(?:[${CHARS}]+|"[${CHARS} ]+"|'[${CHARS} ]+'|\\|)`;
const SIMPLE_TEXT = new RegExp(`^ *${TOKEN}(?: +${TOKEN})* *$`, 'u');
const SIMPLE_TOKENS = new RegExp(TOKEN, 'gu');
const SIMPLE_ITEM = new RegExp(`^[${CHARS} ]+$`, 'u');

const other = (): CmdParseResult => ({ code: 'other', links: null });
const itemText = (item: unknown) => (item === null || item === undefined ? '' : String(item));

/** Reads one shell command (a text or a list of words) into plain facts; what it can't read is `other`. */
export function cmdParse(raw: unknown): CmdParseResult {
  const list = Array.isArray(raw) ? raw.map(itemText).filter((item) => item !== '') : null;
  const check = list ? list.join(' ') : typeof raw === 'string' ? raw : '';
  // Before white space is collapsed: a line break must not hide a second command.
  if (CMD_META.test(check) || check.includes('||')) return other();
  if (list?.includes(CMD_SIMPLE_PIPE)) return other();

  const segments = list ? [list] : check.replace(/\s+/g, ' ').split('|').map(cmdWords);
  const links: CmdLink[] = [];
  for (const words of segments) {
    const word = words[0];
    if (word === undefined) continue;
    const prog = cmdProgName(word);
    if (links.length > 0 && !CMD_FILTERS.has(prog)) return other();
    const args = cmdArgs(prog, words.slice(1));
    if (!args) return other();
    links.push({ prog, word, ...args, deep: cmdDeep(prog, args.flags) });
  }
  const code = CMD_VERBS.get(links[0]?.prog ?? '');
  return code ? { code, links } : other();
}

/** Whether the written form leaves the shell no freedom, so that our words are the shell's words. */
export function cmdSimpleForm(raw: unknown): boolean {
  if (Array.isArray(raw)) {
    const items = raw.map(itemText);
    return items.length > 0 && items.every((item) => SIMPLE_ITEM.test(item) && !cmdHasDotDot(item));
  }
  if (typeof raw !== 'string' || !SIMPLE_TEXT.test(raw)) return false;
  const words = raw.match(SIMPLE_TOKENS) ?? [];
  return !words.some((word) => cmdHasDotDot(word.replace(/^(["'])(.*)\1$/, '$2')));
}

// Naive on purpose: good enough to name a file on a card; a proof asks for the simple form first.
function cmdWords(segment: string): string[] {
  const words: string[] = [];
  let at = 0;
  while (at < segment.length) {
    const char = segment.charAt(at);
    if (char === ' ') {
      at++;
      continue;
    }
    const close = char === '"' || char === "'" ? segment.indexOf(char, at + 1) : -1;
    if (close >= 0) {
      words.push(segment.slice(at + 1, close));
      at = close + 1;
      continue;
    }
    const blank = segment.indexOf(' ', at);
    const end = blank < 0 ? segment.length : blank;
    words.push(segment.slice(at, end));
    at = end;
  }
  return words;
}

function cmdProgName(word: string): string {
  if (!/[/\\]/.test(word)) return word;
  const dir = CMD_SYS_BIN_DIRS.find((start) => word.startsWith(start));
  const name = dir ? word.slice(dir.length) : '';
  return /[/\\]/.test(name) ? '' : name;
}

function cmdArgs(prog: string, words: string[]): Pick<CmdLink, 'paths' | 'pattern' | 'flags'> | null {
  const row = CMD_FLAGS.get(prog);
  if (!row) return null;
  const paths: string[] = [];
  let pattern = '';
  let flags = '';
  let optionsEnded = false;
  for (let at = 0; at < words.length; at++) {
    const word = words[at] ?? '';
    if (word === '--' && !optionsEnded && paths.length === 0 && pattern === '') {
      optionsEnded = true;
      continue;
    }
    if (word === '' || word === '-') continue;
    if (optionsEnded || !word.startsWith('-')) {
      if (row.pattern && pattern === '') pattern = word;
      else paths.push(word);
      continue;
    }
    if (row.digits && /^-[0-9]+$/.test(word)) continue;
    const read = flagWord(row, word);
    if (!read) return null;
    flags += read.letters;
    if (read.valueFollows) at++;
  }
  return { paths, pattern, flags };
}

function flagWord(row: FlagRow, word: string): { letters: string; valueFollows: boolean } | null {
  let letters = '';
  for (const letter of word.slice(1)) {
    letters += letter;
    if (row.noVal.includes(letter)) continue;
    if (!row.val.includes(letter)) return null;
    return { letters, valueFollows: letters.length === word.length - 1 };
  }
  return { letters, valueFollows: false };
}

const cmdDeep = (prog: string, flags: string) =>
  [...(CMD_DEEP_FLAGS.get(prog) ?? '')].some((letter) => flags.includes(letter));

// The kernel resolves a link before it meets "..", so such a path may open another file than it seems to name.
const cmdHasDotDot = (word: string) => word.split('/').includes('..');
