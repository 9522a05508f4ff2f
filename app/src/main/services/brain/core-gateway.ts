import core from '../../../../data/brain/core.json' with { type: 'json' };
import { messageOf } from '../../../shared/errors.ts';
import { recordOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { readJournalSync } from '../chats/chat-store/index.ts';
import { journalUserSourceOf, type UserSource } from '../outbox/intake/message-source.ts';

const REASON_CHARS = 500;

interface TurnPayload {
  readonly id: string;
  readonly opts: { readonly userSource?: unknown; readonly skills?: string | undefined };
}

/** The rules that stand first in every prompt of every agent. */
function coreText(rules: readonly { id: string; body: string }[] = core.items): string {
  if (rules.length === 0) throw new Error('Core registry is empty.');
  return rules.map(({ id, body }) => `- [${id}] ${body}`).join('\n');
}

/** The stored question that a window names, when it stands in that chat once and in exactly these words. */
function storedSource(agent: string, claimed: unknown): UserSource | undefined {
  const { messageRef, conversationRef, text } = recordOf(claimed);
  if (typeof messageRef !== 'string' || typeof conversationRef !== 'string') return undefined;
  const journal = orElse(() => readJournalSync(agent, conversationRef), undefined);
  const [message, second] = journal?.messages.filter(({ cid }) => cid === messageRef) ?? [];
  if (second || message?.role !== 'user' || typeof text !== 'string' || message.text !== text)
    return undefined;
  return journalUserSourceOf(conversationRef, { ...message, cid: messageRef, text });
}

/**
 * A copy of the payload with the rules in its options; without them no turn starts and the window is told.
 * A source of the person's words is believed only when the queue or the chat's journal vouches for it.
 */
export function sealPayload<Payload extends TurnPayload>(
  agent: string,
  event: { readonly sender: PageHandle; readonly __outbox?: true },
  payload: Payload,
  channel: string,
  assemble: () => string = coreText,
): (Payload & { readonly opts: { readonly skills: string } }) | undefined {
  try {
    const userSource = event.__outbox
      ? payload.opts.userSource
      : storedSource(agent, payload.opts.userSource);
    return { ...payload, opts: { ...payload.opts, userSource, skills: assemble() } };
  } catch (error) {
    const reason = redactSecrets(messageOf(error)).slice(0, REASON_CHARS);
    if (!event.sender.isDestroyed()) {
      event.sender.send(channel, {
        id: payload.id,
        type: 'error',
        text: t('main.brain.requiredUnavailable', { reason }),
      });
      event.sender.send(channel, { id: payload.id, type: 'done' });
    }
    return undefined;
  }
}
