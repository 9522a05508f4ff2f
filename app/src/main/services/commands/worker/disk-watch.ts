import { statfsSync } from 'node:fs';

const LOOK_MS = 200;
const GIB = 1024 ** 3;

export const DISK_FULL = {
  at: 'command',
  rule: 'The command was stopped because it had nearly filled the disk, and nothing of it reached the project. What it wrote is gone. Make it write less, or tell the user how much free space it needs.',
};

const freeBytes = (folder: string): number => {
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize;
};

/** A command that fills the disk would take the person's own programs down with it. */
export function watchDisk(folder: string, onFull: () => void): void {
  const least = Math.min(GIB, freeBytes(folder) / 2);
  const timer = setInterval(() => {
    if (freeBytes(folder) >= least) return;
    clearInterval(timer);
    onFull();
  }, LOOK_MS);
}
