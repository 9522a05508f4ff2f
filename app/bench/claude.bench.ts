/*
 * Measures how fast the engine carries streamed text from a program to the page. The program is
 * `cat`, so a line written to its input comes back as its output, and the bench decides what the
 * engine hears. Single words are timed first, then answers of 1 MB, each beside a second `cat`
 * that is read directly. Arrival is noticed by wrapping the page's send function, which still
 * passes each event on.
 */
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
/**
 * The engine calls this when it needs a program. The newest child is kept last in the list, where
 * `said` finds it.
 */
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
/**
 * Submitting only starts the work, so this waits until a further program has been launched. Text
 * written earlier would go to the program of the previous chat.
 */
async function ask(chatId: string): Promise<void> {
  const before = parrots.length;
  engine.submit('ask', { chatId });
  while (parrots.length === before) await new Promise(setImmediate);
}
await ask('c1');

const word = (run: number) => delta(`word ${run} `);
const way = await median(300, (run) => {
  // The listener is set before the word is written, or a quick answer could arrive unheard. One
  // word is under way at a time.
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
/**
 * The piece has 24 characters, so 1,000,000 / 24 rounds up to 41,667 pieces with 1,000,008
 * characters of text. The JSON around each piece comes on top of that.
 */
const MEGABYTE = delta(PIECE).repeat(Math.ceil(1_000_000 / PIECE.length));

async function answer(): Promise<void> {
  let missing = 1_000_000;
  const { send: pass } = engine.page;
  const whole = new Promise<void>((done) => {
    engine.page.send = (channel, event) => {
      pass(channel, event);
      const { type, text = '' } = event as { type?: string; text?: string };
      // Counts characters and not events, so the end is found even if several pieces reach the
      // page in one event.
      if (type === 'delta') missing -= text.length;
      if (missing <= 0) done();
    };
  });
  said(MEGABYTE);
  await whole;
  // Puts the former send back, so a second answer does not wrap the counter of the first.
  engine.page.send = pass;
}
heard = () => {};

async function timed(work: () => Promise<void>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
async function pipeAndParse(): Promise<void> {
  let text = '';
  let rest = '';
  plain.stdin.write(MEGABYTE);
  // 41,666 pieces give only 999,984 characters, so the loop cannot end before the last line is
  // read. Nothing stays in the pipe for the next round.
  while (text.length < 1_000_000) {
    const [chunk] = (await once(plain.stdout, 'data')) as [Buffer];
    const lines = (rest + chunk).split('\n');
    // A chunk may end in the middle of a line; the unfinished tail waits here for the next chunk.
    rest = lines.pop() ?? '';
    for (const line of lines) text += JSON.parse(line).event.delta.text;
  }
}

// A turn for each round, since a chat keeps no answer above 2 MB. The first round warms both sides up.
const rounds: number[][] = [];
while (rounds.length < 8) {
  rounds.push([await timed(answer), await timed(answer), await timed(pipeAndParse)]);
  await engine.close();
  await ask(`c${rounds.length + 1}`);
}
/**
 * Leaves out the warming round and takes index 3 of the other seven, sorted, which is their
 * median.
 */
const usual = (column: number) =>
  rounds
    .slice(1)
    .map((round) => round[column] ?? 0)
    .sort((a, b) => a - b)[3] ?? 0;
const [early, late, parsed] = [usual(0), usual(1), usual(2)];
figure('an answer of 1 MB in 42,000 pieces, beside pipe and parse', early, parsed);
figure('another 1 MB behind it', late, parsed);

figure('the very first 1 MB, with nothing compiled yet', rounds[0]?.[0] ?? 0, rounds[0]?.[2] ?? 0);

// This `cat` does not belong to the engine; with its input open it would go on running and keep
// the bench from ending.
plain.kill();
await engine.close();
rmSync(home, { recursive: true });
