import { join } from 'node:path';
import { type DiskReader, diskReader } from '../../core/disk-reader.ts';
import { isSilent } from '../../core/safe/index.ts';
import { realRootOf } from './places.ts';

const MAX_DEPTH = 12;
/** What Python installs: thousands of files, and none of the person's. */
const LIBRARIES = 'site-packages';

/** What a walk may still cost. `isSpent` tells that it ended before it had seen everything. */
export interface WalkBudget {
  entries: number;
  readonly isOver?: () => boolean;
  isSpent?: boolean;
}

export interface SeenFolder {
  readonly root: string;
  readonly folder: string;
  /** Everything in it that is no folder, links to folders included. */
  readonly files: readonly string[];
  readonly disk: DiskReader;
}

/** All folders of these projects but installed libraries, level by level. One that lies in two of them, or is added twice, is seen once. */
export async function* walkProjects(
  roots: readonly string[],
  isPassedOver: (name: string) => boolean,
  budget: WalkBudget,
): AsyncGenerator<SeenFolder> {
  const seen = new Set<string>();
  const queue = roots.map((root) => ({
    ...{ root, folder: root, real: realRootOf(root), depth: 0 },
    disk: diskReader(root),
  }));
  for (const { root, folder, real, depth, disk } of queue) {
    if (seen.has(real) || isSilent(folder)) continue;
    seen.add(real);
    if (budget.entries <= 0 || budget.isOver?.()) {
      budget.isSpent = true;
      return;
    }
    const entries = (await disk.list(folder).catch(() => undefined)) ?? [];
    budget.entries -= entries.length;
    const known = entries.filter(({ name }) => name !== LIBRARIES && !isPassedOver(name));
    if (depth < MAX_DEPTH)
      for (const { name } of known.filter((entry) => entry.isDirectory()))
        queue.push({ root, folder: join(folder, name), real: join(real, name), depth: depth + 1, disk });
    const files = known.filter((entry) => !entry.isDirectory()).map(({ name }) => name);
    yield { root, folder, files, disk };
  }
}
