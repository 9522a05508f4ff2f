/*
 * Masks the key in a finished answer and passes it, with its evidence, through the control
 * delivery. Text that leaves as `answer` events is gathered on its way to the window and returned,
 * so a result of '' means that nothing was shown.
 */
import { deliverProviderFinal, type ProviderFinal } from '../../control/control-delivery-runtime.ts';
import { answerChat } from '../../engines/answer-evidence.ts';
import { masked, type ProviderTurn } from './provider-turn.ts';

type Evidence = Omit<ProviderFinal, 'providerId' | 'requestId' | 'text' | 'send'>;

/** Takes a whole answer through the door. Answers what the window got; nothing when the model must answer again. */
export function deliverFinal(turn: ProviderTurn, raw: string, evidence: Evidence): string | undefined {
  const text = masked(raw, turn.key);
  let shown = '';
  const result = deliverProviderFinal({
    providerId: turn.providerId,
    requestId: turn.id,
    loopbackDefault: turn.loopbackDefault,
    text,
    secretInSource: text !== raw,
    userText: turn.userSource?.text,
    ...answerChat(turn.agent, turn.chatId),
    instanceId: turn.instanceId,
    send(event) {
      // Other event types are passed on too, but add nothing to the returned text.
      if (event.type === 'answer') shown += event.text;
      return turn.send(event);
    },
    ...evidence,
  });
  return result === true ? undefined : shown;
}
