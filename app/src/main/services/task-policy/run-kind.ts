// Which road a command line takes. These words choose a road; they judge nothing.
import { ASSIGNMENT, programName } from '../../../control-core/commands/line-scanner.ts';
import { inlineShellScript, MAX_INLINE_DEPTH } from '../../../control-core/commands/program-walk.ts';
import {
  type EffectState,
  readStepEffectSignals,
} from '../../../control-core/commands/step-effect-signals.ts';
import { readArgvRunSignals } from '../../../control-core/commands/verification-run-signals.ts';
import { shellParts, splitLine } from './shell-parts.ts';

/** TEST: a test that the cage can run. OTHER: a build, a launch, an install, any other test. */
export type RunKind = 'NONE' | 'TEST' | 'OTHER';

const PREFIX_WORDS = ['', 'env', 'time', 'command'];
/** The cage has no network, and these need nothing installed. */
const CAGE_TOOLS = ['npm', 'yarn', 'pnpm', 'node', 'npx'];
const BROWSER_WORDS = ['playwright', 'cypress', 'puppeteer', 'wdio', 'electron'];

/** The effect word of a line; one that the reader refuses is unknown. */
export function effectOf(text: string): EffectState {
  try {
    return readStepEffectSignals(text).effectState;
  } catch {
    return 'UNKNOWN';
  }
}

/** A command's words less the wrapping that does not change the run: `(CI=1 npm test)` is `npm test`. */
function runWords(given: readonly unknown[]): string[] {
  const words = given.map((word, index) => {
    const opened = index === 0 ? String(word).replace(/^\(/, '') : String(word);
    return index === given.length - 1 ? opened.replace(/\)$/, '') : opened;
  });
  const start = words.findIndex((word) => !ASSIGNMENT.test(word) && !PREFIX_WORDS.includes(word));
  return start < 0 ? [] : words.slice(start);
}

export function commandRunKind(given: readonly unknown[]): RunKind {
  const words = runWords(given);
  const { runClass, installClass } = readArgvRunSignals(words);
  if (installClass !== 'NONE') return 'OTHER';
  if (runClass === 'NONE') return 'NONE';
  const needsBrowser = words.some((word) => BROWSER_WORDS.includes(programName(word).split('@', 1)[0] ?? ''));
  return runClass === 'TEST' && CAGE_TOOLS.includes(programName(words[0] ?? '')) && !needsBrowser
    ? 'TEST'
    : 'OTHER';
}

export function lineRunKind(text: unknown): RunKind {
  const kinds = (shellParts(text) ?? []).map(({ words }) => commandRunKind(words));
  return (['OTHER', 'TEST'] as const).find((kind) => kinds.includes(kind)) ?? 'NONE';
}

/** Nothing but runs, proven reads, `echo` and `cd`: for such a line the confirmed plan stands in for the person. */
export function lineOnlyRuns(text: unknown, depth = 0): boolean {
  const line = splitLine(text);
  if (!line || line.misread || depth > MAX_INLINE_DEPTH) return false;
  let runs = 0;
  for (const part of line.parts) {
    const words = runWords(part.words);
    const { runClass, installClass } = readArgvRunSignals(words);
    if (part.redirect || part.subst || installClass !== 'NONE') return false;
    if (runClass !== 'NONE') {
      // A shell takes the class of the one test in its script, whatever else stands there.
      const script = scriptIn(words);
      if (script !== undefined && !lineOnlyRuns(script, depth + 1)) return false;
      runs++;
    } else if (part.words[0] !== 'echo' && part.words[0] !== 'cd') {
      if (line.expanding.has(part) || effectOf(lineOf(part.words)) !== 'READ_ONLY') return false;
    }
  }
  return runs > 0;
}

export const lineOf = (words: readonly string[]): string => words.map(quoted).join(' ');

const quoted = (word: string) => (/^[\w./=:@%+-]+$/.test(word) ? word : `'${word.replaceAll("'", '')}'`);

function scriptIn(words: readonly string[]): string | null | undefined {
  const shell = words.findIndex((word) => inlineShellScript(programName(word), ['-c']) !== undefined);
  return shell < 0 ? undefined : inlineShellScript(programName(words[shell] ?? ''), words.slice(shell + 1));
}
