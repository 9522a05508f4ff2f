import { recordOf, textOf } from '../../../../shared/values.ts';

/** An object of the agent server: every field is checked where it is read. */
export type Frame = Readonly<Record<string, unknown>>;

/** The server writes one word in camel case, the model in snake case. */
export const codexNorm = (value: unknown): string =>
  String(value ?? '')
    .toLowerCase()
    .replace(/[_-]/g, '');

/** The turn that a notification names: `turn/started` and `turn/completed` carry it as an object. */
export const eventTurnId = (params: Frame): string =>
  textOf(params.turnId) || textOf(recordOf(params.turn).id);

const TEXT_PIECE = 'item/agentMessage/delta';

/** Adds the text of `next` to `held`, when both are pieces of one message. */
export function joinDeltas(held: Frame, next: Frame): boolean {
  if (held.method !== TEXT_PIECE || next.method !== TEXT_PIECE) return false;
  const first: Record<string, unknown> = recordOf(held.params);
  const { threadId, turnId, itemId, delta } = recordOf(next.params);
  if (first.itemId !== itemId || first.turnId !== turnId || first.threadId !== threadId) return false;
  if (typeof first.delta !== 'string' || typeof delta !== 'string') return false;
  first.delta += delta;
  return true;
}
