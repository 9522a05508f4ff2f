/*
 * Measures how long an answer of 20,000 small pieces takes to pass through the engine, against
 * parsing the same lines as JSON. A scripted server stands at the other end and the bench writes
 * its frames by hand, so it can choose how many pieces arrive in one read. Comparing 500 pieces
 * per read with one per read shows the cost of each read itself.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { engineOn } from '../src/main/services/codex/testing/codex-fixture.ts';
import { scriptedServer, turnFrames } from '../src/main/services/codex/testing/codex-server-fixture.ts';
import { figure, median } from './figure.ts';

const data = mkdtempSync(join(tmpdir(), 'codex-bench-'));
process.env.VARNOLT_USER_DATA = data;
const PIECES = 20_000;
/** About what a full pipe holds. */
const PIPE_FULL = 500;
let turns = 0;
const server = scriptedServer({
  'turn/start': () => {
    // The count becomes part of the turn's id, and the frames written later must carry the same id
    // to belong to that turn.
    turns += 1;
    return { result: { turn: { id: `server-${turns}`, status: 'inProgress' } } };
  },
});
const engine = engineOn(server.launch);

/** How long an answer of 200 KB takes, with so many pieces in each read. */
async function answer(together: number): Promise<number> {
  const turn = engine.start('hi');
  // Only after confirmation has the server counted this turn, so the id built from the counter is
  // right.
  await turn.confirmed;
  const { delta, completed } = turnFrames(turn.threadId(), `server-${turns}`);
  const read = Buffer.from(`${JSON.stringify(delta('m', 'ten bytes '))}\n`.repeat(together));
  const start = performance.now();
  // The number per read must divide 20,000: with 500 there are 40 writes, with 1 there are 20,000.
  for (let sent = 0; sent < PIECES; sent += together) server.write(read);
  server.say(completed());
  await turn.over;
  const took = performance.now() - start;
  // Guards against a fast but incomplete answer: 20,000 pieces of 10 characters must show as
  // 200,000.
  if (turn.shown().length !== PIECES * 10) throw new Error('not shown');
  return took;
}

async function usual(together: number): Promise<number> {
  const times: number[] = [];
  while (times.length < 9) times.push(await answer(together));
  return times.sort((a, b) => a - b)[4] ?? 0;
}

const { delta } = turnFrames('thread-1', 'server-1');
const lines = Array.from({ length: PIECES }, () => JSON.stringify(delta('m', 'ten bytes ')));
const bare = await median(9, () => lines.map((line) => JSON.parse(line)));
figure('an answer of 200 KB in 20,000 pieces, beside parsing them', await usual(PIPE_FULL), bare);
figure('the same with each piece in a read of its own', await usual(1), bare);
engine.killAppServer();
rmSync(data, { recursive: true });
process.exit();
