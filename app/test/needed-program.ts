import { appendFileSync } from 'node:fs';

const worker = (globalThis as { __vitest_worker__?: { filepath?: string } }).__vitest_worker__;

/** Whether a test's program was found. If not, the run names it and the test's file at its end: see scripts/vitest.mjs. */
export function isThere(program: string, found: boolean): boolean {
  const list = process.env.VARNOLT_MISSING_PROGRAMS;
  if (!found && list) appendFileSync(list, `${program}\t${worker?.filepath}\n`);
  return found;
}
