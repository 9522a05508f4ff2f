// Judges an answer that the person has already seen. Its bytes are never touched: a verdict goes to the agent as
// one word, so that the correction arrives in the same turn, and the record never claims more than happened.
import {
  type RouteBinding,
  routeForProviderPhase,
  routeForTerminalAgent,
} from '../../../control-core/routes/route-catalog.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { remember } from './control-delivery-journal.ts';
import { ANSWER, ANSWER_REPLACED } from './control-door-word.ts';
import { heldQuoteFor } from './control-held-quote.ts';
import { type EngineAnswer, neighbours } from './delivery/answer-neighbours.ts';
import { type JudgedAnswer, judgeAnswer, notJudged, takeWordFor } from './delivery/judge-answer.ts';

export interface ShownAnswer extends EngineAnswer {
  /** Hands the word into the live turn, and says now or later whether it went out. */
  readonly handToAgent?: ((word: string) => boolean | Promise<boolean>) | null | undefined;
  /** Only the engine's last message is kept as its answer, so a short correction would cost the person the rest. */
  readonly nextMessageReplaces?: boolean;
  readonly noteToHuman?: ((line: string) => unknown) | null | undefined;
}

function markIfFalse(answer: ShownAnswer, { result, trace }: JudgedAnswer): void {
  const held = heldQuoteFor(answer.text, result.factualOutcome, trace);
  if (held) attempt('[control] false answer', () => neighbours.markFalseAnswer?.(answer, held.quote));
}

function noteHanded(
  answer: ShownAnswer,
  judged: JudgedAnswer,
  word: string,
  handed: boolean | Promise<boolean>,
): string | null {
  function note(wentOut: boolean): void {
    // An engine that says this only later has shown the person its own note by then.
    const noteToHuman = handed instanceof Promise ? null : answer.noteToHuman;
    if (!wentOut) markIfFalse({ ...answer, noteToHuman }, judged);
    remember({
      ...judged.fields,
      journalReason: 'HELD_DOOR_WORD',
      doorWord: true,
      handoff: wentOut ? 'HANDED_TO_MODEL' : 'MODEL_UNREACHABLE',
    });
  }
  if (handed instanceof Promise) {
    void handed.then(
      (wentOut) => note(wentOut !== false),
      () => note(false),
    );
    return word;
  }
  note(handed === true);
  return handed === true ? word : null;
}

function judgeOnRoute(answer: ShownAnswer, phase: string, routeOf: () => RouteBinding) {
  let route: RouteBinding;
  try {
    route = routeOf();
  } catch (cause) {
    return notJudged(
      { providerId: answer.providerId, phase, requestId: answer.requestId },
      'CONTROL_ROUTE_UNKNOWN',
      cause,
    );
  }
  return judgeAnswer(answer, phase, route.routeBindingId);
}

function judgeShown(answer: ShownAnswer, phase: string, routeOf: () => RouteBinding): string | null {
  const { handToAgent } = answer;
  const judged = judgeOnRoute(answer, phase, routeOf);
  const { result, fields } = judged;
  const word =
    judged.result && handToAgent
      ? takeWordFor(answer.nextMessageReplaces ? ANSWER_REPLACED : ANSWER, answer, judged)
      : null;
  // The word goes first: the agent server takes it only for an instant after the answer.
  const handed =
    word && handToAgent && judged.result
      ? noteHanded(
          answer,
          judged,
          word,
          orElse(() => handToAgent(word), false),
        )
      : null;
  if (!word) {
    if (judged.result) markIfFalse(answer, judged);
    const journalReason =
      fields.journalReason ?? (result?.gateFailure ? 'WIRE_FAILURE' : 'OBSERVED_AFTER_DELIVERY');
    remember({ ...fields, journalReason, handoff: 'ALREADY_SHOWN_BY_STREAM' });
  }
  // Advice on an answer that another one replaces would stand under that one.
  if (result && !(handed && answer.nextMessageReplaces))
    attempt('[control] style advice', () => neighbours.adviseAfterAnswer?.(answer, result.styleOutcome));
  return handed;
}

/** For Claude, Codex and the GPT subscription. Answers at once: the word when it has left for the agent, else null. */
export const holdWordForAnswer = (answer: ShownAnswer): string | null =>
  judgeShown(answer, 'TERMINAL_ANSWER', () => routeForTerminalAgent(answer.providerId));

/** A keyed provider's streamed turn has ended with its stream, so the verdict is only written down. */
export function observeStreamedAnswer(answer: Omit<ShownAnswer, 'handToAgent'>): void {
  const { providerId, loopbackDefault } = answer;
  judgeShown({ ...answer, userText: null, handToAgent: null }, 'CHAT_STREAM', () =>
    routeForProviderPhase(providerId, 'CHAT_STREAM', loopbackDefault),
  );
}
