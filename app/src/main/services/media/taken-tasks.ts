// The tasks that a service has taken for a run stand in the run's job file. When the end of the workspace cuts the run
// off, the next try only asks for them: it orders nothing, so nothing is paid twice.
import { isRecord, listOf, recordOf } from '../../../shared/values.ts';

interface TakenNote {
  /** Where its end is asked for. */
  readonly path: string;
  /** Under which key or account. Missing in notes of earlier versions. */
  readonly payer?: unknown;
  /** The address of the task whose picture this one enlarges. */
  readonly after?: unknown;
}

interface RunNotes {
  /** Of an earlier run of the same job; none for a run that orders. */
  readonly earlier: TakenNote[] | undefined;
  /** Whether the run came as far as asking for one of them. */
  isAsked: boolean;
  taken: TakenNote[];
  /** The names of those of its results that are in the library. */
  readonly files: unknown[];
  /** The addresses of those that the service was still at work on when the run no longer waited. */
  readonly left: Set<string>;
  write(fields: { readonly taken: readonly TakenNote[]; readonly files?: readonly unknown[] }): unknown;
}

/** An agent may have written the job file: only the address of a task's end is asked for. */
const TASK_PATH = /^(?:predictions\/[\w-]+\/result|(?:music\/)?tasks\/[\w-]+)$/;

/** By the run's Stop, which every request of it is given. */
const notes = new WeakMap<AbortController, RunNotes>();

export const takenIn = (job: { readonly taken?: unknown; readonly interrupted?: unknown }): TakenNote[] =>
  listOf(job.interrupted === true && job.taken).filter(
    (note): note is TakenNote => isRecord(note) && TASK_PATH.test(String(note.path)),
  );

/** Whether the job is paid for and only has to be fetched. What it was made from may be gone by then. */
export const isTaken = (job: unknown): boolean => takenIn(recordOf(job)).length > 0;

/** The names of what the run before had saved of several pictures or songs. */
export const savedIn = (job: {
  readonly files?: unknown;
  readonly interrupted?: unknown;
}): readonly unknown[] => listOf(job.interrupted === true && job.files);

export function noteTasksOf(
  ac: AbortController,
  earlier: TakenNote[],
  saved: readonly unknown[],
  write: RunNotes['write'],
): void {
  notes.set(ac, {
    earlier: earlier.length > 0 ? [...earlier] : undefined,
    isAsked: false,
    taken: [...earlier],
    files: [...saved],
    left: new Set(),
    write,
  });
}

export const onlyFetches = (ac: AbortController): boolean => notes.get(ac)?.earlier !== undefined;

/** In place of an upload's address: a run that only fetches sends nothing. */
export const NOT_SENT = { ok: true, url: 'not sent' } as const;

/** Whether it ended before it asked for anything, as without the key of the service: the next try fetches then. */
export const neverAsked = (ac: AbortController): boolean =>
  onlyFetches(ac) && notes.get(ac)?.isAsked === false;

/** The task that is fetched in place of the next order to a service, whose tasks have such addresses. */
export function earlierTask(ac: AbortController, tasks: RegExp, after?: string): TakenNote | undefined {
  const run = notes.get(ac);
  const at = run?.earlier?.findIndex((note) => tasks.test(note.path) && note.after === after) ?? -1;
  if (!run || at < 0) return undefined;
  run.isAsked = true;
  return run.earlier?.splice(at, 1)[0];
}

export const leaveTask = (ac: AbortController, path: string): unknown => notes.get(ac)?.left.add(path);

export function leftTasks(ac: AbortController): TakenNote[] {
  const { taken = [], left } = notes.get(ac) ?? {};
  return taken.filter(({ path }) => left?.has(path));
}

export function noteTask(ac: AbortController, note: TakenNote): void {
  const run = notes.get(ac);
  if (!run) return;
  run.taken.push(note);
  run.write({ taken: run.taken });
}

/** What these tasks gave is in the library: when the run is cut off, the next try fetches only the others. */
export function bringTasksHome(
  ac: AbortController,
  tasks: readonly string[],
  names: readonly string[],
): void {
  const run = notes.get(ac);
  if (!run) return;
  run.taken = run.taken.filter(({ path }) => !tasks.includes(path));
  run.files.push(...names);
  run.write({ taken: run.taken, files: run.files });
}
