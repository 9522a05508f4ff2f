import { programName, scanSubCommands } from '../../../control-core/commands/step-effect-report.ts';

const SEARCH_PROGRAMS = ['grep', 'egrep', 'fgrep', 'zgrep', 'rg', 'ag', 'ack'];
const SEARCH_VALUE_FLAGS = [
  ...['-A', '-B', '-C', '-m', '-d', '-D', '-f', '-g', '-t', '-T', '-j'],
  ...['--include', '--exclude', '--exclude-dir', '--file', '--glob', '--type', '--type-not', '--max-count'],
  ...['--context', '--after-context', '--before-context', '--color', '--colour'],
];

/** The words of a line that are search patterns: "/dist/" after `grep` names no folder. */
export function searchPatternWords(command: string): ReadonlySet<string> {
  const searches = (scanSubCommands(command) ?? []).filter(([word = '']) =>
    SEARCH_PROGRAMS.includes(programName(word)),
  );
  return new Set(searches.flatMap(patternsOf));
}

function patternsOf(words: string[]): string[] {
  const byFlag: string[] = [];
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
      if (SEARCH_VALUE_FLAGS.includes(word)) at++;
    } else {
      bare ??= word;
    }
  }
  return byFlag.length > 0 ? byFlag : bare === undefined ? [] : [bare];
}
