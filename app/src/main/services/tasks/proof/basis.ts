import { hash, type TaskAggregate, type TaskSource } from '../contract/task-contract.ts';

/** The last basis over each list of sources: the list may be large, and most events leave it as it is. */
const known = new WeakMap<readonly TaskSource[], { readonly key: string; readonly basis: string }>();

/** What an acceptance or a review stands on. It moves with a new plan, a new message, and every change or command. */
export function basis({ proposal, sources, acceptanceRevision = 0 }: TaskAggregate): string {
  const contractHash = proposal?.hash ?? null;
  const key = `${contractHash} ${acceptanceRevision}`;
  const last = known.get(sources);
  if (last?.key === key) return last.basis;
  const made = hash({ contractHash, sources, actionRevision: acceptanceRevision });
  known.set(sources, { key, basis: made });
  return made;
}
