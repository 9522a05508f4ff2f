// The road of a paid run, the same in every section: job file, plan, key, gate, the section's own work, outcome.
import { basename } from 'node:path';
import type { MediaSpendState, RunFailure, RunOptions, RunProgress } from '../../../shared/media/runs.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { counted, remembered } from './at-work.ts';
import { keepTrying, type Nothing } from './keep-trying.ts';
import { dropKept, keepRoom } from './kept-room.ts';
import { paidByAccount } from './media-account.ts';
import { isProjectThere, okStudio } from './media-home.ts';
import {
  isFailed,
  type JobFields,
  type JobFiles,
  ordersUnderWay,
  type ReadyPlan,
} from './media-job-files.ts';
import { failure } from './media-net.ts';
import { type MediaRouteResult, type MediaRouteStep, run as runRoute } from './media-route.ts';
import { holdSpend, type SpendHold, spendState } from './media-spend.ts';
import { inOneLook } from './one-look.ts';
import { type PaidFile, storePaid } from './paid-files.ts';
import { bringTasksHome, leftTasks, neverAsked, noteTasksOf, savedIn, takenIn } from './taken-tasks.ts';

/** What a section's work is given. It begins with the money held and the job file marked as running. */
export interface Run<Plan> {
  readonly id: string;
  readonly plan: Plan;
  readonly ac: AbortController;
  readonly hold: SpendHold;
  tell(progress: RunProgress): void;
  /** Counts a task that a provider has taken, and tells the window. */
  pay(cost: number): void;
  /** Of several pictures or songs, what these tasks gave is in the library under these paths. */
  home(tasks: readonly string[], files: readonly string[]): void;
  /** Carries one task along the route, paying and ticking. The first step's price is part of the plan's. */
  carry(steps: readonly MediaRouteStep[], waitMs?: number): Promise<MediaRouteResult>;
  /**
   * Every paid result is written through this: it is kept until `save` gives the file, and the window says what it
   * waits for. Gives nothing only when the person stops the run, or when the workspace ends: then the next start
   * brings the file home.
   */
  keep<Saved>(
    save: () => Saved | Nothing | Promise<Saved | Nothing>,
    /** Not for what can be made again from the library, nor for one of a task's files: the next try fetches them all. */
    paid?: () => PaidFile,
  ): Promise<Saved | undefined>;
}

/** Its paths change when the person finds the project's folder in another place. */
interface Order<Plan> {
  readonly dir: string;
  readonly job: string;
  readonly plan: Plan;
  /** The names of what an earlier run of the job has saved. */
  readonly saved: readonly unknown[];
  /** As chosen on the card. The job file names it, too, for a later start. */
  readonly model: unknown;
}

interface RunSection<Plan extends ReadyPlan, Done, Failed> {
  /** Where progress is told. */
  readonly channel: string;
  readonly jobs: Omit<JobFiles<Plan>, 'check' | 'ensure'>;
  hasKey(plan: Plan): boolean;
  work(run: Run<Plan>): Promise<Done | Failed>;
  /** What a finished job's file says beside `done`; nothing leaves it running. */
  outcome(done: Done): JobFields | undefined;
}

/** The usual outcome of a job. */
export const madeFiles = ({ files, paid }: { files: readonly string[]; paid: number }): JobFields => ({
  files: files.map((file) => basename(file)),
  price: paid,
});

/** The file is the job. The window only picks one of the alternatives that the file names. */
function withChosenModel(filed: JobFields, chosen: unknown): JobFields {
  const model = textOf(recordOf(chosen).model);
  return model && (model === filed.cheaper || model === filed.better) ? { ...filed, model } : filed;
}

/** Only with this on disk is a restart sure not to send the job again. */
const underWay = () => ({ status: 'running', startedAt: Date.now(), error: undefined });

const toBeFetched = () => ({ status: 'failed', interrupted: true, error: t('main.mstudio.taken') });

export function createRuns<
  Plan extends ReadyPlan,
  Done extends { readonly ok: true },
  Failed extends RunFailure = RunFailure,
>({ channel, jobs, hasKey, work, outcome }: RunSection<Plan, Done, Failed>) {
  type Answer = (Done & { readonly spend: MediaSpendState }) | Failed | RunFailure;
  /** By run id. A section may enter its free work too, for the same Stop. */
  const runs = new Map<string, AbortController>();
  let quitting = false;

  function finish(
    result: Done | Failed | RunFailure,
    jobPath: string,
    isNote = false,
    saved: readonly unknown[] = [],
  ): Answer {
    // What a provider still works on is fetched by another try.
    if (!result.ok && result.pending && jobPath) jobs.end(jobPath, toBeFetched());
    // A run that quitting cut short stays `running`, and comes back as interrupted.
    else if (isNote && (result.ok || !quitting)) jobs.forget(jobPath);
    else if (jobPath && (result.ok || !quitting)) {
      const fields = result.ok ? outcome(result) : { error: result.error ?? '' };
      const status = result.ok ? 'done' : result.stopped ? 'canceled' : 'failed';
      const files = result.ok && saved.length > 0 && { files: [...saved, ...listOf(fields?.files)] };
      if (fields) jobs.end(jobPath, { status, taken: undefined, ...fields, ...files });
    }
    return { ...result, spend: spendState() };
  }

  /** How many of several pictures or songs are not here. */
  function missingOf({ plan }: Order<Plan>, done: Done): number {
    const { files } = recordOf(done);
    return Array.isArray(files) ? plan.quote.count - files.length : 0;
  }

  /**
   * Those that a provider still works on get a card of their own. When a full disk takes no note of that, this answers
   * true: then their order itself stays to be fetched.
   */
  function leaveOthers({ dir, job, plan }: Order<Plan>, ac: AbortController, missing: number): boolean {
    const rest = { ...toBeFetched(), taken: leftTasks(ac) };
    if (missing <= 0 || rest.taken.length === 0) return false;
    const note = { ...plan.job, count: missing, variants: missing, ...rest };
    if (orElse(() => jobs.note(dir, note), '')) return false;
    jobs.end(job, rest);
    return true;
  }

  function runOf(page: PageHandle, id: string, order: Order<Plan>, hold: SpendHold): Run<Plan> {
    const { plan } = order;
    const ac = new AbortController();
    function tell(progress: RunProgress): void {
      if (!page.isDestroyed()) page.send(channel, { id, ...progress });
    }
    function pay(cost: number): void {
      hold.pay(cost);
      tell({ type: 'paid' });
    }
    const onTick = (sec: number) => tell({ type: 'tick', sec });
    const carry: Run<Plan>['carry'] = (steps, waitMs) =>
      runRoute(steps, ac, ({ cost }) => pay(cost), onTick, waitMs, hold.widen);
    const keep: Run<Plan>['keep'] = async (save, paid) => {
      let note: string | undefined;
      const isHome = () => okStudio(order.dir) && isProjectThere(order.dir);
      const write = () => isHome() && save();
      const saved = await keepTrying(write, ac.signal, () => {
        note ||= paid ? storePaid(paid(), order.job) : '';
        tell({ type: 'waits', for: isHome() ? 'disk' : 'project' });
      });
      if (note !== undefined) tell({ type: 'waits' });
      if (note && (saved || !quitting)) dropKept(note);
      return saved;
    };
    const home: Run<Plan>['home'] = (tasks, files) => {
      if (plan.quote.count > 1)
        bringTasksHome(
          ac,
          tasks,
          files.map((file) => basename(file)),
        );
    };
    return { id, plan, ac, hold, tell, pay, home, carry, keep };
  }

  async function perform(
    started: Run<Plan>,
    order: Order<Plan>,
    isNote: boolean,
    earlier: ReturnType<typeof takenIn>,
  ): Promise<Answer> {
    noteTasksOf(started.ac, earlier, order.saved, (fields) => jobs.end(order.job, fields));
    ordersUnderWay.add(order);
    runs.set(started.id, started.ac);
    void keepRoom();
    try {
      const isMarked = isNote || jobs.mark(order.job, { ...underWay(), model: order.model });
      // What is paid for is only fetched, however often.
      if (!isMarked && earlier.length === 0)
        return finish(failure('main.mstudio.jobNotMarked'), order.job, isNote);
      const broken = (error: unknown): RunFailure => ({
        ok: false,
        error: redactSecrets(whyNotSaved(error)),
      });
      const result = await counted(() => paidByAccount(() => work(started))).catch(broken);
      const missing = result.ok ? missingOf(order, result) : 0;
      // They are fetched at the next start.
      if ((quitting && missing > 0) || leaveOthers(order, started.ac, missing))
        return { ...result, spend: spendState() };
      const isLeft = !result.ok && !result.stopped && neverAsked(started.ac);
      return finish(isLeft ? { ...result, pending: true } : result, order.job, isNote, order.saved);
    } finally {
      ordersUnderWay.delete(order);
      runs.delete(started.id);
      started.hold.done();
    }
  }

  /** Nothing waits between reading the job file and marking it: two views can't both start it. */
  async function run(
    event: { readonly sender: PageHandle },
    id: string,
    dir: string,
    raw: unknown,
    options?: RunOptions,
  ): Promise<Answer> {
    if (typeof id !== 'string' || !okStudio(dir)) return { ok: false };
    const jobPath = options?.jobPath || '';
    const filed = jobPath ? jobs.read(dir, jobPath) : undefined;
    if (filed === null) return failure('main.mstudio.badJob');
    if (runs.has(id) || (filed && !jobs.isOpen(jobPath, filed)))
      return { ...failure('main.mstudio.jobTaken'), taken: true };

    const chosen = filed ? withChosenModel(filed, raw) : recordOf(raw);
    const plan = inOneLook(() => jobs.plan(dir, chosen));
    const earlier = takenIn(filed ?? {});
    const isPaid = earlier.length > 0;
    if (isFailed(plan)) return finish({ ok: false, error: plan.error, pending: isPaid }, jobPath);
    if (!hasKey(plan)) return { ok: false, noKey: true, error: t('main.mstudio.noKey') };
    const held = holdSpend(jobs.section, isPaid ? 0 : plan.cost.total, options?.permit, plan.quote);
    if ('refuse' in held) return held.refuse;
    const hold = isPaid ? { ...held, pay: () => {}, widen: () => undefined } : held;
    // Unnoted, a paid order would be lost with the end of the workspace.
    const noted = () => jobs.note(dir, { ...chosen, ...underWay() });
    const job = jobPath || orElse(noted, undefined);
    if (!job) {
      hold.done();
      return job === '' ? jobs.refusal(dir) : failure('main.mstudio.jobNotMarked');
    }
    const order = { dir, job, plan, saved: savedIn(filed ?? {}), model: chosen.model };
    return remembered(id, perform(runOf(event.sender, id, order, hold), order, !jobPath, earlier));
  }

  return {
    run,
    runs,
    /** Ends only the waiting: a task that a provider has taken stays paid. */
    stop(id: string): boolean {
      runs.get(id)?.abort();
      return runs.has(id);
    },
    abortAll(): void {
      quitting = true;
      for (const ac of runs.values()) ac.abort();
    },
  };
}
