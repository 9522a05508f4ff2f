import type { StreamRedactor } from '../../core/safe/index.ts';
import type { ClaudeCore } from './claude-core.ts';
import type { ClaudeEvent, ClaudeProc, ClaudeTurnPayload, ClaudeWin, Frame } from './claude-types.ts';

/** One turn of one window: one child process, from its start until it has closed. */
export interface ClaudeRun {
  readonly core: ClaudeCore;
  readonly event: ClaudeEvent;
  readonly payload: ClaudeTurnPayload;
  readonly id: string;
  readonly iid: string;
  readonly win: ClaudeWin;
  readonly proc: ClaudeProc;
  readonly usedResume: boolean;
  readonly usedReplayFlag: boolean;
  readonly redactor: StreamRedactor;
  readonly guards: Set<NodeJS.Timeout>;
  /** Open tool calls: a long command is silent for good reason. */
  readonly openToolIds: Set<string>;
  /** No more terminals: it has gone out, or the turn was handed to another run. */
  finished: boolean;
  /** The watchdog ended the process after too long a silence. */
  idleTimeout: boolean;
  /** A clean final answer was delivered. */
  clean: boolean;
  /** The process has closed and the queue was told. */
  closed: boolean;
  /** The result that becomes the terminal, while the answer door looks at the answer. */
  result: Frame | undefined;
  judged: boolean;
  sessionId: string;
  gotText: boolean;
  hadTool: boolean;
  openThink: boolean;
  /** Every text sent as `delta`, in order: exactly what the person reads. */
  shown: string;
  stderr: string;
  /** While above 0 the idle watchdog rests: a person or a tool of ours is at work. */
  permHold: number;
  lastUsage: Frame | undefined;
  lastModel: string;
}

export const isCurrent = (run: ClaudeRun): boolean => run.win.proc === run.proc;

/** A safety timer that goes with the process. */
export function armGuard(run: ClaudeRun, delayMs: number, act: () => void): void {
  const timer = setTimeout(() => {
    run.guards.delete(timer);
    act();
  }, delayMs);
  timer.unref();
  run.guards.add(timer);
}
