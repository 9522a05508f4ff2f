import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { CloudPlace, StorageState } from '../../../shared/channels/files.ts';
import { messageOf } from '../../../shared/errors.ts';
import { warn } from '../../core/log.ts';
import { isFolder, namesIn } from '../../core/look-up.ts';
import { userDataDir } from '../../core/user-data.ts';
import { indented, recordFile } from './record-file.ts';

/** Folder names that the providers' own programs give, with or without "-account" behind. */
const PROVIDERS = [
  ['Dropbox', 'Dropbox'],
  ['GoogleDrive', 'Google Drive'],
  ['OneDrive', 'OneDrive'],
  ['Box', 'Box'],
  ['YandexDisk', 'Yandex Disk'],
] as const;

interface Choice {
  readonly kind: StorageState['kind'];
  readonly id?: string;
  readonly path?: string;
}

const choiceFile = recordFile(() => join(userDataDir(), 'storage.json'), {
  damaged: 'setAside',
  toText: indented,
});

/** The shell's answer to where the person's documents lie. */
let documentsDir = (): string => join(homedir(), 'Documents');

export function configureStoragePlace(deps: { documentsDir: () => string }): void {
  documentsDir = deps.documentsDir;
}

/** The folder for new projects right now: the chosen one, or this computer while that is away. */
export function base(): string {
  const { kind, path } = readChoice();
  return kind !== 'local' && path !== undefined && isFolder(path) ? path : defaultLocal();
}

function defaultLocal(): string {
  const projects = join(documentsDir(), 'проекты');
  return isFolder(projects) ? projects : documentsDir();
}

export function state(ok = true): StorageState {
  const { kind, id, path } = readChoice();
  const current = base();
  return {
    ok,
    kind,
    id: kind === 'cloud' ? (id ?? '') : '',
    path: current,
    local: defaultLocal(),
    missing: kind !== 'local' && path !== current,
    cloud: cloudPlaces(),
  };
}

/** Cloud drives that a provider's own program keeps on this computer. */
export function cloudPlaces(): CloudPlace[] {
  const iCloud = join(homedir(), 'Library', 'Mobile Documents', 'com~apple~CloudDocs');
  const places: CloudPlace[] = isFolder(iCloud) ? [{ id: 'icloud', name: 'iCloud Drive', path: iCloud }] : [];
  const storage = join(homedir(), 'Library', 'CloudStorage');
  for (const entry of namesIn(storage)) {
    const provider = PROVIDERS.find(([prefix]) => entry === prefix || entry.startsWith(`${prefix}-`));
    const folder = join(storage, entry);
    if (!provider || !isFolder(folder)) continue;
    const drives =
      provider[0] === 'GoogleDrive' ? ['My Drive', 'Мой диск'].map((name) => join(folder, name)) : [];
    places.push({ id: `cs:${entry}`, name: provider[1], path: drives.find(isFolder) ?? folder });
  }
  return places;
}

/** A cloud place is taken from our own list and a folder from the system's dialog: the window sends no path. */
export async function choose(
  kind: string,
  id: string,
  pickFolder: () => Promise<string | null>,
): Promise<StorageState> {
  try {
    if (kind === 'local') choiceFile.write({ kind });
    else if (kind === 'folder') {
      const path = await pickFolder();
      if (path) choiceFile.write({ kind, path });
    } else if (kind === 'cloud') {
      const place = cloudPlaces().find((known) => known.id === id);
      if (!place) return state(false);
      const path = join(place.path, 'VARNOLT');
      mkdirSync(path, { recursive: true });
      choiceFile.write({ kind, id, path });
    } else return state(false);
    return state();
  } catch (error) {
    warn('[storage] place not kept:', messageOf(error));
    return state(false);
  }
}

function readChoice(): Choice {
  const { kind, id, path } = choiceFile.read();
  if (kind !== 'cloud' && kind !== 'folder') return { kind: 'local' };
  return {
    kind,
    ...(typeof id === 'string' && { id }),
    ...(typeof path === 'string' && { path }),
  };
}
