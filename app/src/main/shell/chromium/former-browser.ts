import { readFileSync, realpathSync } from 'node:fs';
import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { orElse } from '../../core/attempt.ts';
import { namesIn } from '../../core/look-up.ts';

const LOOK_MS = 50;
/** `npm start` keeps the name of its own script. */
const STARTED_BY = ['main.mjs', 'start.mjs'];

/** Another copy has the data folder, out of this one's reach. */
export class OpenElsewhere extends Error {}

/**
 * After a crash the browser outlives the workspace for a moment, in which it writes down what its page has stored.
 * A browser started meanwhile hands its window over to the dying one and ends. So what is left over gets its moment,
 * then it is ended. A workspace of another user or in another network (`sudo`, some VPNs) doesn't show in `takeFolder`:
 * its browser is in use.
 */
export async function formerBrowserGone(profile: string, limitMs = 5_000): Promise<void> {
  const end = performance.now() + limitMs;
  for (let left = browsersOn(profile); left.length > 0; left = browsersOn(profile)) {
    if (left.some(isInUse)) throw new OpenElsewhere();
    if (performance.now() > end) return left.forEach(kill);
    await wait(LOOK_MS);
  }
}

function browsersOn(profile: string): number[] {
  const folder = realFolder(profile);
  const processes = namesIn('/proc').filter((name) => /^\d+$/.test(name));
  return processes.filter((pid) => realFolder(profileOf(commandOf(pid))) === folder).map(Number);
}

/** Once a workspace has died, its browser has another parent. */
function isInUse(browser: number): boolean {
  const parent = /^PPid:\t(\d+)$/m.exec(
    orElse(() => readFileSync(`/proc/${browser}/status`, 'utf8'), ''),
  )?.[1];
  return parent !== undefined && commandOf(parent).some((word) => STARTED_BY.includes(basename(word)));
}

const OPTION = '--user-data-dir=';
const profileOf = (command: readonly string[]): string | undefined =>
  command.find((argument) => argument.startsWith(OPTION))?.slice(OPTION.length);

/** The start before may have reached the same folder by a link. */
function realFolder(path: string | undefined): string | undefined {
  try {
    return path && realpathSync(path);
  } catch {
    return path;
  }
}

function commandOf(pid: string): string[] {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0');
  } catch {
    return [];
  }
}

function kill(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has just ended by itself.
  }
}
