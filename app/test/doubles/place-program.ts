import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isThere } from '../needed-program.ts';

/** A real agent program may run only where it can reach nothing but this machine, which takes Linux. */
export function mayRun(program: string): boolean {
  if (process.platform !== 'linux') return false;
  const isAlone = process.env.VARNOLT_LOOPBACK_ONLY === '1';
  return (
    isThere('a network of its own (ip, unshare)', isAlone) && isThere(basename(program), existsSync(program))
  );
}

export const quoted = (text: string): string => `'${text.replaceAll("'", `'\\''`)}'`;

/** Puts a shell script into a home, where the workspace looks for the agent's program. */
export function placeProgram(home: string, name: string, script: string): string {
  const folder = join(home, '.local', 'bin');
  mkdirSync(folder, { recursive: true });
  const program = join(folder, name);
  writeFileSync(program, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return program;
}
