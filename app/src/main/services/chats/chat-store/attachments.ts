import { existsSync, unlinkSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative } from 'node:path';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { codeOf, isMissing, messageOf } from '../../../../shared/errors.ts';
import { isRecord } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { copyDurable, fsyncDirSafe, mkdirsDurable } from '../../files/index.ts';
import { validAgent, validAttachmentName, validId } from './ids.ts';
import { attDir } from './places.ts';
import { BAD_REQUEST } from './refusals.ts';

type SavedAttachment =
  | { readonly ok: true; readonly path: string }
  | { readonly ok: false; readonly error: string; readonly code?: string };

/** Keeps a copy of a file with the chat. The same name again writes the same copy anew. */
export function saveAttachment(
  agent: string,
  chatId: string,
  name: unknown,
  sourcePath: string,
): SavedAttachment {
  if (!validAgent(agent) || !validId(chatId)) return { ok: false, error: BAD_REQUEST };
  if (!validAttachmentName(name)) return { ok: false, error: 'неверное имя вложения' };
  const path = join(attDir(agent, chatId), name);
  try {
    mkdirsDurable(dirname(path), 0o700);
    // The question line that names it is durable: the copy must not be the one thing a power cut takes.
    copyDurable(sourcePath, path);
    fsyncDirSafe(dirname(path));
    return { ok: true, path };
  } catch (error) {
    warn(`[chat-store] вложение ${agent}/${chatId}:`, messageOf(error));
    return { ok: false, error: `не удалось сохранить вложение: ${messageOf(error)}`, code: codeOf(error) };
  }
}

/** The messages of a branch name pictures of the chat they came from. That chat may go, so each gets a copy here. */
export function adoptAttachments(agent: string, chatId: string, messages: readonly ChatMessage[]): void {
  const items: unknown[] = messages.flatMap(({ attachments }) => attachments ?? []);
  for (const item of items) {
    if (!isRecord(item) || typeof item.path !== 'string' || !validAttachmentName(item.att)) continue;
    const { att, path } = item;
    const owner = basename(dirname(path));
    const isForeign = validId(owner) && owner !== chatId && path === join(attDir(agent, owner), att);
    if (isForeign && !existsSync(join(attDir(agent, chatId), att))) saveAttachment(agent, chatId, att, path);
  }
}

export function attachmentPath(
  agent: string,
  chatId: string,
  name: unknown,
): { readonly ok: true; readonly path: string } | { readonly ok: false } {
  if (!validAgent(agent) || !validId(chatId) || !validAttachmentName(name)) return { ok: false };
  return { ok: true, path: join(attDir(agent, chatId), name) };
}

/** Removes one copy, named by itself or by an older full path, which must lie in this chat's own folder. */
export function deleteAttachment(
  agent: string,
  chatId: string,
  reference: unknown,
): { readonly ok: boolean; readonly missing?: true } {
  if (!validAgent(agent) || !validId(chatId)) return { ok: false };
  const given = String(reference ?? '');
  const folder = attDir(agent, chatId);
  const name = isAbsolute(given) ? basename(given) : given;
  if (!validAttachmentName(name) || (isAbsolute(given) && relative(folder, given) !== name))
    return { ok: false };
  try {
    unlinkSync(join(folder, name));
    return { ok: true };
  } catch (error) {
    return isMissing(error) ? { ok: true, missing: true } : { ok: false };
  }
}
