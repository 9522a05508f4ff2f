// Large data often lies on another disk, and a link of the project leads there. A service is built with the library in the
// folder beside it, and its manifest or its settings name that. A command may read them once the person has opened that
// folder to the agents as well.
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { isFolder } from '../../../core/look-up.ts';
import { isThere, isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { readdirSync, readFileSync, statSync } from '../../../core/safe/patient-fs.ts';
import { trackedSecrets } from '../../engines/project-secrets.ts';
import { closedNames, isRepository, isSkippedName, realRoots } from '../../files/index.ts';
import type { Shown } from '../sandbox/job-types.ts';
import { hiddenNames } from './hidden-names.ts';

const MANIFESTS = ['Cargo.toml', 'go.mod', 'go.work', 'package.json', 'pyproject.toml', 'tsconfig.json'];
/** `tickets = ../ferry-server/data/tickets.txt` in the project's own folder. */
const SETTINGS = /\.(?:cfg|conf|ini|json|toml|ya?ml)$/;
/** Longer ones are data, and so are more of them. */
const [SETTINGS_MAX_BYTES, SETTINGS_MAX] = [64 * 1024, 50];
/** `money = { path = "../money" }`, `replace money => ../money`, `"money": "file:../money"`, `prices = ../Our prices/may.csv` */
const BESIDE = /(?<![\p{L}\p{N}_/.])(?=((?:\.\.\/)+[^"'\r\n]*))/gu;

function namedIn(settings: string): string[] {
  const text = orElse(
    () => (statSync(settings).size > SETTINGS_MAX_BYTES ? '' : readFileSync(settings, 'utf8')),
    '',
  );
  // Without quotes nothing tells whether a name goes on behind a space.
  return [...text.matchAll(BESIDE)]
    .flatMap(([, way = '']) => [way.trimEnd(), ...way.split(/[\s,;:)\]]/, 1)])
    .map((way) => resolve(dirname(settings), way));
}

/** In the project's own folder and in those right below it. */
function linksIn(folder: string, isTop = true): string[] {
  const entries = orElse(() => readdirSync(folder, { withFileTypes: true }), []);
  const hasSettings = isTop && entries.filter(({ name }) => SETTINGS.test(name)).length <= SETTINGS_MAX;
  return entries.flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isSymbolicLink()) return [path];
    if (entry.isFile() && (MANIFESTS.includes(entry.name) || (hasSettings && SETTINGS.test(entry.name))))
      return namedIn(path);
    return isTop && entry.isDirectory() && !isSkippedName(entry.name) ? linksIn(path, false) : [];
  });
}

/** What lies there, read-only, with something empty in place of each closed name. */
export function linkedData(root: string, denied: readonly string[], folder: string): Shown[] {
  const others = realRoots().filter((other) => other !== root);
  if (others.length === 0) return [];
  const isInOther = (path: string) => others.some((other) => isWithin(path, other));
  const targets = new Set(linksIn(root).map(resolveSafe));
  // The library may need another one.
  for (const target of targets)
    for (const name of isInOther(target) ? MANIFESTS : [])
      for (const next of namedIn(join(target, name))) targets.add(resolveSafe(next));
  const around = [root, resolveSafe(homedir())];
  const away = [...targets].filter(
    (path) =>
      isInOther(path) && !isWithin(path, root) && !around.some((own) => isWithin(own, path)) && isThere(path),
  );
  if (away.length === 0) return [];

  const closed = others
    .filter((other) => away.some((path) => isWithin(path, other)))
    .flatMap((other) => [
      ...['.git', ...closedNames(other).filter(isRepository), ...hiddenNames(other, denied)].map((name) =>
        join(other, name),
      ),
      ...trackedSecrets([other]),
    ])
    .filter(isThere);
  const [emptyFile, emptyFolder] = [join(folder, 'closed-file'), join(folder, 'closed-folder')];
  writeFileSync(emptyFile, '');
  mkdirSync(emptyFolder);
  const shown = away.filter((path) => !closed.some((place) => isWithin(path, place)));
  const isInClosed = (path: string) => closed.some((place) => place !== path && isWithin(path, place));
  return [
    ...shown.map((path) => ({ from: path, at: path })),
    ...closed
      .filter((place) => shown.some((path) => isWithin(place, path)) && !isInClosed(place))
      .map((at) => ({ from: isFolder(at) ? emptyFolder : emptyFile, at })),
  ];
}
