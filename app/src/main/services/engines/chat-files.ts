import { isSafeArg } from '../../core/safe/index.ts';

type ChatFiles = (agent: string, chatId: string) => readonly string[];

let attached: ChatFiles = () => [];

/** The queue knows what the person has attached in which chat. */
export function configureChatFiles(read: ChatFiles): void {
  attached = read;
}

/** What one chat's agent may open of all attached files: the chat's own folder, and single files elsewhere. */
export const chatFiles: ChatFiles = (agent, chatId) => (isSafeArg(chatId) ? attached(agent, chatId) : []);
