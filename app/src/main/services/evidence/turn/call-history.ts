// Which calls failed and what has happened since. Every event takes the next number of one counter, and all
// questions of "earlier" and "later" compare those numbers.
import type { RootCauseState } from '../../../../control-core/reports/attempt-report.ts';
import { capped } from '../../../../control-core/reports/counts.ts';

/** The files that a change of these paths may affect; null when that is unknown. */
export type ReachOf = (keys: readonly string[]) => readonly string[] | null;

interface Call {
  attempts: number;
  readonly failures: number[];
  /** The faults that it named last. */
  faults?: readonly string[];
  /** When the latest success began: one that began before a failure mended nothing. */
  lastSuccess: number;
}

const MILDEST_FIRST: readonly RootCauseState[] = ['NOT_REQUIRED', 'WRITTEN', 'MISSING', 'FAILED_AFTER'];
const NEVER_MADE: Call = { attempts: 0, failures: [], lastSuccess: 0 };

const lastFailureOf = (call: Call) => call.failures.at(-1) ?? 0;
const isMended = (call: Call) => call.lastSuccess > lastFailureOf(call);
const share = (some: readonly string[], others: readonly string[]) =>
  some.some((one) => others.includes(one));

/** Calls are named by their fingerprints. */
export function createCallHistory(reachOf: ReachOf) {
  const calls = new Map<string, Call>();
  const failureLog: { readonly at: number; readonly key: string }[] = [];
  const changes: { readonly at: number; readonly keys: readonly string[] }[] = [];
  const causeLines: number[] = [];
  const related = new Map<string, readonly string[]>();
  const provenReads = new Set<string>();
  let clock = 0;
  let lastFact = 0;
  let attempts = 0;

  const targetsOf = (key: string) => related.get(key) ?? [];

  function attempt(key: string): Call {
    const call = calls.get(key) ?? { attempts: 0, failures: [], lastSuccess: 0 };
    calls.set(key, call);
    call.attempts++;
    attempts++;
    return call;
  }

  /** A link that nobody knows never proves a change unrelated. */
  function reaches(keys: readonly string[], targets: readonly string[]): boolean {
    if (targets.length === 0) return true;
    const reach = reachOf(keys);
    return !reach?.length || share(reach, targets);
  }

  /** `before` counts the failures that this history did not see. */
  function loopStateOf(key: string, before: number): RootCauseState {
    const call = calls.get(key) ?? NEVER_MADE;
    const secondFailure = before >= 2 ? 0 : call.failures[1 - before];
    if (secondFailure === undefined || isMended(call)) return 'NOT_REQUIRED';
    const causeLine = causeLines.find((at) => at > secondFailure);
    if (causeLine === undefined) return 'MISSING';
    const last = failureLog.findLast(
      (failure) =>
        failure.at > causeLine &&
        !provenReads.has(failure.key) &&
        (failure.key === key || share(targetsOf(failure.key), targetsOf(key))),
    );
    return last && lastFact < last.at ? 'FAILED_AFTER' : 'WRITTEN';
  }

  /** The worst of the call's own loop and of every other open loop that the step goes to. */
  function loopWord(key: string, before: number, targets: readonly string[]): RootCauseState {
    const goesTo = (loop: string) => targetsOf(loop).length === 0 || share(targetsOf(loop), targets);
    const others = [...calls.keys()].filter(
      (other) => other !== key && !provenReads.has(other) && goesTo(other),
    );
    const words = [loopStateOf(key, before), ...others.map((other) => loopStateOf(other, 0))];
    return MILDEST_FIRST.findLast((word) => words.includes(word)) ?? 'NOT_REQUIRED';
  }

  function factsOf(key: string, targets: readonly string[]) {
    const call = calls.get(key) ?? NEVER_MADE;
    const failedAt = lastFailureOf(call);
    const changesSince = () => changes.filter(({ at, keys }) => at > failedAt && reaches(keys, targets));
    return {
      priorAttempts: capped(call.attempts),
      priorFailures: capped(call.failures.length),
      progressSinceLastFailure: failedAt > 0 && isMended(call),
      changesSinceLastFailure: failedAt > 0 ? capped(changesSince().length) : null,
      newFactSinceLastFailure: failedAt > 0 ? lastFact > failedAt : null,
      rootCauseState: loopWord(key, 0, targets),
      stepsInTurn: capped(attempts),
      failuresInTurn: capped(failureLog.length),
    };
  }

  return {
    now: () => ++clock,
    succeeded(key: string, startedAt: number | undefined): void {
      const call = attempt(key);
      call.lastSuccess = Math.max(call.lastSuccess, startedAt ?? ++clock);
    },
    failed(key: string): void {
      attempt(key).failures.push(++clock);
      failureLog.push({ at: clock, key });
    },
    /** A check that names none of the last faults any more has not failed again: they are mended, and it stops at the next. */
    faulted(key: string, faults: readonly string[]): void {
      const call = calls.get(key);
      if (!call || faults.length === 0) return;
      if (call.faults && !share(call.faults, faults)) call.failures.splice(0, call.failures.length - 1);
      call.faults = faults;
    },
    changed: (keys: readonly string[]): void => void changes.push({ at: ++clock, keys }),
    causeWritten: (): void => void causeLines.push(++clock),
    factArrived(): void {
      lastFact = ++clock;
    },
    relate(key: string, targets: readonly string[], isRead: boolean): void {
      related.set(key, targets);
      if (isRead) provenReads.add(key);
    },
    targetsOf,
    isProvenRead: (key: string) => provenReads.has(key),
    loopWord,
    factsOf,
  };
}
