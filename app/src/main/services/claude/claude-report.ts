import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import type { ClaudeCore } from './claude-core.ts';
import type { ClaudeTurnPayload, TurnEndReport } from './claude-types.ts';

const ROUTE = 'ROUTE-BINDING-CLAUDE-CLI-ANSWER-V1';

/** The one report of a turn's end. A neighbour that fails keeps none of the others from hearing of it. */
export function reportEnd({ ports }: ClaudeCore, turnId: string, end: TurnEndReport): void {
  const { outbox, liveTurns, observeControlShadowRoute } = ports;
  const steps = [
    () => outbox.turnEnded('claude', turnId, end),
    () => end.clean || observeControlShadowRoute(ROUTE, end.stopped ? 'STOPPED' : 'ERROR'),
    () => liveTurns.discard('claude', turnId),
    () => outbox.turnClosed('claude', turnId),
  ];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      warn('[claude] отчёт о конце хода:', redactSecrets(String(error)));
    }
  }
}

/** The report of a turn that ends between two runs: what it has shown is a cut answer. */
export function reportCut(
  core: ClaudeCore,
  { id, soFar }: ClaudeTurnPayload,
  stopped: boolean,
  claudeSessionId = '',
): void {
  reportEnd(core, id, {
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
