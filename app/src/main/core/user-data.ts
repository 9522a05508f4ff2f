import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The per-user data folder, made when it is missing. Never under ~/.config, which is closed to the agents. */
export function userDataDir(
  env: NodeJS.ProcessEnv = process.env,
  platform: string = process.platform,
): string {
  const folder = env.VARNOLT_USER_DATA || join(platformData(env, platform), 'varnolt');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

function platformData(env: NodeJS.ProcessEnv, platform: string): string {
  const home = env.HOME || homedir();
  if (platform === 'darwin') return join(home, 'Library', 'Application Support');
  return env.XDG_DATA_HOME || join(home, '.local', 'share');
}
