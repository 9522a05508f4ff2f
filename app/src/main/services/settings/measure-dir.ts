/*
 * Keeps the chosen measurement folder in a small JSON file that is read afresh at each `get`, so
 * nothing has to be kept in step in memory.
 */
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { warn } from '../../core/log.ts';
import { userDataDir } from '../../core/user-data.ts';
import { writeFileAtomic } from '../files/index.ts';

const place = () => join(userDataDir(), 'measure-dir.json');

/** The folder for measurements that the person chose; none means the Documents folder. */
export function get(): string | undefined {
  try {
    const { dir } = JSON.parse(readFileSync(place(), 'utf8')) as { dir?: unknown };
    return typeof dir === 'string' && dir ? dir : undefined;
  } catch {
    return undefined;
  }
}

export function set(dir: unknown): void {
  const chosen = typeof dir === 'string' ? dir.trim() : '';
  // A blank choice leaves the earlier one in place; only `reset` removes it.
  if (!chosen) return;
  try {
    writeFileAtomic(place(), JSON.stringify({ version: 1, dir: chosen }), { mode: 0o600 });
  } catch (error) {
    // The caller isn't told of a failed write.
    warn('[measure-dir] папка не сохранена:', messageOf(error));
  }
}

export function reset(): void {
  rmSync(place(), { force: true });
}
