/** The one action, in one of its revisions, that a record speaks of. */
export type ActionIdentity = { readonly actionRef: string; readonly actionRevision: number };

const MAX_REF_LENGTH = 200;
const ACTION_PREFIX = 'ACTION-';
const ACTION_SHAPE = /^ACTION-[A-Z0-9]+(?:-[A-Z0-9]+)*$/;

/** A record is named after its action, so one that was carried over from another action is caught by its name. */
export function derivedRefForAction(prefix: unknown, actionRef: unknown): string | null {
  if (typeof prefix !== 'string' || typeof actionRef !== 'string') return null;
  if (actionRef.length > MAX_REF_LENGTH || !ACTION_SHAPE.test(actionRef)) return null;
  const ref = prefix + actionRef.slice(ACTION_PREFIX.length);
  return ref.length > MAX_REF_LENGTH ? null : ref;
}

export const recordBelongsToAction = (record: ActionIdentity, action: ActionIdentity): boolean =>
  record.actionRef === action.actionRef && record.actionRevision === action.actionRevision;
