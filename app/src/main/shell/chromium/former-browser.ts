import { readFileSync, realpathSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { namesIn } from '../../core/look-up.ts';

const LOOK_MS = 50;

/**
 * After a crash the browser outlives the workspace for a moment, in which it writes down what its page has stored.
 * A browser started meanwhile hands its window over to the dying one and ends. The data folder is ours alone, so
 * whatever still runs on its profile is left over: it gets its moment, then it is ended.
 */
export async function formerBrowserGone(profile: string, limitMs = 5_000): Promise<void> {
  const end = performance.now() + limitMs;
  for (let left = browsersOn(profile); left.length > 0; left = browsersOn(profile)) {
    if (performance.now() > end) return left.forEach(kill);
    await wait(LOOK_MS);
  }
}

function browsersOn(profile: string): number[] {
  const folder = realFolder(profile);
  const processes = namesIn('/proc').filter((name) => /^\d+$/.test(name));
  return processes.filter((pid) => realFolder(profileOf(commandOf(pid))) === folder).map(Number);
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
