import { t } from '../../core/i18n.ts';
import { isThere, isWithin, resolveSafe } from '../../core/safe/index.ts';
import { mkdirSync } from '../../core/safe/patient-fs.ts';
import { projectRoots } from './places.ts';

/** Throws when the project to which the path belongs isn't there: made anew, a renamed one would be almost empty. */
export function assertProjectThere(place: string): void {
  const real = resolveSafe(place);
  const path = projectRoots().find((root) => isWithin(real, root) && !isThere(root));
  if (path) throw Object.assign(new Error(t('files.pathMissing', { path })), { code: 'ENOENT' });
}

/** Makes a folder and those above it, but never the project's own. */
export function makeFolders(folder: string): void {
  assertProjectThere(folder);
  mkdirSync(folder, { recursive: true });
}
