import { setTimeout as sleep } from 'node:timers/promises';
import type { TaskToolResult } from './task-tools.ts';
import { isOvertaken } from './tool-advice.ts';
import { TOOL_WORDS } from './tool-catalog.ts';

/** What ends so soon after the person's message needs no second call. */
const LET_GO_MS = 5000;

/**
 * Claude's program holds the person's message back until a running call answers. So a long command answers when they
 * write, and goes on: the same call takes it up again.
 */
export function createCommandWaits(letGoMs = LET_GO_MS) {
  /** Commands that nobody waits for just now, by their calls. */
  const goingOn = new Map<string, Promise<TaskToolResult>>();
  const waiting = new Set<() => void>();

  return {
    async call(key: string, start: () => Promise<TaskToolResult>): Promise<TaskToolResult> {
      const begun = goingOn.get(key);
      goingOn.delete(key);
      // The person wrote into it, so its changes wait for the same call. They need no second run.
      const made = begun ? begun.then((result) => (isOvertaken(result) ? start() : result)) : start();
      let tell = () => {};
      const written = new Promise<void>((resolve) => {
        tell = resolve;
      });
      waiting.add(tell);
      const ended = await Promise.race([made, written.then(() => sleep(letGoMs, undefined, { ref: false }))]);
      waiting.delete(tell);
      if (ended) return ended;
      goingOn.set(key, made);
      return { ok: false, code: 'TASK_COMMAND_GOES_ON', word: TOOL_WORDS.goesOn };
    },
    /** The person has written into the turn. */
    noteMessage(): void {
      for (const tell of waiting) tell();
    },
  };
}
