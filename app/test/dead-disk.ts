import { spawnSync } from 'node:child_process';
import { closeSync, openSync } from 'node:fs';
import { onTestFinished } from 'vitest';

const FUSE = '/dev/fuse';

/** A file system that nobody serves: whoever looks at it hangs, as on a network share whose server is gone. */
export function killDisk(folder: string) {
  const server = openSync(FUSE, 'r+');
  const options = 'fd=3,rootmode=40000,user_id=0,group_id=0';
  const mounted = spawnSync('mount', ['-i', '-t', 'fuse', '-o', options, 'dead-disk', folder], {
    stdio: ['ignore', 'ignore', 'pipe', server],
  });
  if (mounted.status !== 0) throw new Error(`${mounted.stderr}`);
  let isDead = true;
  /** Whoever hangs is let go, and the folder is as it was before. */
  function revive(): void {
    if (!isDead) return;
    isDead = false;
    closeSync(server);
    spawnSync('umount', ['-l', folder]);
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
