// Where copies are being written for the person. A hard end of the workspace leaves the begun part there, hidden and
// perhaps gigabytes large; the next start takes it away.
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { listOf, textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile } from '../files/index.ts';
import { sweepLeftovers } from './media-ffmpeg.ts';

const file = recordFile(() => join(userDataDir(), 'copies-under-way.json'), {
  damaged: 'replace',
  mode: 0o600,
});
const folders: string[] = [];
const note = () => attempt('[copies] note', () => file.write({ folders }));

export async function copyInto<Answer>(folder: string, copy: () => Promise<Answer>): Promise<Answer> {
  folders.push(folder);
  note();
  return copy().finally(() => {
    folders.splice(folders.indexOf(folder), 1);
    note();
  });
}

/** The folder may lie on a disk that no longer answers, so nobody waits for it. */
export async function clearCutOffCopies(): Promise<void> {
  const left = new Set(listOf(file.read().folders).map(textOf));
  if (left.size > 0) note();
  for (const folder of left) sweepLeftovers(folder, await readdir(folder).catch(() => []));
}
