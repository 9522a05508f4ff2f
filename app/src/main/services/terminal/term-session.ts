// One shell: its output in batches that wait for the page, and the time for which it counts as busy.
import { orElse } from '../../core/attempt.ts';
import type { TerminalPty } from '../../core/open-pty.ts';

const FLUSH_MS = 8;
/** What the page takes in without missing a frame. */
const BATCH_MAX_CHARS = 65_536;
/** A shell that is this far ahead of the page is paused: the next batch is on its way while one is drawn. */
const AHEAD_MAX_CHARS = 2 * BATCH_MAX_CHARS;
/** A terminal gives no sign that a command is running, so recent activity stands for it. */
const BUSY_MS = 60_000;

interface SessionEvents {
  onOutput(data: string): void;
  onBusyChange(): void;
  onExit(exitCode: number): void;
}

export function createSession(shell: TerminalPty, events: SessionEvents) {
  let buffered = '';
  let undrawn = 0;
  let isClosed = false;
  let flushTimer: NodeJS.Timeout | undefined;
  let busyTimer: NodeJS.Timeout | undefined;
  /** A shell that has died is no error: its exit follows. */
  const ifAlive = (step: () => void) => orElse(step, undefined);

  function flush(): void {
    clearTimeout(flushTimer);
    flushTimer = undefined;
    if (buffered) events.onOutput(buffered);
    buffered = '';
  }

  function markActive(): void {
    if (busyTimer) return void busyTimer.refresh();
    busyTimer = setTimeout(markIdle, BUSY_MS).unref();
    events.onBusyChange();
  }

  function markIdle(): void {
    clearTimeout(busyTimer);
    busyTimer = undefined;
    events.onBusyChange();
  }

  function stopListening(): void {
    isClosed = true;
    buffered = '';
    clearTimeout(flushTimer);
    markIdle();
  }

  shell.onData((chunk) => {
    if (isClosed) return;
    markActive();
    buffered += chunk;
    undrawn += chunk.length;
    if (undrawn > AHEAD_MAX_CHARS) shell.pause();
    if (buffered.length >= BATCH_MAX_CHARS) flush();
    else flushTimer ??= setTimeout(flush, FLUSH_MS).unref();
  });
  const ended = new Promise<void>((resolve) => {
    shell.onExit((exitCode) => {
      flush();
      stopListening();
      events.onExit(exitCode);
      resolve();
    });
  });

  return {
    isBusy: () => busyTimer !== undefined,
    isRunning: () => shell.isRunning(),
    write(data: string): void {
      markActive();
      ifAlive(() => shell.write(data));
    },
    resize: (cols: number, rows: number) => ifAlive(() => shell.resize(cols, rows)),
    noteDrawn(chars: number): void {
      undrawn = Math.max(0, undrawn - chars);
      if (undrawn <= AHEAD_MAX_CHARS / 2) shell.resume();
    },
    /** Drops what is not sent yet. Settles when the shell has ended. */
    close(): Promise<void> {
      stopListening();
      shell.resume();
      ifAlive(shell.hangUp);
      return ended;
    },
  };
}

export type TermSession = ReturnType<typeof createSession>;
