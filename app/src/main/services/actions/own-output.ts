// Whoever runs a script once more need not read the long table that it made the last time, nor be asked about its chart,
// as long as nobody else has changed them.
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import type { CopyChange } from './manifest.ts';

const TABLE = /\.(?:csv|tsv|jsonl?|ndjson)$/i;
/** A shorter one is read at one go. */
const LONG = 10_000;
const FILES = 1_000;

/** By agent window and path: the digest of what the window's latest command gave a table or a picture that it made. */
const made = new Map<string, string>();
const keyOf = (instanceId: string, path: string) => `${instanceId} ${path}`;

const isOwn = (instanceId: string, path: string, revision: string | null): boolean =>
  revision !== null && made.get(keyOf(instanceId, path)) === revision;

export const isOwnTable = (
  instanceId: string,
  path: string,
  text: string,
  revision: string | null,
): boolean => text.length > LONG && isOwn(instanceId, path, revision);

/** Nobody has judged the new bytes, so the old picture or long table of the person is kept. */
export const replacesPicture = (
  instanceId: string,
  { path, operation, beforeRevision, made: file }: CopyChange,
): boolean => file !== undefined && operation === 'edit_file' && !isOwn(instanceId, path, beforeRevision);

/** After these changes of a command have reached the project. */
export function noteOwnOutput(instanceId: string, changes: readonly CopyChange[]): void {
  for (const { path, operation, beforeRevision, content, movedFrom, made: file } of changes) {
    // After the person's yes a picture is the script's. A table that a script only adds to stays theirs.
    const isDrawn = file !== undefined && !file.lines;
    const isNew =
      operation === 'create_file' ? !movedFrom : isDrawn || isOwn(instanceId, path, beforeRevision);
    made.delete(keyOf(instanceId, path));
    if (!isNew || content === null || !(file || TABLE.test(path))) continue;
    made.set(keyOf(instanceId, path), file?.hash ?? sha256Hex(content));
    dropOldest(made, FILES);
  }
}
