import { randomInt } from 'node:crypto';
import { existsSync } from 'node:fs';
import { basename, dirname, extname, join, relative } from 'node:path';
import type { AttachmentRecord } from '../../../shared/channels/files.ts';
import { PROVIDER_IMG_MAX_BYTES } from '../../../shared/channels/providers.ts';
import { isNoSpace, messageOf } from '../../../shared/errors.ts';
import { ATTACH_TEXT_EXT } from '../../../shared/file-types.ts';
import { attempt } from '../../core/attempt.ts';
import { diskReader, told } from '../../core/disk-reader.ts';
import { t } from '../../core/i18n.ts';
import { imageExt } from '../../core/img.ts';
import { warn } from '../../core/log.ts';
import { isExistingFile, isFolder } from '../../core/look-up.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { disk, isWithin, opensSecretFile } from '../../core/safe/index.ts';
import { statSync } from '../../core/safe/patient-fs.ts';
import { AI_TEXT_LIMIT, sliceUnicodeChunk } from '../../core/text.ts';
import type { Workers } from '../../core/workers.ts';
import { writeFileAtomic } from './atomic-write.ts';
import { attachedPicture, type FitPicture } from './attached-picture.ts';
import { giveToChat } from './chat-uploads.ts';
import { extractDocText, hasPlacedText, isDocExt } from './documents/doc-extract.ts';
import { isData } from './made-file.ts';
import { isAllowedPath } from './path-belt.ts';
import { asListed, enabledRoots, ensureUploadsDir, isInUploads, textPlace, wholePlace } from './places.ts';
import { stampedName } from './safe-name.ts';
import { readableText, utf16Of } from './text-file.ts';

const COPY_MAX_BYTES = 100 * 1024 * 1024;
const COPY_QUOTA_BYTES = 200 * 1024 * 1024;
/** A character takes at most four bytes, and one more shows that the text goes on. */
const TEXT_READ_MAX_BYTES = AI_TEXT_LIMIT * 4 + 4;

/**
 * Turns chosen files into what a message carries: text inside the record, the rest as copies the agents may read.
 * A model that can't open files gets a document's text, too.
 */
export async function attachmentsFromPaths(
  paths: readonly string[],
  docReaders: Workers,
  opensFiles: boolean,
  fitPicture: FitPicture,
  tellRefused: (names: readonly string[]) => Promise<unknown>,
): Promise<AttachmentRecord[]> {
  const refused: string[] = [];
  const records: AttachmentRecord[] = [];
  // A dozen photos from a phone would take their time one after another.
  const fitting = new Map(
    paths
      .filter((path) => /\.(png|jpe?g|webp)$/i.test(path) && isExistingFile(path) && !opensSecretFile(path))
      .map((path) => [path, fitPicture(path)]),
  );
  for (const fitted of fitting.values()) fitted.catch(() => undefined);
  const fit: FitPicture = (path) => fitting.get(path) ?? fitPicture(path);
  const copy = copier((path) => attachedPicture(path, fit, opensFiles), opensFiles);
  /** The message carries only the beginning of a long text, and a program can't read a short table there. */
  const withWhole = async (record: AttachmentRecord, path: string): Promise<AttachmentRecord> => {
    const isWanted = record.kind === 'text' && (record.truncated || isData(path));
    const whole = isWanted && (await copy(path, basename(path)));
    return whole && whole.kind === 'file' ? { ...whole, ...record } : record;
  };
  for (const path of paths) {
    const name = basename(path);
    const extension = extname(path).toLowerCase();
    if (opensSecretFile(path)) refused.push(name);
    // A pipe or a device would hold the process for good.
    else if (!isExistingFile(path))
      records.push(leftOut(name, isFolder(path) ? 'main.doc.folder' : 'main.doc.notAttached'));
    else if (ATTACH_TEXT_EXT.includes(extension)) {
      const text = textOf(path, nameInProject(path), opensFiles);
      // An agent that opens files can read on, and find out the encoding.
      const isEnough = text && !(text.kind === 'text' && text.truncated && opensFiles);
      records.push(await withWhole(isEnough ? text : await copy(path, name), path));
    } else if (!opensFiles && isDocExt(extension)) {
      const read = await extractDocText(docReaders, path, { isWhole: true });
      if (read.ok) records.push(await documentRecord(path, read.content, copy));
      else records.push({ ...(await copy(path, name)), kind: 'doc-error', error: read.error });
    } else {
      const record = await copy(path, name);
      const isPlaced = hasPlacedText(extension) && record.kind === 'file';
      const text = isPlaced && (await placeText(docReaders, record.path));
      records.push(text && !opensFiles ? { ...textRecord(name, text), ...record } : record);
    }
  }
  if (refused.length > 0) await tellRefused(refused);
  return records;
}

/** `shop/packages/money/tsconfig.json`: the text alone doesn't say which of many files of one name is meant. */
function nameInProject(path: string): string {
  const listed = asListed(path);
  const root = enabledRoots().find((each) => isWithin(listed, each));
  return root ? relative(dirname(root), listed) : basename(path);
}

/** The agents' own readers open no Word or Excel file, and only Claude's opens a PDF. */
async function placeText(docReaders: Workers, path: string): Promise<string | undefined> {
  if (!isInUploads(path)) return undefined;
  const read = await extractDocText(docReaders, path, { isWhole: true });
  if (!read.ok) return undefined;
  attempt('attach text of', () => writeFileAtomic(textPlace(path), `${read.content}\n`));
  return read.content;
}

function textRecord(name: string, text: string): AttachmentRecord {
  const { content, truncated } = sliceUnicodeChunk(text, 0, AI_TEXT_LIMIT);
  return { name, kind: 'text', content, truncated };
}

/**
 * The tools of a model by key read no document, so its text goes along, and a long one lies whole beside the copy. With that
 * a command can put the document itself somewhere.
 */
async function documentRecord(path: string, text: string, copy: Copier): Promise<AttachmentRecord> {
  const record = textRecord(basename(path), text);
  const copied = await copy(path, basename(path));
  if (copied.kind !== 'file') return record;
  attempt('attach text of', () => writeFileAtomic(textPlace(copied.path), `${text}\n`));
  return { ...copied, ...record };
}

/** The composer names the file with its reason: none goes missing in silence. */
const leftOut = (name: string, key: string, bytes = 0): AttachmentRecord => ({
  name,
  kind: 'doc-error',
  error: t(key, { mb: bytes / 1024 / 1024 }),
});

/** Nothing when the agent itself should look at the file, whose encoding can only be guessed here. */
function textOf(path: string, name: string, opensFiles: boolean): AttachmentRecord | undefined {
  try {
    const head = disk().head(path, TEXT_READ_MAX_BYTES);
    if (isUtf8Head(head)) return textRecord(name, head.toString());
    if (opensFiles) return undefined;
    return head.includes(0) && !utf16Of(head)
      ? leftOut(name, 'main.doc.notUtf8')
      : textRecord(name, readableText(head));
  } catch (error) {
    warn('attach text:', messageOf(error));
    return leftOut(name, 'main.doc.notAttached');
  }
}

/** The last character may be cut. */
function isUtf8Head(head: Buffer): boolean {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(head, { stream: true });
    return true;
  } catch {
    return false;
  }
}

type Copier = (path: string, name: string) => Promise<AttachmentRecord>;

/** Copies into the uploads folder within one call's quota. An agent that opens files gets a project's own file. */
function copier(
  pictureOf: (path: string) => ReturnType<typeof attachedPicture>,
  opensFiles: boolean,
): Copier {
  // A program that is shown a picture by its path alone must not guess those of other chats.
  let copies = randomInt(2 ** 40);
  let copiedBytes = 0;
  let wholeBytes = 0;
  return async (path, name) => {
    try {
      const picture = await pictureOf(path);
      if (picture && 'refusal' in picture) return leftOut(name, picture.refusal, PROVIDER_IMG_MAX_BYTES);
      if (!picture && opensFiles && isAllowedPath(path)) return { name, kind: 'file', path };
      const { size: fileSize, mtimeMs } = statSync(path);
      const size = picture?.bytes?.length ?? fileSize;
      if (size > COPY_MAX_BYTES || copiedBytes + size > COPY_QUOTA_BYTES) {
        warn('attach copy: file over the size cap or the pick quota is spent —', name);
        return size > COPY_MAX_BYTES
          ? leftOut(name, 'main.doc.overLimit', COPY_MAX_BYTES)
          : leftOut(name, 'main.doc.overQuota', COPY_QUOTA_BYTES);
      }
      const copyName = picture ? `${basename(name, extname(name))}${picture.ext}` : name;
      const copyTo = () => join(ensureUploadsDir(), stampedName(copyName, copies++));
      let target = copyTo();
      // Another call of this very moment may have a file of the same name.
      while (existsSync(target)) target = copyTo();
      const copyWhole = async (to: string) => (await told(diskReader(dirname(path)).copy(path, to)))();
      if (picture?.bytes) writeFileAtomic(target, picture.bytes);
      else await copyWhole(target);
      copiedBytes += size;
      // Who puts the photo into the project wants it as it was. Where there is no room for that, the reduced one will do.
      if (picture?.bytes && wholeBytes + fileSize <= COPY_QUOTA_BYTES) {
        wholeBytes += fileSize;
        const whole = wholePlace(target, imageExt(disk().head(path, 16)) ?? picture.ext);
        await copyWhole(whole).catch((error) => warn('attach whole:', messageOf(error)));
      }
      return { name, kind: picture ? 'image' : 'file', path: target, source: `${path} ${mtimeMs}` };
    } catch (error) {
      warn('attach copy:', messageOf(error));
      return isNoSpace(error)
        ? { name, kind: 'doc-error', error: whyNotSaved(error) }
        : leftOut(name, 'main.doc.notAttached');
    }
  };
}

/** A copy of one file outside the projects, for an agent whose cage hides the place. Nothing where none can be made. */
export async function copyForChat(path: string, agent: string, chatId: string): Promise<string | undefined> {
  const record = await copier(async () => undefined, true)(path, basename(path));
  return record.kind === 'file' ? giveToChat(record.path, agent, chatId) : undefined;
}
