import { basename, sep } from 'node:path';
import { foldName } from '../../../../control-core/words/names.ts';
import type { ScanState } from '../../../../control-core/words/scan-states.ts';
import type { IgnoreRule } from '../../../core/ignore-rules.ts';
import { type FileFacts, kindOf } from './project-snapshot-facts.ts';

export type { ScanState };

/** A search that didn't happen or didn't finish is never an empty `SCANNED`. */
export interface ScanLook {
  readonly state: ScanState;
  readonly paths: readonly string[];
  /** Where more were found than a word can name, or than say anything new. */
  readonly oneOfMany?: string | undefined;
}

/** The most places of one kind in the look at a finished turn, where nobody is asked to read them. */
export const MAX_MATCHES = 64;
export const MAX_CONSUMERS = 512;

export interface SnapshotFile {
  readonly real: string;
  /** A file that isn't live keeps its name and title in the index and owns nothing else. */
  readonly live: boolean;
  /** The bytes that were read of it. */
  readonly size: number;
  readonly facts: FileFacts | null;
  /** Of the text that the facts are about. */
  readonly textKey?: number;
}

/** Nearly every key has one file. It then holds the bare path: a set for each would take three times the memory. */
export type Index<Key> = Map<Key, string | Set<string>>;

export function pathsUnder<Key>(index: Index<Key>, key: Key): Iterable<string> {
  const held = index.get(key);
  return typeof held === 'string' ? [held] : (held ?? []);
}

export function put<Key>(index: Index<Key>, key: Key, real: string): void {
  const held = index.get(key);
  if (held === undefined) index.set(key, real);
  else if (typeof held !== 'string') held.add(real);
  else if (held !== real) index.set(key, new Set([held, real]));
}

export function drop<Key>(index: Index<Key>, key: Key, real: string): void {
  const held = index.get(key);
  if (held === real || (held instanceof Set && held.delete(real) && held.size === 0)) index.delete(key);
}

/** The index of one enabled project. Only the snapshot writes it. */
export interface SnapshotRecord {
  readonly root: string;
  /** Read with the root's own listing. */
  ignore: readonly IgnoreRule[];
  readonly files: Map<string, SnapshotFile>;
  /** Each listed folder with the paths in it, so that forgetting a folder costs only what it held. */
  readonly dirs: Map<string, Set<string>>;
  readonly failed: Set<string>;
  /** The failed folders that the log has named. */
  readonly logged: Set<string>;
  limited: boolean;
  contentBytes: number;
  contentLimited: boolean;
  /** Folders to be listed. */
  readonly queue: Set<string>;
  /** Files to be indexed. */
  readonly pending: Set<string>;
  /** What has changed on disk since the last question. */
  readonly dirty: Set<string>;
  /** How often changes were taken in: what was read before may be old. */
  changes: number;
  /** The background walk while it runs. */
  scheduled: Promise<void> | undefined;
  readonly names: Index<string>;
  readonly titles: Index<string>;
  readonly exported: Index<string>;
  readonly globals: Index<string>;
  readonly imports: Index<string>;
  readonly rules: Index<string>;
  readonly bodies: Index<number>;
  readonly docRuns: Index<number>;
  readonly codeRuns: Index<number>;
}

export function newRecord(root: string): SnapshotRecord {
  return {
    root,
    ignore: [],
    files: new Map(),
    dirs: new Map(),
    failed: new Set(),
    logged: new Set(),
    limited: false,
    contentBytes: 0,
    contentLimited: false,
    queue: new Set([root]),
    pending: new Set(),
    dirty: new Set(),
    changes: 0,
    scheduled: undefined,
    names: new Map(),
    titles: new Map(),
    exported: new Map(),
    globals: new Map(),
    imports: new Map(),
    rules: new Map(),
    bodies: new Map(),
    docRuns: new Map(),
    codeRuns: new Map(),
  };
}

/** A path below the root, without the root. */
export const below = ({ root }: SnapshotRecord, real: string): string =>
  real.slice(root.endsWith(sep) ? root.length : root.length + 1);

export const titleKey = (real: string, title: string): string => `${kindOf(real)}\n${title}`;
export const namesIndex = (record: SnapshotRecord, { scope }: FileFacts) =>
  scope === 'GLOBAL' ? record.globals : record.exported;
export const runsIndex = (record: SnapshotRecord, { runKind }: FileFacts) =>
  runKind === 'DOC' ? record.docRuns : record.codeRuns;

/** A file enters and leaves the index through this one routine, so that the two are exact mirrors. */
export function eachIndexEntry(
  record: SnapshotRecord,
  { real, live, facts }: SnapshotFile,
  apply: typeof put,
): void {
  apply(record.names, foldName(basename(real)), real);
  if (facts?.title) apply(record.titles, titleKey(real, facts.title), real);
  if (!facts || !live) return;
  for (const name of facts.exported) apply(namesIndex(record, facts), name, real);
  for (const target of facts.imports) apply(record.imports, target, real);
  for (const { id } of facts.rules) apply(record.rules, id, real);
  for (const { key } of facts.bodies) apply(record.bodies, key, real);
  for (const key of facts.runs.keys) apply(runsIndex(record, facts), key, real);
}

/** For questions that need only the names of files. */
export function stateOf(record: SnapshotRecord): ScanState {
  if (record.failed.size > 0) return 'SCAN_FAILED';
  return record.limited ? 'SCAN_LIMIT' : 'SCANNED';
}

/** For questions that need what the files hold. */
export function contentStateOf(record: SnapshotRecord): ScanState {
  const state = stateOf(record);
  return state === 'SCANNED' && record.contentLimited ? 'SCAN_LIMIT' : state;
}
