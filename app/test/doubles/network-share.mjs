// A network share in small: network-share.mjs FOLDER ANSWERS, with /dev/fuse as file 3. The system asks it for every look
// at the mounted folder. After so many answers the network is gone: it still takes the questions, and whoever asks hangs.
// It prints which processes ask, a line for each.
import {
  closeSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  readSync,
  renameSync,
  rmdirSync,
  truncateSync,
  unlinkSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';

const [folder, answers] = process.argv.slice(2);
const SYSTEM = 3;
const HEADER = 40;
const UNKNOWN = -38;
/** For so many seconds the system may believe an answer. With none it asks at each look, and no look stays hidden. */
const BELIEVED = 0n;
/** In a question that changes what a file is. */
const NEW_SIZE = 8;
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

/** The names that end a question, which begins with so many other bytes. */
const namesIn = (body, from = 0) => body.toString('utf8', from).split('\0');
const nothing = () => Buffer.alloc(0);

function write(path, body) {
  const [at, length] = [Number(body.readBigUInt64LE(8)), body.readUInt32LE(16)];
  const file = openSync(path, 'r+');
  writeSync(file, body, 40, length, at);
  closeSync(file);
  return pack(length, 0);
}

function rename(path, folder, [from, to]) {
  const [before, now] = [join(path, from), join(paths[Number(folder)], to)];
  renameSync(before, now);
  // It keeps its number, for whoever has it open.
  const number = numberOf(before);
  numbers.delete(before);
  numbers.set(now, number);
  paths[number] = now;
  return nothing();
}

/** By the number of the question. A number as the answer is an error's. */
const ANSWERS = {
  1: (path, body) => entry(join(path, namesIn(body)[0])),
  3: (path) => Buffer.concat([pack(BELIEVED, 0, 0), attributes(path)]),
  4: (path, body) => {
    if (body.readUInt32LE(0) & NEW_SIZE) truncateSync(path, Number(body.readBigUInt64LE(16)));
    return Buffer.concat([pack(BELIEVED, 0, 0), attributes(path)]);
  },
  5: (path) => Buffer.from(readlinkSync(path)),
  9: (path, body) => {
    const folder = join(path, namesIn(body, 8)[0]);
    mkdirSync(folder);
    return entry(folder);
  },
  10: (path, body) => unlinkSync(join(path, namesIn(body)[0])) ?? nothing(),
  11: (path, body) => rmdirSync(join(path, namesIn(body)[0])) ?? nothing(),
  12: (path, body) => rename(path, body.readBigUInt64LE(0), namesIn(body, 8)),
  14: () => pack(0n, 0, 0),
  15: (path, body) => {
    const from = Number(body.readBigUInt64LE(8));
    return readFileSync(path).subarray(from, from + body.readUInt32LE(16));
  },
  16: write,
  17: () => Buffer.concat([pack(0n, 0n, 0n, 0n, 0n, 4096, 255, 4096, 0), Buffer.alloc(24)]),
  18: nothing,
  20: nothing,
  25: nothing,
  27: () => pack(0n, 0, 0),
  28: (path, body) => listing(path, Number(body.readBigUInt64LE(8)), body.readUInt32LE(16)),
  29: nothing,
  34: nothing,
  35: (path, body) => {
    const file = join(path, namesIn(body, 16)[0]);
    closeSync(openSync(file, 'a'));
    return Buffer.concat([entry(file), pack(0n, 0, 0)]);
  },
  45: (path, body) => rename(path, body.readBigUInt64LE(0), namesIn(body, 16)),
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
  } catch ({ errno }) {
    return errno;
  }
}

const askers = new Set();

/** Who waits for an answer may be the one who reads what we print, so it must never fill the pipe. */
function tell(asker) {
  if (!askers.has(asker)) writeSync(1, `${asker}\n`);
  askers.add(asker);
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
  tell(processOf(request.readUInt32LE(32)));
  if (given >= Number(answers)) continue;
  given += 1;
  const path = paths[Number(request.readBigUInt64LE(16))];
  reply(unique, answerTo(question, path, request.subarray(HEADER, length)));
}
