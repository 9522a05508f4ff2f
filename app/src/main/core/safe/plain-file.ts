import { constants } from 'node:fs';
import { closeSync, fchmodSync, fstatSync, openSync, readFileSync } from './patient-fs.ts';

const { O_RDONLY, O_NOFOLLOW, O_NONBLOCK } = constants;

/**
 * Reads a file that an agent may have put in its place. A link would lead the workspace, which no cage holds, to the
 * person's keys; a named pipe would hold it for good.
 */
export const readPlainFile = (file: string): Buffer => withPlainFile(file, (fd) => readFileSync(fd));

/** Closes such a file to other users, and never another one in its stead. */
export const closePlainFile = (file: string): void => withPlainFile(file, (fd) => fchmodSync(fd, 0o600));

function withPlainFile<Answer>(file: string, work: (fd: number) => Answer): Answer {
  const fd = openSync(file, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  try {
    if (!fstatSync(fd).isFile()) throw new Error(`Not a plain file: ${file}`);
    return work(fd);
  } finally {
    closeSync(fd);
  }
}
