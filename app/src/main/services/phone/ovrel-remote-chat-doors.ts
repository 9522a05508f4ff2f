// The three doors about chats. The gateway judges the caller; a port's failure becomes a refusal here.
import { recordOf } from '../../../shared/values.ts';
import { warn } from '../../core/log.ts';
import { maskedMessage } from './masked.ts';
import {
  type Body,
  isOneOf,
  type Refusal,
  type RemoteCall,
  type RemoteReply,
  refuse,
  WRITABLE_AGENT_IDS,
  type WritableAgent,
} from './ovrel-remote-protocol.ts';

type Reply = RemoteReply | Promise<RemoteReply>;

/**
 * Each port may be absent, in which case its door answers with a refusal.
 */
export interface ChatPorts {
  chatMessages?(agent: unknown, chatId: unknown): Reply;
  setChatFolder?(agent: unknown, chatId: unknown, folder: unknown): Reply;
  newChat?(agent: WritableAgent): Reply;
}

interface DoorDeps extends ChatPorts {
  authorize(method: string, call: RemoteCall): Refusal | undefined;
}

export function createChatDoors({ authorize, chatMessages, setChatFolder, newChat }: DoorDeps) {
  // Builds one door: the caller is judged first, and the body isn't touched before that. `failure`
  // is the reason the phone gets, while the error itself goes masked to the log.
  const door =
    (method: string, what: string, failure: string, serve: (body: Body) => Reply) =>
    async (call: RemoteCall): Promise<RemoteReply> => {
      const refusal = authorize(method, call);
      if (refusal) return refusal;
      try {
        // The await is needed: a promise returned bare would reject outside this try and miss the
        // refusal.
        return await serve(recordOf(call.body));
      } catch (error) {
        warn(`[ovrel-remote] ${what} failed:`, maskedMessage(error));
        return refuse(failure);
      }
    };

  // In the first two doors a port that is absent or gives nothing ends in the same refusal. They
  // pass their fields on as they came, so the ports must check them.
  return {
    chatMessages: door(
      'phone-chat',
      'chat read',
      'chat-read-failed',
      ({ agent, chatId }) => chatMessages?.(agent, chatId) ?? refuse('chats-unavailable'),
    ),
    setChatFolder: door(
      'set-chat-folder',
      'chat folder',
      'chat-write-failed',
      ({ agent, chatId, folder }) => setChatFolder?.(agent, chatId, folder) ?? refuse('chats-unavailable'),
    ),
    newChat: door('new-chat', 'new chat', 'new-chat-failed', ({ agent }) => {
      // Checked before the agent, so without a receiver even an unknown agent hears 'no-receiver'.
      if (!newChat) return refuse('no-receiver');
      // Also narrows the type, since the port takes only agents that can be written to.
      return isOneOf(WRITABLE_AGENT_IDS, agent) ? newChat(agent) : refuse('agent-not-writable');
    }),
  };
}
