// Files that grow by lines. A full disk or a crash may cut the last one off.
import { appendFileSync, closeSync, fstatSync, openSync, readSync } from 'node:fs';
import { isMissing } from '../../../shared/errors.ts';

const LINE_FEED = 0x0a;

/** For a log on which nothing depends. Behind a line that was cut off it begins a new one, else both would be lost. */
export function appendLogLine(file: string, line: string, mode = 0o600): void {
  appendFileSync(file, `${endOf(file).whole ? '' : '\n'}${line}\n`, { mode });
}

/** The file's size, and whether its last line has its end. */
export function endOf(path: string): { size: number; whole: boolean } {
  let fd: number;
  try {
    fd = openSync(path, 'r');
  } catch (error) {
    if (isMissing(error)) return { size: 0, whole: true };
    throw error;
  }
  try {
    const { size } = fstatSync(fd);
    if (size === 0) return { size, whole: true };
    const last = Buffer.alloc(1);
    readSync(fd, last, 0, 1, size - 1);
    return { size, whole: last[0] === LINE_FEED };
  } finally {
    closeSync(fd);
  }
}
