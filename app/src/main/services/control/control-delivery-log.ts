// The journal's records as lines in the data folder. The workspace never reads them back.
import { renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { appendLogLine } from '../files/log-line.ts';

const MAX_BYTES = 5 * 1024 * 1024;

let getFolder: (() => string) | undefined;
let folder: string | undefined;

export function configureDeliveryLog(deps: { getUserDataDir(): string }): void {
  getFolder = deps.getUserDataDir;
  folder = undefined;
}

/** False when the line was not written: the person's turn is worth more than a line in a file. */
export function appendDeliveryRecord(record: object): boolean {
  try {
    folder ||= getFolder?.();
    if (!folder) return false;
    const file = join(folder, 'control-delivery-journal.log');
    const line = JSON.stringify(record);
    const size = statSync(file, { throwIfNoEntry: false })?.size;
    if (size !== undefined && size + Buffer.byteLength(line) >= MAX_BYTES)
      renameSync(file, join(folder, 'control-delivery-journal.1.log'));
    appendLogLine(file, line);
    return true;
  } catch {
    return false;
  }
}
