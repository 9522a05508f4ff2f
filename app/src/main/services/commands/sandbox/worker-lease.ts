// The life of one worker, from its start to its exit. Every wait has a ceiling, but the one for the person's answer.
import { recordOf, textOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import type { WorkerProcess } from '../../../core/workers.ts';
import { CLEANUP_UNCONFIRMED, type CommandRunResult, type SandboxJob, unknownResult } from './job-types.ts';

const READY_MS = 15_000;
const CLEANUP_MS = 3_000;

export function leaseWorker(worker: WorkerProcess, job: SandboxJob, signal: AbortSignal) {
  let state: 'preparing' | 'ready' | 'running' | 'stopping' | 'ended' = 'preparing';
  /** The worker has reported, but still holds the sandbox: nothing is told before it has exited. */
  let reported: CommandRunResult | undefined;
  let deadline: NodeJS.Timeout | undefined;
  let tellPrinted: ((line: string) => void) | undefined;
  let tellReady: (failureCode?: string) => void = () => {};
  let tellResult: (result: CommandRunResult) => void = () => {};
  const ready = new Promise<string | undefined>((resolve) => {
    tellReady = resolve;
  });
  const result = new Promise<CommandRunResult>((resolve) => {
    tellResult = resolve;
  });

  function arm(ms: number, act: () => void): void {
    clearTimeout(deadline);
    deadline = awakeLimit(act, ms);
  }

  function end(value: CommandRunResult): void {
    if (state === 'ended') return;
    state = 'ended';
    clearTimeout(deadline);
    signal.removeEventListener('abort', stop);
    tellReady(value.code || textOf(value.summary?.code) || 'TASK_SANDBOX_WORKER_EXITED');
    tellResult(value);
  }

  function kill(code: string): void {
    if (state !== 'ended') attempt('[command] worker not killed', () => worker.kill());
    end(unknownResult(code));
  }

  function send(message: object): void {
    try {
      worker.send(message);
    } catch {
      kill('TASK_SANDBOX_CHANNEL_FAILED');
    }
  }

  function stop(): void {
    if (state === 'ended' || state === 'stopping' || reported) return;
    state = 'stopping';
    arm(CLEANUP_MS, () => kill(CLEANUP_UNCONFIRMED));
    attempt('[command] worker not told to stop', () => worker.send({ type: 'STOP' }));
  }

  worker.on('message', (message) => {
    const { type, result: told, line } = recordOf(message);
    if (state === 'ended' || reported) return;
    if (type === 'PRINTED') tellPrinted?.(textOf(line));
    if (type === 'READY' && state === 'preparing') {
      state = 'ready';
      clearTimeout(deadline);
      tellReady();
    } else if (type === 'RESULT') {
      reported = told as CommandRunResult;
      arm(CLEANUP_MS, () => kill(CLEANUP_UNCONFIRMED));
      // Its work is done, and to wait until it leaves by itself takes longer.
      attempt('[command] worker not dismissed', () => worker.kill());
    }
  });
  worker.on('exit', () => end(reported ?? unknownResult('TASK_SANDBOX_WORKER_EXITED')));
  worker.on('error', () => kill('TASK_SANDBOX_WORKER_FAILED'));
  signal.addEventListener('abort', stop);
  arm(READY_MS, () => kill('TASK_SANDBOX_READY_TIMEOUT'));
  send({ type: 'PREPARE', job });

  return {
    /** Settles with the code of the failure, if the worker never became ready. */
    ready,
    result,
    isWaiting: () => state === 'ready' && !reported,
    /** `onPrinted` hears now and then what the command has printed last. */
    start(onPrinted?: (line: string) => void): void {
      state = 'running';
      tellPrinted = onPrinted;
      // The worker keeps the time limit itself; this is for one that doesn't.
      arm(job.timeoutMs + CLEANUP_MS, stop);
      send({ type: 'START' });
    },
    stop,
  };
}
