import { basename, dirname, join } from 'node:path';
import { foldName, MOST_NAMED } from '../../../../control-core/words/names.ts';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { studioOf } from '../../../core/studio-place.ts';
import { importCandidates, packageCandidates } from '../changes/import-candidates.ts';
import { recordFor, rootOf } from './enabled-projects.ts';
import { isCode, titleOf } from './project-snapshot-facts.ts';
import {
  below,
  contentStateOf,
  MAX_CONSUMERS,
  pathsUnder,
  type ScanLook,
  type ScanState,
  type SnapshotRecord,
  stateOf,
  titleKey,
} from './snapshot-record.ts';
import { readText } from './snapshot-walk.ts';

const TEST_FOLDER = /(?:^|[\\/])(?:tests?|__tests__|specs?)[\\/]/i;
const MANIFESTS = ['package.json', 'Cargo.toml', 'go.mod', 'pyproject.toml'];

/** The folder of the package that a file belongs to, or that of the project. */
function packageOf({ root, files }: SnapshotRecord, path: string, manifests = ['package.json']): string {
  let folder = dirname(path);
  while (folder.length > root.length && !manifests.some((name) => files.has(join(folder, name))))
    folder = dirname(folder);
  return folder;
}

/** Where a file stands within its own package of the repository; undefined in none. */
function placeInPackage(record: SnapshotRecord, path: string): string | undefined {
  const folder = packageOf(record, path, MANIFESTS);
  return folder.length > record.root.length ? path.slice(folder.length) : undefined;
}

/** Of a package that is only being made, the others beside it tell the folder. */
function placeInNewPackage({ root, files, dirs }: SnapshotRecord, path: string): string | undefined {
  const isPackage = (folder: string) => MANIFESTS.some((name) => files.has(join(folder, name)));
  let folder = dirname(path);
  while (folder.length > root.length && ![...(dirs.get(dirname(folder)) ?? [])].some(isPackage))
    folder = dirname(folder);
  return folder.length > root.length ? path.slice(folder.length) : undefined;
}

/** The folder and the text of the `package.json` that a file belongs to. */
export function manifestOf(real: string): { folder: string; text: string } {
  const record = recordFor(real);
  const folder = record ? packageOf(record, real) : dirname(real);
  return { folder, text: readText(join(folder, 'package.json')) ?? '' };
}

/**
 * Files named like a new one, in other folders of its project. A test is often named like the code that it tests, and
 * the packages of a repository are laid out alike.
 */
export function namesakes(real: string): ScanLook {
  return look(real, stateOf, MOST_NAMED, (record) => {
    const isTest = (path: string) => isCode(path) && TEST_FOLDER.test(below(record, path));
    const place = placeInPackage(record, real) ?? placeInNewPackage(record, real);
    // The repository has its own README, and each of its packages another.
    const placeOf = (path: string) => placeInPackage(record, path) ?? path.slice(record.root.length);
    return inRoomOf(record, real, pathsUnder(record.names, foldName(basename(real)))).filter(
      (path) =>
        dirname(path) !== dirname(real) &&
        isTest(path) === isTest(real) &&
        (place === undefined || placeOf(path) !== place),
    );
  });
}

const seriesOf = (path: string) => path.replace(/\d+/g, '0');
/** `2025/costs.csv` and `2026/costs.csv`: neither does the other's job. */
export const isOfSeries = (one: string, other: string): boolean =>
  dirname(one) !== dirname(other) && seriesOf(one) === seriesOf(other);

/** Documents of the same kind and the same title. What several in one folder begin with is a letterhead, and no title. */
export function titleTwins(real: string, text: unknown): ScanLook {
  return look(real, contentStateOf, MOST_NAMED, (record) => {
    const alike = inRoomOf(record, real, pathsUnder(record.titles, titleKey(real, titleOf(text))));
    const others = alike.filter((path) => path !== real && !isOfSeries(path, real));
    return new Set(others.map(dirname)).size < others.length ? [] : others;
  });
}

/** Files whose import or require leads to this one. */
export function consumers(real: string): ScanLook {
  return look(real, contentStateOf, MAX_CONSUMERS, (record) => {
    const under = (keys: readonly string[]) => keys.flatMap((key) => [...pathsUnder(record.imports, key)]);
    const { folder, text } = manifestOf(real);
    const { names, aliases } = packageCandidates(real.slice(folder.length), textOf(parseRecord(text)?.name));
    const own = under(aliases).filter((path) => packageOf(record, path) === folder);
    return [...under(importCandidates(real)), ...under(names), ...own];
  });
}

function look(
  real: string,
  stateFor: (record: SnapshotRecord) => ScanState,
  most: number,
  find: (record: SnapshotRecord) => readonly string[],
): ScanLook {
  const record = recordFor(real);
  if (!record) return { state: 'SCAN_FAILED', paths: [] };
  const state = stateFor(record);
  if (state !== 'SCANNED') return { state, paths: [] };
  const paths = [...new Set(find(record))].filter((path) => path !== real);
  return paths.length > most ? { state: 'SCAN_LIMIT', paths: [], oneOfMany: paths[0] } : { state, paths };
}

/** A project inside the project is a room of its own, and so is each chat's studio. */
function inRoomOf(record: SnapshotRecord, real: string, paths: Iterable<string>): string[] {
  const studio = studioOf(below(record, real));
  return [...paths].filter(
    (path) => rootOf(path) === record.root && studioOf(below(record, path)) === studio,
  );
}
