import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** A real agent program may run only where it can reach nothing but this machine. */
export const mayRun = (program: string): boolean =>
  process.env.VARNOLT_LOOPBACK_ONLY === '1' && existsSync(program);

export const quoted = (text: string): string => `'${text.replaceAll("'", `'\\''`)}'`;

/** Puts a shell script into a home, where the workspace looks for the agent's program. */
export function placeProgram(home: string, name: string, script: string): string {
  const folder = join(home, '.local', 'bin');
  mkdirSync(folder, { recursive: true });
  const program = join(folder, name);
  writeFileSync(program, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return program;
}
