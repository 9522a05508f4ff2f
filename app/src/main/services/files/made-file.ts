// A chart, a table for Excel or a letter that a script makes. Nobody can judge such bytes, so a command may bring only the
// kinds that are looked at and never run, and their bytes have to be what the name says. A document that its script never
// closed lacks its end.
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
/** The end of a ZIP file may stand before a comment of that length. */
const END_BYTES = 65_557;
const KINDS = new Set([...Object.keys(DOCUMENTS), '.png', '.jpg', '.jpeg', '.webp', '.gif']);

export const isMadeKind = (path: string): boolean => KINDS.has(extname(path).toLowerCase());

export function isMadeFile(path: string, bytes: Buffer): boolean {
  const ext = extname(path).toLowerCase();
  const [head, end] = DOCUMENTS[ext] ?? [];
  if (!head || !end) return isImageBytes(bytes, ext);
  return bytes.toString('latin1', 0, head.length) === head && bytes.subarray(-END_BYTES).includes(end);
}
