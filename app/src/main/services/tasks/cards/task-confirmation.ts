import { providerAgent } from '../../../../shared/provider-agent.ts';
import { t } from '../../../core/i18n.ts';
import { editsAllowed, getPolicy } from '../../access/perm-policy.ts';
import { acceptOrReject } from '../../permissions/permissions.ts';
import { fail, type TaskAggregate, type TaskPresentation } from '../contract/task-contract.ts';
import { assertOwnContext, raiseChoice } from './ask-human.ts';
import { type LedgerView, taskCardText } from './task-card-text.ts';

export type ConfirmationReply =
  | { readonly type: 'DECISION'; readonly decision: 'ALLOW' | 'DENY' }
  /** The mode let the plan pass: the person has not seen it. */
  | { readonly type: 'ALLOWED_BY_MODE' }
  | { readonly type: 'CLARIFICATION'; readonly text: string }
  | { readonly type: 'CANCELLED' };

/** A closed card is not the person's no. */
const CANCELLED = { type: 'CANCELLED' } as const;

/** In the modes edits and auto the person's message is the consent. */
export const autonomyActive = (engineId: string): boolean => editsAllowed(providerAgent(engineId));
export const isAutoMode = (engineId: string): boolean => getPolicy(providerAgent(engineId)) === 'auto';

/** Asks the person to confirm or decline exactly this version of the plan. */
export async function requestTaskConfirmation(
  task: TaskAggregate,
  presentation: TaskPresentation | undefined,
  facts?: LedgerView | null,
): Promise<ConfirmationReply> {
  if (!presentation) fail('TASK_CONFIRMATION_UNAVAILABLE');
  assertOwnContext(task, presentation);
  if (!presentation.isAlive()) return CANCELLED;
  if (task.phase !== 'PROPOSED' || !task.proposal) fail('TASK_PLAN_REQUIRED');
  if (autonomyActive(presentation.principal)) return { type: 'ALLOWED_BY_MODE' };
  const reply = await raiseChoice(
    { ...presentation, stale: 'TASK_CONFIRMATION_STALE' },
    t('guard.G01_INTENT_TASK_STATE.name'),
    taskCardText(task, facts),
    acceptOrReject('plan'),
  );
  if (reply?.message !== undefined)
    return reply.message.trim() && !reply.choice ? { type: 'CLARIFICATION', text: reply.message } : CANCELLED;
  return reply?.chosen
    ? { type: 'DECISION', decision: reply.chosen === 'PASS' ? 'ALLOW' : 'DENY' }
    : CANCELLED;
}
