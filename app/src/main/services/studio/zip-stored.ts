// A ZIP archive whose entries are stored as they are.
import { crc32 } from 'node:zlib';

/**
 * Builds a ZIP archive in memory. For each file zipStored makes an entry with the uncompressed
 * data and a matching directory row, both packed by record as little-endian fields. The directory
 * follows all entries, and each row points back to its entry by byte offset.
 */
const VERSION = 20;
/** Debian's `unzip` reads the names of an archive made on DOS in a code page, whatever the flag says. */
const MADE_ON_UNIX = 0x0300;
const PLAIN_FILE = 0o100644 * 0x10000;
const UTF8_NAMES = 0x0800;

type Field = readonly [bytes: 2 | 4, value: number];

function record(...fields: Field[]): Buffer {
  const bytes = Buffer.alloc(fields.reduce((sum, [size]) => sum + size, 0));
  fields.reduce((at, [size, value]) => bytes.writeUIntLE(value, at, size), 0);
  return bytes;
}

export function zipStored(files: readonly { name: string; data: Uint8Array }[]): Buffer {
  const now = new Date();
  // Seconds are kept in steps of two: 13:45:31 gives 13 * 2048 + 45 * 32 + 15 = 28079.
  const time = now.getHours() * 2048 + now.getMinutes() * 32 + (now.getSeconds() >> 1);
  const date = (now.getFullYear() - 1980) * 512 + (now.getMonth() + 1) * 32 + now.getDate();
  const entries: Buffer[] = [];
  const listed: Buffer[] = [];
  let offset = 0;
  for (const { name, data } of files) {
    const title = Buffer.from(name);
    const flags = record([2, VERSION], [2, UTF8_NAMES], [2, 0], [2, time], [2, date]);
    // Both sizes are equal because nothing is compressed. The name's length counts UTF-8 bytes,
    // not characters.
    const sizes = record([4, crc32(data)], [4, data.length], [4, data.length], [2, title.length], [2, 0]);
    const place = record([2, 0], [2, 0], [2, 0], [4, PLAIN_FILE], [4, offset]);
    const entry = Buffer.concat([record([4, 0x04034b50]), flags, sizes, title, data]);
    entries.push(entry);
    listed.push(record([4, 0x02014b50], [2, MADE_ON_UNIX + VERSION]), flags, sizes, place, title);
    offset += entry.length;
  }
  const directory = Buffer.concat(listed);
  const counts = record([4, 0x06054b50], [2, 0], [2, 0], [2, files.length], [2, files.length]);
  // After the loop offset is the length of all entries together, which is where the directory
  // starts.
  return Buffer.concat([...entries, directory, counts, record([4, directory.length], [4, offset], [2, 0])]);
}
