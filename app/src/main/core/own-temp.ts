import { chmodSync, lstatSync, mkdtempSync, readdirSync, realpathSync, rmSync } from 'node:fs';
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

const WHOLE = { recursive: true, force: true } as const;

/** Whether a path lies in such a folder, of whatever process. */
export const isOwnTemp = (path: string): boolean => path.split('/').some((name) => nameOf(KINDS).test(name));

/** Never fails: what stays is swept at a later start. */
export async function removeFolder(folder: string): Promise<void> {
  await rm(folder, WHOLE)
    .catch(() => {
      openToOwner(folder);
      return rm(folder, WHOLE);
    })
    .catch(() => undefined);
}

/** A command may leave a folder that nobody may open. */
function openToOwner(folder: string): void {
  if (lstatSync(folder).isDirectory()) chmodSync(folder, 0o700);
  for (const entry of readdirSync(folder, { withFileTypes: true }))
    if (entry.isDirectory()) openToOwner(join(folder, entry.name));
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
    try {
      rmSync(folder, WHOLE);
    } catch {
      openToOwner(folder);
      rmSync(folder, WHOLE);
    }
    return lstatSync(folder, { throwIfNoEntry: false }) === undefined;
  } catch (error) {
    return isMissing(error);
  }
}
