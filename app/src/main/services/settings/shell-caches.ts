import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isNoSpace } from '../../../shared/errors.ts';
import { dirSize } from '../../core/dir-size.ts';
import { t } from '../../core/i18n.ts';
import { isFolder } from '../../core/look-up.ts';

/** What the shell builds again by itself. Nothing else in the data folder is ever measured or cleared. */
const CACHE_DIRS = [
  ...['Cache', 'Code Cache', 'GPUCache', 'DawnCache', 'DawnGraphiteCache', 'DawnWebGPUCache'],
  ...['ShaderCache', 'GrShaderCache'],
];
/** The data folder itself, or the browser's profile in it. */
const PROFILES = ['', 'browser', 'browser/Default'];

function cachePaths(dataFolder: string): string[] {
  return PROFILES.flatMap((profile) => CACHE_DIRS.map((name) => join(dataFolder, profile, name))).filter(
    isFolder,
  );
}

export async function cacheSize(dataFolder: string): Promise<number> {
  let total = 0;
  for (const path of cachePaths(dataFolder)) total += await dirSize(path);
  return total;
}

/**
 * Into the system's trash, from where the person can take them back. That of a full disk takes nothing, and there they are
 * deleted. `freed`: their bytes.
 */
export async function clearCaches(
  dataFolder: string,
  trash: ((path: string) => Promise<unknown>) | undefined,
): Promise<{ freed: number; isGone: boolean }> {
  if (typeof trash !== 'function') throw new Error(t('main.set.noTrash'));
  let freed = 0;
  let isGone = false;
  for (const path of cachePaths(dataFolder)) {
    const size = await dirSize(path);
    try {
      if (!isGone)
        await trash(path).catch((error) => {
          if (!isNoSpace(error)) throw error;
          isGone = true;
        });
      if (isGone) await rm(path, { recursive: true });
      freed += size;
    } catch {
      // In use or closed to us: it stays, and the next is tried.
    }
  }
  return { freed, isGone };
}
