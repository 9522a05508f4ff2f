// What a job file says of its run. A mark that a full disk refuses lies in the data folder until the file holds it:
// else the next start would offer an order again that has ended, or not know that it is paid for.
import { createHash } from 'node:crypto';
import { constants } from 'node:fs';
import { basename, join } from 'node:path';
import { parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { isSecretFile } from '../../core/safe/index.ts';
import { closeSync, fstatSync, openSync, readFileSync } from '../../core/safe/patient-fs.ts';
import { writeDenyReason } from '../files/index.ts';
import { keepTrying } from './keep-trying.ts';
import { dropKept, keptFolder, writeKept } from './kept-room.ts';
import { listFiles } from './media-files.ts';
import { isProjectThere, studioOf } from './media-home.ts';
import { readJson, writeJson } from './media-util.ts';

/** Marks and indents make a file larger than the agent may write it. */
const MARKED_MAX_BYTES = 1024 * 1024;

export type JobFields = Readonly<Record<string, unknown>>;

/** Neither a link, a pipe nor a file's second name: with the folder judged, that is all of the belt. */
export function readJobFile(path: string, maxBytes = MARKED_MAX_BYTES): JobFields | undefined {
  if (isSecretFile(basename(path))) return undefined;
  return orElse(() => {
    const fd = openSync(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK);
    try {
      const facts = fstatSync(fd);
      const fits = facts.isFile() && facts.nlink === 1 && facts.size <= maxBytes;
      return fits ? parseRecord(readFileSync(fd, 'utf8')) : undefined;
    } finally {
      closeSync(fd);
    }
  }, undefined);
}

/** Lays the fields over the file as it is now, and tells whether they are on disk. A broken file stays the agent's. */
export function mark(jobPath: string, fields: JobFields): boolean {
  const now = writeDenyReason(jobPath) ? undefined : readJobFile(jobPath);
  if (!now) return false;
  return orElse(() => {
    writeJson(jobPath, { ...now, ...fields });
    return true;
  }, false);
}

/** What job files can't say yet, by their paths. */
const owed = new Map<string, JobFields>();
export const isMarkOwed = (jobPath: string): boolean => owed.has(jobPath);

/** Marks the file as soon as it can be written, be it after the next start. */
export function markInTheEnd(jobPath: string, fields: JobFields): void {
  const before = owed.get(jobPath);
  if (!before && mark(jobPath, fields)) return;
  const all = { ...before, ...fields };
  owed.set(jobPath, all);
  const name = `${createHash('sha256').update(jobPath).digest('hex')}.mark`;
  writeKept(name, JSON.stringify({ job: jobPath, fields: all }));
  if (before) return;
  const isMarked = () =>
    mark(jobPath, owed.get(jobPath) ?? {}) || (isProjectThere(studioOf(jobPath)) && !readJobFile(jobPath));
  void keepTrying(isMarked).then(() => {
    owed.delete(jobPath);
    dropKept(join(keptFolder(), name));
  });
}

/** At the start: what the workspace could not write before it ended. */
export function markWhatIsOwed(): void {
  for (const { path } of listFiles(keptFolder(), /\.mark$/)) {
    const { job, fields } = recordOf(readJson(path, {}));
    markInTheEnd(textOf(job), recordOf(fields));
    if (!isMarkOwed(textOf(job))) dropKept(path);
  }
}
