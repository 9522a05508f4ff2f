// A chat is born in the window, as by the person's own click; the phone only asks for it.
import { phoneBridge } from '../../../shared/channels/phone.ts';
import { textOf } from '../../../shared/values.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { createAsk } from './ask-window.ts';
import type { OpenTabs } from './open-tabs.ts';
import {
  type Body,
  isChatId,
  type RemoteReply,
  refuse,
  type WritableAgent,
} from './ovrel-remote-protocol.ts';

export interface NewChatDeps {
  readonly registry: Registry;
  readonly openTabs: OpenTabs;
  getPage(): PageHandle | undefined;
  readonly newChatWaitMs?: number;
}

/** Short, for the bot holds back the phone's other calls, its cards included, for as long. */
const WAIT_MS = 5000;
const REASON_MAX = 64;

export function createNewChatTask({ registry, openTabs, getPage, newChatWaitMs = WAIT_MS }: NewChatDeps) {
  const { ask, take } = createAsk(getPage, 'nc', newChatWaitMs);
  serve(registry, phoneBridge, { ovrelNewChatDone: (_event, answer: unknown) => take(answer) });

  function judge(agent: WritableAgent, { ok, reason, chatId }: Body): RemoteReply {
    if (ok !== true) return refuse(textOf(reason).slice(0, REASON_MAX) || 'window-refused');
    if (!isChatId(chatId)) return refuse('bad-chat-id');
    return openTabs.columnOf(agent, chatId) ? { ok: true, agent, chatId } : refuse('chat-not-open');
  }

  return async (agent: WritableAgent): Promise<RemoteReply> =>
    judge(agent, await ask(phoneBridge.onOvrelNewChat.channel, { agent }));
}
