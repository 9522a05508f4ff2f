import { isAbsolute } from 'node:path';
import { fileURLToPath } from 'node:url';
import { withListsWrittenOut } from '../../../control-core/commands/brace-lists.ts';
import type { CmdParseResult } from '../../../shared/cmd-parse.ts';
import { listOf } from '../../../shared/values.ts';
import { isSurelySecret } from '../../core/safe/index.ts';
import { DESTRUCTIVE_FLAG_RE, DESTRUCTIVE_RE, redirectWritesFile } from './destructive-signs.ts';
import { openedText, provenRead } from './opened-words.ts';
import { fromHome, mayBeSecret, wordsOf } from './secret-patterns.ts';
import { isSystemReadPath } from './system-read-path.ts';

type AskKind = 'edit' | 'command' | 'tool' | 'subagent';

export interface AskInput {
  path?: string;
  command?: string;
  /** The tool is not the engine's own. */
  outsideTool?: boolean;
  /** The tool's path operands, see `toolPathOperands`. */
  paths?: unknown;
  /** A known reading tool. */
  readOnly?: boolean;
}

/** Whatever is not handed in proves nothing. */
export interface AskDeps {
  isSafePath?(path: string): boolean;
  isSecretPath?(path: string): boolean;
  /** A copy or move would replace an existing file. */
  targetTaken?: boolean;
  parseCmd?(command: string): CmdParseResult;
  /** The files of secrets that a command's words stand for where it runs. */
  secretsNamed?(words: readonly string[]): readonly string[];
  /** Only for a turn with full access in the autonomous mode. */
  readAnywhere?(path: string): boolean;
}

/** Whether the person's card is obligatory, also in the autonomous mode. The same at every access level. */
export function alwaysAsk(kind: AskKind | (string & {}), input: AskInput, deps: AskDeps = {}): boolean {
  const tests: Tests = {
    safe: (path) => deps.isSafePath?.(path) ?? false,
    secret: (path) => deps.isSecretPath?.(path) ?? true,
    readAnywhere: (path) => deps.readAnywhere?.(path) ?? false,
  };
  if (kind === 'edit') return !input.path || !tests.safe(input.path);
  if (kind === 'command') return commandAsks(withListsWrittenOut(input.command ?? ''), deps, tests);
  return kind === 'tool' && input.outsideTool === true && toolAsks(input, tests);
}

interface Tests {
  safe(path: string): boolean;
  secret(path: string): boolean;
  readAnywhere(path: string): boolean;
}

function commandAsks(command: string, deps: AskDeps, tests: Tests): boolean {
  if (!command.trim()) return true;
  const reads = provenRead(command);
  if (!reads && destroys(command)) return true;
  const opened = openedText(command);
  if (pathLikeWords(opened).some(tests.secret) || opensPackedSecret(opened)) return true;
  const words = wordsOf(opened);
  // Some shells take "**" for folders of any depth.
  if (words.some((word) => word.includes('**/') && mayBeSecret(word))) return true;
  if (deps.secretsNamed?.(words).length) return true;
  if (deps.targetTaken === true) return true;
  // A line that nobody can parse and that shows no dangerous sign is judged by the step door.
  const links = deps.parseCmd?.(command).links ?? [];
  const paths = links.flatMap(({ prog, paths }) => paths.map((path) => ({ path: fromHome(path), prog })));
  return paths.some(({ path, prog }) => {
    // Another person's home: only the shell knows where that is.
    if (path.startsWith('~') || (!SHOWS_NO_TEXT.includes(prog) && tests.secret(path))) return true;
    if (!isAbsolute(path) || tests.safe(path)) return false;
    return !(reads && (isSystemReadPath(path) || tests.readAnywhere(path)));
  });
}

const destroys = (command: string) =>
  DESTRUCTIVE_RE.test(command) || DESTRUCTIVE_FLAG_RE.test(command) || redirectWritesFile(command);

const SHOWS_NO_TEXT = ['ls', 'wc'];

// Only path-like words: prose that mentions a token raises no card. "=" and "@" stand before an uploaded file's name.
const pathLikeWords = (command: string) =>
  command.split(/[\s;&|<>()'"`=@]+/).filter((word) => word.includes('/') || /^[.~]/.test(word));

const UNPACKS = /(?:^|[\s;|&(/])(?:unzip|zipgrep|(?:bsd|g)?tar|7z[az]?|unrar)\s/;
/** They print what lies in the history of git. The message of a commit beside them names no file. */
const SHOWS_HISTORY =
  /(?:^|[\s;|&(/])git(?: -\S+(?: [^-\s]\S*)?){0,4} (?:show|log|diff|grep|blame)\s[^;|&\n]*/g;

/** Git keeps files of secrets to itself, unless it is told to take every file for text. */
const AS_TEXT = /\s(?:-a|--text)(?:\s|$)/;

/** No cage closes what lies there: `tar -xOf old.tar site.pem`, `git show HEAD~1:.env`. */
export function opensPackedSecret(command: string): boolean {
  // The shell joins what only a quote parts: `HEAD:"site.pem"`.
  const text = command.replace(/\\\n|['"\\]/g, '');
  const wordsIn = (part: string) => part.split(/[\s`;|&<>()=]+/);
  const nameOf = (word: string) => word.replace(/^.*:/, '');
  const history = text.match(SHOWS_HISTORY) ?? [];
  const unpacking = UNPACKS.test(command) ? [text] : history;
  return (
    history.some((part) => AS_TEXT.test(part)) ||
    unpacking.flatMap(wordsIn).some((word) => mayBeSecret(nameOf(word))) ||
    wordsIn(text).some((word) => word.includes(':') && isSurelySecret(nameOf(word)))
  );
}

function toolAsks({ paths, readOnly }: AskInput, tests: Tests): boolean {
  const operands = listOf(paths)
    .map((path) => String(path ?? ''))
    .filter(Boolean);
  if (operands.length === 0) return readOnly !== true;
  return operands.some((operand) => {
    if (/^https?:/i.test(operand)) return false;
    const path = diskPath(operand);
    if (path === null || tests.secret(path)) return true;
    return !tests.safe(path) && !(readOnly === true && tests.readAnywhere(path));
  });
}

function diskPath(operand: string): string | null {
  if (!/^file:/i.test(operand)) return operand;
  try {
    return fileURLToPath(operand);
  } catch {
    return null;
  }
}
