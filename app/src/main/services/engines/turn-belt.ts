import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { enabledRoots, isChatAttachment } from '../files/places.ts';
import { chatRoots } from './chat-grants.ts';
import { readBeltDirs } from './claude-cage.ts';

/** Where a turn is at home: the enabled folders, what the person attached, and the folders opened for this chat. */
export const turnBelt =
  (agent: string, chatId: string) =>
  (path: string): boolean => {
    const real = resolveSafe(path);
    const folders = [...readBeltDirs(enabledRoots()), ...chatRoots(chatId)];
    return (
      folders.some((folder) => isWithin(real, resolveSafe(folder))) || isChatAttachment(path, agent, chatId)
    );
  };
