// A program of its own: one sandbox, one command, one result. It has no way to run a command outside the sandbox.
import { recordOf } from '../../../../shared/values.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { openParentChannel } from '../../../core/workers.ts';
import {
  CLEANUP_UNCONFIRMED,
  type CommandRunResult,
  type SandboxJob,
  unknownResult,
} from '../sandbox/job-types.ts';
import type { CagedCommand, CommandCage } from './command-cage.ts';
import { prepareLinuxCage } from './command-cage-linux.ts';
import { prepareMacosCage } from './command-cage-macos.ts';
import { collectOutput } from './command-output.ts';
import { DISK_FULL, watchDisk } from './disk-watch.ts';

const SPAWN_FAILED = unknownResult('TASK_COMMAND_SPAWN_FAILED');
const CANCELLED: CommandRunResult = {
  outcome: 'INTERRUPTED',
  value: null,
  summary: { started: false },
  code: 'TASK_CALL_CANCELLED',
};

const TOLD_AFTER_MS = 1_000;
/**
 * Every reason to stop ends up in this one signal, and an abort can't be undone: once it is set, a
 * close is reported as INTERRUPTED, whatever the exit code.
 */
const stopped = new AbortController();
/**
 * Moves forward only. `end` is the one way into 'ending', and nothing leads out of it.
 */
let state: 'waiting' | 'preparing' | 'ready' | 'running' | 'ending' = 'waiting';
let prepared: { job: SandboxJob; cage: CommandCage } | undefined;
let command: CagedCommand | undefined;

const parent = openParentChannel(hear, stop);
process.on('SIGTERM', stop);

/**
 * A message out of turn counts as a stop: a second PREPARE, or a START before the cage is ready.
 * Other types are ignored.
 */
function hear(message: unknown): void {
  const { type, job } = recordOf(message);
  if (type === 'PREPARE' && state === 'waiting') void prepare(job as SandboxJob);
  else if (type === 'START' && state === 'ready' && prepared) start(prepared.job, prepared.cage);
  else if (type === 'PREPARE' || type === 'START' || type === 'STOP') stop();
}

async function prepare(job: SandboxJob): Promise<void> {
  state = 'preparing';
  try {
    const cage =
      process.platform === 'darwin' ? await prepareMacosCage(job, stopped.signal) : prepareLinuxCage(job);
    // Kept before the signal is looked at, so that `end` can reset the cage of a cancelled job
    // too.
    prepared = { job, cage };
  } catch {
    // A throw that follows an abort falls through and is reported as cancelled, not as a failed
    // preparation.
    if (!stopped.signal.aborted) return end(unknownResult('TASK_SANDBOX_PREPARATION_FAILED'));
  }
  if (stopped.signal.aborted) return end(CANCELLED);
  // Set before READY goes out, because a START that arrives in any other state would stop the job.
  state = 'ready';
  await parent.send({ type: 'READY' });
}

function start({ maxOutputBytes, timeoutMs, scratch }: SandboxJob, cage: CommandCage): void {
  state = 'running';
  try {
    command = cage.start();
  } catch {
    void end(SPAWN_FAILED);
    return;
  }
  const { child, output: streams, hasRun } = command;
  const output = collectOutput(maxOutputBytes);
  // Shared by both streams, so at most one line is told per second. Chunks at 0, 300 and 900 ms
  // give one message at 1000 ms, with the last line at that moment of the stream that set the
  // timer.
  let isToTell = false;
  const isRead = (['stdout', 'stderr'] as const).map((name) => {
    const stream = streams[name];
    stream.on('data', (chunk: Buffer) => {
      output.add(name, chunk);
      // A line may come in pieces, and most commands end before anybody waits.
      if (isToTell) return;
      isToTell = true;
      setTimeout(() => {
        isToTell = false;
        void parent.send({ type: 'PRINTED', line: output.lastLine(name) });
      }, TOLD_AFTER_MS);
    });
    return new Promise((resolve) => stream.once('close', resolve));
  });
  let isFull = false;
  child.on('error', () => void end(SPAWN_FAILED));
  child.on('close', async (exitCode, signal) => {
    // The child's close alone doesn't mean that its output has been read, so the texts are taken
    // only after both readers have closed.
    await Promise.all(isRead);
    const isStopped = stopped.signal.aborted;
    if (!isStopped && !hasRun()) return void end(SPAWN_FAILED);
    // Node gives a null exit code when a signal ended the process, which is neither a success nor
    // a failure.
    const byItself = exitCode === null ? 'UNKNOWN' : exitCode === 0 ? 'SUCCEEDED' : 'FAILED';
    void end({
      outcome: isStopped ? 'INTERRUPTED' : byItself,
      value: { ...output.texts(), exitCode, signal, ...(isFull && { refusal: DISK_FULL }) },
      summary: {
        exitCode,
        signal,
        outputLimitReached: output.isOver(),
        stopped: isStopped,
        ...(isFull && { diskFilled: true }),
      },
    });
  });
  awakeLimit(stop, timeoutMs);
  if (scratch)
    watchDisk(scratch, () => {
      isFull = true;
      stop();
    });
}

/** A running command ends the worker by closing; a preparation does when it returns. */
function stop(): void {
  stopped.abort();
  if (state === 'running') command?.kill();
  else if (state !== 'preparing') void end(CANCELLED);
}

/**
 * The first caller decides the result; a later one, such as 'close' after 'error', returns at
 * once. The command is killed before its cage is reset, and a kill that isn't confirmed outweighs
 * every other result, even a failed reset.
 */
async function end(given: CommandRunResult): Promise<void> {
  if (state === 'ending') return;
  state = 'ending';
  let result = given;
  const isGone = command?.kill() ?? true;
  try {
    await prepared?.cage.reset();
  } catch {
    result = unknownResult('TASK_SANDBOX_RESET_FAILED');
  }
  await parent.send({ type: 'RESULT', result: isGone ? result : unknownResult(CLEANUP_UNCONFIRMED) });
  process.exit(0);
}
