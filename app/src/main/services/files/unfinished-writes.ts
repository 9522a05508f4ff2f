// A kill in the middle of an atomic write leaves its temporary file, maybe in the person's project.
// So each one is named in a note before it is made, and the next start removes what the note names.
import { openSync, readFileSync, rmSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { listOf, textOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';

const NOTE_FILE = 'unfinished-writes';
const TEMPORARY_NAME = /\.[0-9a-f]{12}\.tmp$/;

let note: number | undefined;
/** More than one while a write records its receipt. */
const underWay = new Set<string>();

/** At the start, before the first write. Only from here on is a note kept. */
export function clearUnfinishedWrites(dataFolder: string): void {
  const file = join(dataFolder, NOTE_FILE);
  const named = orElse(() => JSON.parse(readFileSync(file, 'utf8').split('\n')[0] ?? ''), []);
  for (const path of listOf(named).map((entry) => textOf(entry))) {
    if (TEMPORARY_NAME.test(path))
      attempt('[files] a temporary file stays', () => rmSync(path, { force: true }));
  }
  note = openSync(file, 'w', 0o600);
}

/** One write over the note's first line, and no fsync: it has to outlast the process only. */
export function noteTemporary(path: string): void {
  underWay.add(path);
  orElse(() => note !== undefined && writeSync(note, `${JSON.stringify([...underWay])}\n`, 0), false);
}

/** The note may go on naming it: no file will bear that name again. */
export const forgetTemporary = (path: string): void => void underWay.delete(path);
