// One person's machine for as long as somebody uses it: `npm run hour` sends the person's steps here as JavaScript.
// The same player is the agents' model, from its desk. What there is to use: hands.ts.
import { appendFileSync, existsSync, mkdirSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { inspect } from 'node:util';
import { expect, test } from 'vitest';
import { createHands } from './hands.ts';

const { HOUR_FOLDER: folder = '' } = process.env;
/** Whoever plays has gone home. */
const LEFT_MS = 45 * 60_000;

const AsyncFunction = (async () => undefined).constructor as new (
  ...names: string[]
) => (...values: unknown[]) => Promise<unknown>;

const shown = (value: unknown): string =>
  typeof value === 'string' ? value : inspect(value, { depth: 6, maxStringLength: 4000, breakLength: 120 });

test('an hour of use', async () => {
  mkdirSync(folder, { recursive: true });
  const began = Date.now();
  const log = join(folder, 'log.txt');
  const note = (line: string) =>
    appendFileSync(log, `[${((Date.now() - began) / 60_000).toFixed(1)} min] ${line}\n`);
  const { hands, close } = await createHands(folder, log);
  let heardAt = Date.now();

  async function run(code: string): Promise<string> {
    const printed: string[] = [];
    const print = (...values: unknown[]) => void printed.push(values.map(shown).join(' '));
    try {
      // Behind an `open()` the same lines find the new `page`.
      const play = new AsyncFunction('hands', 'print', `with (hands) {\n${code}\n}`);
      const result = await play(hands, print);
      if (result !== undefined) print(result);
    } catch (error) {
      print(
        'FAILED:',
        error instanceof Error ? (error.stack ?? '').split('\n').slice(0, 12).join('\n') : error,
      );
    }
    return printed.join('\n');
  }

  const socket = join(folder, 'hands.sock');
  rmSync(socket, { force: true });
  const server = createServer({ allowHalfOpen: true }, async (line) => {
    line.on('error', () => undefined);
    heardAt = Date.now();
    // Whole, it would close the line to the answer, too.
    const code = await text(line.iterator({ destroyOnReturn: false }) as never);
    note(code.length > 400 ? `${code.slice(0, 400)} ...` : code);
    const answer = await run(code);
    heardAt = Date.now();
    line.end(`${answer}\n[minute ${((Date.now() - began) / 60_000).toFixed(0)}]\n`);
  });
  await new Promise<void>((resolve) => server.listen(socket, resolve));
  const isOver = () => existsSync(join(folder, 'over')) || Date.now() - heardAt > LEFT_MS;
  while (!isOver()) await new Promise((resolve) => setTimeout(resolve, 1000));
  await close();
  server.close();
  rmSync(socket, { force: true });
  expect(existsSync(socket)).toBe(false);
});
