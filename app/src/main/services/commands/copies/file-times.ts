// `make`, and each script that keeps a faster copy of a table, ask which of two files is the newer one.
import { join, relative } from 'node:path';
import { attempt } from '../../../core/attempt.ts';
import { breathe } from '../../../core/breathe.ts';
import { disk } from '../../../core/safe/index.ts';
import { utimesSync } from '../../../core/safe/patient-fs.ts';
import type { CopyChange } from '../../actions/manifest.ts';

/** The time between two files. In whole milliseconds the first of thousands would be older than what they were built from. */
const STEP_MS = 0.01;

/**
 * The files of a command get the order in which it has written them. They are all as new as its end: what somebody has built
 * meanwhile is older. What it has only moved, or taken from an archive, keeps its date.
 */
export async function keepOrder(
  project: string,
  written: string,
  changes: readonly CopyChange[],
  startedMs: number,
): Promise<void> {
  const paths = changes.flatMap(({ path, content, made }) => (content === null || made?.isGone ? [] : path));
  const timeOf = (path: string) => disk().stat(join(written, relative(project, path)))?.mtimeMs ?? 0;
  const files = paths
    .map((path) => ({ path, time: timeOf(path) }))
    .sort((one, other) => one.time - other.time);
  const now = Date.now();
  for (const [place, { path, time }] of files.entries()) {
    if (place % 100 === 99) await breathe();
    const isOld = time > 0 && time < startedMs;
    const seconds = (isOld ? time : now - (files.length - 1 - place) * STEP_MS) / 1000;
    attempt('[commands] a file keeps the time of its arrival', () => utimesSync(path, seconds, seconds));
  }
}
