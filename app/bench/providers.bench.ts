/*
 * Measures a whole provider turn over an answer of about 1 MB from a loopback server, and then the
 * writing of a usage line into a short and a very long file. The providers register their
 * listeners in a plain map, so a turn starts by calling the listener directly, and its answer
 * arrives at a sender that counts characters. Host settings, key and usage file belong to one
 * temporary folder, which is set in the environment before the key is saved.
 */
import { appendFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { saveProviderKey } from '../src/main/services/providers/provider-keys.ts';
import { createProviders } from '../src/main/services/providers/providers.ts';
import { CSV_FILENAME, MEASURE_SUBFOLDER, writeUsageRecord } from '../src/main/services/usage/usage-log.ts';
import { serve } from '../test/loopback-service.ts';
import { figure, median } from './figure.ts';

const data = mkdtempSync(join(tmpdir(), 'varnolt-bench-'));
process.env.VARNOLT_USER_DATA = data;

const sentence = 'An answer explains `const port = 8080;` in plain words, task by task.\n';
/**
 * The sentence has 70 characters and repeat drops the fraction, so 14,285 copies give 999,950
 * characters in 199,990 pieces. The pattern takes line breaks along, which a dot would not.
 */
const pieces = sentence.repeat(1e6 / sentence.length).match(/[\s\S]{1,5}/g) ?? [];
const chunkOf = (content: string) => ({
  id: 'chat-1',
  object: 'chat.completion.chunk',
  choices: [{ index: 0, delta: { content }, finish_reason: null }],
});
const stream = Buffer.from(
  `${pieces.map((piece) => `data: ${JSON.stringify(chunkOf(piece))}\n\n`).join('')}data: [DONE]\n\n`,
);
const service = await serve((_request, response) => response.end(stream));
writeFileSync(join(data, 'services.json'), JSON.stringify({ deepseekHost: service.url }));
saveProviderKey('deepseek', 'key-of-the-bench');

const handlers = new Map<string, (...args: never[]) => unknown>();
createProviders({
  power: { setBusy() {} },
  seal: (_agent, _event, ask) => ({ ...ask, opts: { skills: '' } }),
  createTurnTools: () => undefined as never,
  isQuitting: () => false,
}).register({
  handle() {},
  on: (channel, listen) => handlers.set(channel, listen as never),
  validateSender: () => true,
});

let shown = 0;
const sender = {
  isDestroyed: () => false,
  send(_channel: string, event: { type: string; text: string }) {
    if (event.type === 'answer') shown += event.text.length;
  },
};

/** With the door's look at the answer, which follows the turn's end. */
async function turn(run: number): Promise<void> {
  shown = 0;
  await handlers.get('provider:ask')?.(
    ...([{ sender }, { id: `p${run}`, providerId: 'deepseek', prompt: 'Go' }] as never[]),
  );
  await new Promise(setImmediate);
  // The full length must have arrived, or the time would stand for a shorter answer.
  if (shown !== pieces.join('').length) throw new Error(`Only ${shown} signs were shown`);
}

async function parseChunks(): Promise<void> {
  const text = await (await fetch(service.url)).text();
  // The brace in the prefix passes over the closing [DONE], which is not JSON.
  for (const line of text.split('\n'))
    if (line.startsWith('data: {')) JSON.parse(line.slice('data: '.length));
}

figure('a streamed answer of 1 MB, 5 signs a chunk', await median(5, turn), await median(5, parseChunks));
service.close();

const writeLine = () =>
  writeUsageRecord({ engine: 'deepseek', usage: { used: 1, output: 1 } }, { documentsDir: data });
/**
 * Must be measured before the file grows, since both figures write to the same file.
 */
const inEmptyFile = await median(200, writeLine);
// Each line has 81 bytes, so the file grows by 16.2 MB.
appendFileSync(join(data, MEASURE_SUBFOLDER, CSV_FILENAME), `${'1;'.repeat(40)}\n`.repeat(200_000));
figure('a usage line in a file of 200,000 (bare: in a new one)', await median(200, writeLine), inEmptyFile);
rmSync(data, { recursive: true });
