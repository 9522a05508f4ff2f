/*
 * Binds the channels of the outbox bridge to the queue's functions and trims or checks the loosely
 * typed arguments on the way. Most handlers pass straight through; submitting also depends on the
 * crash hold. The answer of `serve` goes back to the window that called.
 */
import { outboxBridge } from '../../../shared/channels/outbox.ts';
import { crashHold } from '../../core/crash-hold.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import * as outbox from './outbox.ts';

interface ChannelDeps {
  /** The chats whose turns run on although their window was reloaded. */
  listOrphans(): readonly { readonly agent: string; readonly chatId: string }[];
}

/**
 * A longer reason is cut, and one that is no text becomes an empty string, so a chat can be
 * canceled whatever is sent as the reason.
 */
const STOP_REASON_MAX = 40;
/**
 * A longer instance id is ignored and not cut, since a shortened one could name another window.
 */
const INSTANCE_ID_MAX = 64;

/** The window's doors to the queue. */
export function register<Event extends { readonly sender: PageHandle }>(
  registry: Registry<Event>,
  deps: ChannelDeps,
): void {
  // Only new messages are refused during a crash hold. Deciding, canceling and detaching still
  // work, so the person can clear what is already queued.
  serve(registry, outboxBridge, {
    submitMessage: ({ sender }, clientRequestId, payload) =>
      crashHold() ? { ok: false, error: 'crashHold' } : outbox.submit(clientRequestId, payload, sender),
    outboxAttach: ({ sender }, ...place) => outbox.attach(sender, ...place),
    outboxDecide: (_event, agent, qid, action, choice) => outbox.decide(agent, qid, action, choice),
    outboxCancelChat: (_event, agent, chatId, reason) =>
      outbox.cancelChat(agent, chatId, typeof reason === 'string' ? reason.slice(0, STOP_REASON_MAX) : ''),
    outboxKick: (_event, agent, chatId) => void outbox.kick(agent, chatId),
    outboxDetach: (_event, instanceId) => {
      if (typeof instanceId === 'string' && instanceId.length <= INSTANCE_ID_MAX)
        outbox.detachInstance(instanceId);
    },
    outboxReopened: () => ({ ok: true, chats: outbox.takeReopened(), open: outbox.listOpen() }),
    turnsOrphans: (_event, agent, chatId, instanceId) => ({
      ok: true,
      resumed: chatId ? outbox.reattach(agent, chatId, instanceId ?? '') : { ok: false },
      list: deps.listOrphans(),
    }),
    turnsEnded: (_event, ...place) => ({ ok: true, turns: outbox.takeEnded(...place) }),
  });
}
