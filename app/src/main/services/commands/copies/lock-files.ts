// A lock file that a run of tests leaves behind is a by-product: it says nothing about them, and nobody asked for it.
import { basename, dirname, join } from 'node:path';
import { namesIn } from '../../../core/look-up.ts';
import { isThere, isWithin } from '../../../core/safe/index.ts';
import type { CopyChange } from '../../actions/manifest.ts';

export const isLockFile = (name: string): boolean => /[.-]lock\b/.test(basename(name));

/** What these tools write at the first run of a project that has none, whatever they were asked for. */
const FIRST_LOCK = /^(?:Cargo|deno|uv)\.lock$/;
/** What names the packages: with a new one the lock file belongs to the change. */
const MANIFEST = /^(?:(?:Cargo|pyproject)\.toml|deno\.jsonc?)$/;

/** Two projects become one workspace: its lock file takes the place of theirs. Members often lie in `crates/` or `packages/`. */
function replacesOthers(path: string, depth = 2): boolean {
  const [folder, name] = [dirname(path), basename(path)];
  return namesIn(folder).some((each) => {
    const below = join(folder, each, name);
    return isThere(below) || (depth > 1 && replacesOthers(below, depth - 1));
  });
}

/** `named`: the places that the person has agreed to. Outside them a lock file would hold up the new package, too. */
export function withoutFirstLocks(
  changes: readonly CopyChange[],
  argv: readonly string[],
  named: readonly string[] = [],
): CopyChange[] {
  const says = (asked: RegExp) => argv.some((word) => asked.test(word));
  const addsPackage = says(/\badd\b/) && changes.some(({ path }) => MANIFEST.test(basename(path)));
  const mayJoin = (path: string) => named.length === 0 || named.some((place) => isWithin(path, place));
  const isAskedFor = (path: string) =>
    named.includes(path) || says(/\block/) || ((addsPackage || replacesOthers(path)) && mayJoin(path));
  const isFirstLock = ({ path, operation, movedFrom }: CopyChange) =>
    operation === 'create_file' && !movedFrom && FIRST_LOCK.test(basename(path));
  return changes.filter((change) => !isFirstLock(change) || isAskedFor(change.path));
}
