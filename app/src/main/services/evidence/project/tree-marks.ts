import type { PublishedMark, TreeMark } from '../../../../shared/channels/tree-marks.ts';
import { attempt } from '../../../core/attempt.ts';

/** By guard, then by what the marks are about: as a rule a file's path. */
const published = new Map<string, Map<string, readonly TreeMark[]>>();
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
  sendMarks();
}

/** Also for a page that has loaded anew. */
export function sendMarks(): void {
  const all = allMarks().flatMap(({ owner, marks }) => marks.map((mark) => ({ owner, ...mark })));
  attempt('[tree marks]', () => send(all));
}
