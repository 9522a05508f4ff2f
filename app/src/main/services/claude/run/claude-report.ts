import { attempt } from '../../../core/attempt.ts';
import type { ClaudeCore } from '../claude-core.ts';
import type { ClaudeTurnEnd, ClaudeTurnPayload } from '../claude-types.ts';

const ROUTE = 'ROUTE-BINDING-CLAUDE-CLI-ANSWER-V1';

/** A neighbour that fails must neither end the turn nor keep the others from hearing of it. */
export const tellQueue = (work: () => unknown): void => attempt('[claude] очередь не приняла отчёт', work);

/** The one report of a turn's end. */
export function reportEnd(
  { ports, windows }: ClaudeCore,
  { id: turnId, opts }: ClaudeTurnPayload,
  end: ClaudeTurnEnd,
): void {
  const { outbox, liveTurns, observeControlShadowRoute } = ports;
  const wasHeard = Boolean(end.native.claudeSessionId);
  if (wasHeard || end.stopped) windows.noteTurn(opts.chatId, wasHeard);
  tellQueue(() => outbox.turnEnded('claude', turnId, end));
  if (!end.clean) tellQueue(() => observeControlShadowRoute(ROUTE, end.stopped ? 'STOPPED' : 'ERROR'));
  tellQueue(() => liveTurns.discard('claude', turnId));
  tellQueue(() => outbox.turnClosed('claude', turnId));
}

/** The report of a turn that ends between two runs: what it has shown is a cut answer. */
export function reportCut(
  core: ClaudeCore,
  payload: ClaudeTurnPayload,
  stopped: boolean,
  claudeSessionId = '',
): void {
  const { soFar } = payload;
  reportEnd(core, payload, {
    clean: false,
    stopped,
    answer: soFar?.shown ?? '',
    answeredAttempts: soFar?.answeredAttempts ?? [],
    native: { claudeSessionId },
  });
}

/** Answers the queue's start once, whoever answers first. */
export function answerStart(payload: ClaudeTurnPayload, ok: boolean, reason?: string): void {
  const answer = payload.__outboxStart;
  payload.__outboxStart = undefined;
  answer?.(ok, reason);
}

/** No process came of it. A start is refused to the queue; a turn that had begun before is reported instead. */
export function endUnstarted(
  core: ClaudeCore,
  payload: ClaudeTurnPayload,
  reason: string,
  stopped = false,
): void {
  if (stopped || !payload.__outboxStart) reportCut(core, payload, stopped);
  answerStart(payload, false, reason);
}
