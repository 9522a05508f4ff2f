import { join } from 'node:path';
import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { isAllowedPath, isChatAttachment } from '../files/index.ts';
import { chatRoots } from './chat-grants.ts';
import { readBeltDirs } from './claude-cage.ts';
import { codexHomeDir } from './engine-homes.ts';

/**
 * Where a turn is at home: the enabled folders, the agent's own work folder, what the person attached, and the folders
 * opened for this chat.
 */
export const turnBelt =
  (agent: string, chatId: string) =>
  (path: string): boolean => {
    const real = resolveSafe(path);
    const own = agent === 'claude' ? [] : [join(codexHomeDir(), 'tmp')];
    const folders = [...readBeltDirs(), ...own, ...chatRoots(chatId)];
    return (
      isAllowedPath(path) ||
      folders.some((folder) => isWithin(real, resolveSafe(folder))) ||
      isChatAttachment(path, agent, chatId)
    );
  };
