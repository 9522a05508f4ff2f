// Where copies are being written for the person. The end of the workspace cuts them off, and a hard one leaves the begun
// part there, hidden and perhaps gigabytes large; the next start takes it away, and makes the copies that can be made again.
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile, writeInTheEnd } from '../files/index.ts';
import { isUnfinished, leaveMark, sweepLeftovers } from './media-ffmpeg.ts';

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
  const orders = [...underWay].flatMap(({ folder, order }) => (order ? { folder, ...order } : []));
  writeInTheEnd('[copies] note', () => file.write({ folders, orders }));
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
    if (underWay.delete(one)) note();
  });
}

/** At quit, before the copies are cut off: their record stays as it is, for the next start. */
export function leaveCopies(): void {
  for (const { folder, order } of underWay) if (order) leaveMark(folder);
  underWay.clear();
}

/**
 * Hands on those that can be made again. Without its begun part a folder may be another disk's by now, and one that is
 * away is looked for at the next start. It may also not answer, so nobody waits for it.
 */
export async function clearCutOffCopies(copyOn: (order: OrderedCopy) => Promise<unknown>): Promise<void> {
  const { folders, orders } = file.read();
  const cutOff = listOf(orders).map(recordOf);
  const clear = async (folder: string) => {
    const waiting = cutOff
      .filter((one) => one.folder === folder)
      .map(({ source, path }) => ({ folder, order: { source: textOf(source), path: textOf(path) } }));
    for (const one of waiting) underWay.add(one);
    const names = await readdir(folder).catch(() => undefined);
    if (!names) return;
    for (const one of waiting) underWay.delete(one);
    note();
    sweepLeftovers(folder, names);
    if (names.some(isUnfinished)) await Promise.all(waiting.map(({ order }) => copyOn(order)));
  };
  await Promise.all([...new Set(listOf(folders).map(textOf))].map(clear));
}
