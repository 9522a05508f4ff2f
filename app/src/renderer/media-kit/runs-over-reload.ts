// The page may be loaded anew while the studios make something, as after a change of the language. It then waits on
// for what it had ordered, and shows it: nobody orders and pays for it twice.
import type { RunOptions } from '../../shared/media/runs.ts';
import { isRecord, listOf, textOf } from '../../shared/values.ts';
import { sundrel } from '../base/sundrel.ts';

/** The session ends with the workspace, as the runs do. */
const KEY = 'vnt.studioRuns';

interface Ordered {
  readonly id: string;
  readonly section: 'photo' | 'video' | 'sound';
  readonly studio: string;
  readonly job: object;
  readonly options?: RunOptions | undefined;
}

let known: Map<string, Ordered> | undefined;
/** Those whose answer goes to this page. */
const awaited = new Set<string>();

function isOrdered(value: unknown): value is Ordered {
  return isRecord(value) && isRecord(value.job) && Boolean(textOf(value.id) && textOf(value.studio));
}

function all(): Map<string, Ordered> {
  known ??= new Map(read().map((run) => [run.id, run]));
  return known;
}

function read(): Ordered[] {
  try {
    return listOf(JSON.parse(sessionStorage.getItem(KEY) ?? '[]')).filter(isOrdered);
  } catch {
    return [];
  }
}

function store(): void {
  try {
    sessionStorage.setItem(KEY, JSON.stringify([...all().values()]));
  } catch {
    // An order with a painted mask may be too long.
  }
}

/** Waits for the answer to `order`, or to the same order of the page before. */
export async function overReload<Answer>(run: Ordered, order: () => Promise<Answer>): Promise<Answer> {
  const isOrderedBefore = all().has(run.id);
  awaited.add(run.id);
  all().set(run.id, run);
  store();
  try {
    return await (isOrderedBefore ? (sundrel().mediaAnswer(run.id) as Promise<Answer>) : order());
  } finally {
    all().delete(run.id);
    store();
  }
}

/** What the page before had ordered for this studio, and nobody waits for yet. */
export const leftRuns = (section: Ordered['section'], studio: string): Ordered[] =>
  [...all().values()].filter(
    (run) => run.section === section && run.studio === studio && !awaited.has(run.id),
  );
