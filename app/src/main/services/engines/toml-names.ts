// Reads only what can set something in a TOML file: the first names of its headers and root keys, line by line.

/** A line nobody could read: the caller must expect the worst. */
const UNRECOGNISED = Symbol('unrecognised');

type TomlName = string | typeof UNRECOGNISED;

/** Where a value goes on over the end of its line. */
interface OpenValue {
  /** The delimiter of an open multi-line string, or empty. */
  string: string;
  depth: number;
}

export function tomlNames(text: string): TomlName[] {
  const names: TomlName[] = [];
  const open: OpenValue = { string: '', depth: 0 };
  let inTable = false;
  for (const line of text.split(/\r?\n/)) {
    if (open.string || open.depth > 0) {
      scanValue(line, open);
      continue;
    }
    const entry = line.replace(/^[ \t]+/, '');
    if (!entry || entry.startsWith('#')) continue;
    if (entry.startsWith('[')) {
      names.push(headerName(entry));
      inTable = true;
      continue;
    }
    const key = readKeyPath(entry);
    if (!key || entry[key.end] !== '=') {
      names.push(UNRECOGNISED);
      continue;
    }
    if (!inTable) names.push(key.first);
    scanValue(entry.slice(key.end + 1), open);
  }
  if (open.string || open.depth > 0) names.push(UNRECOGNISED);
  return names;
}

function headerName(entry: string): TomlName {
  const brackets = entry.startsWith('[[') ? 2 : 1;
  const key = readKeyPath(entry.slice(brackets));
  if (!key) return UNRECOGNISED;
  const rest = entry.slice(brackets + key.end);
  return new RegExp(`^\\]{${brackets}}[ \\t]*(?:#.*)?$`).test(rest) ? key.first : UNRECOGNISED;
}

/** The first name of a dotted key, and where the key ends. */
function readKeyPath(text: string): { first: string; end: number } | undefined {
  let first: string | undefined;
  let end = 0;
  for (;;) {
    const match = /^[ \t]*(?:([A-Za-z0-9_-]+)|'([^']*)'|"((?:[^"\\]|\\.)*)")[ \t]*/.exec(text.slice(end));
    if (!match) return undefined;
    const name = match[1] ?? match[2] ?? decodeBasic(match[3] ?? '');
    if (name === undefined) return undefined;
    first ??= name;
    end += match[0].length;
    if (text[end] !== '.') return { first, end };
    end += 1;
  }
}

const ESCAPES: Readonly<Record<string, string>> = {
  b: '\b',
  t: '\t',
  n: '\n',
  f: '\f',
  r: '\r',
  '"': '"',
  '\\': '\\',
};

// A name spelled with escapes is the same name.
function decodeBasic(text: string): string | undefined {
  let isValid = true;
  const name = text.replace(
    /\\(?:u([0-9a-fA-F]{4})|U([0-9a-fA-F]{8})|(.))/g,
    (_, short?: string, long?: string, letter?: string) => {
      const code = Number.parseInt(short ?? long ?? '', 16);
      const char = letter === undefined ? charOf(code) : ESCAPES[letter];
      isValid &&= char !== undefined;
      return char ?? '';
    },
  );
  return isValid ? name : undefined;
}

const charOf = (code: number) => (code <= 0x10ffff ? String.fromCodePoint(code) : undefined);

function scanValue(text: string, open: OpenValue): void {
  let at = 0;
  while (at < text.length) {
    if (open.string) {
      at = endOfMultiLine(text, at, open);
      continue;
    }
    const char = text.charAt(at);
    if (char === '#') return;
    if (text.startsWith('"""', at) || text.startsWith("'''", at)) {
      open.string = text.slice(at, at + 3);
      at += 3;
    } else if (char === '"' || char === "'") {
      const string = char === '"' ? /"(?:[^"\\]|\\.)*"?/y : /'[^']*'?/y;
      string.lastIndex = at;
      at += string.exec(text)?.[0].length ?? 1;
    } else {
      if (char === '[' || char === '{') open.depth += 1;
      if (char === ']' || char === '}') open.depth -= 1;
      at += 1;
    }
  }
}

/** The whole closing run counts: up to two signs of it may belong to the content. */
function endOfMultiLine(text: string, from: number, open: OpenValue): number {
  const sign = open.string.charAt(0);
  for (let at = from; at < text.length; at++) {
    if (sign === '"' && text[at] === '\\') {
      at += 1;
    } else if (text.startsWith(open.string, at)) {
      open.string = '';
      while (text[at] === sign) at += 1;
      return at;
    }
  }
  return text.length;
}
