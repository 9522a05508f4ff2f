// The tasks on disk: one chained line for each event. Any doubt closes the memory until the next start.
import { isUtf8 } from 'node:buffer';
import { fsyncSync, openSync, readSync, unlinkSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { ZERO_DIGEST } from '../../../../control-core/records/digests.ts';
import { codeOf, isNoSpace } from '../../../../shared/errors.ts';
import { recordOf } from '../../../../shared/values.ts';
import { intact, stamp } from '../../control/control-file-seal.ts';
import { LONG_JOURNAL_BYTES, moveAside } from '../../control/settings/journal-gap.ts';
import {
  appendDurable,
  closeQuietly,
  cutDurable,
  fsyncDir,
  mkdirsDurable,
  writeAll,
} from '../../files/durable.ts';
import { fail, type TaskEvent } from '../contract/task-contract.ts';
import { nextLine, readLine } from './journal-line.ts';
import {
  fitsMarker,
  isPlainFile,
  type JournalEnd,
  MAX_JOURNAL_BYTES,
  markersInUse,
  type PendingMarker,
  readMarker,
  statOf,
} from './journal-marker.ts';

/** How long a piece of the reading may hold everything else up. */
const PIECE_MS = 8;
const PIECE_BYTES = 1024 * 1024;

export type MemoryTrouble = 'closed' | 'full';

interface JournalOptions {
  readonly directory: string;
  /** Takes in one event that was read. A refusal fails the whole load. */
  replay(event: TaskEvent, sequence: number): void;
  onTrouble(trouble: MemoryTrouble, cause: unknown): void;
}

export function createTaskJournal({ directory, replay, onTrouble }: JournalOptions) {
  if (typeof directory !== 'string' || !isAbsolute(directory)) fail('TASK_STORE_DIRECTORY');
  const file = join(directory, 'tasks.jsonl');
  const markerFile = join(directory, 'tasks.pending');
  let state: 'unread' | 'serving' | 'quarantined' = 'unread';
  let reading: Generator<undefined, void> | undefined;
  /** A doubt that no caller has heard of yet. */
  let untold: unknown;
  let end: JournalEnd = { sequence: 0, previousHash: ZERO_DIGEST, hash: ZERO_DIGEST, bytes: 0 };

  function quarantine(cause: unknown): never {
    state = 'quarantined';
    onTrouble('closed', cause);
    throw cause;
  }

  /** Reads what is still unread, or only until `isEnough`. */
  function load(isEnough = () => false): void {
    if (state === 'serving') return;
    if (state === 'quarantined') {
      const cause = untold;
      untold = undefined;
      if (cause) throw cause;
      fail('TASK_STORE_RECOVERY_REQUIRED');
    }
    try {
      reading ??= readAll();
      while (!isEnough()) {
        if (!reading.next().done) continue;
        state = 'serving';
        return;
      }
    } catch (error) {
      quarantine(error);
    }
  }

  /** A long journal takes seconds on a busy machine, so it is read in pieces. `load` never has to wait for it. */
  async function loadInPieces(): Promise<void> {
    while (state === 'unread') {
      const end = performance.now() + PIECE_MS;
      try {
        load(() => performance.now() > end);
      } catch (error) {
        untold = error;
      }
      await nextTurn();
    }
  }

  /** Stops after each piece of the file, and then after each event. */
  function* readAll(): Generator<undefined, void> {
    if (!intact(file)) fail('TASK_STORE_CHANGED');
    const marker = readMarker(markerFile);
    if (isLong()) return beginAnew(marker);
    yield* replayAll(yield* readWhole(marker));
    if (marker) dropStale(marker);
  }

  function isLong(): boolean {
    const stats = statOf(file);
    return stats !== undefined && isPlainFile(stats) && stats.size > LONG_JOURNAL_BYTES;
  }

  /** The marker first: beside an empty journal it would fit neither side of its append. */
  function beginAnew(marker: PendingMarker | 'cut-off' | undefined): void {
    if (marker) removeMarker();
    moveAside(file);
    stamp(file);
  }

  function* readWhole(marker: PendingMarker | 'cut-off' | undefined): Generator<undefined, Buffer> {
    const stats = statOf(file);
    if (!stats) return Buffer.alloc(0);
    if (!isPlainFile(stats) || stats.size > MAX_JOURNAL_BYTES) fail('TASK_STORE_SIZE');
    const room = Buffer.alloc(stats.size);
    const fd = openSync(file, 'r');
    let filled = 0;
    try {
      while (filled < room.length) {
        const taken = readSync(fd, room, filled, Math.min(PIECE_BYTES, room.length - filled), filled);
        if (taken === 0) break;
        filled += taken;
        yield;
      }
    } finally {
      closeQuietly(fd);
    }
    const bytes = room.subarray(0, filled);
    return bytes.length > 0 && bytes.at(-1) !== 10 ? withoutTornLine(bytes, marker) : bytes;
  }

  /** A death or a power cut may leave half of the line that the marker announces. No caller was told of that event. */
  function withoutTornLine(bytes: Buffer, marker: PendingMarker | 'cut-off' | undefined): Buffer {
    const isAnnounced =
      typeof marker === 'object' && marker.beforeBytes < bytes.length && bytes.length <= marker.afterBytes;
    return isAnnounced ? bytes.subarray(0, marker.beforeBytes) : fail('TASK_STORE_TORN_RECORD');
  }

  function* replayAll(bytes: Buffer): Generator<undefined, void> {
    let last: Omit<JournalEnd, 'bytes'> = end;
    for (let start = 0; start < bytes.length; ) {
      const stop = bytes.indexOf(10, start);
      const text = bytes.subarray(start, stop);
      if (!isUtf8(text)) fail('TASK_STORE_ENCODING');
      const line = readLine(text.toString(), last);
      replay(line.event, line.sequence);
      last = line;
      start = stop + 1;
      yield;
    }
    end = { sequence: last.sequence, previousHash: last.previousHash, hash: last.hash, bytes: bytes.length };
  }

  function dropStale(marker: PendingMarker | 'cut-off'): void {
    if (marker !== 'cut-off' && !fitsMarker(end, marker)) fail('TASK_STORE_RECOVERY_REQUIRED');
    // The writer may have died between its line and the line's fsync, or within the line.
    if (statOf(file)) cutDurable(file, end.bytes);
    stamp(file);
    removeMarker();
  }

  function removeMarker(): void {
    unlinkSync(markerFile);
    fsyncDir(directory);
  }

  function append(event: TaskEvent): void {
    const line = nextLine(end, event);
    if (line.end.bytes > MAX_JOURNAL_BYTES) {
      onTrouble('full', undefined);
      fail('TASK_STORE_SIZE');
    }
    mkdirsDurable(directory, 0o700);
    let reached: 'nothing' | 'marker' | 'line' = 'nothing';
    try {
      const fd = openSync(markerFile, 'wx', 0o600);
      reached = 'marker';
      markersInUse.add(markerFile);
      writeMarker(fd, line.end);
      const stats = statOf(file);
      if ((stats && !isPlainFile(stats)) || (stats?.size ?? 0) !== end.bytes) fail('TASK_STORE_CHANGED');
      appendDurable(file, line.text, 0o600);
      reached = 'line';
      const unsealed = stamp(file);
      if (isNoSpace(unsealed)) {
        // After a crash the line would look like somebody else's.
        cutDurable(file, end.bytes);
        stamp(file);
        reached = 'marker';
        throw unsealed;
      }
      removeMarker();
    } catch (error) {
      if (reached === 'nothing' && isNoSpace(error)) throw error;
      const isAsBefore =
        reached === 'marker' && !recordOf(error).tornTail && codeOf(error) !== 'TASK_STORE_CHANGED';
      if (isAsBefore && withdrawMarker()) throw error;
      quarantine(error);
    } finally {
      if (reached !== 'nothing') markersInUse.delete(markerFile);
    }
    end = line.end;
  }

  function writeMarker(fd: number, { sequence, previousHash, hash, bytes }: JournalEnd): void {
    const marker = {
      sequence,
      previousHash,
      hash,
      beforeBytes: end.bytes,
      afterBytes: bytes,
      writerPid: process.pid,
    };
    try {
      writeAll(fd, Buffer.from(JSON.stringify(marker)));
      fsyncSync(fd);
    } finally {
      closeQuietly(fd);
    }
    fsyncDir(directory);
  }

  function withdrawMarker(): boolean {
    try {
      removeMarker();
      return true;
    } catch {
      return false;
    }
  }

  return { load, loadInPieces, append, nextSequence: () => end.sequence + 1 };
}
