import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';

const REF_DIGITS = 32;
/** Far more than can be answering at once, so a live action never gets a revision twice. */
const REVISIONS_KEPT = 100_000;

const revisions = new Map<string, number>();

/** A digest fits every identity into the length that the reports allow, so no fallback is ever needed. */
export function actionRefFor(
  routeBindingId: string,
  identity: unknown,
  kind = '',
): { actionRef: string; fallback: boolean } {
  const digest = sha256Hex(JSON.stringify([routeBindingId, String(identity), kind]));
  return { actionRef: `ACTION-${digest.slice(0, REF_DIGITS).toUpperCase()}`, fallback: false };
}

/** The door spends one key for each revision of an action: what is judged again needs the next one. */
export function nextActionRevision(key: string): number {
  const revision = (revisions.get(key) ?? 0) + 1;
  revisions.delete(key);
  dropOldest(revisions, REVISIONS_KEPT);
  revisions.set(key, revision);
  return revision;
}
