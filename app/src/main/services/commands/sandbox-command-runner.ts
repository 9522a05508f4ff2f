// Prepares a command before its card, so that the card and the guards see the exact job, and runs it after the yes.
import { homedir } from 'node:os';
import { fail, hash } from '../../core/task-values.ts';
import type { WorkerProcess, Workers } from '../../core/workers.ts';
import { validateCommandEnvelope } from './sandbox/command-envelope.ts';
import {
  type CommandPolicy,
  type CommandRequest,
  type CommandRunResult,
  type SandboxJob,
  SYSTEM_BIN,
} from './sandbox/job-types.ts';
import { leaseWorker } from './sandbox/worker-lease.ts';

export { programPath, RUN_TIMEOUT_MS, validateCommandEnvelope } from './sandbox/command-envelope.ts';
export { type CommandPolicy, type CommandRequest, SYSTEM_READ_ROOTS } from './sandbox/job-types.ts';

export interface PreparedCommandLease {
  readonly input: CommandRequest;
  /** Throws when the job is no longer the prepared one; its result never rejects. */
  dispatch(onPrinted?: (line: string) => void): Promise<CommandRunResult>;
  /** To be called in every case, so that no worker outlives its command. */
  dispose(): Promise<CommandRunResult>;
}

/** An object that only looks like a lease is not in here. */
const jobReaders = new WeakMap<PreparedCommandLease, () => SandboxJob>();
let workers: Pick<Workers, 'fork'> | undefined;

export function configure(deps: { readonly utilityProcess: Pick<Workers, 'fork'> }): void {
  workers = deps.utilityProcess;
}

/** Nothing is inherited: no key, runtime option or agent socket of the workspace reaches a command. */
const forkCommandWorker = (): WorkerProcess =>
  (workers ?? fail('TASK_SANDBOX_HOST_UNAVAILABLE')).fork('command-worker.mjs', {
    serviceName: 'varnolt-command',
    // A user whom the system doesn't list has a home only by this name.
    env: { PATH: SYSTEM_BIN.join(':'), LANG: 'C', HOME: homedir() },
  });

const SPARE_MS = 10 * 60_000;
/** The next worker starts only after the answer is out, or the agent would wait for that start. */
const AFTER_ANSWER_MS = 100;
let spare: WorkerProcess | undefined;

/** The worker of the next command: to start one takes longer than most commands run. */
function startWorkerAhead(): void {
  if (spare || !workers) return;
  const worker = forkCommandWorker();
  spare = worker;
  const forget = () => {
    if (spare !== worker) return;
    spare = undefined;
    worker.kill();
  };
  const timer = setTimeout(forget, SPARE_MS).unref();
  worker.on('error', forget);
  worker.on('exit', () => {
    clearTimeout(timer);
    if (spare === worker) spare = undefined;
  });
}

function takeWorker(): WorkerProcess {
  const worker = spare ?? forkCommandWorker();
  spare = undefined;
  return worker;
}

export function createSandboxCommandRunner({ forkWorker = takeWorker } = {}) {
  async function prepare(
    command: CommandRequest,
    policy: CommandPolicy,
    signal: AbortSignal,
  ): Promise<PreparedCommandLease> {
    if (!(signal instanceof AbortSignal) || signal.aborted) fail('TASK_CALL_CANCELLED');
    const job = validateCommandEnvelope(command, policy);
    const worker = leaseWorker(forkWorker(), job, signal);
    void worker.result.then(() => setTimeout(startWorkerAhead, AFTER_ANSWER_MS).unref());
    const failure = await worker.ready;
    if (failure) fail(failure);

    function readJob(): SandboxJob {
      if (!worker.isWaiting()) fail('TASK_COMMAND_LEASE_EXPIRED');
      // A link may have been turned, or a folder replaced, while the card was open.
      return hash(validateCommandEnvelope(command, policy)) === hash(job)
        ? job
        : fail('TASK_COMMAND_PATH_CHANGED');
    }
    const lease: PreparedCommandLease = Object.freeze({
      input: job.command,
      dispatch(onPrinted?: (line: string) => void) {
        readJob();
        worker.start(onPrinted);
        return worker.result;
      },
      dispose() {
        worker.stop();
        return worker.result;
      },
    });
    jobReaders.set(lease, readJob);
    return lease;
  }
  return Object.freeze({ prepare });
}

export type SandboxCommandRunner = ReturnType<typeof createSandboxCommandRunner>;

export const readPreparedCommandLease = (lease: PreparedCommandLease): SandboxJob =>
  (jobReaders.get(lease) ?? fail('TASK_COMMAND_LEASE_UNKNOWN'))();
