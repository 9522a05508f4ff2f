// Files and folders as they are now, to compare with what an agent received. A failed look gives nothing.
import { isUtf8 } from 'node:buffer';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { STUDIO_DIR, STUDIO_ORDER_FILE } from '../../../../shared/file-types.ts';
import { disk } from '../../../core/safe/index.ts';
import { readdirSync } from '../../../core/safe/patient-fs.ts';
import { isSkippedName } from '../../files/path-belt.ts';
import { textMaxBytes } from '../../files/text-file.ts';

export interface FileSnapshot {
  readonly text: string;
  readonly revision: string;
}

const HEAD_BYTES = 1000;

function orNothing<Value>(look: () => Value): Value | null {
  try {
    return look();
  } catch {
    return null;
  }
}

export const statOf = (path: string) => orNothing(() => disk().stat(path) ?? null);

/** The system makes up a file of no size while it is read, and the reading of /proc/kmsg never ends. */
function bytesOf(real: string, maxBytes: number, read = () => disk().bytes(real)): Buffer | null {
  const stat = statOf(real);
  if (stat?.isFile() && stat.size === 0) return Buffer.alloc(0);
  return stat?.isFile() && stat.size <= maxBytes ? orNothing(read) : null;
}

export function fileRevision(real: string, maxBytes = textMaxBytes(real)): string | null {
  const bytes = bytesOf(real, maxBytes);
  return bytes && sha256Hex(bytes);
}

export function fileSnapshot(real: string, maxBytes = textMaxBytes(real)): FileSnapshot | null {
  const bytes = bytesOf(real, maxBytes);
  if (!bytes || bytes.subarray(0, HEAD_BYTES).includes(0) || !isUtf8(bytes)) return null;
  return { text: bytes.toString(), revision: sha256Hex(bytes) };
}

/** Of a text; nothing where only the whole file tells. */
export const firstLineOf = (real: string): string | undefined =>
  /(\S.*)\n/.exec(`${bytesOf(real, Infinity, () => disk().head(real, HEAD_BYTES)) ?? ''}`)?.[1]?.trim();

/** Asked first: the disk may have died. */
export const entriesOf = (dir: string) =>
  statOf(dir) && orNothing(() => readdirSync(dir, { withFileTypes: true }));

/** Nobody names these, and the workspace makes some of them by itself. */
export const isUncounted = (name: string): boolean =>
  isSkippedName(name) || name === STUDIO_DIR || name === STUDIO_ORDER_FILE;
