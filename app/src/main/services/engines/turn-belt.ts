import { join } from 'node:path';
import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { shownIn } from '../../core/shown-temp.ts';
import { userDataDir } from '../../core/user-data.ts';
import { isAllowedPath, isChatAttachment, isInUploads } from '../files/index.ts';
import { chatFiles } from './chat-files.ts';
import { chatRoots } from './chat-grants.ts';
import { personalDirs } from './closed-places.ts';
import { codexHomeDir } from './engine-homes.ts';

/**
 * Where a turn is at home: the enabled folders, the agent's own work folder and skills, what the person attached in this
 * chat, the folders opened for it, and the copies of what its commands left in /tmp. Reading here raises no card; it says
 * nothing about writing.
 */
export const turnBelt =
  (agent: string, chatId: string) =>
  (path: string): boolean => {
    // First, as a search can meet thousands of links in a project.
    if (isAllowedPath(path)) return true;
    const real = resolveSafe(path);
    // Codex opens a skill as any other file.
    const own = agent === 'claude' ? [] : ['tmp', 'skills'].map((name) => join(codexHomeDir(), name));
    // The chat is only read for a file that may be one of its own.
    const attached = isInUploads(path) ? chatFiles(agent, chatId) : [];
    const folders = [
      join(userDataDir(), 'claude-work'),
      ...own,
      ...attached,
      ...chatRoots(chatId),
      shownIn(chatId),
    ];
    return (
      folders.some((folder) => isWithin(real, resolveSafe(folder))) || isChatAttachment(path, agent, chatId)
    );
  };

/** Where an agent's program can change files itself. Codex keeps its skills in its home. */
export function ownPlaces(agent: string): (path: string) => boolean {
  const folder = resolveSafe(agent === 'claude' ? join(userDataDir(), 'claude-work') : codexHomeDir());
  return (path) => isWithin(resolveSafe(path), folder);
}

/** By chat: what its running program's cage opened beside the projects. */
const openedAtStart = new Map<string, readonly string[]>();

/** For the cage of a program that starts now. */
export function chatReadRoots(agent: string, chatId: string): readonly string[] {
  const roots = [...chatRoots(chatId), ...chatFiles(agent, chatId)];
  openedAtStart.set(chatId, roots);
  return roots;
}

/** The person's own folders, such as Documents, are hidden in the cage: one that a yes opens is there from the next turn on. */
export function isHiddenInTurn(chatId: string, path: string): boolean {
  const real = resolveSafe(path);
  const isIn = (folder: string) => isWithin(real, resolveSafe(folder));
  return personalDirs().some(isIn) && !isAllowedPath(path) && !openedAtStart.get(chatId)?.some(isIn);
}
