/*
 * Appends one JSON line per raised card to a log in the user data folder, and swallows every
 * failure on the way.
 */
import { renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { PermissionCard } from '../../../shared/channels/permissions.ts';
import { userDataDir } from '../../core/user-data.ts';
import { getPolicy } from '../access/perm-policy.ts';
import { appendLogLine } from '../files/log-line.ts';

const LOG_MAX_BYTES = 524_288;
const DETAIL_MAX = 300;

/** One line that explains later why a card was raised. */
export function logCard(who: string, { kind, label, detail }: PermissionCard): void {
  try {
    const file = join(userDataDir(), 'permission-cards.log');
    // A missing file counts as 0 bytes. Past 524,288 bytes the log is renamed over the previous
    // '.1', so at most one older log is kept.
    if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > LOG_MAX_BYTES) renameSync(file, `${file}.1`);
    const at = new Date().toISOString();
    const line = { at, who, kind, mode: getPolicy(who), label, detail: detail.slice(0, DETAIL_MAX) };
    appendLogLine(file, JSON.stringify(line));
  } catch {
    // The card matters more than its explanation.
  }
}
