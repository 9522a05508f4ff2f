import { chmodSync, lstatSync, mkdtempSync, readdirSync, realpathSync, rmSync, statfsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { codeOf, isMissing } from '../../shared/errors.ts';
import { isFolder, namesIn } from './look-up.ts';

const KINDS = [
  'run-check',
  'run-copy',
  'command-copy',
  'command-tmp',
  'command-shown',
  'secrets',
  'git-index',
  'pasted',
] as const;
type Kind = (typeof KINDS)[number];

const nameOf = (kinds: readonly Kind[]) =>
  new RegExp(`^varnolt-(?:${kinds.join('|')})-(\\d+)-[A-Za-z0-9]{6}$`);

/** These take whole builds. Many systems keep their temporary folder in memory, and this one on the disk. */
const BULKY: readonly Kind[] = ['run-copy', 'command-copy', 'command-tmp', 'command-shown'];
const ON_DISK = '/var/tmp';
const TMPFS = 0x01021994;

function placeFor(kind: Kind): string {
  const usual = realpathSync(tmpdir());
  const isInMemory = (folder: string) => statfsSync(folder).type === TMPFS;
  const isBetterOnDisk =
    BULKY.includes(kind) && isInMemory(usual) && isFolder(ON_DISK) && !isInMemory(ON_DISK);
  return isBetterOnDisk ? ON_DISK : usual;
}

/** A new private folder. Its name carries our process id, so that a later start can tell that it was left behind. */
export function ownTemp(kind: Kind): string {
  return mkdtempSync(join(placeFor(kind), `varnolt-${kind}-${process.pid}-`));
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
  readonly dirs?: readonly string[];
  readonly kinds?: readonly Kind[];
  readonly isAlive?: (pid: number) => boolean;
}

/** Removes the own folders of processes that have ended, and answers how many. */
export function sweepStaleCopies({
  dirs = [tmpdir(), ON_DISK],
  kinds = KINDS,
  isAlive = answersSignal,
}: SweepOptions = {}): number {
  const own = nameOf(kinds);
  const isStale = (name: string) => {
    const pid = Number(own.exec(name)?.[1]);
    return !Number.isNaN(pid) && pid !== process.pid && !isAlive(pid);
  };
  const folders = [...new Set(dirs)].flatMap((dir) =>
    namesIn(dir)
      .filter(isStale)
      .map((name) => join(dir, name)),
  );
  return folders.filter(isRemoved).length;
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
