// "`pnpm check` passes." Whatever else ran in the turn, this is false where that very command failed last.
import words from '../../../data/control/engine-claim-words.json' with { type: 'json' };
import { runNamesOf } from '../commands/run-names.ts';
import { readArgvRunSignals } from '../commands/verification-run-signals.ts';
import { sha256Hex } from '../records/digests.ts';
import type { TraceStep } from '../reports/trace-shapes.ts';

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

/** The names of the commands in code that a claim says to have passed. */
export const quotedRunsIn = (claim: string): string[] =>
  [...claim.matchAll(QUOTED)]
    .flatMap(([said]) => [...said.matchAll(/`([^`]+)`/g)])
    .flatMap(([, line = '']) => (isCommand(line) ? (runNamesOf(line) ?? []) : []))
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
