import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { engineOn } from '../src/main/services/codex/testing/codex-fixture.ts';
import { scriptedServer, turnFrames } from '../src/main/services/codex/testing/codex-server-fixture.ts';
import { figure, median } from './figure.ts';

const data = mkdtempSync(join(tmpdir(), 'codex-bench-'));
process.env.VARNOLT_USER_DATA = data;
const PIECES = 20_000;
let turns = 0;
const server = scriptedServer({
  'turn/start': () => {
    turns += 1;
    return { result: { turn: { id: `server-${turns}`, status: 'inProgress' } } };
  },
});
const engine = engineOn(server.launch);

/** An answer of 200 KB, as the server sends it. */
async function answer(): Promise<void> {
  const turn = engine.start('hi');
  await turn.confirmed;
  const { delta, completed } = turnFrames(turn.threadId(), `server-${turns}`);
  server.say(...Array.from({ length: PIECES }, () => delta('m', 'ten bytes ')), completed());
  await turn.over;
  if (turn.shown().length !== PIECES * 10) throw new Error('not shown');
}

const { delta } = turnFrames('thread-1', 'server-1');
const lines = Array.from({ length: PIECES }, () => JSON.stringify(delta('m', 'ten bytes ')));
const bare = await median(9, () => lines.map((line) => JSON.parse(line)));
figure('an answer of 200 KB in 20,000 pieces, beside parsing them', await median(9, answer), bare);
engine.killAppServer();
rmSync(data, { recursive: true });
process.exit();
