// A chart, a table for Excel or a letter that a script makes. Nobody can judge such bytes, so a command may bring only the
// kinds that are looked at and never run, and their bytes have to be what the name says.
import { extname } from 'node:path';
import { isImageBytes } from '../../core/img.ts';

/** Of one command. The old ones in whose place they come have to fit into the record of the change. */
export const MADE_MAX_BYTES = 32 * 1024 * 1024;

const ZIP = '504b0304';
/** Word and Excel keep macros only in files of other names. */
const DOCUMENTS: Readonly<Record<string, string>> = {
  '.pdf': '25504446',
  '.docx': ZIP,
  '.xlsx': ZIP,
  '.pptx': ZIP,
};
const KINDS = new Set([...Object.keys(DOCUMENTS), '.png', '.jpg', '.jpeg', '.webp', '.gif']);

export const isMadeKind = (path: string): boolean => KINDS.has(extname(path).toLowerCase());

export function isMadeFile(path: string, bytes: Buffer): boolean {
  const ext = extname(path).toLowerCase();
  const head = DOCUMENTS[ext];
  return head ? bytes.toString('hex', 0, 4) === head : isImageBytes(bytes, ext);
}
