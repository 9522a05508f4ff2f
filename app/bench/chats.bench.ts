/*
 * Measures the chat store on journals written straight to disk, one JSON message per line. The
 * first part fills a folder with 5,000 chats, registers the store on it and times opening, listing
 * and appending. The second part registers the store again on an empty folder, to compare an
 * append with a plain write and fsync. Both folders are removed at the end.
 */
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import * as chats from '../src/main/services/chats/chat-store/index.ts';
import { figure, median } from './figure.ts';

const data = mkdtempSync(join(tmpdir(), 'chats-bench-'));
const folder = join(data, 'chats', 'claude');
mkdirSync(folder, { recursive: true });
const journal = (chatId: string) => join(folder, `${chatId}.jsonl`);
const message = (n: number) => ({
  role: n % 2 ? 'bot' : 'user',
  cid: `m${n}`,
  text: `${n} ${'слово и ещё слово '.repeat(20)}`,
  ts: n + 1,
});
const lines = (count: number) =>
  Array.from({ length: count }, (_, n) => `${JSON.stringify(message(n))}\n`).join('');

const CHATS = 5_000;
// 4,998 chats of two messages, with "long" and "short" added below, make 5,000.
for (let n = 0; n < CHATS - 2; n += 1) writeFileSync(journal(`c${n}`), lines(2));
writeFileSync(journal('long'), lines(10_000));
writeFileSync(journal('short'), lines(10));
chats.register(
  { handle: () => {}, on: () => {}, validateSender: () => true },
  { getUserDataDir: () => data, getMainWindow: () => null },
);
// One untimed listing comes first, so whatever the store does only once stays out of the figures.
chats.listChats('claude');

const opened = await median(20, () => chats.loadChat('claude', 'long'));
const parsed = await median(20, async () => {
  // Each line ends in a newline, so the split leaves an empty last piece, which JSON.parse would
  // reject.
  for (const line of (await readFile(journal('long'), 'utf8')).split('\n')) if (line) JSON.parse(line);
});
figure('opening 10,000 messages, beside read and parse', opened, parsed);

const listed = await median(20, () => chats.listChats('claude'));
const looked = await median(20, () => {
  for (let n = 0; n < CHATS; n += 1) statSync(journal(n < CHATS - 2 ? `c${n}` : 'long'));
});
figure('listing 5,000 chats, beside a look at each journal', listed, looked);

/**
 * The new ids start with "new-" and so cannot meet the seeded "m0", "m1" and so on in the same
 * chat.
 */
const append = (chatId: string) => (run: number) =>
  chats.appendMessage('claude', chatId, { ...message(run), cid: `new-${run}` });
const inLong = await median(50, append('long'));
const inShort = await median(50, append('short'));
figure('a message into 10,000, beside one into 10', inLong, inShort);

const single = { handle: () => {}, on: () => {}, validateSender: () => true };
const own = mkdtempSync(join(tmpdir(), 'chats-bench-'));
// From here on the store is given the empty folder, so the appends below have no other chats
// beside them.
chats.register(single, { getUserDataDir: () => own, getMainWindow: () => null });
const only = await median(50, append('only'));
const bare = openSync(join(own, 'bare'), 'a');
const written = await median(50, (run) => {
  writeSync(bare, `${JSON.stringify(message(run))}\n`);
  // The fsync belongs to the yardstick: without it the write could end in the system's cache and
  // look far cheaper than a durable one.
  fsyncSync(bare);
});
closeSync(bare);
figure('a message into the only chat, beside write and fsync', only, written);

for (const dir of [data, own]) rmSync(dir, { recursive: true });
