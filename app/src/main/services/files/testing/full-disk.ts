import { existsSync } from 'node:fs';
import { onTestFinished } from 'vitest';
import { isWithin } from '../../../core/safe/index.ts';
import { callHere, callWith } from '../../../core/safe/patient-fs.ts';

/**
 * Until the test ends, the disk of this folder, or of this file alone, takes nothing new any more, for this reason.
 * With `room`, a file of that disk, only until that one is given up.
 */
export function fillDisk(folder: string, code = 'ENOSPC', room?: string): void {
  callWith((name, given) => {
    const isNew = name === 'mkdirSync' || (name === 'openSync' && given[1] === 'wx');
    const path = String(given[0]);
    const isHere = isWithin(path, folder) || path.startsWith(`${folder}.`);
    const isFree = room !== undefined && !existsSync(room);
    if (!isNew || existsSync(path) || !isHere || isFree) return callHere(name, given);
    throw Object.assign(new Error(`${code}: not made, open '${path}'`), { code });
  });
  onTestFinished(() => callWith(callHere));
}
