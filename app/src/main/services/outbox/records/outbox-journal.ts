import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isMissing, messageOf } from '../../../../shared/errors.ts';
import { writeFileAtomic } from '../../files/atomic-write.ts';
import { appendDurable, cutDurable, mkdirsDurable } from '../../files/durable.ts';
import { spoolDir as spoolIn } from '../../files/places.ts';
import type { PutLine, StLine } from '../outbox-types.ts';

interface JournalConfig {
  dataDir(): string;
  uploadsDir(): string;
  log(text: string): void;
  onDamaged(): void;
}

const LINE_FEED = 0x0a;

let cfg: JournalConfig | null = null;
let dirsReady = false;
/** The file may end in a fragment that could not be cut off: the next line must not be glued to it. */
let openTail = false;

export function init(config: JournalConfig): void {
  cfg = config;
}

export function journalPath(): string {
  return join(wired().dataDir(), 'outbox', 'journal.jsonl');
}

export const spoolDir = (): string => spoolIn(wired().uploadsDir());

export function ensureDirs(): void {
  if (dirsReady) return;
  mkdirsDurable(join(wired().dataDir(), 'outbox'), 0o700);
  mkdirsDurable(spoolDir(), 0o700);
  dirsReady = true;
}

/** Returns only when the line is on disk; a line that throws counts as not written. */
export function writeLine(line: PutLine | StLine): void {
  ensureDirs();
  try {
    appendDurable(journalPath(), `${openTail ? '\n' : ''}${JSON.stringify(line)}\n`, 0o600);
    openTail = false;
  } catch (error) {
    if ((error as { tornTail?: boolean }).tornTail) {
      openTail = true;
      damaged(`откат недописанной строки не подтверждён — карантин (${messageOf(error)})`);
    }
    throw error;
  }
}

/** The whole journal, after mending a tail that a crash tore. */
export function readRaw(): { raw: string; readFailed: boolean } {
  let bytes: Buffer;
  openTail = false;
  try {
    bytes = readFileSync(journalPath());
  } catch (error) {
    if (isMissing(error)) return { raw: '', readFailed: false };
    openTail = true;
    damaged(`журнал не читается (${messageOf(error)}) — карантин: вложения не чищу, автоматики нет`);
    return { raw: '', readFailed: true };
  }
  if (bytes.length > 0 && bytes.at(-1) !== LINE_FEED) {
    try {
      bytes = healTail(bytes);
    } catch (error) {
      openTail = true;
      damaged(`хвост журнала не вылечен (${messageOf(error)}) — карантин`);
    }
  }
  return { raw: bytes.toString('utf8'), readFailed: false };
}

/** Keeps a damaged journal beside the new one, named after the run that found the damage. */
export function saveEvidence(runId: string): void {
  writeFileAtomic(`${journalPath()}.corrupt-${runId}`, readFileSync(journalPath()), { mode: 0o600 });
}

/** Writes the journal anew from its good lines, as they stood. Only after `saveEvidence`. */
export function rewriteJournal(lines: readonly string[]): void {
  writeFileAtomic(journalPath(), lines.map((line) => `${line}\n`).join(''), { mode: 0o600 });
  openTail = false;
}

/** Forgets what it knew of the disk. */
export function reset(): void {
  dirsReady = false;
  openTail = false;
}

function healTail(bytes: Buffer): Buffer {
  const start = bytes.lastIndexOf(LINE_FEED) + 1;
  if (isJson(bytes.toString('utf8', start))) {
    appendDurable(journalPath(), '\n', 0o600);
    return Buffer.concat([bytes, Buffer.of(LINE_FEED)]);
  }
  cutDurable(journalPath(), start);
  return bytes.subarray(0, start);
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

function damaged(text: string): void {
  cfg?.onDamaged();
  cfg?.log(text);
}

function wired(): JournalConfig {
  if (!cfg) throw new Error('outbox journal is not configured');
  return cfg;
}
