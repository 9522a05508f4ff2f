// A folder on a disk of its own, in memory, which is full whenever a test or a player says so.
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { orElse } from '../src/main/core/attempt.ts';

/** Nothing for whoever may not mount one: then the folder lies on the machine's own. */
export function ownDisk(folder: string, size = '4G') {
  const run = (command: string) => void execFileSync('sh', ['-c', command], { stdio: 'ignore' });
  const resize = (to: string) => `mount -o remount,size=${to} '${folder}'`;
  const used = `$(df --output=used '${folder}' | tail -n 1)`;
  /** For the shell. Whoever writes meanwhile makes the new size too small, and the system refuses it. */
  const toFill = (megabytes = 0) => `until ${resize(`$((${used} + ${megabytes * 1024}))k`)}; do :; done`;
  mkdirSync(folder, { recursive: true });
  const disk = {
    toFill: toFill(),
    /** Leaves so many megabytes. */
    fill: (megabytes = 0) => run(toFill(megabytes)),
    makeRoom: () => run(resize(size)),
    remove: () => run(`umount -l '${folder}'`),
  };
  return orElse(() => {
    run(`mount -t tmpfs -o size=${size} own-disk '${folder}'`);
    return disk;
  }, undefined);
}
