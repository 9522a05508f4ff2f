import { tellingName } from '../../../../shared/telling-name.ts';
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';

const LABEL_CHARS = 64;
const LOOSE_WRAPPER = /^(?:\S*\/)?(?:sh|bash|zsh) +-l?c +(.+)$/;
const LOGIN_SHELL = /^(?:\/usr\/bin\/|\/bin\/)?(?:sh|bash|zsh)$/;
const SHELL_FLAG = /^-l?c$/;
const IN_PLACE = /(?:^|\s)(?:--in-place|-[a-z]*i[a-z]*)(?:\b|\.)/;

const startsWithWord = (...words: string[]) => new RegExp(`^(?:${words.join('|')})(?!\\w)`);
const SED = startsWithWord('sed');
const READS = startsWithWord('cat', 'head', 'tail', 'less', 'more', 'bat', 'nl', 'wc', 'file', 'stat', 'jq');
const TEXT_SEARCHES = ['rg', 'grep', 'egrep', 'fgrep', 'ag', 'ack'];
const TAKES_TEXT = startsWithWord(...TEXT_SEARCHES);
const SEARCHES = startsWithWord(...TEXT_SEARCHES, 'find', 'fd', 'ls', 'tree', 'glob');
const WRITES = startsWithWord('apply_patch', 'patch', 'tee');

interface CmdAct {
  readonly kind: 'cmd' | 'read' | 'search' | 'edit';
  /** The file or folder it is about, or empty. */
  readonly name: string;
  /** That file or folder as the command has it. */
  readonly path?: string | undefined;
}

/** The command as one text: every record and comparison of a call is made from it. */
export function cmdText(raw: unknown): string {
  if (Array.isArray(raw)) return raw.map((word) => String(word ?? '')).join(' ');
  return typeof raw === 'string' ? raw : '';
}

/** On one line, without the login shell that the server puts around every command. */
function unwrapped(command: string): string {
  const line = cmdShellBody(command).replace(/\s+/g, ' ').trim();
  const body = LOOSE_WRAPPER.exec(line)?.[1];
  return body === undefined ? line : body.replace(/^['"]/, '').replace(/['"]$/, '').trim();
}

export function codexCmdLabel(command: string): string {
  // Masked before it is cut: half a key is no longer known as one.
  const line = redactSecrets(unwrapped(command));
  if (!line) return t('main.codex.cmdFallback');
  return line.length > LABEL_CHARS ? `${sliceUnicodeChunk(line, 0, LABEL_CHARS - 1).content}…` : line;
}

/** Only a command that certainly writes into a file counts as a change of one. */
function segmentKind(segment: string): CmdAct['kind'] {
  if (SED.test(segment)) return IN_PLACE.test(segment) ? 'edit' : 'read';
  if (READS.test(segment)) return 'read';
  if (SEARCHES.test(segment)) return 'search';
  return WRITES.test(segment) ? 'edit' : 'cmd';
}

/** What the feed says of a command: one writing part makes the whole of it a change. */
export function cmdAct(command: string): CmdAct {
  const segments = unwrapped(command)
    .split(/[|;&]+/)
    .map((segment) => segment.trim())
    .filter(Boolean);
  const acting = segments.find((segment) => segmentKind(segment) === 'edit') ?? segments[0] ?? '';
  const kind = segmentKind(acting);
  const args = acting
    .split(' ')
    .slice(1)
    .filter((arg) => arg && !arg.startsWith('-'));
  if (kind === 'cmd') return { kind, name: '' };
  // "rg needle" names only what it looks for.
  const places = TAKES_TEXT.test(acting) ? args.slice(1) : args;
  const files = args.filter((arg) => /\.[a-z0-9]{1,8}$/i.test(arg));
  const objects = kind === 'search' ? places : files;
  const names = objects.map(objectName);
  // One of several would pass for all that was read.
  const areMany = kind !== 'edit' && names.filter(Boolean).length > 1;
  const name = (!areMany && names.at(-1)) || '';
  return { kind, name, path: name ? objects.at(-1) : undefined };
}

/** A search text or a pattern names no file. */
function objectName(arg: string): string {
  if (/["'*?$|]/.test(arg)) return '';
  return redactSecrets(tellingName(arg.replace(/\/$/, '')) || arg);
}

/** What a login shell will run, when it is proven to be just that; else the command unchanged. */
export function cmdShellBody(raw: unknown): string {
  const bodyOf = (words: readonly unknown[] | undefined) => {
    const [shell, flag, body] = words ?? [];
    const isShell = words?.length === 3 && LOGIN_SHELL.test(String(shell)) && SHELL_FLAG.test(String(flag));
    return isShell ? String(body ?? '') : undefined;
  };
  if (Array.isArray(raw)) return bodyOf(raw) ?? cmdText(raw);
  const text = cmdText(raw).trim();
  return (/^\S+ -l?c /.test(text) ? bodyOf(shellWords(text)) : undefined) ?? text;
}

const PIECE = /^(?:'([^']*)'|"((?:[^"\\$`]|\\[\s\S])*)"|([^\s'"\\$`;&|<>()]|[\n\r\f\v])+)/;

/** The words of a text that a shell would take as they stand; nothing when it would have to interpret them. */
function shellWords(text: string): string[] | undefined {
  const words: string[] = [];
  let word: string | undefined;
  let rest = text;
  while (rest) {
    const blanks = /^[ \t]+/.exec(rest)?.[0];
    if (blanks) {
      if (word !== undefined) words.push(word);
      word = undefined;
      rest = rest.slice(blanks.length);
      continue;
    }
    const piece = PIECE.exec(rest);
    if (!piece) return undefined;
    const [whole, literal, quoted] = piece;
    word = (word ?? '') + (literal ?? quoted?.replace(/\\(["\\$`])/g, '$1') ?? whole);
    rest = rest.slice(whole.length);
  }
  return word === undefined ? words : [...words, word];
}
