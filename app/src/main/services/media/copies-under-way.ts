// Where copies are being written for the person. A hard end of the workspace leaves the begun part there, hidden and
// perhaps gigabytes large; the next start takes it away, and makes the copies that can be made again.
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile } from '../files/index.ts';
import { sweepLeftovers } from './media-ffmpeg.ts';

const file = recordFile(() => join(userDataDir(), 'copies-under-way.json'), {
  damaged: 'replace',
  mode: 0o600,
});

/** A file of a studio, and the path that the person chose for its copy. */
export interface OrderedCopy {
  readonly source: string;
  readonly path: string;
}

const underWay = new Set<{ readonly folder: string; readonly order?: OrderedCopy | undefined }>();

function note(): void {
  const folders = [...underWay].map(({ folder }) => folder);
  const orders = [...underWay].flatMap(({ order }) => order ?? []);
  attempt('[copies] note', () => file.write({ folders, orders }));
}

/** With its `order` the next start can make it again. */
export async function copyInto<Answer>(
  folder: string,
  copy: () => Promise<Answer>,
  order?: OrderedCopy,
): Promise<Answer> {
  const one = { folder, order };
  underWay.add(one);
  note();
  return copy().finally(() => {
    underWay.delete(one);
    note();
  });
}

/** Gives those that can be made again. The folder may lie on a disk that no longer answers, so nobody waits for it. */
export async function clearCutOffCopies(): Promise<OrderedCopy[]> {
  const { folders, orders } = file.read();
  const left = new Set(listOf(folders).map(textOf));
  if (left.size > 0) note();
  for (const folder of left) sweepLeftovers(folder, await readdir(folder).catch(() => []));
  return listOf(orders)
    .map(recordOf)
    .map(({ source, path }) => ({ source: textOf(source), path: textOf(path) }));
}
