// An agent sees only what was attached in its own chat, so every chat has a folder of its own for that.
import { linkSync, mkdirSync, rmdirSync, rmSync, statSync } from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';
import { codeOf } from '../../../shared/errors.ts';
import { attempt } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { isExistingFile, isFolder, namesIn } from '../../core/look-up.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import {
  isChatAttachment,
  isUploadedFile,
  textOfUpload,
  textPlace,
  uploadsDir,
  wholeOfUpload,
  wholePlace,
} from './places.ts';
import { pictureName } from './safe-name.ts';
import { imageMime } from './text-file.ts';

export function chatUploadsDir(agent: string, chatId: string): string {
  const folder = join(uploadsDir(), agent, chatId);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

/** Whether this is the folder of one chat, and not of many. */
export const isChatUploads = (path: string): boolean =>
  dirname(dirname(resolveSafe(path))) === resolveSafe(uploadsDir()) && isFolder(path);

/** Shows an attached file or picture in its chat's folder, and says where it lies. A project's file stays where it is. */
export function giveToChat(path: string, agent: string, chatId: string, name = basename(path)): string {
  if (!isUploadedFile(path) && !isChatAttachment(path, agent, chatId)) return path;
  const own = join(uploadsDir(), agent, chatId, name);
  try {
    chatUploadsDir(agent, chatId);
    linkSync(path, own);
    const text = textOfUpload(path);
    if (text) linkSync(text, textPlace(own));
    const whole = wholeOfUpload(path);
    if (whole) linkSync(whole, wholePlace(own, extname(whole)));
  } catch (error) {
    // On a disk without links a running turn can't open it yet; the next one can.
    if (codeOf(error) !== 'EEXIST') return path;
  }
  return own;
}

/** An agent sees a picture without its file, which a page or a command needs. Whoever keeps a photo wants it in its full size. */
export function pictureFileNote(name: string, path: string): string {
  const whole = wholeOfUpload(path);
  const note = t('main.outbox.pictureAtt', { name, path });
  return whole ? `${note}\n${t('main.outbox.wholeAtt', { path: whole })}` : note;
}

/** Nothing on a disk without links. */
export function pictureNote(name: string, path: string, agent: string, chatId: string): string | undefined {
  const own = join(uploadsDir(), agent, chatId, pictureName(name, path));
  return isExistingFile(own) ? pictureFileNote(name, own) : undefined;
}

/** All places of a chat's attached files: its own folder, those that its messages name, and the first copies of both. */
export function chatUploads(agent: string, chatId: string, named: readonly string[]): string[] {
  const own = join(uploadsDir(), agent, chatId);
  const shown = namesIn(own).map((name) => join(own, name));
  const files = [...shown, ...named.filter(isUploadedFile)];
  const fileAt = (path: string) => statSync(path, { bigint: true }).ino;
  const known = new Set(files.map(fileAt));
  const copies = namesIn(uploadsDir()).map((name) => join(uploadsDir(), name));
  return [
    ...new Set([...files, ...copies.filter((path) => isUploadedFile(path) && known.has(fileAt(path)))]),
  ];
}

/** Chats of whose pictures an agent has put one into a text: it stands there by the place where it lies. */
const keptMark = (agent: string, chatId: string): string => join(uploadsDir(), 'in-texts', agent, chatId);

/** Before an agent's text is written. Later nobody knows where the person has moved it. */
export function keepShownPictures(text: string): void {
  for (const [, agent = '', chatId = ''] of text.matchAll(/\/uploads\/(\w+)\/(\w[\w.-]*)\//g))
    if (isChatUploads(join(uploadsDir(), agent, chatId)))
      mkdirSync(keptMark(agent, chatId), { recursive: true, mode: 0o700 });
}

/** What goes with a deleted chat: no pictures from its folder, if a text shows any of them. */
export function withoutShownPictures(agent: string, chatId: string, paths: readonly string[]): string[] {
  const own = join(uploadsDir(), agent, chatId);
  const isShown = (path: string) => dirname(path) === own && imageMime(path) !== undefined;
  return paths.filter((path) => !isFolder(keptMark(agent, chatId)) || !isShown(path));
}

/** Removes a chat's attached files for good, and every folder that holds no more of them. */
export function removeUploads(agent: string, chatId: string, paths: readonly string[]): void {
  const remove = (step: () => void) => attempt('[files] removing what was attached', step);
  const besides = paths.flatMap((path) => [textOfUpload(path) ?? [], wholeOfUpload(path) ?? []].flat());
  for (const path of [...paths, ...besides]) remove(() => rmSync(path, { force: true }));
  const folders = new Set([...paths.map(dirname), join(uploadsDir(), agent, chatId)]);
  folders.delete(uploadsDir());
  for (const folder of folders)
    if (isFolder(folder) && namesIn(folder).length === 0) remove(() => rmdirSync(folder));
}
