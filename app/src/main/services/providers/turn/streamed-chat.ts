import type { ProviderUsage } from '../../../../shared/turn-events.ts';
import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { makeStreamRedactor, redactKnownSecret } from '../../../core/safe/index.ts';
import { observeStreamedAnswer } from '../../control/control-answer-road.ts';
import { followSources } from '../search/provider-perplexity.ts';
import { requestReply } from './chat-request.ts';
import { billSearch, masked, type ProviderTurn, TurnFailure, usageOf } from './provider-turn.ts';

/** A turn without tools: the person reads the answer while it is written. */
export async function streamedChat(turn: ProviderTurn): Promise<ProviderUsage | undefined> {
  const { send, key } = turn;
  const redactor = makeStreamRedactor();
  const sources =
    turn.cfg.search === 'always' ? followSources((list) => send({ type: 'sources', list })) : undefined;
  let arrived = '';
  let shown = '';

  function show(safe: string): void {
    if (!safe) return;
    // The redactor gives whole words, so a key never lies in two pieces.
    const text = redactKnownSecret(safe, key);
    shown += text;
    send({ type: 'answer', text });
  }

  function showArrived(): void {
    if (arrived) show(redactor.feed(arrived));
    arrived = '';
    sources?.sendIfGrown();
  }

  const reply = await requestReply(turn, undefined, {
    onChunk(chunk, text) {
      arrived += text;
      sources?.note(chunk, text);
    },
    onPause: showArrived,
  }).finally(showArrived);
  show(redactor.flush());
  if (sources) billSearch(turn);
  if (!shown.trim()) throw new TurnFailure(t('main.prov.emptyAnswer'));
  sources?.sendAll();
  if (reply.cutNote) send({ type: 'note', text: reply.cutNote });

  // The answer has been read: the verdict is only written down, and the turn's end doesn't wait for it.
  setImmediate(attempt, '[providers] answer not observed', () =>
    observeStreamedAnswer({
      providerId: turn.providerId,
      loopbackDefault: turn.loopbackDefault,
      requestId: turn.id,
      text: shown,
      secretInSource: shown !== reply.text && masked(reply.text, key) !== reply.text,
    }),
  );
  return usageOf(turn);
}
