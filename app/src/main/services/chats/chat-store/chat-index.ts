import { existsSync } from 'node:fs';
import type { ChatIndexEntry } from '../../../../shared/chat-records.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { isRecord, recordOf } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { namesIn } from '../../../core/look-up.ts';
import { recordFile } from '../../files/index.ts';
import { applySnapshot } from './chat-fields.ts';
import { validId } from './ids.ts';
import { entryFromJournal } from './index-entry.ts';
import { fingerprintOf, sameFingerprint } from './journal.ts';
import { agentDir, ensureAgentDir, indexPath, journalPath } from './places.ts';

const SCHEMA_VERSION = 1;
const JOURNAL_ENDING = '.jsonl';
const SAVE_LATER_MS = 2_000;
const SAME_MOMENT_MS = 1_000;

interface ChatIndex {
  migratedAt: number | null;
  /** A map, so that no forged id reaches an inherited member. */
  readonly chats: Map<string, ChatIndexEntry>;
}

const cache = new Map<string, ChatIndex>();
/** Agents whose index on disk is behind the one in memory. */
const behind = new Set<string>();

/** The agent's index in memory: read or rebuilt at its first use, then kept for the life of the process. */
export function loadIndex(agent: string): ChatIndex {
  const cached = cache.get(agent);
  if (cached) return cached;
  const index = readIndex(agent);
  cache.set(agent, index);
  const isRepaired = reconcileAll(agent, index);
  try {
    if (adoptOrphans(agent, index) > 0 || isRepaired) saveIndex(agent);
  } catch (error) {
    warn(`[chat-store] подшивка журналов-сирот ${agent} не удалась:`, messageOf(error));
  }
  return index;
}

/** The journals alone are enough to make it anew. */
const indexFile = (agent: string) =>
  recordFile(() => indexPath(agent), {
    damaged: 'replace',
    isKnownShape: ({ chats }) => isRecord(chats),
    tellDamage: (error) =>
      warn(`[chat-store] index ${agent} повреждён — пересобираю из журналов:`, messageOf(error)),
  });

function readIndex(agent: string): ChatIndex {
  const { migratedAt, chats } = indexFile(agent).read();
  const entries = Object.entries(recordOf(chats)).filter(([, entry]) => isRecord(entry));
  return {
    migratedAt: typeof migratedAt === 'number' ? migratedAt : null,
    chats: new Map(entries as [string, ChatIndexEntry][]),
  };
}

export function saveIndex(agent: string): void {
  const index = cache.get(agent);
  if (!index) return;
  ensureAgentDir(agent);
  const chats = Object.fromEntries(index.chats);
  indexFile(agent).write({ version: SCHEMA_VERSION, migratedAt: index.migratedAt, chats });
  behind.delete(agent);
}

/**
 * Saves a change that the chat's journal tells as well: one writing of the index serves many, and after a crash the
 * journal is read again. Only a chat's times stand in no journal: one other than `known`, which the next start would
 * find, is written at once, and so is a new chat.
 */
export function saveChange(agent: string, entry: ChatIndexEntry, known: number | undefined): void {
  const canWait = known !== undefined && Math.abs((entry.updatedAt ?? 0) - known) < SAME_MOMENT_MS;
  if (!canWait) {
    saveIndex(agent);
    return;
  }
  if (behind.size === 0) setTimeout(saveIndexes, SAVE_LATER_MS).unref();
  behind.add(agent);
}

/** Writes what waits to be written. */
export function saveIndexes(): void {
  for (const agent of [...behind]) {
    behind.delete(agent);
    try {
      // A store that was removed meanwhile isn't brought back.
      if (existsSync(indexPath(agent))) saveIndex(agent);
    } catch (error) {
      warn(`[chat-store] index ${agent} не записан, его заменят журналы:`, messageOf(error));
    }
  }
}

/** Takes in journals the index doesn't name, written before the process died and before their index was. */
function adoptOrphans(agent: string, index: ChatIndex): number {
  let adopted = 0;
  for (const name of namesIn(agentDir(agent))) {
    const chatId = name.slice(0, -JOURNAL_ENDING.length);
    if (!name.endsWith(JOURNAL_ENDING) || !validId(chatId) || index.chats.has(chatId)) continue;
    try {
      const entry = entryFromJournal(agent, chatId);
      if (entry) index.chats.set(chatId, entry);
      if (entry) adopted += 1;
    } catch (error) {
      warn(`[chat-store] подшивка ${agent}/${name} не удалась — пропускаю:`, messageOf(error));
    }
  }
  return adopted;
}

/** Makes every entry agree with its journal. True when one changed. */
export function reconcileAll(agent: string, index: ChatIndex): boolean {
  let changed = false;
  for (const chatId of [...index.chats.keys()]) {
    try {
      changed = reconcileEntry(agent, index, chatId) || changed;
    } catch (error) {
      // One chat that can't be read must not hide the others; its entry stays until it can.
      warn(`[chat-store] журнал ${agent}/${chatId} не читается, запись осталась прежней:`, messageOf(error));
    }
  }
  return changed;
}

/** Makes an entry agree with its journal. True when it changed; a journal that can't be read is thrown. */
export function reconcileEntry(agent: string, index: ChatIndex, chatId: string): boolean {
  const entry = index.chats.get(chatId);
  if (!entry || sameFingerprint(entry, fingerprintOf(journalPath(agent, chatId)))) return false;
  setEntry(index, chatId, entryFromJournal(agent, chatId, entry));
  return true;
}

export function setEntry(index: ChatIndex, chatId: string, entry: ChatIndexEntry | undefined): void {
  if (entry) index.chats.set(chatId, entry);
  else index.chats.delete(chatId);
}

/** The chat's entry, judged from the journal's truth, for a write that may create the chat. */
export function currentEntry(agent: string, chatId: string): ChatIndexEntry | undefined {
  const index = loadIndex(agent);
  reconcileEntry(agent, index, chatId);
  // A journal that a failed delete left behind counts as well: its lines are there.
  if (!index.chats.has(chatId) && fingerprintOf(journalPath(agent, chatId)).bytes > 0)
    setEntry(index, chatId, entryFromJournal(agent, chatId));
  return index.chats.get(chatId);
}

/** Updates or makes the entry in memory; the caller adds what it knows of the journal and saves. */
export function upsertIndexEntry(agent: string, chatId: string, snapshot: unknown): ChatIndexEntry {
  const { chats } = loadIndex(agent);
  const now = Date.now();
  const entry = chats.get(chatId) ?? {
    id: chatId,
    title: '',
    archived: false,
    createdAt: now,
    updatedAt: now,
    count: 0,
  };
  chats.set(chatId, entry);
  applySnapshot(entry, snapshot);
  entry.updatedAt ||= now;
  return entry;
}

/** A new data folder is a new store. */
export function forgetIndexes(): void {
  cache.clear();
  behind.clear();
}
