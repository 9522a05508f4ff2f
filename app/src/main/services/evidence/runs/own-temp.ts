import { lstatSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { codeOf, isMissing } from '../../../../shared/errors.ts';
import { namesIn } from '../../../core/look-up.ts';

const KINDS = ['run-check', 'run-copy', 'command-copy', 'command-tmp', 'task-mcp'] as const;
const OWN_NAME = new RegExp(`^varnolt-(?:${KINDS.join('|')})-(\\d+)-[A-Za-z0-9]{6}$`);

/** A new private folder. Its name carries our process id, so that a later start can tell that it was left behind. */
export function ownTemp(kind: (typeof KINDS)[number]): string {
  return mkdtempSync(join(realpathSync(tmpdir()), `varnolt-${kind}-${process.pid}-`));
}

/** Never fails: what stays is swept at a later start. */
export async function removeFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true }).catch(() => undefined);
}

interface SweepOptions {
  readonly dir?: string;
  readonly isAlive?: (pid: number) => boolean;
}

/** Removes the own folders of processes that have ended, and answers how many. */
export function sweepStaleCopies({ dir = tmpdir(), isAlive = answersSignal }: SweepOptions = {}): number {
  return namesIn(dir).filter((name) => {
    const pid = Number(OWN_NAME.exec(name)?.[1]);
    return !Number.isNaN(pid) && pid !== process.pid && !isAlive(pid) && isRemoved(join(dir, name));
  }).length;
}

export function answersSignal(pid: number): boolean {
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
