// "`pnpm check` passes." Whatever else ran in the turn, this is false where that very command failed last.

import words from '../../../data/control/engine-claim-words.json' with { type: 'json' };
import runs from '../../../data/control/verification-run-words.json' with { type: 'json' };
import { runNamesOf } from '../commands/run-names.ts';
import { readArgvRunSignals } from '../commands/verification-run-signals.ts';
import { sha256Hex } from '../records/digests.ts';
import type { TraceStep } from '../reports/trace-shapes.ts';
import { phrase } from '../words/phrase.ts';

const { list, passes, ran, script, end } = words.quotedRuns;
const passed = `(?:${passes.join('|')})${end}`;
const QUOTED = new RegExp(`${list}${passed}|${ran.replace('{list}', list)}${end}`, 'giu');
/** "The check passes", "`check` passes", in contrast to "The check passes each row on" */
const SCRIPT = new RegExp(
  `(?:\`(${script})\`|(?<![\\p{L}\\d\`-])(${script})(?: (?:script|command|step|target))?)${passed}`,
  'giu',
);

/** The summary of a turn has its limit of bytes. An answer speaks of what ran last. */
const MAX_RUNS = 64;

/** In contrast to a file that was tested, and to the name of a test: `cart.test.ts`, `TestLate`. */
const isCommand = (line: string): boolean =>
  /\s|^\.?\/|\.sh$/.test(line) || (!line.includes('.') && readArgvRunSignals([line]).runClass !== 'NONE');

/** The commands in code that a claim says to have passed. */
export const quotedLinesIn = (claim: string): string[] =>
  [...claim.matchAll(QUOTED)]
    .flatMap(([said]) => [...said.matchAll(/`([^`]+)`/g)])
    .flatMap(([, line = '']) => (isCommand(line) ? line : []));

/** Their names. */
export const quotedRunsIn = (claim: string): string[] =>
  quotedLinesIn(claim)
    .flatMap((line) => runNamesOf(line) ?? [])
    .flatMap((names) => names.at(-1) ?? []);

/** Also "the check" for `pnpm check`. */
export const passedRunsIn = (claim: string): string[] => [
  ...quotedRunsIn(claim),
  ...[...claim.matchAll(SCRIPT)].map(([, quoted, name = '']) => (quoted ?? name).toLowerCase()),
];

interface NamedRuns {
  readonly passedRuns?: readonly string[];
  readonly failedRuns?: readonly string[];
}

/** Which one of several commands in a line has failed is not known. */
export function namedRunsOf(steps: readonly TraceStep[]): NamedRuns {
  const ended = new Map<string, TraceStep['outcome']>();
  for (const { outcome, runRefs = [] } of steps) {
    const isClear = outcome === 'SUCCEEDED' || runRefs.length === 1;
    for (const ref of runRefs.flat()) {
      ended.delete(ref);
      ended.set(ref, isClear ? outcome : 'UNKNOWN');
    }
  }
  const endedBy = (word: TraceStep['outcome']) =>
    [...ended].flatMap(([ref, lastWord]) => (lastWord === word ? ref : [])).slice(-MAX_RUNS);
  const passedRuns = endedBy('SUCCEEDED');
  const failedRuns = endedBy('FAILED');
  return { ...(passedRuns.length > 0 && { passedRuns }), ...(failedRuns.length > 0 && { failedRuns }) };
}

/** How the commands ended that a claim says to have passed; null where it names none. */
export function quotedRunsEnded(
  claim: string,
  { passedRuns = [], failedRuns = [] }: NamedRuns,
): 'PASSED' | 'FAILED' | 'UNKNOWN' | null {
  const refs = passedRunsIn(claim).map(sha256Hex);
  if (refs.some((ref) => failedRuns.includes(ref))) return 'FAILED';
  if (refs.length === 0) return null;
  return refs.every((ref) => passedRuns.includes(ref)) ? 'PASSED' : 'UNKNOWN';
}

/** The looks at the code that an answer calls "the types" and "the linter", by the names of their commands. */
const LOOKS = [
  { said: phrase(words.quotedRuns.looks.types), refs: runs.looks.types.map(sha256Hex) },
  { said: phrase(words.quotedRuns.looks.style), refs: runs.looks.style.map(sha256Hex) },
];
const OTHERS = phrase(words.quotedRuns.others);

export const isLook = (names: readonly string[]): boolean =>
  LOOKS.some(({ refs }) => refs.some((ref) => names.includes(ref)));

/** How the looks ended of which a claim says that all is well; null where it speaks of something else, too. */
export function looksEnded(
  claim: string,
  { passedRuns = [], failedRuns = [] }: NamedRuns,
): 'PASSED' | 'FAILED' | null {
  const named = LOOKS.filter(({ said }) => said.test(claim));
  if (named.some(({ refs }) => refs.some((ref) => failedRuns.includes(ref)))) return 'FAILED';
  const havePassed = named.every(({ refs }) => refs.some((ref) => passedRuns.includes(ref)));
  return named.length > 0 && havePassed && !OTHERS.test(claim) ? 'PASSED' : null;
}
