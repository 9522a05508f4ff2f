import { agent } from '../../../core/i18n.ts';
import {
  type PermissionAnswer,
  type PermissionRequest,
  request,
  takeBeside,
} from '../../permissions/permissions.ts';
import {
  approvedWord,
  isApproved,
  type PermissionContinuation,
  refusalWord,
  stepCardFields,
} from '../../permissions/step-card-answer.ts';
import type { ToolQuestion, ToolVerdict } from '../claude-core.ts';

export const ALLOW: ToolVerdict = { behavior: 'allow' };

export type Card = Omit<PermissionRequest, 'agent' | 'instanceId' | 'wc' | 'signal'>;

/** A held call never ran: the turn's memory must not count it as a failed attempt. */
export function hold({ steps, toolUseId }: ToolQuestion, word: string): ToolVerdict {
  steps.hold(toolUseId);
  return { behavior: 'deny', message: word };
}

interface Asking {
  readonly card: Card;
  readonly check?: PermissionContinuation;
  /** Of a step: a yes to its whole class is judged by them. */
  readonly stepFields?: object;
  /** After a yes that the door let stand. */
  allow?(answer: PermissionAnswer): ToolVerdict | Promise<ToolVerdict>;
}

/** A yes is judged once more: the world may have changed while the person thought. */
export async function askPerson(
  question: ToolQuestion,
  { card, check, stepFields, allow }: Asking,
): Promise<ToolVerdict> {
  const { instanceId, wc, withdrawn: signal, isLive } = question;
  // The turn's cards were closed at its end; one raised now would stay.
  if (!isLive()) return { behavior: 'deny', message: agent('main.claude.turnOver') };
  const answer = await request({
    agent: 'claude',
    instanceId,
    wc,
    signal,
    ...card,
    ...stepCardFields(check, card.bulkSafe === true),
  });
  if (!isApproved(check, answer, isLive())) {
    const message = refusalWord(check, answer) ?? agent('main.perm.userDenied');
    return { behavior: 'deny', message, byPerson: !answer.closedReason };
  }
  // Before the yes: the program hands it over with the step's result.
  const said = takeBeside(instanceId);
  if (said) question.handToAgent(said);
  const word = approvedWord(check, answer, stepFields);
  return word ? hold(question, word) : (allow?.(answer) ?? ALLOW);
}
