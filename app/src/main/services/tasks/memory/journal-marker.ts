// The crash marker: it stands beside the journal while an append is under way, and says what that append will do.
import { lstatSync, readFileSync, type Stats } from 'node:fs';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { isDigest } from '../../../../control-core/records/digests.ts';
import { parseExactJson } from '../../../../control-core/records/exact-json.ts';
import { codeOf } from '../../../../shared/errors.ts';
import { orElse } from '../../../core/attempt.ts';
import { fail, record } from '../contract/task-contract.ts';

export const MAX_JOURNAL_BYTES = 64 * 1024 * 1024;
const LIMITS = { maxBytes: 4096, maxDepth: 2 };

export interface PendingMarker {
  readonly sequence: number;
  readonly previousHash: string;
  readonly hash: string;
  readonly beforeBytes: number;
  readonly afterBytes: number;
  readonly writerPid: number;
}

/** Where the journal ends. */
export interface JournalEnd {
  readonly sequence: number;
  readonly previousHash: string;
  readonly hash: string;
  readonly bytes: number;
}

/** Markers whose append is under way in this process. */
export const markersInUse = new Set<string>();

export const statOf = (file: string): Stats | undefined => lstatSync(file, { throwIfNoEntry: false });
export const isPlainFile = (stats: Stats): boolean => stats.isFile() && stats.nlink === 1;

const isWhole = (value: unknown, least: number) => Number.isSafeInteger(value) && (value as number) >= least;

/** The marker that a dead or failed append left. "cut-off": it died while writing the marker, before its line. */
export function readMarker(file: string): PendingMarker | 'cut-off' | undefined {
  const stats = statOf(file);
  if (!stats) return undefined;
  if (!isPlainFile(stats) || stats.size > LIMITS.maxBytes || markersInUse.has(file))
    fail('TASK_STORE_RECOVERY_REQUIRED');
  const bytes = readFileSync(file);
  if (!bytes.includes('}')) return 'cut-off';
  const marker = parseExactJson(bytes, LIMITS) as unknown as PendingMarker;
  record(marker, ['sequence', 'previousHash', 'hash', 'beforeBytes', 'afterBytes', 'writerPid']);
  const { sequence, previousHash, hash, beforeBytes, afterBytes, writerPid } = marker;
  const isSound =
    isWhole(sequence, 1) &&
    isDigest(previousHash) &&
    isDigest(hash) &&
    isWhole(beforeBytes, 0) &&
    isWhole(afterBytes, beforeBytes + 1) &&
    afterBytes <= MAX_JOURNAL_BYTES &&
    isWhole(writerPid, 1);
  if (!isSound) fail('TASK_STORE_RECOVERY_REQUIRED');
  if (writerPid !== process.pid && !isOlderThanBoot(stats) && isRunning(writerPid)) fail('TASK_STORE_BUSY');
  return marker;
}

/** For the seal, which a dead writer may have left one line behind. */
export function unfinishedAppend(directory: string): PendingMarker | undefined {
  const marker = orElse(() => readMarker(join(directory, 'tasks.pending')), undefined);
  return marker === 'cut-off' ? undefined : marker;
}

/** Whether the journal is exactly as before the marker's append, or exactly as after it. */
export function fitsMarker(end: JournalEnd, marker: PendingMarker): boolean {
  return end.sequence === marker.sequence
    ? end.hash === marker.hash && end.previousHash === marker.previousHash && end.bytes === marker.afterBytes
    : end.sequence === marker.sequence - 1 &&
        end.hash === marker.previousHash &&
        end.bytes === marker.beforeBytes;
}

/** Its writer ended with the machine's last run, and another program may have the writer's number now. */
const isOlderThanBoot = ({ mtimeMs }: Stats): boolean => mtimeMs < Date.now() - uptime() * 1000;

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    if (codeOf(error) === 'ESRCH') return false;
    throw error;
  }
}
