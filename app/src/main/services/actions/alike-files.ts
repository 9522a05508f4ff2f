import { basename, dirname, join } from 'node:path';
import { nameKind, nameStem } from '../../../control-core/words/names.ts';
import type { ContextFacts } from '../evidence/project/proposal-context-facts.ts';

/** `prices.ts` and `price.ts`, but not `about.md` and `a.md`, nor `price.test.ts`. */
function isAlike(one: string, other: string): boolean {
  const [short = '', long = ''] = [nameStem(one), nameStem(other)].sort((a, b) => a.length - b.length);
  const isOfIt = long.startsWith(short) && long.charAt(short.length) !== '.';
  return isOfIt && nameKind(one) === nameKind(other) && short.length * 2 >= long.length;
}

/**
 * What may do the job of a change already, and was not read: files beside a new one that are plainly named like it, and
 * those that export a name which the change newly declares.
 */
export function unreadAlike(
  target: string,
  facts: ContextFacts,
  hasRead: (real: string) => boolean,
): string[] {
  const { siblings, duplicates, readDuplicatePaths } = facts;
  const beside = (siblings?.names ?? []).filter(
    (name) => !hasRead(join(dirname(target), name)) && isAlike(name, basename(target)),
  );
  const exporters = duplicates?.state === 'SCANNED' ? duplicates.symbols : [];
  const read = new Set<string>(readDuplicatePaths);
  return [
    ...beside.map((name) => join(dirname(target), name)),
    ...exporters.filter((path) => !read.has(path)),
  ];
}
