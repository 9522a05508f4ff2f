/*
 * Checks, without starting a process, that a signal sent too early is delivered once the program's
 * number has arrived. An emitter plays the stream that tells it.
 */
import type { ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import { signalProgramInside } from './polite-signal.ts';

test('a signal sent before the program is known reaches it once, in however many pieces it is told', () => {
  const sent = vi.spyOn(process, 'kill').mockReturnValue(true);
  const told = new EventEmitter();
  const cage = { stdio: [null, null, null, told], exitCode: null, signalCode: null, kill: () => true };
  // A single 'pipe' becomes three streams, so the added one is number 3, where the emitter stands.
  const child = signalProgramInside(() => cage as unknown as ChildProcess, [], [], 'pipe');
  child.kill();
  // No process has such a number.
  for (const piece of ['{ "child-pid": 99999', '99999, "net', '": 1', ' }\n']) told.emit('data', piece);
  expect(sent.mock.calls.map(([pid]) => pid)).toEqual([9_999_999_999]);
  sent.mockRestore();
});
