// A chart, a table for Excel, a letter or a cut recording that a script makes. Nobody can judge such bytes, so a command
// may bring only the kinds that are looked at and never run, and their bytes have to be what the name says. A document
// that its script never closed lacks its end.
import { extname } from 'node:path';
import { isImageBytes } from '../../core/img.ts';

/** Of one command. The old ones in whose place they come have to fit into the record of the change. */
export const MADE_MAX_BYTES = 32 * 1024 * 1024;

const ZIP = ['PK\x03\x04', 'PK\x05\x06'] as const;
/** What they begin and end with. Word and Excel keep macros only in files of other names. */
const DOCUMENTS: Readonly<Record<string, readonly [head: string, end: string]>> = {
  '.pdf': ['%PDF', '%%EOF'],
  '.docx': ZIP,
  '.xlsx': ZIP,
  '.pptx': ZIP,
  // What lies in it is looked at, too.
  '.zip': ZIP,
};
/** What sounds, films and a page's icon begin with, in hexadecimal. */
const HEADS: Readonly<Record<string, RegExp>> = {
  '.ico': /^00000100/,
  '.mp3': /^(?:494433|ff[ef])/,
  '.wav': /^52494646.{8}57415645/,
  '.m4a': /^.{8}66747970/,
  '.mp4': /^.{8}66747970/,
};
const HEAD_BYTES = 12;
/** The end of a ZIP file may stand before a comment of that length. */
const END_BYTES = 65_557;
const KINDS = new Set([...Object.keys({ ...DOCUMENTS, ...HEADS }), '.png', '.jpg', '.jpeg', '.webp', '.gif']);

export const isMadeKind = (path: string): boolean => KINDS.has(extname(path).toLowerCase());

export function isMadeFile(path: string, bytes: Buffer): boolean {
  const ext = extname(path).toLowerCase();
  const media = HEADS[ext];
  if (media) return media.test(bytes.toString('hex', 0, HEAD_BYTES));
  const [head, end] = DOCUMENTS[ext] ?? [];
  if (!head || !end) return isImageBytes(bytes, ext);
  return bytes.toString('latin1', 0, head.length) === head && bytes.subarray(-END_BYTES).includes(end);
}
