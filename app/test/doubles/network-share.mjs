// A network share in small: network-share.mjs FOLDER ANSWERS, with /dev/fuse as file 3. The system asks it for every look
// at the mounted folder. After so many answers the network is gone: it still takes the questions, and whoever asks hangs.
// It prints which process asks, a line for each question.
import { lstatSync, readdirSync, readFileSync, readlinkSync, readSync, writeSync } from 'node:fs';
import { join } from 'node:path';

const [folder, answers] = process.argv.slice(2);
const SYSTEM = 3;
const HEADER = 40;
const [NO_ENTRY, READ_ONLY, UNKNOWN] = [-2, -30, -38];
/** For so many seconds the system may believe an answer. With none it asks at each look, and no look stays hidden. */
const BELIEVED = 0n;
const [FORGET, INIT, INTERRUPT, BATCH_FORGET] = [2, 26, 36, 42];

/** The system names a file by its number. */
const paths = [undefined, folder];
const numbers = new Map([[folder, 1]]);

function numberOf(path) {
  if (!numbers.has(path)) numbers.set(path, paths.push(path) - 1);
  return numbers.get(path);
}

/** Fields in their order: a bigint takes 8 bytes, a number 4. */
function pack(...fields) {
  return Buffer.concat(
    fields.map((field) => {
      const bytes = Buffer.alloc(typeof field === 'bigint' ? 8 : 4);
      if (typeof field === 'bigint') bytes.writeBigUInt64LE(field);
      else bytes.writeUInt32LE(field);
      return bytes;
    }),
  );
}

function attributes(path) {
  const { size, blocks, mtimeMs, mode, nlink } = lstatSync(path);
  const time = BigInt(Math.floor(mtimeMs / 1000));
  const sizes = [BigInt(numberOf(path)), BigInt(size), BigInt(blocks), time, time, time];
  return pack(...sizes, 0, 0, 0, mode, nlink, 0, 0, 0, 4096, 0);
}

function entry(path) {
  const about = attributes(path);
  return Buffer.concat([pack(BigInt(numberOf(path)), 0n, BELIEVED, BELIEVED, 0, 0), about]);
}

function listing(path, offset, room) {
  const found = [];
  let bytes = 0;
  for (const [at, { name }] of readdirSync(path, { withFileTypes: true }).entries()) {
    if (at < offset) continue;
    const text = Buffer.from(name);
    const place = join(path, name);
    const head = pack(BigInt(numberOf(place)), BigInt(at + 1), text.length, lstatSync(place).mode >> 12);
    const record = Buffer.concat([head, text, Buffer.alloc(-text.length & 7)]);
    bytes += record.length;
    if (bytes > room) break;
    found.push(record);
  }
  return Buffer.concat(found);
}

/** By the number of the question. A number as the answer is an error's. */
const ANSWERS = {
  1: (path, body) => entry(join(path, body.toString('utf8', 0, body.indexOf(0)))),
  3: (path) => Buffer.concat([pack(BELIEVED, 0, 0), attributes(path)]),
  5: (path) => Buffer.from(readlinkSync(path)),
  14: () => pack(0n, 0, 0),
  15: (path, body) => {
    const from = Number(body.readBigUInt64LE(8));
    return readFileSync(path).subarray(from, from + body.readUInt32LE(16));
  },
  17: () => Buffer.concat([pack(0n, 0n, 0n, 0n, 0n, 4096, 255, 4096, 0), Buffer.alloc(24)]),
  18: () => Buffer.alloc(0),
  25: () => Buffer.alloc(0),
  27: () => pack(0n, 0, 0),
  28: (path, body) => listing(path, Number(body.readBigUInt64LE(8)), body.readUInt32LE(16)),
  29: () => Buffer.alloc(0),
  34: () => Buffer.alloc(0),
  // What would change something.
  ...Object.fromEntries([4, 6, 8, 9, 10, 11, 12, 13, 16, 35].map((question) => [question, () => READ_ONLY])),
};

function reply(unique, answer) {
  const body = typeof answer === 'number' ? Buffer.alloc(0) : answer;
  const head = Buffer.alloc(16);
  head.writeUInt32LE(head.length + body.length);
  head.writeInt32LE(typeof answer === 'number' ? answer : 0, 4);
  unique.copy(head, 8);
  writeSync(SYSTEM, Buffer.concat([head, body]));
}

function answerTo(question, path, body) {
  try {
    return ANSWERS[question]?.(path, body) ?? UNKNOWN;
  } catch {
    return NO_ENTRY;
  }
}

/** The system names the thread, which waits for us. Nobody waits when a file is closed. */
function processOf(thread) {
  try {
    return /^Tgid:\s*(\d+)$/m.exec(readFileSync(`/proc/${thread}/status`, 'utf8'))[1];
  } catch {
    return 0;
  }
}

const request = Buffer.alloc(256 * 1024);
writeSync(1, 'ready\n');
for (let given = 0; ; ) {
  const length = readSync(SYSTEM, request);
  const question = request.readUInt32LE(4);
  const unique = Buffer.from(request.subarray(8, 16));
  if (question === INIT) {
    // Version 7.31, with what every system can do.
    reply(unique, Buffer.concat([pack(7, 31, 65536, 0, 0, 65536, 1), Buffer.alloc(36)]));
    continue;
  }
  if ([FORGET, INTERRUPT, BATCH_FORGET].includes(question)) continue;
  writeSync(1, `${processOf(request.readUInt32LE(32))}\n`);
  if (given >= Number(answers)) continue;
  given += 1;
  const path = paths[Number(request.readBigUInt64LE(16))];
  reply(unique, answerTo(question, path, request.subarray(HEADER, length)));
}
