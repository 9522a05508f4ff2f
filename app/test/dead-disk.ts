import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, openSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { onTestFinished } from 'vitest';

const FUSE = '/dev/fuse';
const SHARE = 'app/test/doubles/network-share.mjs';

/** A file system that nobody serves: whoever looks at it hangs, as on a network share whose server is gone. */
export function killDisk(folder: string) {
  return mount(folder, () => undefined);
}

/**
 * A network share that holds what is in `source`, and dies after so many answers, or with `die`. `askers` are the processes
 * that have looked at it, and would hang with it.
 */
export async function dyingShare(folder: string, source: string, answers = Number.MAX_SAFE_INTEGER) {
  let server: ChildProcess | undefined;
  const share = mount(folder, (system) => {
    server = spawn(process.execPath, [SHARE, source, String(answers)], {
      stdio: ['ignore', 'pipe', 'inherit', system],
    });
    return () => server?.kill('SIGKILL');
  });
  // Until it serves, the share is as silent as a dead one, and on a busy machine that takes seconds.
  const askers = new Set<number>();
  if (server?.stdout) {
    const lines = createInterface({ input: server.stdout });
    await once(lines, 'line');
    lines.on('line', (line) => askers.add(Number(line)));
  }
  return { ...share, askers, die: () => server?.kill('SIGSTOP'), comeBack: () => server?.kill('SIGCONT') };
}

function mount(folder: string, serve: (system: number) => (() => void) | undefined) {
  const system = openSync(FUSE, 'r+');
  const options = 'fd=3,rootmode=40000,user_id=0,group_id=0';
  const mounted = spawnSync('mount', ['-i', '-t', 'fuse', '-o', options, 'dead-disk', folder], {
    stdio: ['ignore', 'ignore', 'pipe', system],
  });
  if (mounted.status !== 0) throw new Error(`${mounted.stderr}`);
  const end = serve(system);
  let isDead = true;
  /** Whoever hangs is let go, and the folder is as it was before. */
  function revive(): void {
    if (!isDead) return;
    isDead = false;
    end?.();
    // Whoever is let go then finds the folder there again. Without `-c` this would look at the disk, and hang.
    spawnSync('umount', ['-l', '-i', '-c', folder]);
    closeSync(system);
  }
  onTestFinished(revive);
  return { revive };
}

/** Only root may mount, and a container may be denied it. */
export const canKillDisks = (): boolean => {
  try {
    closeSync(openSync(FUSE, 'r+'));
    return process.getuid?.() === 0;
  } catch {
    return false;
  }
};
