// What is paid for, or still unsaved when the workspace ends, must not be lost to a full disk: some room for it is kept in the
// data folder.
import { existsSync, mkdirSync, rmSync, statfsSync, statSync, truncateSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { userDataDir } from '../../core/user-data.ts';
import { writeFileAtomic } from '../files/index.ts';
import { MIB } from './media-net.ts';

export const keptFolder = (): string => join(userDataDir(), 'paid-results');

/** Room on the disk that is given up when it is full: a project mostly lies on the same one. */
const ROOM_BYTES = 32 * MIB;
/** What a file takes besides its content. */
const FILE_BYTES = 64 * 1024;
const room = () => join(keptFolder(), 'room');
const sizeOfRoom = () => statSync(room(), { throwIfNoEntry: false })?.size ?? 0;

/** Makes that room ahead of time, of a quarter of the free disk at most. */
export async function keepRoom(): Promise<void> {
  try {
    mkdirSync(keptFolder(), { recursive: true, mode: 0o700 });
    const { bavail, bsize } = statfsSync(keptFolder());
    const bytes = Math.min(ROOM_BYTES, Math.floor((bavail * bsize) / 4));
    // One that was used in part still does.
    if (sizeOfRoom() >= bytes / 2) return;
    await writeFile(room(), Buffer.alloc(bytes));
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
  const writeInRoom = (left: number) => {
    if (left > 0) truncateSync(room(), left);
    else rmSync(room(), { force: true });
    return write();
  };
  // It takes no more than it needs: what is unsaved at the end needs room, too.
  const left = sizeOfRoom() - Buffer.byteLength(content) - FILE_BYTES;
  return orElse(write, '') || orElse(() => writeInRoom(left), '') || orElse(() => writeInRoom(0), '');
}

export const dropKept = (path: string): void => orElse(() => rmSync(path, { force: true }), undefined);
