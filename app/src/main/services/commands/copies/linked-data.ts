// Large data often lies on another disk, and a link of the project leads there. A command may read it once the person
// has opened that folder to the agents as well.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { isFolder } from '../../../core/look-up.ts';
import { isThere, isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { readdirSync } from '../../../core/safe/patient-fs.ts';
import { closedNames, isRepository, isSkippedName, realRoots } from '../../files/index.ts';
import type { Shown } from '../sandbox/job-types.ts';
import { hiddenNames } from './hidden-names.ts';

/** In the project's own folder and in those right below it. */
function linksIn(folder: string, isTop = true): string[] {
  const entries = orElse(() => readdirSync(folder, { withFileTypes: true }), []);
  return entries.flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isSymbolicLink()) return [path];
    return isTop && entry.isDirectory() && !isSkippedName(entry.name) ? linksIn(path, false) : [];
  });
}

/** What lies there, read-only, with something empty in place of each closed name. */
export function linkedData(root: string, denied: readonly string[], folder: string): Shown[] {
  const others = realRoots().filter((other) => other !== root);
  if (others.length === 0) return [];
  const isInOther = (path: string) => others.some((other) => isWithin(path, other));
  const targets = new Set(linksIn(root).map(resolveSafe));
  const away = [...targets].filter(
    (path) => isInOther(path) && !isWithin(path, root) && !isWithin(root, path) && isThere(path),
  );
  if (away.length === 0) return [];

  const closed = others
    .filter((other) => away.some((path) => isWithin(path, other)))
    .flatMap((other) =>
      ['.git', ...closedNames(other).filter(isRepository), ...hiddenNames(other, denied)].map((name) =>
        join(other, name),
      ),
    )
    .filter(isThere);
  const [emptyFile, emptyFolder] = [join(folder, 'closed-file'), join(folder, 'closed-folder')];
  writeFileSync(emptyFile, '');
  mkdirSync(emptyFolder);
  const shown = away.filter((path) => !closed.some((place) => isWithin(path, place)));
  return [
    ...shown.map((path) => ({ from: path, at: path })),
    ...closed
      .filter((place) => shown.some((path) => isWithin(place, path)))
      .map((at) => ({ from: isFolder(at) ? emptyFolder : emptyFile, at })),
  ];
}
