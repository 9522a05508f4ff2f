// Which road a command takes. These words choose a road; they judge nothing.
import { programName } from '../../../control-core/commands/line-scanner.ts';
import {
  inlineShellScript,
  MAX_INLINE_DEPTH,
  type ProgramCall,
  programCallsIn,
  programCallsOf,
} from '../../../control-core/commands/program-walk.ts';
import {
  type EffectState,
  readStepEffectSignals,
} from '../../../control-core/commands/step-effect-signals.ts';
import { readArgvRunSignals } from '../../../control-core/commands/verification-run-signals.ts';
import { type ShellPart, type SplitLine, splitLine } from './shell-parts.ts';

/**
 * LAUNCH: the start of an application, or its end. OTHER: an install, or a test that needs a browser. Both stay in the agent's own
 * shell. In rising rank: what is built and then started in one line can only be built by our own command. So can what
 * `cargo run` starts (BUILT_LAUNCH), since it builds into the project first.
 */
const RUN_KINDS = ['NONE', 'TEST', 'LAUNCH', 'BUILT_LAUNCH', 'BUILD', 'OTHER'] as const;
export type RunKind = (typeof RUN_KINDS)[number];

const KIND_OF_CLASS = { NONE: 'NONE', TEST: 'TEST', BUILD: 'BUILD', APP_LAUNCH: 'LAUNCH' } as const;
/** Only the agent's own shell sees the servers that it has started. */
const STOPS = ['kill', 'pkill', 'killall'];
/** In a repository of many packages that is how one checks the types; what it writes beside, git ignores. */
const CHECKS_TYPES = /(?:^|[ /])(?:vue-)?tsc (?:-b|--build)(?! .*(?:-w|--watch|--clean)\b)/;
/** It leaves what it has compiled, which the packages of a repository then run from each other. */
const COMPILES = /(?:^|[ /])(?:vue-)?tsc(?= |$)(?!.* --noEmit(?! false))/m;
const BUILD_TO_START = ['cargo', 'dotnet', 'swift', 'gradle', 'gradlew', 'mvn', 'mvnw'];
const BROWSER_WORDS = ['playwright', 'cypress', 'puppeteer', 'wdio', 'electron'];

/** The effect word of a line; one that the reader refuses is unknown. */
export function effectOf(text: string): EffectState {
  try {
    return readStepEffectSignals(text).effectState;
  } catch {
    return 'UNKNOWN';
  }
}

/** For a shell line, or for an executable with its arguments. */
export function runKindOf(command: string | readonly string[]): RunKind {
  const calls = typeof command === 'string' ? programCallsOf(command) : programCallsIn(command);
  const kinds = calls?.map(kindOfCall) ?? [];
  return RUN_KINDS.findLast((kind) => kinds.includes(kind)) ?? 'NONE';
}

/** Whether it starts an application, whose own words may change anything: `cargo run -- delete 7`. */
export const launches = (line: string): boolean =>
  programCallsOf(line)?.some((call) => /LAUNCH/.test(kindOfCall(call))) ?? true;

/** What a test leaves beside its answer is nobody's wish. */
export const leavesNothing = (kind: RunKind, line: string): boolean =>
  kind === 'TEST' && !COMPILES.test(line);

function kindOfCall({ program, rest }: ProgramCall): RunKind {
  const words = [program, ...rest];
  const { runClass, installClass } = readArgvRunSignals(words);
  if (installClass !== 'NONE') return 'OTHER';
  if (STOPS.includes(program)) return 'LAUNCH';
  const needsBrowser = () =>
    words.some((word) => BROWSER_WORDS.includes(programName(word).split('@', 1)[0] ?? ''));
  if (runClass === 'APP_LAUNCH' && BUILD_TO_START.includes(program)) return 'BUILT_LAUNCH';
  if (runClass === 'BUILD' && CHECKS_TYPES.test(words.join(' '))) return 'TEST';
  return runClass === 'TEST' && needsBrowser() ? 'OTHER' : KIND_OF_CLASS[runClass];
}

/** A part's words less the brackets around it: `(npm test)` is `npm test`. */
const withoutBrackets = (words: readonly string[]): string[] =>
  words.map((word, at) => {
    const opened = at === 0 ? word.replace(/^\(/, '') : word;
    return at === words.length - 1 ? opened.replace(/\)$/, '') : opened;
  });

const isRun = ({ words }: ShellPart): boolean =>
  readArgvRunSignals(withoutBrackets(words)).runClass !== 'NONE';

/** A run, a proven read, `echo` or `cd`. */
function isHarmless(part: ShellPart, { expanding }: SplitLine, depth: number): boolean {
  const words = withoutBrackets(part.words);
  if (part.redirect || part.subst || readArgvRunSignals(words).installClass !== 'NONE') return false;
  if (isRun(part)) {
    // A shell takes the class of the one test in its script, whatever else stands there.
    const script = scriptIn(words);
    return script === undefined || lineOnlyRuns(script, depth + 1);
  }
  if (part.words[0] === 'echo' || part.words[0] === 'cd') return true;
  return !expanding.has(part) && effectOf(lineOf(part.words)) === 'READ_ONLY';
}

/** Nothing but runs, and what is harmless beside them: for such a line the confirmed plan stands in for the person. */
export function lineOnlyRuns(text: unknown, depth = 0): boolean {
  const line = splitLine(text);
  if (!line || line.misread || depth > MAX_INLINE_DEPTH) return false;
  return line.parts.some(isRun) && line.parts.every((part) => isHarmless(part, line, depth));
}

/** Around a test they may run it again, after a change. */
const LOOPS = ['do', 'while', 'until'];

function sawProject(text: unknown, lastOf: (parts: readonly ShellPart[]) => number): boolean {
  const line = splitLine(text);
  if (!line || line.misread) return false;
  const upToTests = line.parts.slice(0, lastOf(line.parts) + 1);
  const isBefore = (part: ShellPart) => !LOOPS.includes(part.words[0] ?? '') && isHarmless(part, line, 0);
  return upToTests.length > 0 && upToTests.every(isBefore);
}

/** Its tests saw the project as it is, whatever the line changes after them: `pytest && python3 chart.py`. */
export const lineRunsFirst = (text: unknown): boolean =>
  sawProject(text, (parts) => parts.findLastIndex(isRun));

/** The same of its first test, which others may follow: `pytest; sed -i s/a/b/ x.py && pytest`. */
export const lineBeginsWithRun = (text: unknown): boolean =>
  sawProject(text, (parts) => parts.findIndex(isRun));

/** A name that only the run tells could be a flag by which sed writes: `sed -n 1,80p "$f"`. */
const PRINTS_NAMED = /\bsed -n (?:-e )?('[^']*'|"[^"$]*"|[\d,]+p) (?="?\$)/g;

/** Names the commands for which a line was held, where the others in it could have run, or how it could run as a whole. */
export function heldPartWord(line: string, isHeld = (command: string) => !onlyLooks(command)): string {
  const named = line.replace(PRINTS_NAMED, 'sed -n -e $1 -- ');
  if (named !== line && !isHeld(named))
    return ` Simpler: it runs here as \`${named}\`, since no name behind "--" is a flag.`;
  const commands = line.split(/[;\n]|&&|\|\|/).filter((command) => command.trim());
  // A loop is one command, and so is a script in quotes or behind `<<`.
  if (/\b(?:do|then)\b|<</.test(line) || commands.some((command) => !splitLine(command))) return '';
  const held = commands.filter(isHeld);
  if (held.length === 0 || held.length === commands.length) return '';
  return ` That is for ${held.map((command) => `\`${command.trim()}\``).join(' and ')}: without it, the rest of the line runs here.`;
}

/** The machine's own programs: a script of the project named `mv` may do anything. */
const MOVER = /^(?:(?:\/usr)?\/bin\/)?(mv|cp|mkdir|rmdir|cd)$/;

/** Nothing but moves, copies and the folders for them: what such a line does is all in the changes that it brings back. */
export function lineOnlyMoves(text: unknown): boolean {
  const line = splitLine(text);
  if (!line || line.misread || line.parts.some(({ redirect, subst }) => redirect || subst)) return false;
  const movers = line.parts.map(({ words: [program = ''] }) => MOVER.exec(program)?.[1]);
  return ['mv', 'cp'].some((mover) => movers.includes(mover)) && !movers.includes(undefined);
}

/** A scan's pages as pictures in /tmp, where the agent can look at them. Words are parted by a zero byte. */
const SHOWS_PAGES =
  /^(?:(?:\/usr(?:\/local)?|\/opt\/homebrew)\/bin\/)?pdftoppm(?:\0-(?:png|jpeg|gray|singlefile)|\0-(?:r|f|l|scale-to)\0\d+)*\0(?!-)[^\0*?[]+\0\/tmp\/[\w.-]+$/;

/** Nothing but proven reads, and at least one call that shows a PDF's pages. */
function lineShowsPages(text: unknown): boolean {
  const line = splitLine(text);
  if (!line || line.misread || line.parts.some(({ redirect, subst }) => redirect || subst)) return false;
  const others = line.parts.filter(({ words }) => !SHOWS_PAGES.test(words.join('\0')));
  return (
    others.length < line.parts.length &&
    others.every((part) => !line.expanding.has(part) && effectOf(lineOf(part.words)) === 'READ_ONLY')
  );
}

/** What the workspace's own command runs without a task and without a card. */
export const onlyLooks = (line: string): boolean => effectOf(line) === 'READ_ONLY' || lineShowsPages(line);

export const lineOf = (words: readonly string[]): string => words.map(quoted).join(' ');

/** Beside signs that double quotes don't take as they are, an apostrophe becomes a blank: `open('.env', "r")` names .env. */
function quoted(word: string): string {
  if (/^[\w./=:@%+-]+$/.test(word)) return word;
  return word.includes("'") && !/["$`\\!]/.test(word) ? `"${word}"` : `'${word.replaceAll("'", ' ')}'`;
}

function scriptIn(words: readonly string[]): string | null | undefined {
  const shell = words.findIndex((word) => inlineShellScript(programName(word), ['-c']) !== undefined);
  return shell < 0 ? undefined : inlineShellScript(programName(words[shell] ?? ''), words.slice(shell + 1));
}
