import { programName, scanSubCommands } from '../../../control-core/commands/step-effect-report.ts';

const SEARCH_PROGRAMS = ['grep', 'egrep', 'fgrep', 'zgrep', 'rg', 'ag', 'ack'];
const AWKS = ['awk', 'gawk', 'mawk'];
/** Their first bare word is a script: "/^start/,/^end/", ".key". */
const SCRIPTED = ['jq', ...AWKS];
const PROGRAMS = [...SEARCH_PROGRAMS, 'sed', 'gsed', ...SCRIPTED];
/** Flags that always take the next word: after any other, it is the pattern, and the one behind that a file. */
const SEARCH_VALUE_FLAGS = [
  ...['-A', '-B', '-C', '-m', '-d', '-D', '-f', '--include', '--exclude', '--exclude-dir', '--file'],
  ...['--max-count', '--after-context', '--before-context'],
];
const VALUE_FLAGS = new Map<string, readonly string[]>([
  ...AWKS.map((program) => [program, ['-F', '-v', '-f']] as const),
  [
    'rg',
    [
      ...SEARCH_VALUE_FLAGS,
      ...['-g', '-t', '-T', '-j', '--glob', '--iglob', '--type', '--type-not', '--color', '--ignore-file'],
    ],
  ],
  ['jq', ['--indent']],
]);
/** `jq --arg name value` */
const PAIR_FLAG = /^--(?:arg|argjson|slurpfile|rawfile)$/;

/** `-e x`, `-nex`, `--regexp=x`, `--reg=x`: also in a cluster, behind letters that take no value. */
const PATTERN_FLAG = /^(?:--(?:reg\w*|expression)(?:=(.*))?|-[^-ABCDdfgjmtTe]*e(.*))$/s;
const PATTERN_FILE = /^(?:-[A-Za-z]*f|--(?:from-)?file(?:=.*)?$)/;
/** `grep <a.txt word`: the file stands before the pattern. */
const INPUT = /^[\w.-]*<[^\s>]+$/;

/** The search patterns and scripts of a line: "/dist/" after `grep` names no folder. */
export const searchPatternWords = (command: string): string[] =>
  (scanSubCommands(command) ?? []).flatMap(searchPatterns);

/** The same of one sub-command. */
export function searchPatterns(words: readonly string[]): string[] {
  if (words[0] === 'git' && words[1] === 'grep') return patternsOf('grep', words.slice(1));
  const program = programName(words[0] ?? '');
  return PROGRAMS.includes(program) ? patternsOf(program, words) : [];
}

function patternsOf(program: string, words: readonly string[]): string[] {
  const byFlag: string[] = [];
  const valueFlags = VALUE_FLAGS.get(program) ?? SEARCH_VALUE_FLAGS;
  let bare: string | undefined;
  for (let at = 1; at < words.length; at++) {
    const word = words[at] ?? '';
    const next = words[at + 1];
    if (word === '--') {
      bare ??= next;
      break;
    }
    const flag = SCRIPTED.includes(program) ? null : PATTERN_FLAG.exec(word);
    if (flag) {
      const pattern = flag[1] ?? (flag[2] || words[++at]);
      if (pattern !== undefined) byFlag.push(pattern);
    } else if (program === 'jq' && PAIR_FLAG.test(word)) {
      at += 2;
    } else if (/^-./.test(word)) {
      if (valueFlags.includes(word)) at++;
    } else {
      bare ??= word;
    }
  }
  const isBare = byFlag.length === 0 && !words.some((word) => PATTERN_FILE.test(word));
  return isBare && bare !== undefined && !INPUT.test(bare) ? [bare] : byFlag;
}
