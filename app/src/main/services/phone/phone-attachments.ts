// A phone's files go the way of the window's own: into the uploads folder, and from there into the queue.
import { randomInt } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import type { SentAttachment } from '../../../shared/channels/outbox.ts';
import { headOf } from '../../../shared/utils-text.ts';
import { orElse } from '../../core/attempt.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { attachedPicture, type FitPicture, stampedName, writeFileAtomic } from '../files/index.ts';
import { readableText } from '../files/text-file.ts';
import type { PhoneAttachment } from './ovrel-remote-requests.ts';

const IMAGE_EXT = ['.png', '.jpg', '.jpeg'];
const TEXT_EXT =
  '.txt .md .markdown .json .csv .log .js .ts .html .css .xml .yml .yaml .sh .py .sql .ini .conf .toml'.split(
    ' ',
  );
/** The queue's own limit for one text. */
const TEXT_MAX = 65_536;

export function uploadSaver(
  ensureUploadsDir: () => string,
  fitPicture: FitPicture,
): (name: string, bytes: Buffer) => Promise<string> {
  // Tells apart two files of one millisecond, and lets nobody guess a path.
  let count = randomInt(2 ** 40);
  const keep = (name: string, bytes: Buffer) => {
    const path = join(ensureUploadsDir(), stampedName(name, ++count));
    writeFileAtomic(path, bytes, { createOnly: true });
    return path;
  };
  return async (name, bytes) => {
    const path = keep(name, bytes);
    const picture = await attachedPicture(path, fitPicture, false);
    if (!picture || 'refusal' in picture || !picture.bytes) return path;
    rmSync(path);
    return keep(`${basename(name, extname(name))}${picture.ext}`, picture.bytes);
  };
}

/** The attachment as the queue takes it, or the code of its refusal. A handle's path is asked for, never derived. */
export function takeOver(
  attachment: PhoneAttachment,
  pathOf: (ref: string) => string | null,
): SentAttachment | string {
  const { text, ref } = attachment;
  const name = attachment.name || 'file';
  if (text !== undefined) return textAttachment(name, text);
  if (!ref) return 'attachment-bad';
  const path = pathOf(ref);
  if (!path) return 'attachment-unknown';
  const ext = extname(path).toLowerCase();
  if (IMAGE_EXT.includes(ext)) return { kind: 'image', name, path };
  if (!TEXT_EXT.includes(ext)) return 'attachment-kind';
  return orElse<SentAttachment | string>(
    () => textAttachment(name, readableText(readFileSync(path))),
    'attachment-unreadable',
  );
}

function textAttachment(name: string, text: string): SentAttachment {
  // A file of many megabytes is masked only well past the cut, so that no key that the cut would split is missed.
  const masked = redactSecrets(text.slice(0, TEXT_MAX * 4));
  const truncated = masked.length > TEXT_MAX || text.length > TEXT_MAX * 4;
  return { kind: 'text', name, content: headOf(masked, TEXT_MAX), truncated };
}
