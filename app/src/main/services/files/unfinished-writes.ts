// A kill in the middle of an atomic write leaves its temporary file or folder, maybe in the person's project.
// So each one is named in a note before it is made, and the next start removes what the note names.
import { existsSync, openSync, readFileSync, renameSync, rmSync, statSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { textOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { isFolder } from '../../core/look-up.ts';

const NOTE_FILE = 'unfinished-writes';
const TEMPORARY_NAME = /\.[0-9a-f]{12}\.tmp$/;

let note: number | undefined;
/** More than one while several files are published together. */
const underWay = new Set<string>();
let end = 0;

/** At the start, before the first write. Only from here on is a note kept. */
export function clearUnfinishedWrites(dataFolder: string): void {
  const file = join(dataFolder, NOTE_FILE);
  const lines = orElse(() => readFileSync(file, 'utf8').split('\n'), []);
  // The last first: that a name was taken stands below the temporary file.
  for (const line of lines.reverse()) {
    const [path = '', taken = ''] = [orElse(() => JSON.parse(line), '')].flat().map(textOf);
    if (!TEMPORARY_NAME.test(path)) continue;
    attempt('[files] a temporary file stays', () => {
      if (taken && isFolder(path)) {
        // The old one had made way, and the new one had not come.
        if (!existsSync(taken)) return renameSync(path, taken);
      }
      // While the content still waits here, the name that it was to get belongs to an empty file.
      else if (taken && existsSync(path) && statSync(taken, { throwIfNoEntry: false })?.size === 0)
        rmSync(taken);
      rmSync(path, { recursive: true, force: true });
    });
  }
  note = openSync(file, 'w', 0o600);
  end = 0;
}

/** A line for each, and no fsync: it has to outlast the process only. Once nothing is under way, the note begins anew. */
export function noteTemporary(path: string): void {
  if (underWay.size === 0) end = 0;
  underWay.add(path);
  addLine(path);
}

/** An empty file is about to take the name for it, or an old folder is about to leave that name and come here. */
export const noteTakenName = (temporary: string, name: string): void => addLine([temporary, name]);

function addLine(value: unknown): void {
  if (note === undefined) return;
  const place = note;
  end += orElse(() => writeSync(place, `${JSON.stringify(value)}\n`, end), 0);
}

/** The note may go on naming it: no file will bear that name again. */
export const forgetTemporary = (path: string): void => void underWay.delete(path);
