import type { MediaJobCard, RunOptions } from '../../shared/media/runs.ts';

interface JobIntake<Job> {
  /** The cards that wait for the person. */
  jobs: MediaJobCard<Job>[];
  /** What each job file said when it was last listed, by its path. */
  readonly seenJobs: Map<string, string>;
}

/**
 * Takes each job file in once, and gives the new ones that need no card. A free one also counts as new when
 * its agent has mended or rewritten it; nothing that is paid starts by itself a second time.
 * A card that waits follows its file: what it shows is what Do pays for.
 */
export function mediaTakeJobs<Job>(
  section: JobIntake<Job>,
  listed: readonly MediaJobCard<Job>[],
  isFree: (entry: MediaJobCard<Job>) => unknown = () => false,
): MediaJobCard<Job>[] {
  const waiting = new Map(section.jobs.map((entry) => [entry.path, entry]));
  const taken = [];
  for (const entry of listed) {
    const { path, job, quote, error, why } = entry;
    const [before, now] = [section.seenJobs.get(path), JSON.stringify([job, quote, error, why])];
    section.seenJobs.set(path, now);
    if (before === now) continue;
    if (isFree(entry) || (before === undefined && entry.auto)) {
      taken.push(entry);
      waiting.delete(path);
    } else if (!before || waiting.has(path)) waiting.set(path, entry);
  }
  section.jobs = [...waiting.values()].filter((entry) => listed.some(({ path }) => path === entry.path));
  return taken;
}

/**
 * Nobody could pay for this order yet, or the service still works on it: from the next listing on it waits on a card, to
 * be run once there is a key, or to be fetched.
 */
export function mediaAwaitCard(
  { seenJobs }: Pick<JobIntake<unknown>, 'seenJobs'>,
  { jobPath }: RunOptions,
  answer: { readonly noKey?: boolean | undefined; readonly pending?: boolean | undefined },
): void {
  if (jobPath && (answer.noKey || answer.pending)) seenJobs.set(jobPath, '');
}
