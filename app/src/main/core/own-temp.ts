import { lstatSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { codeOf, isMissing } from '../../shared/errors.ts';
import { namesIn } from './look-up.ts';

const KINDS = ['run-check', 'run-copy', 'command-copy', 'command-tmp', 'secrets'] as const;
type Kind = (typeof KINDS)[number];

const nameOf = (kinds: readonly Kind[]) =>
  new RegExp(`^varnolt-(?:${kinds.join('|')})-(\\d+)-[A-Za-z0-9]{6}$`);

/** A new private folder. Its name carries our process id, so that a later start can tell that it was left behind. */
export function ownTemp(kind: Kind): string {
  return mkdtempSync(join(realpathSync(tmpdir()), `varnolt-${kind}-${process.pid}-`));
}

/** Whether a path lies in such a folder, of whatever process. */
export const isOwnTemp = (path: string): boolean => path.split('/').some((name) => nameOf(KINDS).test(name));

/** Never fails: what stays is swept at a later start. */
export async function removeFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true }).catch(() => undefined);
}

interface SweepOptions {
  readonly dir?: string;
  readonly kinds?: readonly Kind[];
  readonly isAlive?: (pid: number) => boolean;
}

/** Removes the own folders of processes that have ended, and answers how many. */
export function sweepStaleCopies({
  dir = tmpdir(),
  kinds = KINDS,
  isAlive = answersSignal,
}: SweepOptions = {}): number {
  const own = nameOf(kinds);
  return namesIn(dir).filter((name) => {
    const pid = Number(own.exec(name)?.[1]);
    return !Number.isNaN(pid) && pid !== process.pid && !isAlive(pid) && isRemoved(join(dir, name));
  }).length;
}

function answersSignal(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return codeOf(error) === 'EPERM';
  }
}

function isRemoved(folder: string): boolean {
  try {
    rmSync(folder, { recursive: true, force: true });
    return lstatSync(folder, { throwIfNoEntry: false }) === undefined;
  } catch (error) {
    return isMissing(error);
  }
}
