// An agent sees only what was attached in its own chat, so every chat has a folder of its own for that.
import { linkSync, mkdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { codeOf } from '../../../shared/errors.ts';
import { isFolder } from '../../core/look-up.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import { isChatAttachment, isUploadedFile, uploadsDir } from './places.ts';

export function chatUploadsDir(agent: string, chatId: string): string {
  const folder = join(uploadsDir(), agent, chatId);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

/** Whether this is the folder of one chat, and not of many. */
export const isChatUploads = (path: string): boolean =>
  dirname(dirname(resolveSafe(path))) === resolveSafe(uploadsDir()) && isFolder(path);

/** Shows an attached file or picture in its chat's folder, and says where it lies. A project's file stays where it is. */
export function giveToChat(path: string, agent: string, chatId: string): string {
  if (!isUploadedFile(path) && !isChatAttachment(path, agent, chatId)) return path;
  const own = join(uploadsDir(), agent, chatId, basename(path));
  try {
    chatUploadsDir(agent, chatId);
    linkSync(path, own);
  } catch (error) {
    // On a disk without links a running turn can't open it yet; the next one can.
    if (codeOf(error) !== 'EEXIST') return path;
  }
  return own;
}
