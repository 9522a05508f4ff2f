import { readFileSync, statSync } from 'node:fs';
import { basename } from 'node:path';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { isMissing } from '../../../../shared/errors.ts';
import { isRecord, parseRecord } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { appendDurable } from '../../files/durable.ts';
import { endOf } from '../../files/log-line.ts';
import { PATCH_KEYS } from './patch-fields.ts';
import { ensureAgentDir, journalPath } from './places.ts';

const JOURNAL_MODE = 0o666;

export interface Journal {
  /** In file order, with every later change of their own fields applied. */
  readonly messages: ChatMessage[];
  /** Raw chat fields: a cleared one stands as `null`. */
  readonly meta: Record<string, unknown>;
  readonly skipped: number;
  readonly bytes: number;
}

/** Tells whether a journal is still the one that was read. */
export interface Fingerprint {
  readonly bytes: number;
  readonly mtimeMs: number;
}

const ABSENT: Fingerprint = { bytes: 0, mtimeMs: 0 };

export const sameFingerprint = (a: Partial<Fingerprint>, b: Fingerprint): boolean =>
  a.bytes === b.bytes && a.mtimeMs === b.mtimeMs;

export function fingerprintOf(path: string): Fingerprint {
  try {
    const stat = statSync(path);
    return { bytes: stat.size, mtimeMs: stat.mtimeMs };
  } catch {
    return ABSENT;
  }
}

/** Folds a journal's text. A broken line is skipped and counted; what stands around it is read. */
export function parseJournal(text: string, name: string, bytes: number): Journal {
  const messages: ChatMessage[] = [];
  const meta: Record<string, unknown> = {};
  let skipped = 0;
  // Not split: a file damaged into nothing but line feeds would need a list too long for the engine.
  for (let start = 0, end = 0; end !== -1; start = end + 1) {
    end = text.indexOf('\n', start);
    const line = text.slice(start, end === -1 ? undefined : end);
    if (line.trim() !== '' && !foldLine(line, messages, meta)) skipped += 1;
  }
  if (skipped > 0) warn(`[chat-store] журнал ${name}: пропущено битых строк — ${skipped}`);
  return { messages, meta, skipped, bytes };
}

function foldLine(line: string, messages: ChatMessage[], meta: Record<string, unknown>): boolean {
  const record = parseRecord(line);
  if (!record) return false;
  if (typeof record.__meta === 'object' && record.__meta !== null) {
    Object.assign(meta, record.__meta);
    return true;
  }
  if (typeof record.__patch === 'number') return patch(messages[record.__patch], record.set);
  if (typeof record.role !== 'string') return false;
  messages.push(record as unknown as ChatMessage);
  return true;
}

function patch(target: ChatMessage | undefined, set: unknown): boolean {
  if (!target || !isRecord(set)) return false;
  for (const key of PATCH_KEYS) {
    if (Object.hasOwn(set, key)) Object.assign(target, { [key]: set[key] });
  }
  return true;
}

/** A missing journal is an empty one; any other failure is thrown. */
export function readJournal(path: string): Journal {
  let bytes: Buffer;
  try {
    bytes = readFileSync(path);
  } catch (error) {
    if (isMissing(error)) return { messages: [], meta: {}, skipped: 0, bytes: 0 };
    throw error;
  }
  return parseJournal(bytes.toString(), basename(path), bytes.length);
}

/** Gives a line torn by a crash its line feed, so that the next one isn't glued to it. Answers the journal's size. */
export function healJournalTail(path: string): number {
  const { size, whole } = endOf(path);
  if (whole) return size;
  appendDurable(path, '\n', JOURNAL_MODE);
  return size + 1;
}

/** Appends whole lines in one durable write: all of them are on disk, or none is. */
export function appendLines(
  agent: string,
  chatId: string,
  lines: readonly string[],
  healedSize: number,
): Fingerprint {
  ensureAgentDir(agent);
  const path = journalPath(agent, chatId);
  const data = Buffer.from(`${lines.join('\n')}\n`);
  appendDurable(path, data, JOURNAL_MODE);
  return { bytes: healedSize + data.length, mtimeMs: fingerprintOf(path).mtimeMs };
}

export const sizeOfLines = (lines: readonly string[]): number =>
  lines.reduce((total, line) => total + Buffer.byteLength(line) + 1, 0);
