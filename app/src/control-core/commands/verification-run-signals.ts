// Whether a command starts a test, a build or an application, and whether it installs a dependency.
import lists from '../../../data/control/verification-run-words.json' with { type: 'json' };
import { capped } from '../reports/counts.ts';
import { isWordList, refuseStepInput } from './command-input.ts';
import { shellFlag, tableOf } from './flags.ts';
import { installedWords } from './installers.ts';
import { programName, scanSubCommands } from './line-scanner.ts';
import { inlineShellScript, MAX_INLINE_DEPTH } from './program-walk.ts';

/** In rising rank: a build changes more than a test, and a launch is the person's to decide. */
export const RUN_CLASSES = Object.freeze(['NONE', 'TEST', 'BUILD', 'APP_LAUNCH'] as const);
export type RunClass = (typeof RUN_CLASSES)[number];

export interface RunSignals {
  readonly runClass: RunClass;
  /** How many sub-commands of the line have a class. */
  readonly verificationSigns: number;
  readonly installClass: 'NONE' | 'DEPENDENCY_INSTALL';
}

type Words = readonly string[];
type WordLists = Partial<Record<'test' | 'build' | 'launch' | 'script' | 'exec', Words>>;

const RUNNERS = tableOf<WordLists>(lists.runners);
const PROGRAMS: WordLists = {
  test: lists.testPrograms,
  build: lists.buildPrograms,
  launch: lists.launchPrograms,
};

export function readStepRunSignals(text: unknown): RunSignals {
  if (typeof text !== 'string') return refuseStepInput('The class of a run is read off one string.');
  return wordsOf(scanSubCommands(text) ?? []);
}

/** For an executable and its arguments, read as one sub-command. */
export function readArgvRunSignals(words: unknown): RunSignals {
  if (!isWordList(words)) return refuseStepInput('The class of a prepared command is read off its words.');
  return wordsOf([words]);
}

function wordsOf(commands: readonly Words[]): RunSignals {
  const classes = commands
    .map((words) => subCommandClass(words, 0))
    .filter((runClass) => runClass !== 'NONE');
  return Object.freeze({
    runClass: highest(classes),
    verificationSigns: capped(classes.length),
    installClass: commands.some((words) => installs(words, 0)) ? 'DEPENDENCY_INSTALL' : 'NONE',
  });
}

const highest = (classes: readonly RunClass[]) =>
  RUN_CLASSES.findLast((runClass) => classes.includes(runClass)) ?? 'NONE';

function classBy(table: WordLists, matches: (listed: string) => boolean): RunClass {
  if (table.launch?.some(matches)) return 'APP_LAUNCH';
  if (table.build?.some(matches)) return 'BUILD';
  return table.test?.some(matches) ? 'TEST' : 'NONE';
}

function subCommandClass(words: Words, depth: number): RunClass {
  // Each round passes one runner that only starts the program after it, such as `npx`.
  for (let at = 0; at < words.length; ) {
    const program = programName(words[at] ?? '');
    const runner = RUNNERS.get(program);
    if (!runner) return programClass(program, words.slice(at + 1), depth);
    const word = words[at + 1] ?? '';
    const runClass = classBy(runner, (listed) => listed === word);
    if (runClass !== 'NONE') return runClass;
    if (runner.script?.includes(word)) {
      const name = words[at + 2]?.toLowerCase() ?? '';
      return classBy(lists.scriptNameWords, (listed) => name.includes(listed));
    }
    if (runner.exec?.includes(word)) at += 2;
    else if (runner.exec?.includes('')) at += 1;
    else break;
  }
  return 'NONE';
}

function programClass(program: string, rest: Words, depth: number): RunClass {
  const script = scriptCommands(program, rest, depth);
  if (script) return highest(script.map((words) => subCommandClass(words, depth + 1)));
  if (program === lists.launchByOpen.program) return rest.some(opensApplication) ? 'APP_LAUNCH' : 'NONE';
  return classBy(PROGRAMS, (listed) => listed === program);
}

const opensApplication = (word: string) =>
  lists.launchByOpen.flags.some((flag) => shellFlag(word, flag)) ||
  lists.launchByOpen.suffixes.some((suffix) => word.toLowerCase().endsWith(suffix));

function installs([first = '', ...rest]: Words, depth: number): boolean {
  const program = programName(first);
  const script = scriptCommands(program, rest, depth);
  return script ? script.some((words) => installs(words, depth + 1)) : installedWords(program, rest) !== null;
}

/** The sub-commands of a shell's script, none when it can't be read; null for any other program. */
function scriptCommands(program: string, rest: Words, depth: number): Words[] | null {
  const script = inlineShellScript(program, rest);
  if (script === undefined) return null;
  return (script !== null && depth < MAX_INLINE_DEPTH ? scanSubCommands(script) : null) ?? [];
}
