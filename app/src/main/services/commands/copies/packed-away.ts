import { join } from 'node:path';
import { readStepRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { disk, isThere } from '../../../core/safe/index.ts';
import { isUnfit } from '../../evidence/runs/native-run-check.ts';
import { isData, isDatabase, MADE_MAX_BYTES } from '../../files/index.ts';
import type { Layer } from './open-project.ts';

const PACKED = /\.(?:7z|br|bz2|feather|gz|lz4|parquet|rar|tar|tgz|xz|zip|zst)$/i;
const sizeOf = (path: string) => disk().stat(path)?.size ?? 0;

/**
 * "Pack the old years, and take them out of the table": of the new files those that no command can bring, and that may hold
 * all that a table has lost.
 */
export async function packedAway(
  { line, view: { project, changes } }: Layer,
  written: readonly string[],
  made: readonly string[],
): Promise<string[]> {
  const hasShrunk = (file: string) =>
    (isData(file) || isDatabase(file)) && sizeOf(join(changes, file)) < sizeOf(join(project, file));
  if (readStepRunSignals(line).runClass !== 'NONE' || !written.some(hasShrunk)) return [];
  const packed: string[] = [];
  for (const file of made) {
    const path = join(changes, file);
    if (!(PACKED.test(file) || isData(file)) || isThere(join(project, file))) continue;
    if (sizeOf(path) > MADE_MAX_BYTES || (await isUnfit(path))) packed.push(file);
  }
  return packed;
}
