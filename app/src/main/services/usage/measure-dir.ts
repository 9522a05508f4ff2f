import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { textOf } from '../../../shared/values.ts';
import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile } from '../files/index.ts';
import { MEASURE_SUBFOLDER, makeSubfolder } from './usage-log.ts';

interface Store {
  readonly version: number;
  readonly dir: string | null;
}

let getDataDir = (): string => userDataDir();
/** Kept in memory, for every usage record asks for the folder. */
let store: Store | undefined;

export function init(deps: { readonly getUserDataDir?: () => string } = {}): void {
  getDataDir = deps.getUserDataDir ?? (() => userDataDir());
  store = undefined;
}

/** The folder for measurements that the person chose; null means the Documents folder. */
export const get = (): string | null => load().dir;

/** Only the system's folder dialog calls this. */
export function set(dir: unknown): void {
  const chosen = textOf(dir).trim();
  if (chosen) save(chosen);
}

export function reset(): void {
  if (get() !== null) save(null);
}

/** Where measurements and feedback go. A chosen folder that is gone is not made again: the writer then falls back. */
export function writeRoot(documentsDir: string): string {
  const chosen = get();
  try {
    if (chosen === null) mkdirSync(documentsDir, { recursive: true });
    makeSubfolder(chosen ?? documentsDir);
  } catch (error) {
    complain('подпапка «Замеры» не создана (уйдём в фолбэк)', error);
  }
  return join(chosen ?? documentsDir, MEASURE_SUBFOLDER);
}

const place = () => join(getDataDir(), 'measure-dir.json');
const file = recordFile(place, {
  damaged: 'setAside',
  mode: 0o600,
  tellDamage: (error) => complain('битый файл настройки папки — беру дефолт (Документы)', error),
});

const complain = (what: string, error: unknown): void =>
  warn(`[measure-dir] ${what}: ${redactSecrets(messageOf(error))}`);

function load(): Store {
  if (!store) {
    const { version, dir } = file.read();
    store = { version: typeof version === 'number' ? version : 1, dir: textOf(dir) || null };
  }
  return store;
}

/** A choice that can't be written still holds until the workspace ends. */
function save(dir: string | null): void {
  store = { version: load().version, dir };
  try {
    mkdirSync(dirname(place()), { recursive: true });
    file.write(store);
  } catch (error) {
    complain('не удалось сохранить настройку папки', error);
  }
}
