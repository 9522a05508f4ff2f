import { programName, scanSubCommands } from '../../../control-core/commands/step-effect-report.ts';

const SEARCH_PROGRAMS = ['grep', 'egrep', 'fgrep', 'zgrep', 'rg', 'ag', 'ack'];
/** Their first bare word is a script: "/^start/,/^end/p". */
const AWKS = ['awk', 'gawk', 'mawk'];
const PROGRAMS = [...SEARCH_PROGRAMS, 'sed', 'gsed', ...AWKS];
const SEARCH_VALUE_FLAGS = [
  ...['-A', '-B', '-C', '-m', '-d', '-D', '-f', '-g', '-t', '-T', '-j'],
  ...['--include', '--exclude', '--exclude-dir', '--file', '--glob', '--type', '--type-not', '--max-count'],
  ...['--context', '--after-context', '--before-context', '--color', '--colour'],
];

const PATTERN_FILE = /^(?:-f|--file(?:=.*)?)$/;

/** The search patterns and scripts of a line: "/dist/" after `grep` names no folder. */
export const searchPatternWords = (command: string): string[] =>
  (scanSubCommands(command) ?? []).flatMap(searchPatterns);

/** The same of one sub-command. */
export const searchPatterns = (words: readonly string[]): string[] =>
  PROGRAMS.includes(programName(words[0] ?? '')) ? patternsOf(words) : [];

function patternsOf(words: readonly string[]): string[] {
  const byFlag: string[] = [];
  const valueFlags = AWKS.includes(programName(words[0] ?? '')) ? ['-F', '-v', '-f'] : SEARCH_VALUE_FLAGS;
  let bare: string | undefined;
  for (let at = 1; at < words.length; at++) {
    const word = words[at] ?? '';
    const next = words[at + 1];
    if (word === '--') {
      bare ??= next;
      break;
    }
    if (word === '-e' || word === '--regexp') {
      if (next !== undefined) byFlag.push(next);
      at++;
    } else if (word.startsWith('--regexp=')) {
      byFlag.push(word.slice('--regexp='.length));
    } else if (/^-e./.test(word)) {
      byFlag.push(word.slice(2));
    } else if (/^-./.test(word)) {
      if (valueFlags.includes(word)) at++;
    } else {
      bare ??= word;
    }
  }
  const isBare = byFlag.length === 0 && !words.some((word) => PATTERN_FILE.test(word));
  return isBare && bare !== undefined ? [bare] : byFlag;
}
