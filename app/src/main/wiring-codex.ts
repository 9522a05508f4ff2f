/*
 * Builds the Codex engine by handing it the outbox, drafts, chat store, power and launch functions
 * it works with. The caller supplies only the way to turn an outbox record into attachments.
 * Cancelling permissions, holding a word for an answer and observing the route are empty functions
 * here, so callers must accept undefined from them.
 */
import { sealPayload } from './services/brain/core-gateway.ts';
import * as chatStore from './services/chats/chat-store/index.ts';
import * as turnDraft from './services/chats/turn-draft.ts';
import * as turnRescue from './services/chats/turn-rescue.ts';
import { createCodex } from './services/codex/codex.ts';
import type { AskAttachment } from './services/codex/codex-ask-types.ts';
import { launchCodexServer, serverSettings } from './services/codex/codex-launch.ts';
import { askTextOf } from './services/outbox/compose-ask.ts';
import * as outbox from './services/outbox/outbox.ts';
import type { OutboxRecord } from './services/outbox/outbox-types.ts';
import * as power from './services/settings/power.ts';

/** The Codex engine with its neighbours. What isn't built yet answers with the narrowest thing that is true. */
export function wireCodex(attachmentsOf: (record: OutboxRecord) => readonly AskAttachment[]) {
  return createCodex<OutboxRecord>({
    outbox,
    liveTurns: {
      // Unpacks the object into positions: begin('codex', 't1', { chatId: 'c1', instanceId: 'i1'
      // }) becomes turnRescue.begin('codex', 't1', 'c1', 'i1').
      begin: (agent, turnId, { chatId, instanceId }) => turnRescue.begin(agent, turnId, chatId, instanceId),
      discard: turnRescue.discard,
    },
    draft: turnDraft,
    permissions: { cancelFor: () => undefined },
    power,
    launch: launchCodexServer,
    serverSettings,
    seal: sealPayload,
    holdWordForAnswer: () => undefined,
    observeControlShadowCodexRoute: () => undefined,
    chatStore,
    record: { askTextOf, attachmentsOf, userSourceOf: outbox.userSourceOf },
  });
}
