// The final answer of a keyed provider. The person sees it only after the door has.
import { routeForProviderPhase } from '../../../../control-core/routes/route-catalog.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import { type DeliveryRecord, remember } from '../control-delivery-journal.ts';
import { ANSWER_UNSHOWN } from '../control-door-word.ts';
import { readDisabledGuardIds } from '../control-guards.ts';
import { type EngineAnswer, neighbours } from './answer-neighbours.ts';
import { handResult, type Send, showing } from './hand-over.ts';
import { judgeAnswer, notJudged, takeWordFor } from './judge-answer.ts';

export interface ProviderFinal extends EngineAnswer {
  readonly phase: 'TOOL_FINAL' | 'SEARCH_FINAL' | 'AGENT_FINAL';
  readonly send: Send<'answer' | 'note'>;
  /** Hands the door's word to the model as a new round of the same turn; true when the turn took it. */
  readonly reviseWithWord?: ((word: string) => boolean) | null | undefined;
}

function judgeFinal(final: ProviderFinal) {
  const { providerId, phase, requestId } = final;
  let routeBindingId: string;
  try {
    ({ routeBindingId } = routeForProviderPhase(providerId, phase, final.loopbackDefault));
  } catch (cause) {
    return notJudged(
      { providerId, phase, requestId, disabledGuardIds: readDisabledGuardIds() },
      'CONTROL_ROUTE_UNKNOWN',
      cause,
    );
  }
  return judgeAnswer(final, phase, routeBindingId);
}

/** True when the model got the door's word and the window nothing: the revised final comes as a new call. */
export function deliverProviderFinal(final: ProviderFinal): DeliveryRecord | true | null {
  const { send, reviseWithWord } = final;
  const judged = judgeFinal(final);
  const word = judged.result && reviseWithWord ? takeWordFor(ANSWER_UNSHOWN, final, judged) : null;
  if (word && orElse(() => reviseWithWord?.(word), false) === true) {
    remember({
      ...judged.fields,
      journalReason: 'HELD_DOOR_WORD',
      handoff: 'HANDED_TO_MODEL',
      doorWord: true,
    });
    return true;
  }
  const record = handResult(showing(send, 'answer'), judged, final.text);
  if (judged.result && !record?.doorWord) {
    const { styleOutcome } = judged.result;
    attempt('[control] style advice', () =>
      neighbours.adviseAfterAnswer?.({ ...final, noteToHuman: showing(send, 'note') }, styleOutcome),
    );
  }
  return record;
}
