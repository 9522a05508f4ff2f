// Whoever runs a script once more need not read the long table that it made the last time, as long as nobody else has
// written in it.
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import type { CopyChange } from './manifest.ts';

const TABLE = /\.(?:csv|tsv|jsonl?|ndjson)$/i;
/** A shorter one is read at one go. */
const LONG = 10_000;
const TABLES = 1_000;

/** By agent window and path: the digest of the text that the window's latest command gave a table that it made. */
const made = new Map<string, string>();
const keyOf = (instanceId: string, path: string) => `${instanceId} ${path}`;

export const isOwnTable = (
  instanceId: string,
  path: string,
  text: string,
  revision: string | null,
): boolean => text.length > LONG && revision !== null && made.get(keyOf(instanceId, path)) === revision;

/** After these changes of a command have reached the project. */
export function noteOwnTables(instanceId: string, changes: readonly CopyChange[]): void {
  for (const { path, operation, beforeRevision, content, movedFrom } of changes) {
    const key = keyOf(instanceId, path);
    const isOwn = operation === 'create_file' ? !movedFrom : made.get(key) === beforeRevision;
    made.delete(key);
    if (!isOwn || content === null || !TABLE.test(path)) continue;
    made.set(key, sha256Hex(content));
    dropOldest(made, TABLES);
  }
}
