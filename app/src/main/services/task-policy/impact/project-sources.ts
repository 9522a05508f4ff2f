// One fresh reading of a whole project, through the guarded access to files. Nothing of it is kept.
import { isAbsolute, relative, sep } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { fail, hash } from '../../../core/task-values.ts';
import { isAllowedPath, listDirSafe, readTextForAi } from '../../files/index.ts';
import { MAX_SOURCE_LENGTH, type Sources } from '../task-impact-dependencies.ts';
import { formatForPath, isProfilePath } from '../task-impact-profile.ts';
import { MAX_FILES } from './impact-graph.ts';

export interface Collection {
  readonly sources: Sources;
  readonly revisions: ReadonlyMap<string, string>;
  /** Every entry that was listed, of any format; a folder ends with "/". */
  readonly inventory: ReadonlySet<string>;
  /** False as soon as anything was left out. */
  readonly complete: boolean;
}

const MAX_ENTRIES = 4096;
const MAX_TOTAL_CHARS = 4 * 1024 * 1024;

export const pathInProject = (root: string, path: string): string =>
  relative(root, path).split(sep).join('/');

export function identityOf({ inventory, revisions, complete }: Omit<Collection, 'sources'>): string {
  // Pairs sort by their text: the path, a comma, the revision.
  return hash({ inventory: [...inventory].sort(), revisions: [...revisions].sort(), complete });
}

export function collectSources(root: string): Collection {
  if (!isAbsolute(root) || resolveSafe(root) !== root || !isAllowedPath(root))
    fail('TASK_IMPACT_ROOT_DENIED');
  const sources = new Map<string, string>();
  const revisions = new Map<string, string>();
  const inventory = new Set<string>();
  let complete = true;
  let entries = 0;
  let chars = 0;

  const folders = [root];
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    const listing = listDirSafe(folder);
    complete &&= listing.ok;
    for (const { path, dir } of listing.ok ? listing.entries : []) {
      if (++entries > MAX_ENTRIES) fail('TASK_IMPACT_INVENTORY_LIMIT');
      const name = pathInProject(root, path);
      // A link never brings another tree in.
      if (!isProfilePath(name) || resolveSafe(path) !== path) {
        complete = false;
        continue;
      }
      inventory.add(dir ? `${name}/` : name);
      if (dir) {
        // A folder that the person switched off is a project of its own.
        if (isAllowedPath(path)) folders.push(path);
        continue;
      }
      const source = formatForPath(name) && exactSource(path);
      complete &&= source !== null;
      if (!source) continue;
      chars += source.content.length;
      if (sources.size >= MAX_FILES || chars > MAX_TOTAL_CHARS) fail('TASK_IMPACT_SOURCE_LIMIT');
      sources.set(name, source.content);
      revisions.set(name, source.revision);
    }
  }
  return { sources, revisions, inventory, complete };
}

/** Null unless the text is the whole file, with nothing masked. */
function exactSource(path: string): { content: string; revision: string } | null {
  const read = readTextForAi(path, 0, MAX_SOURCE_LENGTH);
  return read.ok && !read.truncated && read.contentMatchesSource && read.revision === sha256Hex(read.content)
    ? read
    : null;
}
