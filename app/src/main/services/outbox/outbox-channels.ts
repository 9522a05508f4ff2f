import { type Registry, serve } from '../../../shared/channels/contract.ts';
import { type OutboxRefusal, outboxBridge } from '../../../shared/channels/outbox.ts';
import { crashHold } from '../../core/crash-hold.ts';
import { refuseForeignPage } from '../../core/own-page.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import * as outbox from './outbox.ts';

export interface ChannelDeps<Event> {
  validateSender(event: Event): boolean;
  /** The chats whose turns run on although their window was reloaded. */
  listOrphans(): readonly { readonly agent: string; readonly chatId: string }[];
}

const STOP_REASON_MAX = 40;
const INSTANCE_ID_MAX = 64;

/** The window's doors to the queue. */
export function register<Event extends { readonly sender: PageHandle }>(
  registry: Registry<Event>,
  deps: ChannelDeps<Event>,
): void {
  const asked =
    <Args extends unknown[], Answer>(work: (page: PageHandle, ...args: Args) => Answer) =>
    (event: Event, ...args: Args): Answer | OutboxRefusal =>
      deps.validateSender(event) ? work(event.sender, ...args) : refuseForeignPage();

  serve(registry, outboxBridge, {
    submitMessage: asked((page, clientRequestId, payload) =>
      crashHold() ? { ok: false, error: 'crashHold' } : outbox.submit(clientRequestId, payload, page),
    ),
    outboxAttach: asked(outbox.attach),
    outboxDecide: asked((_page, agent, qid, action) => outbox.decide(agent, qid, action)),
    outboxCancelChat: asked((_page, agent, chatId, reason) =>
      outbox.cancelChat(agent, chatId, typeof reason === 'string' ? reason.slice(0, STOP_REASON_MAX) : ''),
    ),
    outboxKick: (event, agent, chatId) => {
      if (deps.validateSender(event)) outbox.kick(agent, chatId);
    },
    outboxDetach: (event, instanceId) => {
      if (!deps.validateSender(event)) return;
      if (typeof instanceId === 'string' && instanceId.length <= INSTANCE_ID_MAX)
        outbox.detachInstance(instanceId);
    },
    turnsOrphans: asked((_page, agent, chatId, instanceId) => ({
      ok: true,
      resumed: chatId ? outbox.reattach(agent, chatId, instanceId ?? '') : { ok: false },
      list: deps.listOrphans(),
    })),
  });
}
