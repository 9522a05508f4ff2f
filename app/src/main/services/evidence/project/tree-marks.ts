import { join, relative } from 'node:path';
import type { PublishedMark, TreeMark } from '../../../../shared/channels/tree-marks.ts';
import { attempt } from '../../../core/attempt.ts';
import { isWithin } from '../../../core/safe/index.ts';
import { enabledRoots, realRootOf } from '../../files/index.ts';

/** By guard, then by what the marks are about: as a rule a file's path. */
const published = new Map<string, Map<string, readonly TreeMark[]>>();
let isSending = false;
let send: (marks: readonly PublishedMark[]) => void = () => undefined;

export function configureTreeMarks(ports: { send: typeof send }): void {
  send = ports.send;
}

export const marksOf = (owner: string): ReadonlyMap<string, readonly TreeMark[]> =>
  published.get(owner) ?? new Map();

export const allMarks = () =>
  [...published].flatMap(([owner, targets]) =>
    [...targets].map(([target, marks]) => ({ owner, target, marks })),
  );

/** Replaces one guard's marks about one target; an empty list takes them away. */
export function publishMarks(owner: string, target: string, marks: readonly TreeMark[]): void {
  const targets = published.get(owner) ?? new Map();
  if (marks.length > 0) published.set(owner, targets.set(target, marks));
  else if (!targets.delete(target)) return;
  // The end of a turn marks hundreds of files in one go, and the list is sent whole.
  if (!isSending) queueMicrotask(sendMarks);
  isSending = true;
}

/** The guards know a file by its real path, the tree by the one of its project, which may be a link. */
function listedPaths(path: string): string[] {
  const paths = enabledRoots()
    .map((root) => [root, realRootOf(root)] as const)
    .filter(([, real]) => isWithin(path, real))
    .map(([root, real]) => join(root, relative(real, path)));
  return paths.length > 0 ? [...new Set(paths)] : [path];
}

/** Also for a page that has loaded anew. */
export function sendMarks(): void {
  isSending = false;
  const all = allMarks().flatMap(({ owner, marks }) =>
    marks.flatMap((mark) => listedPaths(mark.path).map((path) => ({ owner, ...mark, path }))),
  );
  attempt('[tree marks]', () => send(all));
}
