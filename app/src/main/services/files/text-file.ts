import { isUtf8 } from 'node:buffer';
import type { Stats } from 'node:fs';
import { basename, dirname, extname, sep } from 'node:path';
import { BINARY_EXT, IMG_MIME, STUDIO_DIR } from '../../../shared/file-types.ts';
import { kindOf } from '../../../shared/studio-docs.ts';
import { disk, multiNamed } from '../../core/safe/index.ts';
import { lstatSync, readFileSync, statSync } from '../../core/safe/patient-fs.ts';
import { closedByName } from './path-belt.ts';
import { isUploadedFile } from './places.ts';

export const AI_FILE_MAX_BYTES = 2 * 1024 * 1024;
/** What an agent's tool writes at one go. */
export const WRITE_TEXT_LIMIT = 262_144;
/** The guards judge no longer text. The photos in a page don't count. */
export const JUDGED_MAX_BYTES = 1_000_000;
/** A page holds its pictures itself, and a notebook its charts. */
export const PAGE_MAX_BYTES = 8 * 1024 * 1024;
const BINARY_HEAD_BYTES = 1000;
/** A PDF may begin with a page of plain signs, and is no text all the same. */
const PDF_MARK = '%PDF-';

const isInStudio = (path: string, ...kinds: ReturnType<typeof kindOf>[]) =>
  kinds.includes(kindOf(basename(path))) && path.split(sep).includes(STUDIO_DIR);
/** The folder of one chat's documents. */
export const isStudio = (dir: string): boolean => basename(dirname(dir)) === STUDIO_DIR;
export const isStudioPage = (path: string): boolean => isInStudio(path, 'page');
export const isStudioText = (path: string): boolean => isInStudio(path, 'page', 'doc');

export const isNotebook = (path: string): boolean => /\.ipynb$/i.test(path);

/** The most that a file may have to be read as text, by a model or in the viewer. */
export const textMaxBytes = (path: string): number =>
  kindOf(basename(path)) === 'page' || isNotebook(path) ? PAGE_MAX_BYTES : AI_FILE_MAX_BYTES;

/** A picture, a font or a document: it has no text, and only its digest tells what it is. */
export const isBinaryName = (path: string): boolean => BINARY_EXT.has(extname(path).toLowerCase());

/** A photo, a film or a long text moves as it is: no tool could write it anew. */
export function movesWhole(path: string): boolean {
  const stat = lstatSync(path, { throwIfNoEntry: false });
  if (!stat?.isFile()) return false;
  if (stat.size > WRITE_TEXT_LIMIT || isBinaryName(path)) return true;
  const bytes = readFileSync(path);
  return bytes.includes(0) || !isUtf8(bytes);
}

type TextFile =
  | { readonly closed: 'serviceFolder' | 'secret' }
  | { readonly closed: 'folder' | 'manyNames' | 'image' | 'tooBig' | 'binary'; readonly stat: Stats }
  | { readonly closed?: undefined; readonly stat: Stats; readonly bytes: Buffer };

interface TextFileOptions {
  /** A file that is too large gives its first lines, up to this size. */
  readonly headBytes?: number;
  /** Gives the text of an SVG, which is a picture to the person. */
  readonly drawingAsText?: boolean;
}

/** Reads a text file whole, or says what closes it. Whether the place may be read at all is asked before. */
export function openTextFile(
  path: string,
  { headBytes = 0, drawingAsText = false }: TextFileOptions = {},
): TextFile {
  const closed = closedByName(path);
  if (closed) return { closed };
  const stat = statSync(path);
  if (stat.isDirectory()) return { closed: 'folder', stat };
  // An attached file has one more name in the folder of each chat that it went to.
  if (!isUploadedFile(path) && multiNamed(path) !== false) return { closed: 'manyNames', stat };
  // A pipe or a device would hold the process for good.
  if (!stat.isFile()) return { closed: 'binary', stat };
  const mime = imageMime(path);
  if (mime && !(drawingAsText && mime === IMG_MIME['.svg'])) return { closed: 'image', stat };
  const isTooBig = stat.size > textMaxBytes(path);
  if (isTooBig && !headBytes) return { closed: 'tooBig', stat };
  const bytes = isTooBig ? wholeLines(disk().head(path, headBytes)) : readFileSync(path);
  const head = bytes.subarray(0, BINARY_HEAD_BYTES);
  if ((head.includes(0) && !utf16Of(head)) || head.indexOf(PDF_MARK) === 0) return { closed: 'binary', stat };
  return { stat, bytes };
}

/** What Excel calls "Unicode text", and what PowerShell writes: every other byte of it may be zero. */
export function utf16Of(bytes: Buffer): 'utf-16le' | 'utf-16be' | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  return bytes[0] === 0xfe && bytes[1] === 0xff ? 'utf-16be' : undefined;
}

/** In it rows, keys and zeros are found. Only UTF-16 hides them: in any other encoding they have the same bytes. */
export const withPlainSigns = (bytes: Buffer): Buffer =>
  utf16Of(bytes) ? Buffer.from(readableText(bytes)) : bytes;

/** By the names that office programs have for them. */
export function encodingOf(bytes: Buffer): string {
  if (utf16Of(bytes)) return 'UTF-16';
  if (!isUtf8(bytes)) return 'ANSI';
  return bytes.toString('latin1', 0, 3) === '\xef\xbb\xbf' ? 'UTF-8 with BOM' : 'UTF-8';
}

const wholeLines = (head: Buffer): Buffer => head.subarray(0, head.lastIndexOf('\n') + 1 || head.length);

const countOf = (text: string, signs: RegExp) => text.match(signs)?.length ?? 0;

/** In these bytes. */
const UTF8_SIGN = /[\xc2-\xf4][\x80-\xbf]/;
const RUSSIAN_WORD = /[\xc0-\xff]{3}/;

/**
 * An export of an office program is often no UTF-8. Its diff, and a list that a script has added to, hold lines of both
 * kinds. Outside ASCII, Russian letters stand in whole words, and those of Western languages one by one.
 */
export function readableText(bytes: Buffer): string {
  if (isUtf8(bytes)) return bytes.toString('utf8');
  const utf16 = utf16Of(bytes);
  // The last sign of a text's beginning may be cut.
  if (utf16) return new TextDecoder(utf16).decode(bytes, { stream: true });
  const decoderOf = (isRussian: boolean) => new TextDecoder(isRussian ? 'windows-1251' : 'windows-1252');
  const text = bytes.toString('latin1');
  // Without `stream` Node 20 reads Windows-1252 as Latin-1, which has neither the euro sign nor dashes.
  if (!UTF8_SIGN.test(text)) return decoderOf(RUSSIAN_WORD.test(text)).decode(bytes, { stream: true });
  const lines = text.split(/(?<=\n)/);
  const texts = lines.map((line) => utf8Line(Buffer.from(line, 'latin1')));
  const decoder = decoderOf(lines.some((line, at) => texts[at] === undefined && RUSSIAN_WORD.test(line)));
  const decoded = (line: string) => decoder.decode(Buffer.from(line, 'latin1'), { stream: true });
  return lines.map((line, at) => texts[at] ?? decoded(line)).join('');
}

/** Nothing for a line in another encoding. A single broken sign among others doesn't tell of one. */
function utf8Line(bytes: Buffer): string | undefined {
  const text = bytes.toString('utf8');
  return countOf(text, /\ufffd/g) <= countOf(text, /[^\0-\x7f\ufffd]/g) ? text : undefined;
}

export function imageMime(path: string): string | undefined {
  return IMG_MIME[extname(path).toLowerCase()];
}
