import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { DirListing } from '../../../shared/channels/files.ts';
import { messageOf } from '../../../shared/errors.ts';
import { t } from '../../core/i18n.ts';
import { closedByName, isAllowedPath, isSkippedName } from './path-belt.ts';

/** Lists a folder of an enabled project: folders first, by name, hidden files too, service folders never. */
export function listDirSafe(dir: string): DirListing {
  if (!isAllowedPath(dir)) return { ok: false, error: t('main.files.projectOff') };
  if (closedByName(dir) === 'serviceFolder') return { ok: false, error: t('main.files.serviceFolder') };
  try {
    const byName = new Intl.Collator().compare;
    const entries = readdirSync(dir, { withFileTypes: true })
      .filter(({ name }) => !isSkippedName(name))
      .map((entry) => ({ name: entry.name, path: join(dir, entry.name), dir: entry.isDirectory() }))
      .sort((a, b) => Number(b.dir) - Number(a.dir) || byName(a.name, b.name));
    return { ok: true, dir, entries };
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
}
