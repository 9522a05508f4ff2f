// The tasks that a service has taken for a run stand in the run's job file. When the end of the workspace cuts the run
// off, the next try only asks for them: it orders nothing, so nothing is paid twice.
import { isRecord, listOf } from '../../../shared/values.ts';

interface TakenNote {
  /** Where it was ordered, and where its end is asked for. */
  readonly model: string;
  readonly path: string;
}

interface RunNotes {
  /** Of an earlier run of the same job; none for a run that orders. */
  readonly earlier: TakenNote[] | undefined;
  readonly taken: TakenNote[];
  write(taken: readonly TakenNote[]): unknown;
}

/** An agent may have written the job file: only the address of a task's end is asked for. */
const TASK_PATH = /^(?:predictions\/[\w-]+\/result|(?:music\/)?tasks\/[\w-]+)$/;

/** By the run's Stop, which every request of it is given. */
const notes = new WeakMap<AbortController, RunNotes>();

export const takenIn = (job: { readonly taken?: unknown; readonly interrupted?: unknown }): TakenNote[] =>
  listOf(job.interrupted === true && job.taken).filter(
    (note): note is TakenNote =>
      isRecord(note) && typeof note.model === 'string' && TASK_PATH.test(String(note.path)),
  );

export function noteTasksOf(ac: AbortController, earlier: TakenNote[], write: RunNotes['write']): void {
  notes.set(ac, { earlier: earlier.length > 0 ? [...earlier] : undefined, taken: [], write });
}

/** Whether this run only fetches, and the task that it fetches in place of an order to `model`. */
export function earlierTask(
  ac: AbortController,
  model: string,
): { readonly path: string | undefined } | undefined {
  const earlier = notes.get(ac)?.earlier;
  const at = earlier?.findIndex((note) => note.model === model) ?? -1;
  return earlier && { path: earlier.splice(at, at < 0 ? 0 : 1)[0]?.path };
}

export function noteTask(ac: AbortController, note: TakenNote): void {
  const run = notes.get(ac);
  if (!run) return;
  run.taken.push(note);
  run.write(run.taken);
}
