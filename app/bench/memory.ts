import { readdirSync, readFileSync } from 'node:fs';

/** A number from a process's file in /proc; 0 when the process has just ended. */
function numberOf(pid: number, file: string, name: string): number {
  try {
    return Number(
      new RegExp(`^${name}:\\s+(\\d+)`, 'm').exec(readFileSync(`/proc/${pid}/${file}`, 'utf8'))?.[1] ?? 0,
    );
  } catch {
    return 0;
  }
}

/** Megabytes held by all that this process has started, down to the last helper. A page that several share counts once. */
export function memoryOfChildren(): number {
  const all = readdirSync('/proc').map(Number).filter(Boolean);
  const parents = new Map(all.map((pid) => [pid, numberOf(pid, 'status', 'PPid')]));
  const below = (parent: number): number[] =>
    all.filter((pid) => parents.get(pid) === parent).flatMap((pid) => [pid, ...below(pid)]);
  return below(process.pid).reduce((sum, pid) => sum + numberOf(pid, 'smaps_rollup', 'Pss'), 0) / 1024;
}
