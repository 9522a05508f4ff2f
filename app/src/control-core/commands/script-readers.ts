// sed, awk, jq and sqlite3 take a program as an argument, and that program can write or open files and start others.
import { isFlag } from './flags.ts';

const MAX_SED_SCRIPT_LENGTH = 4096;
const SED_PLAIN_OPTIONS = ['--', '--quiet', '--silent', '--regexp-extended', '--null-data', '--separate'];
const SED_CLUSTER = /^-[nErsuz]*(?:e(.*))?$/s;
const SED_DELIMITERS = '/|#,:@!_%';
const SED_LINE_ADDRESS = /^(?:[+~]?\d+(?:~\d+)?|\$)/;
// Short of the script's end a match always takes a letter, or the reader would never get on.
const SED_PLAIN_COMMAND = /^(?:[pPdDnNgGhHxlq=}][ \t]*(?:[;\n]|$|(?=\}))|[;\n]|$)/;
const SED_SUBSTITUTE_END = /^[gpiI\d]*[ \t]*(?:[;\n]|$|(?=\}))/;
const SED_BRACKET = /^\[(?:\^\]?|\]|(?!\^))(?<!\[\^(?=\])|\[(?=\]))(?:\[:[a-z]+:\]|\[(?![:.=])|[^[\]\n])*\]/;

/** Besides what writes or starts programs: `getline` and a changed ARGV open files that the line doesn't name. */
const AWK_WRITING_SIGNS = ['system', 'getline', 'argv', '@', '/inet', '\\\n'];
const AWK_VALUE_LETTERS = 'Fv';
const AWK_LONG_VALUE_FLAGS = ['--field-separator', '--assign'];

export function streamEditorReads(words: readonly string[]): boolean {
  const scripts: (string | undefined)[] = [];
  for (let at = 1; at < words.length; at++) {
    const word = words[at] ?? '';
    if (word === '--expression') scripts.push(words[++at]);
    else if (word.startsWith('--expression=')) scripts.push(word.slice('--expression='.length));
    else if (SED_PLAIN_OPTIONS.includes(word)) continue;
    else if (isFlag(word)) {
      const cluster = SED_CLUSTER.exec(word);
      if (!cluster) return false;
      if (cluster[1] !== undefined) scripts.push(cluster[1] || words[++at]);
    } else if (scripts.length === 0) scripts.push(word);
  }
  return scripts.length > 0 && scripts.every((script) => script !== undefined && sedScriptReads(script));
}

/** Only known harmless forms pass: printing, deleting and holding lines, and substitution without `w` or `e`. */
function sedScriptReads(script: string): boolean {
  if (script.length > MAX_SED_SCRIPT_LENGTH) return false;
  let rest: string | null = script;
  while (rest) {
    rest = afterAddress(rest);
    if (rest?.startsWith(',')) rest = afterAddress(rest.slice(1));
    if (rest !== null) rest = afterCommand(rest.replace(/^![ \t]*/, ''));
  }
  return rest !== null;
}

function afterAddress(text: string): string | null {
  const start = text.trimStart();
  if (!start.startsWith('/')) return start.replace(SED_LINE_ADDRESS, '').trimStart();
  return afterDelimited(start.slice(1), '/', true)?.replace(/^I?[ \t]*/, '') ?? null;
}

function afterCommand(text: string): string | null {
  if (text.startsWith('{')) return text.slice(1);
  if (!text.startsWith('s')) return after(SED_PLAIN_COMMAND, text);
  const delimiter = text.charAt(1);
  if (!delimiter || !SED_DELIMITERS.includes(delimiter)) return null;
  const replacement = afterDelimited(text.slice(2), delimiter, true);
  const flags = replacement === null ? null : afterDelimited(replacement, delimiter, false);
  return flags === null ? null : after(SED_SUBSTITUTE_END, flags);
}

function after(form: RegExp, text: string): string | null {
  const match = form.exec(text);
  return match && text.slice(match[0].length);
}

function afterDelimited(text: string, delimiter: string, isPattern: boolean): string | null {
  for (let at = 0; at < text.length; at++) {
    const char = text.charAt(at);
    if (char === delimiter) return text.slice(at + 1);
    if (char === '\n') return null;
    if (char === '\\') at++;
    else if (char === '[' && isPattern) {
      const bracket = SED_BRACKET.exec(text.slice(at))?.[0];
      // Whether a delimiter in brackets ends the pattern differs from one sed to the next.
      if (!bracket || bracket.includes(delimiter)) return null;
      at += bracket.length - 1;
    }
  }
  return null;
}

export function awkReads(words: readonly string[]): boolean {
  if (words.slice(1).some((word) => awkWordWrites(word.toLowerCase()))) return false;
  let at = 1;
  for (; isFlag(words[at] ?? ''); at++) {
    const word = words[at] ?? '';
    if (word === '--') return at + 1 < words.length;
    const name = word.startsWith('--') ? (word.split('=', 1)[0] ?? '') : word.slice(0, 2);
    if (!AWK_LONG_VALUE_FLAGS.includes(name) && !AWK_VALUE_LETTERS.includes(name.slice(1))) return false;
    if (word === name) at++;
  }
  return at < words.length;
}

// Before the first `print`, ">" only compares and "|" belongs to a pattern.
function awkWordWrites(word: string): boolean {
  const print = word.indexOf('print');
  return (
    (print >= 0 && /[>|]/.test(word.slice(print))) || AWK_WRITING_SIGNS.some((sign) => word.includes(sign))
  );
}

/** `import "../a" as $a; $a` prints a file. */
export const jqReads = (words: readonly string[]): boolean =>
  !words.some((word) => /(?:^|[;\n])\s*(?:import|include)\b/.test(word));

/** How an answer is written, and that nothing is changed. */
const SQLITE_FLAG =
  /^--?(?:readonly|safe|batch|bail|header|noheader|ascii|box|column|csv|html|json|line|list|markdown|quote|table|tabs)$/;
const SQLITE_VALUE_FLAG = /^--?(?:separator|nullvalue)$/;
const SQL_QUESTION = /^\s*(?:select|with|values|explain)\b/i;
/**
 * Besides what changes a table: statements and functions that write or open other files, or start a program. `sha3_query`
 * runs a text, in which such a call can be hidden: `sha3_query('select writ' || 'efile(…)')`.
 */
const SQL_CHANGES =
  /\b(?:insert|update|delete|replace\s+into|create|drop|alter|attach|vacuum|reindex|analyze|pragma|writefile|readfile|fsdir|zipfile|edit|load_extension|sha3_query)\b/i;
/** How the tables are made. */
const SQLITE_TABLES = /^(?:\.(?:tables|schema|indexes)(?: [\w%]+)?|pragma table_info\(\w+\);?)$/i;

/** `sqlite3 -safe -readonly shop.db "select …"`. Else it would make a file that is missing, and run what a view hides. */
export function sqliteReads(words: readonly string[]): boolean {
  const flags: string[] = [];
  let at = 1;
  for (; isFlag(words[at] ?? ''); at++) {
    const word = words[at] ?? '';
    if (SQLITE_VALUE_FLAG.test(word)) at++;
    else if (SQLITE_FLAG.test(word)) flags.push(word.replace('--', '-'));
    else return false;
  }
  const [file = '', ...questions] = words.slice(at);
  return (
    flags.includes('-safe') &&
    flags.includes('-readonly') &&
    // An address may hide where the file lies: `file:%2Fhome%2F…`.
    !/^file:/i.test(file) &&
    // Without any question they come from the input.
    questions.length > 0 &&
    questions.every(
      (sql) => SQLITE_TABLES.test(sql.trim()) || (SQL_QUESTION.test(sql) && !SQL_CHANGES.test(sql)),
    )
  );
}
