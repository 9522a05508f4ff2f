// What a SQLite database holds. While a program works on it, its newest pages lie in a second file, and whoever only reads
// may move them into the first.
const HEAD_BYTES = 32;
const FRAME_HEAD_BYTES = 24;
const PAGE_SIZE_AT = 8;
const SALT_AT = 16;
const SALT_BYTES = 8;

/** The pages as they would lie in the database alone. `wal`: its file with the ending `-wal`. */
export function pagesOf(database: Buffer, wal: Buffer = Buffer.alloc(0)): Buffer {
  if (wal.length <= HEAD_BYTES) return database;
  const pageSize = wal.readUInt32BE(PAGE_SIZE_AT);
  const salt = wal.subarray(SALT_AT, SALT_AT + SALT_BYTES);
  const written = new Map<number, Buffer>();
  let waiting = new Map<number, Buffer>();
  let count = database.length / pageSize;
  const frameBytes = FRAME_HEAD_BYTES + pageSize;
  for (let at = HEAD_BYTES; at + frameBytes <= wal.length; at += frameBytes) {
    // From here on there is only what an earlier round has left.
    if (!wal.subarray(at + SALT_BYTES, at + 2 * SALT_BYTES).equals(salt)) break;
    waiting.set(wal.readUInt32BE(at), wal.subarray(at + FRAME_HEAD_BYTES, at + frameBytes));
    const countAfter = wal.readUInt32BE(at + 4);
    if (countAfter === 0) continue;
    for (const [page, bytes] of waiting) written.set(page, bytes);
    waiting = new Map();
    count = countAfter;
  }
  const pages = Buffer.alloc(count * pageSize);
  database.copy(pages);
  for (const [page, bytes] of written) bytes.copy(pages, (page - 1) * pageSize);
  return pages;
}
