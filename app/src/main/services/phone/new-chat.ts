// A chat is born in the window, as by the person's own click; the phone only asks for it.
import { phoneBridge } from '../../../shared/channels/phone.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { PageHandle } from '../../core/shell-types.ts';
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
  const waiting = new Map<string, (answer: Body) => void>();
  let asked = 0;
  serve(registry, phoneBridge, {
    ovrelNewChatDone: (_event, answer: unknown) =>
      waiting.get(textOf(recordOf(answer).token))?.(recordOf(answer)),
  });

  function judge(agent: WritableAgent, { ok, reason, chatId }: Body): RemoteReply {
    if (ok !== true) return refuse(textOf(reason).slice(0, REASON_MAX) || 'window-refused');
    if (!isChatId(chatId)) return refuse('bad-chat-id');
    return openTabs.columnOf(agent, chatId) ? { ok: true, agent, chatId } : refuse('chat-not-open');
  }

  return (agent: WritableAgent): Promise<RemoteReply> =>
    new Promise((resolve) => {
      const page = getPage();
      if (!page) return resolve(refuse('app-window-closed'));
      const token = `nc-${++asked}`;
      const end = (reply: RemoteReply) => {
        clearTimeout(timer);
        waiting.delete(token);
        resolve(reply);
      };
      const timer = setTimeout(end, newChatWaitMs, refuse('window-no-reply')).unref();
      waiting.set(token, (answer) => end(judge(agent, answer)));
      page.send(phoneBridge.onOvrelNewChat.channel, { token, agent });
    });
}
