import { isFlag } from '../../../../control-core/commands/flags.ts';
import { type ProgramCall, programCallsOf } from '../../../../control-core/commands/program-walk.ts';
import { subCommandReads } from '../../../../control-core/commands/proven-readers.ts';
import { tellingName } from '../../../../shared/telling-name.ts';
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';

const LABEL_CHARS = 64;
const LOOSE_WRAPPER = /^(?:\S*\/)?(?:sh|bash|zsh) +-l?c +(.+)$/;
const LOGIN_SHELL = /^(?:\/usr\/bin\/|\/bin\/)?(?:sh|bash|zsh)$/;
const SHELL_FLAG = /^-l?c$/;
const IN_PLACE = /^(?:--in-place|-[a-z]*i[a-z]*)(?:\b|\.)/;

const READS = ['sed', 'cat', 'head', 'tail', 'less', 'more', 'bat', 'nl', 'wc', 'file', 'stat', 'jq'];
const TEXT_SEARCHES = ['rg', 'grep', 'egrep', 'fgrep', 'ag', 'ack'];
const SEARCHES = [...TEXT_SEARCHES, 'find', 'fd', 'ls', 'tree', 'glob'];
const WRITES = ['apply_patch', 'patch', 'tee'];
/** Their first word is no file: a script, or what they look for. */
const TAKES_TEXT = [...TEXT_SEARCHES, 'sed', 'jq'];
/** `rg -g '!.git' needle`: the word behind such a flag only says which files are meant. */
const CHOOSES_FILES = /^rg (?:-[gtT]|--(?:i?glob|type(?:-not)?))$/;
/** A line is told by the first of these that it does. */
const KINDS = ['edit', 'cmd', 'read', 'search'] as const;

interface CmdAct {
  readonly kind: (typeof KINDS)[number];
  /** The file or folder it is about, or empty. */
  readonly name: string;
  /** The files that it names, as the command has them. */
  readonly paths?: readonly string[];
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

/**
 * Only a command that certainly writes into a file counts as a change of one. Nothing for what only goes along with the
 * others, such as `cd src`, `echo ---` or a filter behind a pipe.
 */
function kindOf(call: ProgramCall): CmdAct['kind'] | undefined {
  const { program, rest } = call;
  if (WRITES.includes(program) || (program === 'sed' && rest.some((word) => IN_PLACE.test(word))))
    return 'edit';
  if (SEARCHES.includes(program)) return 'search';
  if (READS.includes(program)) return objectsOf(call).length > 0 ? 'read' : undefined;
  return program === 'for' || subCommandReads([program, ...rest]) ? undefined : 'cmd';
}

/** `head -n 40 a.ts` and `rg needle a.ts` are about `a.ts`. */
function objectsOf({ program, rest }: ProgramCall): string[] {
  const words = rest.filter(
    (word, at) =>
      word && !isFlag(word) && !/^\+?\d+$/.test(word) && !CHOOSES_FILES.test(`${program} ${rest[at - 1]}`),
  );
  return TAKES_TEXT.includes(program) ? words.slice(1) : words;
}

/** What the feed says of a command. */
export function cmdAct(command: string): CmdAct {
  const calls = (programCallsOf(command) ?? []).map((call) => ({ ...call, kind: kindOf(call) }));
  const kind = KINDS.find((each) => calls.some((call) => call.kind === each)) ?? 'cmd';
  if (kind === 'cmd') return { kind, name: '' };
  const given = calls.filter((call) => call.kind === kind).flatMap(objectsOf);
  const objects = kind === 'search' ? given : given.filter((word) => /\.[a-z0-9]{1,8}$/i.test(word));
  const names = objects.map(objectName);
  // One of several would pass for all that was read.
  const areMany = kind !== 'edit' && new Set(names.filter(Boolean)).size > 1;
  const name = (!areMany && names.at(-1)) || '';
  return { kind, name, paths: objects.filter((_, at) => names[at]) };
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
