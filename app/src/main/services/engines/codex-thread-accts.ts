import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { isSafeArg, readPlainFile } from '../../core/safe/index.ts';
import { createThreadFile } from './codex-thread-file.ts';
import { codexHomeDir } from './engine-homes.ts';

const MIGRATE_MAX = 5000;

const owners = createThreadFile<string>('.thread-accts.json');

export const codexAuthFile = (): string => join(codexHomeDir(), 'auth.json');

/** A short label of the logged-in account that does not reveal it; empty when nobody is logged in. */
export function currentAccountFp(): string {
  try {
    const id: unknown = JSON.parse(readPlainFile(codexAuthFile()).toString()).tokens.account_id;
    return typeof id === 'string' && id ? createHash('sha256').update(id).digest('hex').slice(0, 16) : '';
  } catch {
    return '';
  }
}

/** Fixes for good which account a new thread belongs to: the first word stands. */
export function recordThreadAcct(threadId: string, account: string): void {
  if (!threadId || !account) return;
  if (owners.read().has(threadId)) return;
  owners.read().set(threadId, account);
  owners.write();
}

/** The empty text for a thread without an owner: such a thread is never continued. */
export const threadOwnerAcct = (threadId: string): string | null =>
  threadId ? (owners.read().get(threadId) ?? '') : null;

/** Takes over the owners that a window knows from its chats, for the account that is logged in now and no other. */
export function migrateThreadAccts(
  pairs: unknown,
  current: string = currentAccountFp(),
): { ok: boolean; count: number } {
  if (!Array.isArray(pairs) || pairs.length > MIGRATE_MAX || !current) return { ok: false, count: 0 };
  let count = 0;
  for (const pair of pairs) {
    const { threadId, acct } = (pair ?? {}) as { threadId?: unknown; acct?: unknown };
    if (!isSafeArg(threadId) || acct !== current) continue;
    if (owners.read().has(threadId)) continue;
    owners.read().set(threadId, current);
    count += 1;
  }
  return { ok: count === 0 || owners.write(), count };
}
