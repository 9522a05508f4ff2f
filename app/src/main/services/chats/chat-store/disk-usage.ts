/*
 * Measures the disk space that chat journals and migration backups take, and deletes those
 * backups. Both exported calls reach files by the same route: a folder is listed, its entries are
 * narrowed to regular files with a wanted name, and each of those is sized. An error on that route
 * is thrown up to the exported call, which logs it and answers with a refusal.
 */
import { type Dirent, lstatSync, readdirSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';
import type { ChatRefusal, ChatsDiskUsage } from '../../../../shared/channels/chats.ts';
import { isMissing, messageOf } from '../../../../shared/errors.ts';
import { warn } from '../../../core/log.ts';
import { AGENTS, isBackupName } from './ids.ts';
import { agentDir, chatsRoot } from './places.ts';
import { refuse } from './refusals.ts';

interface FoundFile {
  readonly name: string;
  readonly bytes: number;
}

export function chatsDiskUsage(): ChatsDiskUsage {
  try {
    const backups = listBackupFiles();
    const journals = AGENTS.flatMap((agent) => filesIn(agentDir(agent), (name) => name.endsWith('.jsonl')));
    return {
      ok: true,
      chatsBytes: sum(journals),
      backupBytes: sum(backups),
      backupCount: backups.length,
    };
  } catch (error) {
    warn('[chat-store] подсчёт места чатов:', messageOf(error));
    return refuse('не удалось посчитать размеры');
  }
}

/** Removes what migrations left behind. Takes no name from outside, and journals are never touched. */
export function deleteBackups(): { ok: true; deleted: number; freedBytes: number } | ChatRefusal {
  try {
    // Sizes are taken before the unlink, so freedBytes covers just what this call removed: of
    // three backups with one locked, deleted is 2.
    const deleted = listBackupFiles().filter(({ name }) => removed(name));
    return { ok: true, deleted: deleted.length, freedBytes: sum(deleted) };
  } catch (error) {
    warn('[chat-store] удаление бэкапов:', messageOf(error));
    return refuse('не удалось удалить резервные копии');
  }
}

function removed(name: string): boolean {
  try {
    unlinkSync(join(chatsRoot(), name));
    return true;
  } catch (error) {
    // A file already gone needs no warning, but it doesn't count as deleted either.
    if (!isMissing(error)) warn(`[chat-store] удаление бэкапа ${name}:`, messageOf(error));
    return false;
  }
}

const listBackupFiles = (): readonly FoundFile[] => filesIn(chatsRoot(), isBackupName);
const sum = (files: readonly FoundFile[]): number => files.reduce((total, { bytes }) => total + bytes, 0);

/** Regular files by their own type: links are neither followed nor counted. */
function filesIn(dir: string, wanted: (name: string) => boolean): FoundFile[] {
  return entriesOf(dir)
    .filter((entry) => entry.isFile() && wanted(entry.name))
    .flatMap(({ name }) => sizeOf(dir, name));
}

function entriesOf(dir: string): Dirent[] {
  try {
    return readdirSync(dir, { withFileTypes: true });
  } catch (error) {
    // A folder that doesn't exist yet holds zero bytes; other errors must surface, or the totals
    // would be silently too small.
    if (isMissing(error)) return [];
    throw error;
  }
}

function sizeOf(dir: string, name: string): FoundFile[] {
  // A file may vanish after the listing; it then yields an empty list, which flatMap drops.
  const stat = lstatSync(join(dir, name), { throwIfNoEntry: false });
  return stat ? [{ name, bytes: stat.size }] : [];
}
