// Makes names of a project vanish: a folder between it and the command says of each that it is gone. Unlike a mount,
// no command could take that off.
import { execFile } from 'node:child_process';
import { chmodSync, existsSync, linkSync, mkdirSync, utimesSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { orElse } from '../../../core/attempt.ts';
import { statSync } from '../../../core/safe/patient-fs.ts';
import { ownTemp } from '../../evidence/runs/native-run-check.ts';

let device: Promise<string> | undefined;

async function makeDevice(): Promise<string> {
  const path = join(ownTemp('command-copy'), 'gone');
  await promisify(execFile)('mknod', [path, 'c', '0', '0']);
  return path;
}

/** The sign by which an overlay knows a deleted name. Every hidden name is a hard link to it. */
export async function goneSign(): Promise<string> {
  device ??= makeDevice();
  // A machine that runs for weeks clears its temporary folder.
  if (!existsSync(await device)) device = makeDevice();
  return device;
}

/** Throws when a name could not be hidden. */
export function hide(sign: string, masks: string, project: string, names: ReadonlySet<string>): void {
  const isInHidden = (name: string): boolean => {
    const folder = dirname(name);
    return folder !== '.' && (names.has(folder) || isInHidden(folder));
  };
  const made = new Set<string>();
  for (const name of names) {
    if (isInHidden(name)) continue;
    for (let folder = dirname(name); folder !== '.' && !made.has(folder); folder = dirname(folder))
      made.add(folder);
    mkdirSync(dirname(join(masks, name)), { recursive: true });
    linkSync(sign, join(masks, name));
  }
  for (const folder of [...made, '']) showAs(join(project, folder), join(masks, folder));
}

/** The command sees the permission bits and the time of the uppermost folder. */
export function showAs(shown: string, folder: string): void {
  const stat = orElse(() => statSync(shown), null);
  if (!stat) return;
  chmodSync(folder, stat.mode & 0o777);
  utimesSync(folder, stat.atime, stat.mtime);
}
