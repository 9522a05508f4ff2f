import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The per-user data folder, made when it is missing. Never under ~/.config, which is closed to the agents. */
export function userDataDir(): string {
  const folder = process.env.VARNOLT_USER_DATA || join(platformData(), 'varnolt');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

function platformData(): string {
  const home = process.env.HOME || homedir();
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support');
  return process.env.XDG_DATA_HOME || join(home, '.local', 'share');
}
