import { openProject } from '../frame/side-drawers.ts';
import { newChatObject } from '../state/chat-record.ts';
import { type Chat, chatsOf, codexAccount } from '../state/chats.ts';
import { birthProjects, chatProjectPath } from '../state/projects.ts';
import { instOf } from '../state/windows.ts';
import { persistChatMeta } from './persist-chat.ts';

/** The window's chat; a window without one gets a new chat, which is stored with its first message. */
export function ensureChat(agent: string, instanceId: string): Chat {
  const inst = instOf(agent, instanceId);
  if (inst.chat) {
    if (joinProject(inst.chat, openProject())) persistChatMeta(agent, inst.chat);
    return inst.chat;
  }
  inst.chat = newChatObject(agent, Date.now());
  joinProject(inst.chat, birthProjects.get(instanceId) ?? openProject());
  birthProjects.delete(instanceId);
  if (agent === 'codex' && codexAccount.fp) inst.chat.acct = codexAccount.fp;
  chatsOf(agent).unshift(inst.chat);
  return inst.chat;
}

/** A chat belongs where its agent works, and stays there. One that the person took out of its project joins no other. */
function joinProject(chat: Chat, path: string | undefined): boolean {
  if (!path || chatProjectPath(chat) || chat.workFolder) return false;
  chat.project = path;
  return true;
}
