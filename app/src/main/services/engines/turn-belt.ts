import { join } from 'node:path';
import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { isAllowedPath, isChatAttachment, isInUploads } from '../files/index.ts';
import { chatFiles } from './chat-files.ts';
import { chatRoots } from './chat-grants.ts';
import { codexHomeDir } from './engine-homes.ts';

/**
 * Where a turn is at home: the enabled folders, the agent's own work folder, what the person attached in this chat, and
 * the folders opened for it. Reading here raises no card; it says nothing about writing.
 */
export const turnBelt =
  (agent: string, chatId: string) =>
  (path: string): boolean => {
    const real = resolveSafe(path);
    const own = agent === 'claude' ? [] : [join(codexHomeDir(), 'tmp')];
    // The chat is only read for a file that may be one of its own.
    const attached = isInUploads(path) ? chatFiles(agent, chatId) : [];
    const folders = [join(userDataDir(), 'claude-work'), ...own, ...attached, ...chatRoots(chatId)];
    return (
      isAllowedPath(path) ||
      folders.some((folder) => isWithin(real, resolveSafe(folder))) ||
      isChatAttachment(path, agent, chatId)
    );
  };
