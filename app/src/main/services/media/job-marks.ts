// What a job file says of its run. A mark that a full disk refuses lies in the data folder until the file holds it:
// else the next start would offer an order again that has ended, or not know that it is paid for.
import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { lookAtFolder } from '../../core/folder-looks.ts';
import { isSecretFile } from '../../core/safe/index.ts';
import { closeSync, fstatSync, openSync, readFileSync } from '../../core/safe/patient-fs.ts';
import { inNewPlace, writeDenyReason } from '../files/index.ts';
import { keepTrying } from './keep-trying.ts';
import { dropKept, keptFolder, writeKept } from './kept-room.ts';
import { listFiles } from './media-files.ts';
import { isProjectThere, studioOf } from './media-home.ts';
import { readJson, writeJson } from './media-util.ts';

/** Marks and indents make a file larger than the agent may write it. A mask that the person painted has up to 8 MB. */
const MARKED_MAX_BYTES = 10 * 1024 * 1024;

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

/** What a job file can't say yet. Its note lies in the data folder. */
interface OwedMark {
  job: string;
  fields: JobFields;
  readonly note: string;
}

const owed = new Set<OwedMark>();
const owedTo = (jobPath: string) => [...owed].find(({ job }) => job === jobPath);
export const isMarkOwed = (jobPath: string): boolean => owedTo(jobPath) !== undefined;

/** The job with what its file can't say yet. */
export const jobWithMarks = (jobPath: string): JobFields => ({
  ...readJobFile(jobPath),
  ...owedTo(jobPath)?.fields,
});

const keep = ({ note, ...mark }: OwedMark): unknown => writeKept(note, JSON.stringify(mark));

/** Marks the file as soon as it can be written, be it after the next start. */
export function markInTheEnd(job: string, fields: JobFields): void {
  const before = owedTo(job);
  if (!before && mark(job, fields)) return;
  const owing = before ?? { job, fields, note: `${randomUUID()}.mark` };
  owing.fields = { ...owing.fields, ...fields };
  keep(owing);
  if (!before) owe(owing);
}

function owe(owing: OwedMark): void {
  owed.add(owing);
  void keepTrying(async () => {
    // The disk of a project that is off is looked at by nobody else.
    await lookAtFolder(dirname(owing.job));
    const { job, fields, note } = owing;
    if (!mark(job, fields) && (!isProjectThere(studioOf(job)) || readJobFile(job))) return false;
    dropKept(join(keptFolder(), note));
    return owed.delete(owing);
  });
}

/** At the start: what the workspace could not write before it ended. */
export function markWhatIsOwed(): void {
  for (const { path } of listFiles(keptFolder(), /\.mark$/)) {
    const { job, fields } = recordOf(readJson(path, {}));
    owe({ job: textOf(job), fields: recordOf(fields), note: basename(path) });
  }
}

/** The person has found the project's folder in another place, such as a disk with more room. */
export function followMarks(from: string, to: string): void {
  for (const owing of owed) keep(Object.assign(owing, inNewPlace(owing, from, to)));
}
