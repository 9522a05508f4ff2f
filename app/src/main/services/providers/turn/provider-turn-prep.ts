// The pictures of a request. None is dropped in silence, and none goes to a model that can't see it.
import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { PROVIDER_IMG_MAX, PROVIDER_IMG_MAX_BYTES } from '../../../../shared/channels/providers.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { isSecretFile, resolveSafe } from '../../../core/safe/index.ts';
import { attachmentPath, readJournalSync } from '../../chats/chat-store/index.ts';
import { giveToChat, isChatAttachment, isInUploads, pictureFileNote } from '../../files/index.ts';
import { contentWith, type Message, type ReadImage } from '../chat-messages.ts';
import { type ProviderRecord, pictureKinds, takesPicture } from '../contract.ts';
import { TurnFailure } from './provider-turn.ts';

const PROVIDER_IMG_MIME = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
]);

const mimeOf = (path: string): string => PROVIDER_IMG_MIME.get(extname(path).toLowerCase()) ?? '';

type Attachment = Readonly<Record<string, unknown>>;
type Seer = Pick<ProviderRecord, 'name' | 'vision' | 'pictures'> & { readonly hasCommands?: boolean };

interface ChatAddress {
  readonly agent: string;
  readonly chatId: string;
}

/** As the service would do it: the chat goes on without this question. */
function refuse(key: string, name: string, more: { readonly formats?: string } = {}): never {
  throw new TurnFailure(t(key, { name, ...more }), 400);
}

const refuseHistory = (): never => refuse('main.prov.imgReadFail', 'history');

/** The pictures among the attachments. Whether an installed local model can see is its server's decision. */
export function checkImageAttachments({ name, vision }: Seer, attachments: unknown): Attachment[] {
  const images = listOf(attachments)
    .map(recordOf)
    .filter(({ kind }) => kind === 'image');
  if (images.length > 0 && vision !== true && vision !== 'dynamic') refuse('main.prov.imgNoVision', name);
  if (images.length > PROVIDER_IMG_MAX) refuseHistory();
  return images;
}

/** Only what the workspace itself copied is read, so a window can't have just any file sent. */
function readImage(image: Attachment, { agent, chatId }: ChatAddress, seer: Seer): ReadImage {
  const name = textOf(image.name) || t('main.prov.imgFallbackName');
  const stored = attachmentPath(agent, chatId, image.att);
  const path = stored.ok ? stored.path : textOf(image.path);
  try {
    if (!path || !(isInUploads(path) || isChatAttachment(path, agent, chatId)))
      refuse('main.prov.imgNotInUploads', name);
    if (isSecretFile(path) || isSecretFile(resolveSafe(path))) refuse('main.prov.imgSecret', name);
    const mime = mimeOf(path);
    if (!takesPicture(seer, mime)) refuse('main.prov.imgBadFormat', name, { formats: pictureKinds(seer) });
    if (statSync(path).size > PROVIDER_IMG_MAX_BYTES) refuse('main.prov.imgTooBig', name);
    const note = () => pictureFileNote(name, giveToChat(path, agent, chatId));
    return { mime, dataBase64: readFileSync(path, 'base64'), ...(seer.hasCommands && { note: note() }) };
  } catch (error) {
    if (error instanceof TurnFailure) throw error;
    return refuse('main.prov.imgReadFail', name);
  }
}

export const readAttachedImages = (
  images: readonly Attachment[],
  chat: ChatAddress,
  seer: Seer,
): ReadImage[] => images.map((image) => readImage(image, chat, seer));

/** Tells the window how much of its history still fits, and nothing of files that were never attached. */
export function pictureSizes(paths: unknown): Record<string, number> {
  const sizes = listOf(paths)
    .map(textOf)
    .filter((path) => isInUploads(path) || isChatAttachment(path))
    .map((path) => [path, orElse(() => statSync(path).size, 0)]);
  return Object.fromEntries(sizes);
}

/** The window's history as messages, each question with its pictures. Their paths come from the chat's journal alone. */
export function restoreImageHistory(
  history: unknown,
  seer: Seer,
  chat: ChatAddress,
  current: readonly ReadImage[],
): Message[] {
  let count = 0;
  let bytes = 0;
  const counted = (images: readonly ReadImage[]) => {
    count += images.length;
    for (const { dataBase64 } of images) bytes += Buffer.byteLength(dataBase64, 'base64');
    return count > PROVIDER_IMG_MAX || bytes > PROVIDER_IMG_MAX_BYTES ? refuseHistory() : images;
  };
  counted(current);

  let saved: ReturnType<typeof readJournalSync>;
  function picturesOf(messageRef: unknown): readonly ReadImage[] {
    saved ??= readJournalSync(chat.agent, chat.chatId);
    const found =
      saved?.messages.filter(({ role, cid }) => role === 'user' && cid && cid === messageRef) ?? [];
    if (found.length !== 1) refuseHistory();
    // One of a kind that the service doesn't take may stand there from before it was refused.
    const images = checkImageAttachments(seer, found[0]?.attachments).filter(({ att, path }) =>
      takesPicture(seer, mimeOf(textOf(att) || textOf(path))),
    );
    return counted(readAttachedImages(images, chat, seer));
  }

  return listOf(history)
    .map(recordOf)
    .flatMap(({ role, content, messageRef }): Message[] => {
      if ((role !== 'user' && role !== 'assistant') || !textOf(content).trim()) return [];
      const images = role === 'user' && messageRef !== undefined ? picturesOf(messageRef) : [];
      return [{ role, content: contentWith(textOf(content), images) }];
    });
}
