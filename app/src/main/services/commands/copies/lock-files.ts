// A lock file that a run of tests leaves behind is a by-product: it says nothing about them, and nobody asked for it.
import { basename, dirname, join } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { namesIn } from '../../../core/look-up.ts';
import { isThere, isWithin } from '../../../core/safe/index.ts';
import { readFileSync } from '../../../core/safe/patient-fs.ts';
import type { CopyChange } from '../../actions/manifest.ts';

export const isLockFile = (name: string): boolean => /[.-]lock\b/.test(basename(name));

/** What these tools write at the first run of a project that has none, whatever they were asked for. */
const FIRST_LOCK = /^(?:Cargo|deno|uv)\.lock$/;
/** What names the packages: with a new one the lock file belongs to the change. */
const MANIFEST = /^(?:(?:Cargo|pyproject)\.toml|deno\.jsonc?)$/;

/** Members of a workspace often lie in `crates/` or `packages/`. */
function hasOthersBelow(path: string, depth = 2): boolean {
  const [folder, name] = [dirname(path), basename(path)];
  return namesIn(folder).some((each) => {
    const below = join(folder, each, name);
    return isThere(below) || (depth > 1 && hasOthersBelow(below, depth - 1));
  });
}

/**
 * Two projects become one workspace: its lock file takes the place of theirs. Without a workspace those below stay in use, as that
 * of `fuzz/` does.
 */
function replacesOthers(path: string, changes: readonly CopyChange[]): boolean {
  const folder = dirname(path);
  const isManifest = (each: string) => dirname(each) === folder && MANIFEST.test(basename(each));
  const there = namesIn(folder).map((name) => join(folder, name));
  const texts = [
    ...there.filter(isManifest).map((each) => orElse(() => readFileSync(each, 'utf8'), '')),
    ...changes.flatMap((change) => (isManifest(change.path) ? (change.content ?? '') : [])),
  ];
  return texts.some((text) => /\bworkspace\b/.test(text)) && hasOthersBelow(path);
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
    named.includes(path) ||
    says(/\block/) ||
    ((addsPackage || replacesOthers(path, changes)) && mayJoin(path));
  const isFirstLock = ({ path, operation, movedFrom }: CopyChange) =>
    operation === 'create_file' && !movedFrom && FIRST_LOCK.test(basename(path));
  return changes.filter((change) => !isFirstLock(change) || isAskedFor(change.path));
}
