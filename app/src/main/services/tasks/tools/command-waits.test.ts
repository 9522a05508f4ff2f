/*
 * Checks that a message from the person frees the agent from a running command, and that the same
 * call then takes the command up again. The first start hangs until the test ends it; a later one
 * passes at once.
 */
import { expect, test, vi } from 'vitest';
import { createCommandWaits } from './command-waits.ts';
import type { TaskToolResult } from './task-tools.ts';

test.each<[string, TaskToolResult, number]>([
  ['its own end', { ok: true, value: 'passed' }, 1],
  ['the changes that the message has held up', { ok: false, code: 'TASK_COMMAND_CONTEXT_CHANGED' }, 2],
])(
  'a long command lets its agent hear the person, and the same call brings %s',
  async (_name, first, starts) => {
    const waits = createCommandWaits(1);
    let end = (_result: TaskToolResult) => {};
    const running = new Promise<TaskToolResult>((resolve) => {
      end = resolve;
    });
    const passed = { ok: true, value: 'passed' };
    const start = vi.fn().mockReturnValueOnce(running).mockResolvedValue(passed);
    const call = waits.call('npm test', start);
    // `call` runs as far as its wait before it returns, so the message already finds it waiting.
    waits.noteMessage();
    expect(await call).toMatchObject({ ok: false, word: expect.stringContaining('same call') });
    const again = waits.call('npm test', start);
    // Ended only after the second call has taken it up. A plain result is passed on, with one
    // start; an overtaken one starts the command again, which makes two.
    end(first);
    expect([await again, start.mock.calls.length]).toEqual([passed, starts]);
  },
);
