// What a call that failed, or was held, has left undone, and by what it is settled: files that it was surely to change, what
// was to reach others, tests that are red, and scripts that broke off.
import type { LeftUndone } from '../../../../shared/turn-events.ts';
import { stampOf } from '../../../core/look-up.ts';
import { isThere, isWithin } from '../../../core/safe/index.ts';
import { asListed } from '../../files/index.ts';
import { type Deed, isInProject, isSameDeed } from './deeds.ts';
import { stillRed, type TestRun } from './test-runs.ts';

interface LeftFile {
  readonly path: string;
  readonly isToGo: boolean;
  /** How it looked when its agent came to know. */
  readonly stamp: string;
  /** The part of the line that changed it had worked, so that its agent may take that for made. */
  readonly seemsMade: boolean;
  /** What was to be replaced doesn't stand there: it may be the wrong one. */
  readonly isGuess: boolean;
}

export interface Left {
  readonly files: readonly LeftFile[];
  readonly sent: readonly Deed[];
  readonly tests: readonly TestRun[];
  readonly broken: readonly Deed[];
}

interface LeftCall {
  readonly toolId: string;
  readonly line: string;
  readonly left: Left;
}

/** What the calls of one turn have done, and left undone. */
export interface TurnWork {
  left: readonly LeftCall[];
  /** All files that a call has ever left. */
  readonly named: Set<string>;
  /** What gave way to the person's next message. */
  putOff: readonly Left[];
  /** Whether the tests of each open project have passed that ran last. Those of one say nothing of another. */
  readonly tested: Map<string, boolean>;
  ranWell: readonly Deed[];
  changed: readonly string[];
  /** Tries that failed and leave nothing undone. Until something else has worked, they speak against "Done". */
  readonly tries: string[];
}

export const newTurnWork = (): TurnWork => ({
  ...{ left: [], putOff: [], ranWell: [], changed: [], tries: [] },
  ...{ named: new Set(), tested: new Map() },
});

/** What a later call has done. */
export interface Done {
  readonly deeds: readonly Deed[];
  readonly tests: readonly TestRun[];
  readonly changed: readonly string[];
  /** Also where that made no other file of them. */
  readonly written: readonly string[];
}

/** What a program leaves beside its work. */
const BESIDE = /\.(?:rej|orig|log|tmp|pyc|lock)$|-lock\.\w+$/;

interface LeftNames {
  readonly written: readonly string[];
  readonly deleted: readonly string[];
  readonly seemMade: readonly string[];
  isGuess(path: string): boolean;
}

/**
 * Of the files that were to be changed, or to go, those of the person's projects. A new one is missed only where the answer
 * names it, which is told at its end.
 */
export function leftFiles({ written, deleted, seemMade, isGuess }: LeftNames): LeftFile[] {
  const isWork = (path: string) =>
    !BESIDE.test(path) && isInProject(path) && (isThere(path) || isGuess(path));
  const leftAt = (path: string, isToGo: boolean) => ({
    ...{ path, isToGo, stamp: stampOf(path), isGuess: isGuess(path) },
    seemsMade: !isToGo && seemMade.includes(asListed(path)),
  });
  // `sort a > b && mv b a`
  const changed = new Set(written.filter((path) => !deleted.includes(path)).filter(isWork));
  // Of a folder its name is enough.
  const isInGone = (path: string) => deleted.some((folder) => folder !== path && isWithin(path, folder));
  const gone = new Set(deleted.filter((path) => isWork(path) && !isInGone(path)));
  return [...[...changed].map((path) => leftAt(path, false)), ...[...gone].map((path) => leftAt(path, true))];
}

/**
 * Whoever has changed one of its files has decided on all, but for those that seem to be made, and those that were to go. Who
 * has mistaken the file has found the right one by then.
 */
export function withoutDone(left: Left, { deeds, tests, changed, written }: Done): Left {
  const isSettled = ({ path, stamp, isGuess }: LeftFile) =>
    stampOf(path) !== stamp || written.includes(path) || (isGuess && changed.length > 0);
  const settled = left.files.filter(isSettled);
  const isDecided = ({ isToGo, seemsMade }: LeftFile) => settled.length > 0 && !seemsMade && !isToGo;
  // Whoever has changed a script tries it from then on.
  const isGivenUp = ({ what }: Deed) => changed.includes(asListed(what));
  const hasCome = ({ what }: Deed) => deeds.some((deed) => deed.what === what) || changed.length > 0;
  // What a linter has found.
  const mayBeMended = ({ isTest, isBuild }: TestRun) => changed.length > 0 && !isTest && !isBuild;
  return {
    files: left.files.filter((file) => !settled.includes(file) && !isDecided(file)),
    sent: left.sent.filter((deed) => !isGivenUp(deed) && !deeds.some((other) => isSameDeed(other, deed))),
    tests: left.tests.filter((run) => !mayBeMended(run)).flatMap((run) => stillRed(run, tests)),
    broken: left.broken.filter((deed) => !hasCome(deed)),
  };
}

export const sizeOf = ({ files, sent, tests, broken }: Left): number =>
  files.length + sent.length + tests.length + broken.length;

export function inWords({ files, sent, tests, broken }: Left): LeftUndone {
  const placesOf = (isMeant: (file: LeftFile) => boolean) =>
    files.filter(isMeant).map(({ path }) => asListed(path));
  const told = {
    changed: placesOf(({ isToGo }) => !isToGo),
    deleted: placesOf(({ isToGo }) => isToGo),
    runs: [...sent, ...broken].map(({ typed }) => typed),
    tests: tests.map(({ run }) => run),
  };
  return Object.fromEntries(Object.entries(told).filter(([, names]) => names.length > 0));
}
