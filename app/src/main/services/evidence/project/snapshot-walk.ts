import type { Stats } from 'node:fs';
import { dirname, join, sep } from 'node:path';
import { codeOf } from '../../../../shared/errors.ts';
import { type DiskReader, diskReader, type FolderEntry, told } from '../../../core/disk-reader.ts';
import { ignoreRules } from '../../../core/ignore-rules.ts';
import { warn } from '../../../core/log.ts';
import { disk, isSilent } from '../../../core/safe/index.ts';
import { isCloudPlaceholder } from '../../files/index.ts';
import { excluded, isGenerated, isLivePlace } from './left-out.ts';
import { fileFacts, isCode, isDocument, keyOf } from './project-snapshot-facts.ts';
import {
  below,
  drop,
  eachIndexEntry,
  put,
  type SnapshotFile,
  type SnapshotRecord,
} from './snapshot-record.ts';

const SCAN_MAX_ENTRIES = 50_000;
const SCAN_MAX_DEPTH = 16;
const READ_MAX_BYTES = 1024 * 1024;
const CONTENT_MAX_BYTES = 64 * 1024 * 1024;

/** What the walk asks of a disk. */
interface Disk {
  list(folder: string): readonly FolderEntry[];
  /** The project's .gitignore, where it has one. */
  ignored(file: string): string | null;
  stat(path: string): Stats | undefined;
  text(path: string): string;
}

const DISK: Disk = {
  list: (folder) =>
    disk()
      .list(folder)
      .map(([name, isFolder]) => ({ name, isDirectory: () => isFolder })),
  ignored: readText,
  stat: (path) => disk().stat(path),
  text: (path) => disk().bytes(path).toString(),
};

/** Takes in one change, indexes one file or lists one folder; false when nothing was left to do. */
export function step(record: SnapshotRecord, disk = DISK): boolean {
  if (takeChange(record)) return true;
  const [file] = record.pending;
  const [folder] = record.queue;
  if (file !== undefined) addFile(record, file, disk);
  else if (folder !== undefined) walkFolder(record, folder, disk);
  return (file ?? folder) !== undefined;
}

function nextOf({ pending, queue }: SnapshotRecord): string | undefined {
  const [file] = pending;
  const [folder] = queue;
  return file ?? folder;
}

/** A step on a disk that may take its time: it is read first, and holds nobody up meanwhile. */
export async function farStep(record: SnapshotRecord): Promise<boolean> {
  if (takeChange(record)) return true;
  const path = nextOf(record);
  if (path === undefined) return false;
  const { changes } = record;
  const reader = diskReader(record.root);
  const disk = await (record.pending.has(path)
    ? readAhead(reader, record, path)
    : listAhead(reader, record, path));
  if (isSilent(record.root)) return false;
  // Meanwhile a question may have walked on, or the file may have changed.
  return changes !== record.changes || path !== nextOf(record) || step(record, disk);
}

async function listAhead(reader: DiskReader, { root }: SnapshotRecord, folder: string): Promise<Disk> {
  const list = await told(reader.list(folder));
  if (folder !== root) return { ...DISK, list };
  const rules = await reader.text(join(root, '.gitignore')).catch(() => undefined);
  return { ...DISK, list, ignored: () => rules ?? null };
}

async function readAhead(reader: DiskReader, record: SnapshotRecord, path: string): Promise<Disk> {
  const stat = await told(reader.stat(path));
  const found = statusOf(path, stat);
  const isLive = isLivePlace(below(record, path));
  const isRead = found?.isFile() && !isCloudPlaceholder(found) && mayHoldFacts(path, isLive, found);
  return { ...DISK, stat, ...(isRead && { text: await told(reader.text(path)) }) };
}

/** A folder that could not be listed is tried again with every question. */
export function retryFailed({ failed, dirty }: SnapshotRecord): void {
  for (const path of failed) dirty.add(path);
}

/** Forgets one thing that has changed, and lines it up to be walked again. */
function takeChange(record: SnapshotRecord): boolean {
  const [changed] = record.dirty;
  if (changed === undefined) return false;
  record.dirty.delete(changed);
  record.changes += 1;
  const path = firstUnlisted(record, changed);
  dropUnder(record, path);
  if (path === record.root) record.queue.add(path);
  // Its folder may have been forgotten too: the new listing then finds it.
  else if (record.dirs.has(dirname(path))) {
    const stat = statusOf(path, disk().lstat);
    if (stat) enter(record, path, stat.isDirectory());
  }
  return true;
}

/** A change in a folder that was never listed is a change of that folder: it may be new, left out, or a link. */
function firstUnlisted(record: SnapshotRecord, changed: string): string {
  let path = changed;
  while (path.length > record.root.length && !record.dirs.has(dirname(path))) path = dirname(path);
  return path;
}

function dropUnder(record: SnapshotRecord, path: string): void {
  for (const inside of record.dirs.get(path) ?? []) dropUnder(record, inside);
  const file = record.files.get(path);
  if (file) {
    eachIndexEntry(record, file, drop);
    record.contentBytes -= file.size;
  }
  for (const list of [record.files, record.dirs, record.pending, record.queue, record.failed])
    list.delete(path);
  record.dirs.get(dirname(path))?.delete(path);
}

function walkFolder(record: SnapshotRecord, folder: string, disk: Disk): void {
  record.queue.delete(folder);
  const entries = listing(record, folder, disk);
  if (!entries) return;
  if (folder === record.root) record.ignore = ignoreRules(disk.ignored(join(folder, '.gitignore')) ?? '');
  record.dirs.set(folder, new Set());
  for (const entry of entries) {
    if (record.files.size + record.pending.size + record.dirs.size >= SCAN_MAX_ENTRIES) {
      record.limited = true;
      record.queue.clear();
      return;
    }
    enter(record, join(folder, entry.name), entry.isDirectory());
  }
}

function listing(record: SnapshotRecord, folder: string, disk: Disk): readonly FolderEntry[] | undefined {
  try {
    return disk.list(folder);
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes(codeOf(error))) return undefined;
    record.failed.add(folder);
    // It holds every change of code in its project, so the person must be able to find it.
    if (!record.logged.has(folder)) warn('[snapshot] a folder cannot be listed:', folder, codeOf(error));
    record.logged.add(folder);
    return undefined;
  }
}

/** A link counts as a file here, so a linked folder is never entered. */
function enter(record: SnapshotRecord, path: string, isFolder: boolean): void {
  const relative = below(record, path);
  if (excluded(record.ignore, relative, isFolder)) return;
  if (isFolder && relative.split(sep).length > SCAN_MAX_DEPTH) {
    record.limited = true;
    return;
  }
  record.dirs.get(dirname(path))?.add(path);
  (isFolder ? record.queue : record.pending).add(path);
}

function addFile(record: SnapshotRecord, real: string, disk: Disk): void {
  record.pending.delete(real);
  const stat = statusOf(real, disk.stat);
  if (!stat?.isFile()) return;
  const file = withContent(
    record,
    { real, live: isLivePlace(below(record, real)), size: 0, facts: null },
    stat,
    disk,
  );
  record.files.set(real, file);
  record.contentBytes += file.size;
  eachIndexEntry(record, file, put);
}

const mayHoldFacts = (real: string, isLive: boolean, { size }: Stats): boolean =>
  ((isLive && isCode(real)) || isDocument(real)) && size <= READ_MAX_BYTES;

function withContent(record: SnapshotRecord, file: SnapshotFile, stat: Stats, disk: Disk): SnapshotFile {
  const { real, live } = file;
  if (!mayHoldFacts(real, live, stat)) return file;
  if (isCloudPlaceholder(stat) || record.contentBytes + stat.size > CONTENT_MAX_BYTES) {
    record.contentLimited = true;
    return file;
  }
  try {
    const text = disk.text(real);
    const facts = fileFacts(real, text);
    // Of a text in an old encoding nothing proves that an agent has read it, so it would be held before it for good.
    const isOwner = live && !isGenerated(text) && !text.includes('\uFFFD');
    return { real, live: isOwner, size: stat.size, facts, textKey: keyOf(text) };
  } catch {
    return file;
  }
}

function statusOf(path: string, read: (path: string) => Stats | undefined): Stats | undefined {
  try {
    return read(path);
  } catch {
    return undefined;
  }
}

/** A file's text now; null for what is missing, unreadable, no regular file or larger than the index reads. */
export function readText(real: string): string | null {
  try {
    const stat = disk().stat(real);
    return stat?.isFile() && stat.size <= READ_MAX_BYTES ? disk().bytes(real).toString() : null;
  } catch {
    return null;
  }
}
