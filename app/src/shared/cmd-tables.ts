export type CmdVerb = 'list' | 'read' | 'search' | 'mkdir' | 'copy' | 'move' | 'delete' | 'script';

// A program stands here only if it does one plain action and no flag of it writes a file or starts a program.
export const CMD_VERBS: ReadonlyMap<string, CmdVerb> = new Map<string, CmdVerb>([
  ['ls', 'list'],
  ['dir', 'list'],
  ['cat', 'read'],
  ['head', 'read'],
  ['tail', 'read'],
  ['wc', 'read'],
  ['grep', 'search'],
  ['mkdir', 'mkdir'],
  ['cp', 'copy'],
  ['mv', 'move'],
  ['rm', 'delete'],
  ['rmdir', 'delete'],
  ['trash', 'delete'],
  ['python', 'script'],
  ['python3', 'script'],
  ['node', 'script'],
  ['bash', 'script'],
  ['sh', 'script'],
  ['zsh', 'script'],
  ['ruby', 'script'],
  ['perl', 'script'],
  ['osascript', 'script'],
]);

/** The only programs allowed after a pipe: they read the stream and cannot write a file. */
export const CMD_FILTERS: ReadonlySet<string> = new Set(['head', 'tail', 'wc', 'grep', 'cat']);

export interface FlagRow {
  /** Letters of flags without a value. */
  noVal: string;
  /** Letters of flags with a value that is never a path; a letter whose value may be a path is in neither list. */
  val: string;
  /** The old line-count form, such as `-40`. */
  digits?: true;
  /** The first word that is not a flag is a search pattern. */
  pattern?: true;
}

const LS: FlagRow = { noVal: '1AaCcdFfGghiklmnopQqRrSstUuvx', val: '' };
const PYTHON: FlagRow = { noVal: 'iuvE', val: 'cm' };
const SHELL: FlagRow = { noVal: 'ilsx', val: 'c' };
const SCRIPT: FlagRow = { noVal: 'vw', val: 'e' };
const BARE: FlagRow = { noVal: '', val: '' };

export const CMD_FLAGS: ReadonlyMap<string, FlagRow> = new Map<string, FlagRow>([
  ['ls', LS],
  ['dir', LS],
  ['cat', { noVal: 'AbeEnstTuv', val: '' }],
  ['head', { noVal: 'qvz', val: 'nc', digits: true }],
  ['tail', { noVal: 'fFqrvz', val: 'nc', digits: true }],
  ['wc', { noVal: 'cLlmw', val: '' }],
  ['grep', { noVal: 'abcEFGHhIiLlnoPqRrsUVvwxyZz', val: 'ABCm', pattern: true }],
  ['mkdir', { noVal: 'pv', val: 'm' }],
  ['cp', BARE],
  ['mv', BARE],
  ['rm', { noVal: 'dfiPRrvW', val: '' }],
  ['rmdir', { noVal: 'pv', val: '' }],
  ['trash', { noVal: 'vFsy', val: '' }],
  ['python', PYTHON],
  ['python3', PYTHON],
  ['node', { noVal: '', val: 'e' }],
  ['bash', SHELL],
  ['sh', SHELL],
  ['zsh', SHELL],
  ['ruby', SCRIPT],
  ['perl', SCRIPT],
  ['osascript', { noVal: 'sl', val: 'e' }],
]);

/** Letters that make a program work on the whole tree under its objects (`ls -r` only reverses the order). */
export const CMD_DEEP_FLAGS: ReadonlyMap<string, string> = new Map([
  ['ls', 'R'],
  ['dir', 'R'],
  ['grep', 'rR'],
  ['rm', 'rR'],
]);
