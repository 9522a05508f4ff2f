import { remember } from '../../control/control-delivery-runtime.ts';
import type { ReadMap } from '../../evidence/reads/agent-read-map.ts';
import type { TurnSteps } from '../../evidence/turn/turn-steps.ts';
import type { PermissionRequest } from '../../permissions/permissions.ts';
import type { StepFields } from '../../task-policy/task-intent-facts.ts';
import type { ProposalRequest } from '../proposal-types.ts';

export interface RunFields extends StepFields {
  readonly providerId: string;
  readonly requestId: string;
  readonly taskFactsForMutation?: ProposalRequest['taskFactsForMutation'];
  readonly steps?: Pick<TurnSteps, 'onFinish'> | null | undefined;
}

/** What an engine's road gives beside the step's fields. */
export interface RunWatchContext {
  readonly stepId: string | null | undefined;
  readonly background: boolean;
  readonly readMap: ReadMap;
  /** Hands a word into the live turn, and answers whether it left. */
  handToAgent(word: string): boolean | Promise<boolean>;
  /** Where a card of this window goes. */
  readonly card: Pick<PermissionRequest, 'agent' | 'instanceId' | 'wc'>;
}

export interface WatchedRun {
  readonly fields: RunFields;
  readonly context: RunWatchContext;
}

/** One line of the delivery journal about a run: closed words and counts, no path. */
export function journalRun(
  { providerId, requestId }: RunFields,
  outcome: Partial<Parameters<typeof remember>[0]>,
): void {
  remember({
    providerId,
    requestId,
    phase: 'STEP_REQUEST',
    journalReason: 'RUN_CHANGES_CHECKED',
    handoff: 'NOT_HANDED',
    ...outcome,
  });
}

export async function tellAgent({ context }: WatchedRun, word: string): Promise<boolean> {
  try {
    return (await context.handToAgent(word)) === true;
  } catch {
    return false;
  }
}
