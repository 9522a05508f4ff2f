// What a command has written into a file: a text that is judged by its words, or bytes of a kind that is looked at.
import { basename, extname } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { kindOf } from '../../../../shared/studio-docs.ts';
import { readPlainFile } from '../../../core/safe/index.ts';
import type { ChangedLines } from '../../files/changes/changed-words.ts';
import {
  isData,
  isLongData,
  isMadeFile,
  isMadeKind,
  isNotebook,
  isStudioPage,
  isTooLong,
  MADE_MAX_BYTES,
  textMaxBytes,
} from '../../files/index.ts';
import { withPlainSigns } from '../../files/text-file.ts';
import { hasKeyWithin, holdsKey, isOnlyLookedAt } from './known-bytes.ts';
import { isText, linesIn } from './project-files.ts';

/** A picture, a document or a long table, which has no text to be judged. */
export interface MadeFile {
  /** Where the command left its bytes. */
  readonly at: string;
  readonly hash: string;
  readonly size: number;
  /** Of a table or another long text. */
  readonly lines?: number;
  /** The file in whose place it comes. */
  readonly before?: Pick<MadeFile, 'size' | 'lines'>;
  /** Of a table of which only some rows differ. */
  readonly rows?: ChangedLines;
  /** In its place stands a file of the person, whose bytes are nowhere else. */
  readonly replacesTheirs?: boolean;
  /** Nothing comes in the old one's place: it goes as soon as it is empty. */
  readonly isGone?: true;
}

export interface Content {
  readonly content: string;
  /** With it `content` is empty. */
  readonly made?: MadeFile;
}
export interface Unfit {
  /** It stands in brackets behind the file's name, so it has none itself. */
  readonly why: string;
}
export const TOO_LARGE = `over ${MADE_MAX_BYTES / 2 ** 20} MiB`;

export const asMade = (path: string, bytes: Buffer) => ({
  content: '',
  made: { at: path, hash: sha256Hex(bytes), size: bytes.length },
});

export const isPage = (name: string): boolean => kindOf(basename(name)) === 'page';

/** `size`: also of the old file, where that was larger. */
export async function contentIn(path: string, size: number, alive: () => void): Promise<Content | Unfit> {
  if (isLongData(path, size)) return dataIn(path, size, alive);
  if (!isMadeKind(path)) {
    const text = textIn(path, size);
    // A chart of many points is a page with the data in it. Many a program writes in the encoding of its country.
    const mayBeData = isData(path) || isNotebook(path) || (isPage(path) && !isStudioPage(path));
    if (mayBeData && (typeof text !== 'string' || isTooLong(path, text))) return dataIn(path, size, alive);
    return typeof text === 'string' ? { content: text } : ((await lookedAtIn(path, size, alive)) ?? text);
  }
  if (size > MADE_MAX_BYTES) return { why: TOO_LARGE };
  const bytes = readPlainFile(path);
  if (!isMadeFile(path, bytes))
    return { why: `no whole ${extname(path).slice(1).toUpperCase()} file: does the script close it?` };
  return asMade(path, bytes);
}

/** Nothing for a text, and for what does more than to be looked at. */
async function lookedAtIn(
  path: string,
  size: number,
  alive: () => void,
): Promise<Content | Unfit | undefined> {
  const bytes = size > MADE_MAX_BYTES ? undefined : readPlainFile(path);
  // A text in another encoding has no such byte, and is broken.
  if (!bytes?.includes(0) || !isOnlyLookedAt(path, bytes)) return undefined;
  return (await hasKeyWithin(bytes, alive)) ? { why: 'holds a key' } : asMade(path, bytes);
}

/** It comes by its bytes, in whatever encoding. */
export async function dataIn(path: string, size: number, alive: () => void): Promise<Content | Unfit> {
  if (size > MADE_MAX_BYTES) return { why: TOO_LARGE };
  const bytes = readPlainFile(path);
  const plain = withPlainSigns(bytes);
  if (plain.includes(0)) return { why: 'no text' };
  if (await hasKeyWithin(plain, alive)) return { why: 'holds a key' };
  const { content, made } = asMade(path, bytes);
  return { content, made: { ...made, ...(await lengthOf(bytes, true)) } };
}

export const lengthOf = async (bytes: Buffer, isText: boolean) => ({
  size: bytes.length,
  ...(isText && { lines: await linesIn(withPlainSigns(bytes)) }),
});

/** No command changes a script that Windows has saved so. */
const OLD_ENCODING =
  'no UTF-8 text: write it anew in UTF-8 with varnolt_file_create, after an old one is moved into a folder `archive` with varnolt_file_move';

export function textIn(path: string, size: number): string | Unfit {
  if (size > textMaxBytes(path)) return { why: `over ${textMaxBytes(path) / 1024} KiB` };
  const bytes = readPlainFile(path);
  if (!isText(bytes)) return { why: bytes.includes(0) ? 'no UTF-8 text' : OLD_ENCODING };
  return holdsKey(bytes) ? { why: 'holds a key' } : bytes.toString();
}
