// What is paid for, or still unsaved when the workspace ends, must not be lost to a full disk: some room for it is kept in the
// data folder.
import { existsSync, mkdirSync, rmSync, statfsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { userDataDir } from '../../core/user-data.ts';
import { writeFileAtomic } from '../files/index.ts';
import { MIB } from './media-net.ts';

export const keptFolder = (): string => join(userDataDir(), 'paid-results');

/** Room on the disk that is given up when it is full: a project mostly lies on the same one. */
const ROOM_BYTES = 32 * MIB;
const room = () => join(keptFolder(), 'room');

/** Makes that room ahead of time, as long as the disk has plenty. */
export async function keepRoom(): Promise<void> {
  try {
    mkdirSync(keptFolder(), { recursive: true, mode: 0o700 });
    const { bavail, bsize } = statfsSync(keptFolder());
    if (existsSync(room()) || bavail * bsize < 4 * ROOM_BYTES) return;
    await writeFile(room(), Buffer.alloc(ROOM_BYTES));
  } catch {
    rmSync(room(), { force: true });
  }
}

/** At the end of the workspace: what it holds in memory has no later chance. */
export function giveUpRoom(): void {
  if (!existsSync(room())) return;
  const { bavail, bsize } = statfsSync(keptFolder());
  if (bavail * bsize < ROOM_BYTES) rmSync(room());
}

/** Writes a file of that folder, and answers its path, if there is room. */
export function writeKept(name: string, content: Uint8Array | string): string {
  const path = join(keptFolder(), name);
  const write = () => {
    mkdirSync(keptFolder(), { recursive: true, mode: 0o700 });
    writeFileAtomic(path, content);
    return path;
  };
  const writeInRoom = () => {
    rmSync(room(), { force: true });
    return write();
  };
  return orElse(write, '') || orElse(writeInRoom, '');
}

export const dropKept = (path: string): void => orElse(() => rmSync(path, { force: true }), undefined);
