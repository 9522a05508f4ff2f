import { type Dirent, lstatSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { chatsRoot } from './places.ts';

const WARN_BYTES = 500 * 1024 * 1024;
const CHECK_EVERY = 50;
const COOLDOWN_MS = 60 * 60 * 1000;

let warnWindow: (bytes: number) => void = () => {};
let limit = WARN_BYTES;
let appends = 0;
let warnedAt = 0;

export function configureSpaceWarning(warn: (bytes: number) => void, warnBytes?: number): void {
  warnWindow = warn;
  limit = warnBytes || WARN_BYTES;
  appends = 0;
  warnedAt = 0;
}

/** After each append, but the folder is measured only now and then. Never makes the append fail. */
export function maybeWarnSpace(): void {
  appends += 1;
  if (appends % CHECK_EVERY !== 1) return;
  const bytes = dirSizeBytes(chatsRoot());
  if (bytes < limit || Date.now() - warnedAt < COOLDOWN_MS) return;
  warnedAt = Date.now();
  try {
    warnWindow(bytes);
  } catch {
    // No window while quitting.
  }
}

function dirSizeBytes(dir: string): number {
  let entries: Dirent[];
  try {
    entries = readdirSync(dir, { withFileTypes: true });
  } catch {
    return 0;
  }
  return entries.reduce((total, entry) => {
    const path = join(dir, entry.name);
    if (entry.isDirectory()) return total + dirSizeBytes(path);
    return total + (entry.isFile() ? sizeOf(path) : 0);
  }, 0);
}

function sizeOf(path: string): number {
  try {
    return lstatSync(path).size;
  } catch {
    return 0;
  }
}
