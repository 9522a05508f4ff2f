// What goes with a chat that the person deletes, beside its messages. They are still there to tell what that is.
import { messageOf } from '../../shared/errors.ts';
import { warn } from '../core/log.ts';
import { forgetLooks } from '../services/actions/chat-looks.ts';
import { forgetMade } from '../services/actions/made-before.ts';
import * as chatStore from '../services/chats/chat-store/index.ts';
import { forgetClaudeSession } from '../services/claude/session-record.ts';
import { forgetSeen } from '../services/evidence/reads/seen-earlier.ts';
import { forgetChanges } from '../services/evidence/reads/taken-back.ts';
import * as files from '../services/files/index.ts';
import { removeShots } from '../services/mcp/computer/saved-shots.ts';
import * as outbox from '../services/outbox/outbox.ts';
import type { Engines } from './engines.ts';

const messagesOf = (agent: string, chatId: string) =>
  chatStore.readJournalSync(agent, chatId)?.messages ?? [];

type Codex = Pick<Engines['codex'], 'forgetThread'>;

/** Each by itself: what can't be removed keeps neither the rest nor the chat. */
export async function removeBelongings(agent: string, chatId: string, codex?: Codex): Promise<void> {
  for (const remove of [removeAttached, removeScreenshots, forgetNotes, forgetConversation]) {
    try {
      await remove(agent, chatId, codex);
    } catch (error) {
      warn(`[chat-store] delete ${agent}/${chatId}:`, messageOf(error));
    }
  }
}

async function removeAttached(agent: string, chatId: string): Promise<void> {
  const named = outbox.attachedFiles(agent, chatId).map(({ path }) => path);
  const attached = files.chatUploads(agent, chatId, named);
  const own = await chatStore.ownFilesOf(agent, chatId, attached);
  files.removeUploads(agent, chatId, files.withoutShownPictures(agent, chatId, own));
}

async function removeScreenshots(agent: string, chatId: string): Promise<void> {
  const shots = messagesOf(agent, chatId).flatMap((message) => message.shots ?? []);
  removeShots(await chatStore.ownFilesOf(agent, chatId, shots));
}

/** What the workspace has noted of the agent's work in files. */
async function forgetNotes(agent: string, chatId: string): Promise<void> {
  forgetChanges(chatId);
  forgetLooks(chatId);
  forgetMade(messagesOf(agent, chatId).flatMap(({ cid }) => cid ?? []));
}

/** The agent's program remembers every word for when the chat goes on. A branch may begin with the same memory. */
async function forgetConversation(agent: string, chatId: string, codex?: Codex): Promise<void> {
  const listed = chatStore.listChats(agent);
  const isUsed = (id: string) =>
    !listed.ok ||
    listed.chats.some((chat) => chat.id !== chatId && (chat.sessionId === id || chat.threadId === id));
  for (const id of chatStore.conversationsOf(agent, chatId).filter((each) => !isUsed(each))) {
    forgetSeen(id);
    if (agent === 'claude') forgetClaudeSession(id);
    else await codex?.forgetThread(id);
  }
}
