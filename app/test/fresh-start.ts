// Where test files take turns in one process, each gets modules of its own and leaves the process as it found it.
import type { ChildProcess } from 'node:child_process';
import { subscribe, unsubscribe } from 'node:diagnostics_channel';
import { once } from 'node:events';
import { afterAll, vi } from 'vitest';

vi.resetModules();
const env = { ...process.env };
const children: ChildProcess[] = [];
const noteChild = (message: unknown) => children.push((message as { process: ChildProcess }).process);
subscribe('child_process', noteChild);

/** The bundler's helper belongs to its package, which stays loaded. */
const isLeft = ({ pid, exitCode, signalCode, spawnfile }: ChildProcess) =>
  pid !== undefined && exitCode === null && signalCode === null && !spawnfile.endsWith('esbuild');

afterAll(async () => {
  vi.useRealTimers();
  unsubscribe('child_process', noteChild);
  // What the end of a program sets off must not happen in the next file's folders.
  const left = children.filter((child) => isLeft(child) && child.kill('SIGKILL'));
  await Promise.all(left.map((child) => once(child, 'exit')));
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  for (const name of Object.keys(process.env)) if (!(name in env)) delete process.env[name];
  Object.assign(process.env, env);
});
