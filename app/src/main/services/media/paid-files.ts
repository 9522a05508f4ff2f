// A paid result that its project doesn't take yet lies in the data folder meanwhile. Whatever ends the workspace,
// the next start brings it home.
import { randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { userDataDir } from '../../core/user-data.ts';
import { writeDenyReason, writeFileAtomic } from '../files/index.ts';
import { keepTrying } from './keep-trying.ts';
import { listFiles, saveFile } from './media-files.ts';
import { changeIndex, entryOf } from './media-index.ts';
import { addResult } from './media-job-files.ts';
import { readJson, writeJson } from './media-util.ts';

export interface PaidFile {
  /** Where it belongs in the library. */
  readonly file: string;
  readonly bytes: Uint8Array | string;
  readonly index: string;
  /** What that index says then, of this file or of another. */
  readonly entry: object;
  readonly entryName?: string;
}

const folder = () => join(userDataDir(), 'paid-results');
const bytesOf = (note: string) => note.replace(/json$/, 'bin');

/** Answers its note; the empty text when there is no room here either. */
export function storePaid({ bytes, ...paid }: PaidFile, job: string): string {
  const note = join(folder(), `${randomUUID()}.json`);
  try {
    mkdirSync(folder(), { recursive: true, mode: 0o700 });
    writeFileAtomic(bytesOf(note), bytes);
    writeJson(note, { ...paid, job });
    return note;
  } catch {
    dropPaid(note);
    return '';
  }
}

export function dropPaid(note: string): void {
  for (const path of [note, bytesOf(note)]) orElse(() => rmSync(path, { force: true }), undefined);
}

function bringHome(note: string): boolean {
  const { file, index, entry, entryName, job } = recordOf(readJson(note, {}));
  const [path, name] = [textOf(file), basename(textOf(file))];
  if (writeDenyReason(path) || !saveFile(path, readFileSync(bytesOf(note)))) return false;
  changeIndex<object>(textOf(index), (known) => {
    const described = textOf(entryName) || name;
    known.items[described] = { ...entryOf(known, described), ...recordOf(entry) };
  });
  if (job) addResult(textOf(job), name);
  dropPaid(note);
  return true;
}

/** Each as soon as its project is on and has room. */
export function bringPaidHome(): void {
  for (const { path } of listFiles(folder(), /\.json$/))
    void keepTrying(() => orElse(() => bringHome(path), false));
}
