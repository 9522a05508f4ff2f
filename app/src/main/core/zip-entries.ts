import { inflateRawSync } from 'node:zlib';

const HEADS = { local: 0x04034b50, central: 0x02014b50, end: 0x06054b50 };
const METHODS = { stored: 0, deflated: 8 };
const END_BYTES = 22;

export interface ZipEntry {
  /** A folder's ends with a slash. */
  readonly name: string;
  /** Unpacked, as the archive says. */
  readonly size: number;
  /** Throws for a damaged one. Nothing for one that is larger, or packed in another way. */
  read(maxBytes: number): Buffer | undefined;
}

export const isZip = (bytes: Buffer): boolean => bytes.length > 4 && bytes.readUInt32LE(0) === HEADS.local;

/** Throws where the archive is damaged. */
export function* zipEntries(zip: Buffer): Generator<ZipEntry> {
  let end = zip.length - END_BYTES;
  while (zip.readUInt32LE(end) !== HEADS.end) end--;
  let at = zip.readUInt32LE(end + 16);
  for (let left = zip.readUInt16LE(end + 10); left > 0; left--) {
    const place = at;
    if (zip.readUInt32LE(place) !== HEADS.central) throw new RangeError('A damaged archive');
    const nameEnd = place + 46 + zip.readUInt16LE(place + 28);
    at = nameEnd + zip.readUInt16LE(place + 30) + zip.readUInt16LE(place + 32);
    yield {
      name: zip.toString('utf8', place + 46, nameEnd),
      size: zip.readUInt32LE(place + 24),
      read: (maxBytes) => entryBytes(zip, place, maxBytes),
    };
  }
}

/** The bytes of the entry whose central header stands at this place. */
function entryBytes(zip: Buffer, at: number, maxBytes: number): Buffer | undefined {
  const local = zip.readUInt32LE(at + 42);
  if (zip.readUInt32LE(at + 24) > maxBytes || zip.readUInt32LE(local) !== HEADS.local) return undefined;
  const start = local + 30 + zip.readUInt16LE(local + 26) + zip.readUInt16LE(local + 28);
  const data = zip.subarray(start, start + zip.readUInt32LE(at + 20));
  const method = zip.readUInt16LE(at + 10);
  if (method === METHODS.stored) return data.length <= maxBytes ? data : undefined;
  return method === METHODS.deflated
    ? inflateRawSync(data, { maxOutputLength: Math.max(1, maxBytes) })
    : undefined;
}
