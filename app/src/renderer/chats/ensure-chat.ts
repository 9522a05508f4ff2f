import { currentFoldersProject } from '../frame/side-drawers.ts';
import { newChatObject } from '../state/chat-record.ts';
import { type Chat, chatsOf, codexAccount } from '../state/chats.ts';
import { birthProjects, projectAt } from '../state/projects.ts';
import { instOf } from '../state/windows.ts';

/** The window's chat; a window without one gets a new chat, which is stored with its first message. */
export function ensureChat(agent: string, instanceId: string): Chat {
  const inst = instOf(agent, instanceId);
  if (!inst.chat) {
    inst.chat = newChatObject(agent, Date.now());
    const project = birthProjects.get(instanceId);
    birthProjects.delete(instanceId);
    if (project) inst.chat.project = project;
    else if (projectAt(currentFoldersProject())) inst.chat.workFolder = currentFoldersProject();
    if (agent === 'codex' && codexAccount.fp) inst.chat.acct = codexAccount.fp;
    chatsOf(agent).unshift(inst.chat);
  }
  return inst.chat;
}
