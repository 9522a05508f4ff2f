import { inflateRawSync } from 'node:zlib';

const HEADS = { local: 0x04034b50, central: 0x02014b50, end: 0x06054b50, longEnd: 0x06064b50 };
const METHODS = { stored: 0, deflated: 8 };
const END_BYTES = 22;
/** It may stand behind the end. */
const COMMENT_MAX_BYTES = 65_535;
const LONG_END_POINTER_BYTES = 20;
/** Says that the number stands elsewhere, with twice as many bytes. Java programs write even small archives so. */
const ELSEWHERE = 0xffffffff;
const LONG_NUMBERS = 1;

export interface ZipEntry {
  /** A folder's ends with a slash. */
  readonly name: string;
  /** Unpacked, as the archive says. */
  readonly size: number;
  readonly checksum: number;
  /** How the program that has written the archive packs its files. */
  readonly packing: string;
  /** Throws for a damaged one. Nothing for one that is larger, or packed in another way. */
  read(maxBytes: number): Buffer | undefined;
}

export const isZip = (bytes: Buffer): boolean => bytes.length > 4 && bytes.readUInt32LE(0) === HEADS.local;

const longAt = (zip: Buffer, at: number): number => Number(zip.readBigUInt64LE(at));

/** How many entries there are, and where their list begins. */
function listOf(zip: Buffer): [count: number, at: number] {
  let end = zip.length - END_BYTES;
  const first = end - COMMENT_MAX_BYTES;
  while (zip.readUInt32LE(end) !== HEADS.end) if (--end < first) throw new RangeError('No archive');
  const [count, at] = [zip.readUInt16LE(end + 10), zip.readUInt32LE(end + 16)];
  if (at !== ELSEWHERE && count < 0xffff) return [count, at];
  const longEnd = longAt(zip, end - LONG_END_POINTER_BYTES + 8);
  if (zip.readUInt32LE(longEnd) !== HEADS.longEnd) throw new RangeError('A damaged archive');
  return [longAt(zip, longEnd + 32), longAt(zip, longEnd + 48)];
}

/** Throws where the archive is damaged. */
export function* zipEntries(zip: Buffer): Generator<ZipEntry> {
  let [left, at] = listOf(zip);
  for (; left > 0; left--) {
    const place = at;
    if (zip.readUInt32LE(place) !== HEADS.central) throw new RangeError('A damaged archive');
    const nameEnd = place + 46 + zip.readUInt16LE(place + 28);
    const extraEnd = nameEnd + zip.readUInt16LE(place + 30);
    at = extraEnd + zip.readUInt16LE(place + 32);
    const numbers = numbersOf(zip, place, nameEnd, extraEnd);
    yield {
      name: zip.toString('utf8', place + 46, nameEnd),
      size: numbers.size,
      checksum: zip.readUInt32LE(place + 16),
      packing: `${zip.readUInt16LE(place + 4)},${zip.readUInt16LE(place + 8)}`,
      read: (maxBytes) => entryBytes(zip, zip.readUInt16LE(place + 10), numbers, maxBytes),
    };
  }
}

interface Numbers {
  readonly size: number;
  readonly packed: number;
  /** Where its own head stands. */
  readonly local: number;
}

/** `extra`: where the entry's additions begin and end. */
function numbersOf(zip: Buffer, place: number, extra: number, extraEnd: number): Numbers {
  let long = extra;
  while (long < extraEnd && zip.readUInt16LE(long) !== LONG_NUMBERS) long += 4 + zip.readUInt16LE(long + 2);
  long += 4;
  // Only those stand there that have no room in their own place.
  const [size = 0, packed = 0, local = 0] = [24, 20, 42].map((offset) => {
    const number = zip.readUInt32LE(place + offset);
    if (number !== ELSEWHERE || long >= extraEnd) return number;
    long += 8;
    return longAt(zip, long - 8);
  });
  return { size, packed, local };
}

function entryBytes(
  zip: Buffer,
  method: number,
  { size, packed, local }: Numbers,
  maxBytes: number,
): Buffer | undefined {
  if (size > maxBytes || zip.readUInt32LE(local) !== HEADS.local) return undefined;
  const start = local + 30 + zip.readUInt16LE(local + 26) + zip.readUInt16LE(local + 28);
  const data = zip.subarray(start, start + packed);
  if (method === METHODS.stored) return data.length <= maxBytes ? data : undefined;
  return method === METHODS.deflated
    ? inflateRawSync(data, { maxOutputLength: Math.max(1, maxBytes) })
    : undefined;
}
