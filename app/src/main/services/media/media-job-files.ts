// An agent asks for a picture, a video or a sound by a small JSON file in its chat's studio, and reads the outcome there.
import { randomUUID } from 'node:crypto';
import { basename, dirname, join, resolve } from 'node:path';
import { orderInWords } from '../../../shared/media/order-in-words.ts';
import {
  JOB_MAX_BYTES,
  type JobAlternative,
  type JobPayment,
  type MediaJobCard,
  OWN_ORDER,
  type Quote,
  type RunFailure,
  type Section,
} from '../../../shared/media/runs.ts';
import { listOf, parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { isThere } from '../../core/safe/index.ts';
import { mkdirSync, rmSync } from '../../core/safe/patient-fs.ts';
import { writeDenyReason } from '../files/index.ts';
import { type Order, titlesIn } from '../permissions/change-in-words.ts';
import { isMarkOwed, type JobFields, jobWithMarks, mark, markInTheEnd, readJobFile } from './job-marks.ts';
import { keepRoom } from './kept-room.ts';
import { listFiles } from './media-files.ts';
import { closedStudio, inDir, libraryFolder, mediaHome, okStudio, studioOf } from './media-home.ts';
import { autoOk, offer, spendState } from './media-spend.ts';
import { num, str, writeJson } from './media-util.ts';
import { inOneLook } from './one-look.ts';
import { isTaken, savedIn } from './taken-tasks.ts';

export { inDir, type JobFields };

const JOB_RE = /\.json$/i;
const JOBS_LIST_MAX = 50;
const WHY_MAX = 300;
/** Well above the longest wait of any run. */
const RUN_STALE_MS = 60 * 60_000;
/** A job that was running before this is one that an earlier end of the workspace cut off. */
const OPENED_AT = Date.now() - process.uptime() * 1000;

interface AnyJob {
  readonly kind: string;
  readonly model?: string;
}

/** `cost` is what the provider charges and the gate counts; `quote` is what people see. */
export interface ReadyPlan<Job extends AnyJob = AnyJob> {
  readonly job: Job;
  readonly cost: Quote;
  readonly quote: Quote;
}

export interface FailedPlan<Job> {
  readonly job: Job;
  readonly error: string;
}

interface SectionDirs {
  readonly jobs: string;
  readonly media?: string;
  readonly video?: string;
  readonly sound?: string;
}

interface JobSection<Plan extends ReadyPlan, Dirs extends SectionDirs> {
  readonly section: Section;
  dirsOf(dir: string): Dirs;
  plan(dir: string, raw: unknown): Plan | FailedPlan<Plan['job']>;
  labelOf(job: Plan['job']): string;
}

/**
 * What is made for a project or waits for it: its job file, and all the paths that it will be written to. Nobody may
 * order it again meanwhile, whatever an agent writes into the file.
 */
export const ordersUnderWay = new Set<{ readonly job?: unknown; readonly isReady?: unknown }>();

const isServed = (jobPath: string): boolean =>
  isMarkOwed(jobPath) || Array.from(ordersUnderWay).some(({ job }) => job === jobPath);

/** Its result is here since before the last start, and the disk takes no file: who reads that doesn't order it again. */
const isReady = (jobPath: string): boolean =>
  Array.from(ordersUnderWay).some((order) => order.job === jobPath && order.isReady === true);

const forget = (path: string): void => orElse(() => rmSync(path, { force: true }), undefined);

/** Tells in the file what became of the job. No agent waits to read that of the person's own order: it leaves no file. */
function end(jobPath: string, fields: JobFields): void {
  const isOver = fields.status === 'done' || fields.status === 'canceled';
  if (isOver && jobPath.endsWith(OWN_ORDER)) forget(jobPath);
  else markInTheEnd(jobPath, fields);
}

/** Notes a result that came home after its run was gone. Of several, `tasks` gave it: the others are still to be fetched. */
export function addResult(jobPath: string, name: string, tasks: unknown): void {
  const job = jobWithMarks(jobPath);
  const files = [...listOf(job.files), name];
  const taken = listOf(tasks && job.taken).filter((note) => !listOf(tasks).includes(recordOf(note).path));
  end(jobPath, taken.length > 0 ? { taken, files } : { status: 'done', taken: undefined, files });
}

const isRetry = (raw: JobFields): boolean => raw.status === 'failed' && raw.interrupted === true;
const hasEnded = (raw: JobFields): boolean => !!raw.status && raw.status !== 'running' && !isRetry(raw);

/** Of several pictures or songs, a retry makes only those that the run before had not saved. */
function restOf(raw: unknown): unknown {
  const job = recordOf(raw);
  const saved = savedIn(job).length;
  return saved > 0 ? { ...job, count: num(job.count) - saved, variants: num(job.variants) - saved } : raw;
}

/** The studio of the chat that ordered it, with whose voice it speaks and whose film it is for. */
function orderedIn(dir: string, raw: unknown): string {
  const chat = textOf(recordOf(raw).orderedIn);
  const studio = join(dirname(dir), basename(chat));
  return chat && isThere(studio) ? studio : dir;
}

export function jobFiles<Plan extends ReadyPlan, Dirs extends SectionDirs>(given: JobSection<Plan, Dirs>) {
  type Job = Plan['job'];
  const { section, dirsOf, labelOf } = given;
  const plan = (dir: string, raw: unknown) => given.plan(orderedIn(dir, raw), restOf(raw));
  /** The person's own orders lie in the library: after a crash another chat may be open than the one before. */
  const ownJobs = (dir: string): string => dirsOf(mediaHome(dir)).jobs;
  /** Ended jobs stay in their folder and are read only once, unless their file changes. */
  const finished = new Map<string, number>();

  /**
   * The section's folders, when jobs may be written in them. Makes none. A studio that isn't there may only be away, with
   * a renamed folder or a git branch: begun anew, it would stand in its own way back.
   */
  function check(dir: string): Dirs | null {
    const dirs = dirsOf(dir);
    return writeDenyReason(join(dirs.jobs, 'x.json')) || !isThere(dir) ? null : dirs;
  }

  /** Makes the folders too. Without that of the jobs an agent would need a wider plan, and a second card, for its first. */
  const ensure = (dir: string): Dirs | null => orElse(() => make(dir), null);

  function make(dir: string): Dirs | null {
    const dirs = check(dir);
    if (!dirs) return null;
    const folders = [dirs.jobs, dirs.media, dirs.video, dirs.sound].flatMap((folder) => folder ?? []);
    if (folders.some((folder) => writeDenyReason(join(folder, 'x.json')))) return null;
    for (const folder of folders) mkdirSync(folder, { recursive: true });
    return dirs;
  }

  /** Why there are no folders. A full disk makes none. */
  function refusal(dir: string): RunFailure {
    try {
      if (okStudio(dir)) make(dir);
    } catch (error) {
      return { ok: false, error: whyNotSaved(error) };
    }
    return closedStudio(dir);
  }

  const readJob = (path: string): JobFields | undefined =>
    readJobFile(path, path.endsWith(OWN_ORDER) ? undefined : JOB_MAX_BYTES);

  function read(dir: string, jobPath: unknown): JobFields | null {
    const dirs = check(dir);
    const isOwn = inDir(jobPath, ownJobs(dir)) && jobPath.endsWith(OWN_ORDER);
    const isHere = dirs && (isOwn || inDir(jobPath, dirs.jobs));
    if (!isHere || jobPath !== resolve(jobPath) || !JOB_RE.test(jobPath)) return null;
    return settled(jobPath) ?? null;
  }

  /** Only an agent's new job or an interrupted one may be shown, run or closed. */
  const isOpen = (jobPath: string, raw: JobFields): boolean =>
    !isServed(jobPath) && (isRetry(raw) || (!raw.status && !jobPath.endsWith(OWN_ORDER)));

  /**
   * Writes down what the person orders in the window, with its status: without one it would be run by itself. When the
   * workspace ends before the result is there, the order comes back like an agent's job. Throws on a full disk.
   */
  function note(dir: string, order: JobFields & { readonly status: string }): string {
    if (!make(dir)) return '';
    const path = join(ownJobs(dir), randomUUID() + OWN_ORDER);
    mkdirSync(dirname(path), { recursive: true });
    writeJson(path, { ...order, orderedIn: basename(dir) });
    return path;
  }

  /** Ends a job without a run, and tells whether it is one. One that another view has run keeps its outcome. */
  function close(dir: string, jobPath: string, fields: JobFields): boolean {
    const raw = read(dir, jobPath);
    if (raw && isOpen(jobPath, raw)) end(jobPath, fields);
    return raw !== null;
  }

  function payment(path: string, { job, cost: { total } }: Plan, mayRunAlone: boolean): JobPayment {
    if (mayRunAlone && autoOk(section, total)) return { auto: true };
    return { permit: offer(section, total, `${path}|${job.model ?? job.kind}|${total}`).permit ?? '' };
  }

  function alternatives(dir: string, path: string, raw: JobFields, own: Job): JobAlternative<Job>[] {
    return (['cheaper', 'better'] as const).flatMap((tag) => {
      const model = textOf(raw[tag]);
      if (!model || model === own.model) return [];
      const other = plan(dir, { ...raw, model });
      // A model that is unknown, or doesn't fit the job, comes back as the default one.
      if (isFailed(other) || other.job.model !== model) return [];
      const { job, quote, cost } = other;
      return { tag, job, quote, cost, label: labelOf(job), ...payment(path, other, true) };
    });
  }

  function cardOf(dir: string, path: string, raw: JobFields): MediaJobCard<Job> {
    const planned = plan(dir, raw);
    const { job } = planned;
    const retry = isRetry(raw);
    const why = str(str(raw.why, JOB_MAX_BYTES).replace(/\s+/g, ' '), WHY_MAX);
    const isPaid = retry && isTaken(raw);
    const card = { path, name: basename(path), job, label: labelOf(job), why, retry, isTaken: isPaid };
    if (isReady(path))
      return { ...card, retry: true, isTaken: true, quote: null, error: t('mstudio.waits.disk'), alts: [] };
    if (isFailed(planned)) return { ...card, quote: null, error: planned.error, alts: [] };
    if (isPaid) return { ...card, quote: null, error: '', alts: [] };
    const alts = retry ? [] : alternatives(dir, path, raw, job);
    return { ...card, quote: planned.quote, error: '', alts, ...payment(path, planned, !retry) };
  }

  /** The job as it stands, once a run that died with the workspace is declared interrupted. */
  function settled(path: string): JobFields | undefined {
    const raw = readJob(path);
    if (raw?.status !== 'running' || isServed(path)) return raw;
    const startedAt = num(raw.startedAt);
    if (startedAt > OPENED_AT && Date.now() - startedAt < RUN_STALE_MS) return raw;
    const isPaid = isTaken({ ...raw, interrupted: true });
    const error = t(isPaid ? 'main.mstudio.taken' : 'main.mstudio.interrupted');
    const interrupted = { status: 'failed', interrupted: true, error };
    mark(path, interrupted);
    return { ...raw, ...interrupted };
  }

  /** The newest of those that wait. When they run, the next listing has the others. */
  function list(dir: string): MediaJobCard<Job>[] {
    // By the first order the disk may be full.
    void keepRoom();
    const dirs = check(dir);
    const own = listFiles(ownJobs(dir), JOB_RE).filter(({ name }) => name.endsWith(OWN_ORDER));
    const files = dirs ? [...listFiles(dirs.jobs, JOB_RE), ...own] : [];
    const waiting = files.flatMap(({ path, mtimeMs }) => {
      if (finished.get(path) === mtimeMs) return [];
      const raw = settled(path);
      if (raw && (isOpen(path, raw) || isReady(path))) return { path, raw };
      if (raw && hasEnded(raw)) finished.set(path, mtimeMs);
      return [];
    });
    return inOneLook(() => waiting.slice(-JOBS_LIST_MAX).map(({ path, raw }) => cardOf(dir, path, raw)));
  }

  /** What a job file asks for; nothing for a file that is no order of this section. */
  function inWords(path: string, text: string): Order | undefined {
    const dir = studioOf(path);
    const raw = dir && dirsOf(dir).jobs === dirname(path) ? parseRecord(text) : undefined;
    if (!raw || !isOpen(path, raw)) return undefined;
    const { label, quote, error, auto = false, permit, ...card } = inOneLook(() => cardOf(dir, path, raw));
    // As it will run: an agent may write words into an order that count only for other kinds.
    const job = recordOf(card.job);
    // The edits of a film are told by what they change.
    if (job.kind === 'timeline') return undefined;
    const inCredits = spendState().credits;
    const titles = titlesIn(libraryFolder(dir));
    return {
      lines: orderInWords({ section, job, label, quote, error, auto, inCredits, titles }),
      // What can't be made yet may be paid for as soon as it can.
      isPaidAtOnce: !permit && job.draft !== true && quote?.total !== 0,
    };
  }

  return {
    section,
    plan,
    inWords,
    check,
    ensure,
    refusal,
    read,
    mark,
    note,
    forget,
    end,
    close,
    list,
    isOpen,
  };
}

export const isFailed = <Job>(plan: { readonly job: Job }): plan is FailedPlan<Job> =>
  'error' in plan && Boolean(plan.error);

export type JobFiles<Plan extends ReadyPlan, Dirs extends SectionDirs = SectionDirs> = ReturnType<
  typeof jobFiles<Plan, Dirs>
>;
