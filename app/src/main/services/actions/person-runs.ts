// What the person has had their own programs write, in a terminal: that is nobody's handwork.
import { disk } from '../../core/safe/index.ts';
import { isMadeKind, isOfficeKind, isOfSameRun } from '../files/index.ts';
import { leftAs, notesOf } from './agents-left.ts';
import { keptState } from './kept-states.ts';
import type { CopyChange } from './manifest.ts';

/** Nobody saves two files so close to one another. */
const TOGETHER_MS = 2_000;

/** Those that stand there since the same moment as another one of `others`. */
export function writtenBeside(changes: readonly CopyChange[], others = changes): CopyChange[] {
  const timeOf = ({ path }: CopyChange) => disk().stat(path)?.mtimeMs ?? 0;
  const all = [...new Set([...changes, ...others])].map((change) => ({ change, time: timeOf(change) }));
  const [asked, counted] = [new Set(changes), new Set(others)];
  all.sort((one, other) => one.time - other.time);
  const found = new Set<CopyChange>();
  // Once from the first to the last, and once back: then each has met the nearest one on both sides.
  for (const files of [all, all.toReversed()]) {
    let last = Number.NaN;
    for (const { change, time } of files) {
      if (asked.has(change) && Math.abs(time - last) < TOGETHER_MS) found.add(change);
      if (counted.has(change)) last = time;
    }
  }
  return changes.filter((change) => found.has(change));
}

const NAMES_WRITER = /\.(?:doc|xls)[mx]$/i;

/** Since an agent last wrote them, or before one ever did. `changes`: what a program now writes anew. */
export function writtenInTerminal(changes: readonly CopyChange[]): ReadonlySet<string> {
  const files = changes.filter(
    ({ path, operation, beforeRevision }) =>
      operation === 'edit_file' && leftAs(path, beforeRevision) !== 'OUTPUT',
  );
  // No office program has saved these since.
  const asLeft = files.filter(({ path }) => {
    const { base = '', states } = notesOf(path);
    return states.includes(base) && NAMES_WRITER.test(path) && isOfSameRun(keptState(base) ?? '', path);
  });
  const others = files.filter(({ path }) => !isOfficeKind(path) || /\.pdf$/i.test(path));
  // An editor may save several texts at once, but no chart or PDF with them.
  const drawn = others.filter(({ path }) => isMadeKind(path));
  const alike = files.filter(({ path, made }) => isOfSameRun(path, made?.at ?? ''));
  const beside = [...writtenBeside(others, [...asLeft, ...drawn, ...alike]), ...writtenBeside(drawn, others)];
  return new Set([...asLeft, ...beside].map(({ path }) => path));
}
