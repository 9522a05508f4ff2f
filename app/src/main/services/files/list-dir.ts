import { join } from 'node:path';
import type { DirListing } from '../../../shared/channels/files.ts';
import { messageOf } from '../../../shared/errors.ts';
import { diskReader, type FolderEntry, told } from '../../core/disk-reader.ts';
import { t } from '../../core/i18n.ts';
import { readdirSync } from '../../core/safe/patient-fs.ts';
import { closedByName, isAllowedPath, isSkippedName } from './path-belt.ts';

const namesIn = (folder: string): FolderEntry[] => readdirSync(folder, { withFileTypes: true });

/** Lists a folder of an enabled project: folders first, by name, hidden files too, service folders never. */
export function listDirSafe(dir: string, list = namesIn): DirListing {
  if (!isAllowedPath(dir)) return { ok: false, error: t('main.files.projectOff') };
  if (closedByName(dir) === 'serviceFolder') return { ok: false, error: t('main.files.serviceFolder') };
  try {
    const byName = new Intl.Collator().compare;
    const entries = list(dir)
      .filter(({ name }) => !isSkippedName(name))
      .map((entry) => ({ name: entry.name, path: join(dir, entry.name), dir: entry.isDirectory() }))
      .sort((a, b) => Number(b.dir) - Number(a.dir) || byName(a.name, b.name));
    return { ok: true, dir, entries };
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
}

/** For the window: the disk is read first, and holds nobody up meanwhile. */
export async function listDir(dir: string): Promise<DirListing> {
  const list = await told(diskReader(dir).list(dir));
  return listDirSafe(dir, list);
}
