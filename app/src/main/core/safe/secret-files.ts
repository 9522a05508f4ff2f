import { basename, extname, isAbsolute } from 'node:path';
import { lstatSync } from './patient-fs.ts';
import { readPlainFile } from './plain-file.ts';
import { resolveSafe } from './real-path.ts';
import { redactSecrets } from './redact.ts';

/** What marks a file of secrets by its name. The classifier and the agents' deny rules both read it. */
export const SECRET_FILE = {
  exts: ['key', 'pem', 'p12', 'pfx', 'keystore', 'jks', 'asc', 'p8', 'ppk'],
  sshKeys: ['id_rsa', 'id_dsa', 'id_ecdsa', 'id_ed25519'],
  exactNames: ['credentials', '.netrc', '.pgpass', 'auth.json', '.npmrc'],
  substrings: [
    ...['secret', 'credential', 'password', 'passwd', 'token', 'apikey', 'api_key', 'api-key'],
    ...['accesskey', 'access_key', 'privatekey', 'private_key'],
  ],
  /** Code is named after what it does ("password-reset.tsx"): only its content can tell. */
  codeExts: [
    ...['css', 'scss', 'sass', 'less', 'styl', 'js', 'mjs', 'cjs', 'jsx', 'ts', 'mts', 'cts', 'tsx', 'vue'],
    ...['svelte', 'html', 'htm', 'py', 'rb', 'go', 'rs', 'java', 'kt', 'swift', 'php', 'c', 'h', 'cc', 'cpp'],
    ...['hpp', 'cs', 'm', 'mm', 'dart', 'lua', 'sh', 'svg'],
  ],
  /** Tables, documents and pictures are made for people. */
  peopleExts: [
    ...['csv', 'tsv', 'xls', 'xlsx', 'ods', 'doc', 'docx', 'odt', 'ppt', 'pptx', 'odp', 'pdf', 'png', 'jpg'],
    ...['jpeg', 'gif', 'webp', 'heic', 'mp3', 'wav', 'm4a', 'mp4', 'mov', 'webm'],
  ],
  /** In these a page's colours are called tokens, too, and a chapter "password-reset". */
  askedExts: ['json', 'jsonc', 'json5', 'yaml', 'yml', 'toml', 'xml', 'md', 'mdx', 'rst', 'adoc'],
} as const satisfies Record<string, readonly string[]>;

/** By these endings a project shows which settings it needs: `.env.example`, `.env.test.sample`. */
const TEMPLATES = ['example', 'sample', 'template', 'dist'];

/** Whether the file that a path opens holds secrets, by its own name or by that of a link to it. */
export const opensSecretFile = (path: string): boolean =>
  isSecretFile(path) || isSecretFile(resolveSafe(path));

/** By a name that leaves no doubt: a secret word alone may as well name design tokens. */
export function isSurelySecret(path: string): boolean {
  const name = basename(path).toLowerCase();
  const dot = name.lastIndexOf('.');
  const extension = name.slice(dot + 1);
  if (dot >= 0 && has(SECRET_FILE.exts, extension)) return true;
  if (name === '.env') return true;
  if (name.startsWith('.env.')) return !has(TEMPLATES, extension);
  // The person's tool servers with their keys, as a Claude process gets them.
  if (name.startsWith('plv_mcp_')) return true;
  return has(SECRET_FILE.sshKeys, name) || has(SECRET_FILE.exactNames, name);
}

const PUBLIC = /BEGIN (?:CERTIFICATE|(?:RSA )?PUBLIC KEY)-----/g;

/** The certificates that libraries bring along, without which a program reaches no address, and public keys. */
function isPublicPem(path: string): boolean {
  if (!path.endsWith('.pem')) return false;
  try {
    const text = readPlainFile(path).toString();
    const rest = text.replaceAll(PUBLIC, '');
    return rest !== text && !rest.includes('BEGIN ');
  } catch {
    return false;
  }
}

/**
 * Keynote's slides, chapters in AsciiDoc and the words of a sign-in page have such names, too, and npm's settings mostly
 * hold no login.
 */
const SECRET_TEXT: Readonly<Record<string, RegExp>> = {
  '.key': /^(?!PK[^ -~])/,
  '.asc': /BEGIN PGP PRIVATE/,
  '.npmrc': /_(?:auth(?:token)?|password)\s*=\s*(?!"?\$\{)\S|:\/\/[^\s/]*@/i,
  // Letters and digits in a medley, as no translation has them: "GitHub-Anmeldung".
  'auth.json':
    /"(?:http-basic|auths)"|:\s*"(?=(?:[^"]*?(?:[a-z](?=[A-Z])|[A-Za-z](?=\d)|\d(?=[A-Za-z]))){2})[\w.+/=~-]{16,}"/,
};
const SECRET_MAX_BYTES = 2 ** 20;

/** Whether a file with such a name is more than its name says. What can't be read counts as one. */
export function holdsSecret(path: string): boolean {
  const sign = SECRET_TEXT[basename(path)] ?? SECRET_TEXT[extname(path)];
  if (!sign) return !isPublicPem(path);
  try {
    return lstatSync(path).size <= SECRET_MAX_BYTES && sign.test(readPlainFile(path).toString('latin1'));
  } catch {
    return true;
  }
}

/** The words of a sign-in page, and chapters in AsciiDoc. */
const MOSTLY_OPEN = /^auth\.json$|\.asc$/;

const isOpenText = (path: string): boolean =>
  !lstatSync(path, { throwIfNoEntry: false }) || !holdsSecret(path);

/** Test snapshots and source maps carry the name of the code that they were made from: "tokens.test.ts.snap". */
const MADE_FROM_CODE = /\.(?:snap|map)$/;

/**
 * Judges the last name, and where that leaves it open what the file holds: ask for the path as written and for its real
 * path. A name without its folder can't be looked up, and then counts as secret.
 */
export function isSecretFile(path: string): boolean {
  const name = basename(path).toLowerCase();
  if (isSurelySecret(name)) return !(MOSTLY_OPEN.test(name) && isAbsolute(path) && isOpenText(path));
  const extension = extname(name.replace(MADE_FROM_CODE, '')).slice(1);
  const isForPeople = has(SECRET_FILE.peopleExts, extension);
  const told = isForPeople ? name.slice(0, -extension.length - 1).replace(PEOPLES_WORDS, '') : name;
  if (has(SECRET_FILE.codeExts, extension) || !hasSecretWord(told)) return false;
  const isAsked = has(SECRET_FILE.askedExts, extension) && !hasSecretWord(name.replace(OPEN_WORDS, ''));
  return !isAbsolute(path) || !isHarmless(path, isAsked);
}

/** "Drink tokens.xlsx", "Secret Santa.csv", but not "secret key.docx" */
const PEOPLES_WORDS = /tokens?(?![a-z])|secret(?=[ _-]+(?!keys?|codes?|phrase|words?)[a-z])/g;

/** "Passwords.md" and "credentials.json" say what is in them, and a password of plain letters looks like any word. */
const OPEN_WORDS = /tokens?|password(?!s)/g;

/** The examples of a document are code. */
const EXAMPLES = /^(```|~~~).*?^\1/gms;
const WORDS = /[^\s"'`,;|=<>()[\]{}]{6,}/g;
/** Colours, sizes and times, "gray-500", "sha256" and "api/v2"; but not "Summer2024!" or "x7Kq9". */
const COLOUR = /^(?:#|0x)[\da-f]{3,8}$/i;
const EVERYDAY_PART = /^(?:\p{L}*\d{0,3}|\d+\p{L}{0,4}|\d+T\d+)$/u;

/** Below a title at most: "# Wi-Fi" and "butterfly". */
const LONE_WORD = /^\s*(?:#.*\n\s*)?[^\s#{}<>[\]]+\s*$/;
/** "Password: butterfly" on a line of its own. In a list of a program's words "password: Passwort" is none. */
const NAMED_WORD = /^[ \t*_-]*(?:\w+ )?password[*_]*[:=][\s*_]*[^\s`]+[ \t]*$/im;
const NOTE = /\.(?:mdx?|rst|adoc)$/i;

function looksLikePassword(word: string): boolean {
  return !COLOUR.test(word) && !word.split(/[^\p{L}\d]+/u).every((part) => EVERYDAY_PART.test(part));
}

/** A folder holds no secret itself, and what isn't there yet holds nothing. */
function isHarmless(path: string, isAsked: boolean): boolean {
  try {
    const state = lstatSync(path, { throwIfNoEntry: false });
    if (!state || state.isDirectory()) return true;
    if (!isAsked || !state.isFile() || state.size > SECRET_MAX_BYTES) return false;
    const text = readPlainFile(path).toString();
    if (redactSecrets(text) !== text) return false;
    const prose = text.replace(EXAMPLES, '');
    if (LONE_WORD.test(text) || (NOTE.test(path) && NAMED_WORD.test(prose))) return false;
    return !NAMED_VALUE.test(prose) && !prose.match(WORDS)?.some(looksLikePassword);
  } catch {
    return false;
  }
}

/**
 * Patterns that close these files in any folder of a project.
 * Without the secret words and what is mostly open: they would close design tokens and sign-in pages to the agent for good.
 */
export function secretProjectDenyGlobs(): string[] {
  const masks = [
    // A star doesn't match a leading dot, so ".key" needs its own pattern.
    ...SECRET_FILE.exts.flatMap((extension) => [`**/*.${extension}`, `**/.${extension}`]),
    '**/.env',
    // No template's ending is as short as that of ".env.st".
    ...['?', '??', '???'].map((ending) => `**/.env.${ending}`),
    ...environmentGlobs(),
    ...[...SECRET_FILE.sshKeys, ...SECRET_FILE.exactNames].map((name) => `**/${name}`),
  ];
  return masks.filter((mask) => !MOSTLY_OPEN.test(mask.replace('**/', '')));
}

/** Signs that end no template: "~" of an editor's copy, the bracket of "(1)", and any letter that isn't Latin. */
const OTHER_SIGNS = '&-+~\u0080-\ufffd';

/**
 * A pattern can't say "but not", and not every reader knows a class of letters that is negated: each of these names the
 * letters by which a name's ending may differ from the templates'. Claude's program takes capitals for small letters, its
 * search doesn't: so both stand there, and no range of capitals, which would be every letter.
 */
function environmentGlobs(ending = ''): string[] {
  if (has(TEMPLATES, ending)) return [`**/.env.*[A-Za-z0-9_-]${ending}`];
  const longer = TEMPLATES.filter((word) => word.endsWith(ending));
  const letters = [...new Set(longer.map((word) => word.at(-ending.length - 1)))];
  const others = [...'abcdefghijklmnopqrstuvwxyz0123456789._-'].filter((letter) => !letters.includes(letter));
  const capitals = others.map((letter) => letter.toUpperCase()).filter((letter) => !others.includes(letter));
  const differing = `**/.env.*[${OTHER_SIGNS}${[...capitals, ...others].join('')}]`;
  const endings = new Set([ending, ending.toUpperCase()]);
  return [
    ...[...endings].map((each) => differing + each),
    ...letters.flatMap((letter) => environmentGlobs(`${letter}${ending}`)),
  ];
}

/** A word counts where it ends a word of the name, also in the plural: "token2", "my-secrets.txt", not "tokenizer". */
const SECRET_WORD = new RegExp(`(?:${SECRET_FILE.substrings.join('|')})(?:s?(?![a-z]))`);

/** `password: hunter2` */
const NAMED_VALUE = new RegExp(`${SECRET_WORD.source}["']?\\s*[:=]\\s*["']?(?=\\S*[a-z])(?=\\S*\\d)`, 'i');

/** Colours and sizes that call themselves "design tokens" are no secret. */
const DESIGN_TOKENS = /design[-_.]tokens?/;

function hasSecretWord(name: string): boolean {
  return SECRET_WORD.test(name.replace(DESIGN_TOKENS, ''));
}

function has(list: readonly string[], word: string): boolean {
  return list.includes(word);
}
