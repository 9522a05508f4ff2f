import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openEngine } from '../test/doubles/claude-engine.ts';
import { figure, median } from './figure.ts';

const home = mkdtempSync(join(tmpdir(), 'claude-bench-'));
const delta = (text: string) =>
  `${JSON.stringify({
    type: 'stream_event',
    session_id: 'session-1',
    event: { type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text } },
  })}\n`;

/** A program that says what it is told: the engine reads whatever the bench writes. */
const parrots: ChildProcess[] = [];
const launch = () => {
  const child = spawn('cat');
  parrots.push(child);
  return { child, usedResume: false, usedReplayFlag: false };
};
const engine = await openEngine(home, { launch });
const said = (text: string) => void parrots.at(-1)?.stdin?.write(text);

let heard = () => {};
const { send } = engine.page;
engine.page.send = (channel, event) => {
  send(channel, event);
  if ((event as { type?: string }).type === 'delta') heard();
};
engine.submit('ask');
while (parrots.length === 0) await new Promise(setImmediate);

const word = (run: number) => delta(`word ${run} `);
const way = await median(300, (run) => {
  const shown = new Promise<void>((done) => (heard = done));
  said(word(run));
  return shown;
});
const plain = spawn('cat');
const pipe = await median(300, (run) => {
  const back = once(plain.stdout, 'data');
  plain.stdin.write(word(run));
  return back;
});
figure('one word from the program to the page, beside the pipe', way, pipe);

const PIECE = 'a line of a long answer ';
const MEGABYTE = delta(PIECE).repeat(Math.ceil(1_000_000 / PIECE.length));
const lengthOf = () => engine.answer().length;

async function answer(): Promise<void> {
  const before = lengthOf();
  let missing = 1_000_000;
  const { send: pass } = engine.page;
  const whole = new Promise<void>((done) => {
    engine.page.send = (channel, event) => {
      pass(channel, event);
      const { type, text = '' } = event as { type?: string; text?: string };
      if (type === 'delta') missing -= text.length;
      if (missing <= 0) done();
    };
  });
  said(MEGABYTE);
  await whole;
  engine.page.send = pass;
  if (lengthOf() - before < 1_000_000) throw new Error('A part of the answer is missing');
}
heard = () => {};
/** One run each: a chat keeps no answer above 2 MB. */
async function timed(): Promise<number> {
  const start = performance.now();
  await answer();
  return performance.now() - start;
}
const early = await timed();
const late = await timed();
const parsed = await median(5, async () => {
  let text = '';
  let rest = '';
  plain.stdin.write(MEGABYTE);
  while (text.length < 1_000_000) {
    const [chunk] = (await once(plain.stdout, 'data')) as [Buffer];
    const lines = (rest + chunk).split('\n');
    rest = lines.pop() ?? '';
    for (const line of lines) text += JSON.parse(line).event.delta.text;
  }
});
figure('an answer of 1 MB in 42,000 pieces, beside pipe and parse', early, parsed);
figure('another 1 MB behind it', late, parsed);

plain.kill();
await engine.close();
rmSync(home, { recursive: true });
