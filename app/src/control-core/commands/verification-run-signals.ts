// Whether a command starts a test, a build or an application, and whether it installs a dependency. The one reader
// of that: it passes what only stands around a run by itself, as in `cd web && CI=1 timeout 60 npm -s test | tail`.
import { basename } from 'node:path';
import lists from '../../../data/control/verification-run-words.json' with { type: 'json' };
import { capped } from '../reports/counts.ts';
import { isWordList, refuseStepInput } from './command-input.ts';
import { shellFlag, tableOf } from './flags.ts';
import { installedWords } from './installers.ts';
import { programName, scanEveryCommand } from './line-scanner.ts';
import { type ProgramCall, programCallsIn } from './program-walk.ts';

/** In rising rank: a build changes more than a test, and a launch is the person's to decide. */
export const RUN_CLASSES = Object.freeze(['NONE', 'TEST', 'BUILD', 'APP_LAUNCH'] as const);
export type RunClass = (typeof RUN_CLASSES)[number];

export interface RunSignals {
  readonly runClass: RunClass;
  /** How many sub-commands of the line have a class. */
  readonly verificationSigns: number;
  /** Also of a line that does more, and has the class of that. */
  readonly builds: boolean;
  readonly runsTests: boolean;
  readonly installClass: 'NONE' | 'DEPENDENCY_INSTALL';
}

type Words = readonly string[];
type ClassLists = Partial<Record<'test' | 'build' | 'launch', Words>>;
/** The empty word stands for a call without one; in `script` and `exec`, for a name without a word before it. */
interface Runner extends ClassLists {
  readonly script?: Words;
  readonly exec?: Words;
  /** Options that take the next word. */
  readonly value?: Words;
}

const RUNNERS = tableOf<Runner>(lists.runners);
const PROGRAMS: ClassLists = {
  test: lists.testPrograms,
  build: lists.buildPrograms,
  launch: lists.launchPrograms,
};
/** `make -j 8 CI=1 test`, `cargo +nightly test` */
const OPTION = /^(?:[-+\d]|\w+=)/;
const QUESTIONS = ['--version', '--help'];
/** `node test.js`, `./run-tests.sh`, `python3 tests/test_cart.py` */
const TEST_FILE = /^(?:run[-_]?)?tests?\.\w+$|^test_\w+\.py$|[-_.]tests?\.\w+$/;
/** `node test/run.js` */
const RUNS_TEST_FOLDER = /(?:^|\/)tests?\/(?:run|index|all|main)\.\w+$/;

/** A line with an open quote has no reading, and so no run. */
export function readStepRunSignals(text: unknown): RunSignals {
  if (typeof text !== 'string') return refuseStepInput('The class of a run is read off one string.');
  return signalsOf(scanEveryCommand(text) ?? []);
}

/** For an executable and its arguments, read as one sub-command. */
export function readArgvRunSignals(words: unknown): RunSignals {
  if (!isWordList(words)) return refuseStepInput('The class of a prepared command is read off its words.');
  return signalsOf([words]);
}

function signalsOf(commands: readonly Words[]): RunSignals {
  const calls = commands.map((words) => programCallsIn(words));
  const all = calls.map((ofOne) => ofOne.map(classOfCall));
  const classes = all.map(highest).filter((runClass) => runClass !== 'NONE');
  const installs = calls.flat().some(({ program, rest }) => installedWords(program, rest) !== null);
  return Object.freeze({
    runClass: highest(classes),
    verificationSigns: capped(classes.length),
    builds: all.flat().includes('BUILD'),
    runsTests: all.flat().includes('TEST'),
    installClass: installs ? 'DEPENDENCY_INSTALL' : 'NONE',
  });
}

const highest = (classes: readonly RunClass[]) =>
  RUN_CLASSES.findLast((runClass) => classes.includes(runClass)) ?? 'NONE';

function classBy(table: ClassLists, matches: (listed: string) => boolean): RunClass {
  if (table.launch?.some(matches)) return 'APP_LAUNCH';
  if (table.build?.some(matches)) return 'BUILD';
  return table.test?.some(matches) ? 'TEST' : 'NONE';
}

function classOfCall({ typed, rest }: ProgramCall): RunClass {
  const words = [typed, ...rest];
  // Each round passes one runner that only starts the program after it, such as `npx`.
  let scriptName = '';
  for (let at = 0; at < words.length; ) {
    const name = programName(words[at] ?? '');
    const runner = RUNNERS.get(name);
    // `npx tsc --version`
    if (words.length === at + 2 && QUESTIONS.includes(words[at + 1] ?? '')) return 'NONE';
    if (RUNS_TEST_FOLDER.test(words[at] ?? '')) return 'TEST';
    if (!runner) {
      const runClass = classOfProgram(name, words.slice(at + 1));
      // `node dist/main.js` builds nothing.
      return runClass === 'NONE' ? classByName(basename(scriptName)) : runClass;
    }
    const wordAt = pastOptions(words, at + 1, runner);
    const word = words[wordAt] ?? '';
    const runClass = classBy(runner, (listed) => listed === word);
    if (runClass !== 'NONE') return runClass;
    if (runner.script?.includes(word)) return classOfScript(words[pastOptions(words, wordAt + 1, runner)]);
    if (runner.script?.includes('')) return classOfScript(word);
    // After `pnpm` and `yarn` a script of the project needs no `run`, and a program no `exec`.
    scriptName = runner.script && !runner.exec?.includes(word) ? word : '';
    if (runner.exec?.includes(word)) at = pastOptions(words, wordAt + 1, runner);
    else if (runner.exec?.includes('')) at = wordAt;
    else break;
  }
  return 'NONE';
}

/** Where the runner's own word stands. Some have an option for it, as in `node --test`. */
function pastOptions(words: Words, from: number, { value = [], ...runner }: Runner): number {
  const isOwnWord = (word: string) => Object.values(runner).some((list: Words) => list.includes(word));
  let at = from;
  for (let word = words[at]; word !== undefined; word = words[at]) {
    if (value.includes(word)) at += 2;
    else if (OPTION.test(word) && !isOwnWord(word)) at += 1;
    else break;
  }
  return at;
}

/** `npm run new-package` packs nothing, in contrast to `npm run package`. */
const A_PACKAGE = /[-_:]packages?(?![a-z])/g;

const classByName = (name: string): RunClass =>
  classBy(lists.scriptNameWords, (listed) => name.toLowerCase().replace(A_PACKAGE, '').includes(listed));

/** `ci` counts only as the name's first word: `circle` and `precise` hold these two letters, too. */
const classOfScript = (name = ''): RunClass => (/^ci(?:$|:)/.test(name) ? 'TEST' : classByName(name));

function classOfProgram(program: string, rest: Words): RunClass {
  if (program === lists.launchByOpen.program) return rest.some(opensApplication) ? 'APP_LAUNCH' : 'NONE';
  // The compiler only checks the types, and writes nothing.
  if (TEST_FILE.test(program) || rest.includes('--noEmit')) return 'TEST';
  return classBy(PROGRAMS, (listed) => listed === program);
}

const opensApplication = (word: string) =>
  lists.launchByOpen.flags.some((flag) => shellFlag(word, flag)) ||
  lists.launchByOpen.suffixes.some((suffix) => word.toLowerCase().endsWith(suffix));
