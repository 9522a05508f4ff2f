// Started by the test of the index: changes chats as the dice say, tells after each change what the list shows, and dies.
import { appendFileSync } from 'node:fs';
import { join } from 'node:path';
import * as chats from '../chat-store/index.ts';
import { openStore } from './chat-store-fixture.ts';

const [data = '', run = '', changes = ''] = process.argv.slice(2);
openStore({ data });

/**
 * The same run number yields the same rolls, so a run can be repeated.
 */
let state = Number(run);
const roll = (sides: number): number => {
  // For a state below 2 ** 32 the product stays under 2 ** 53, so the arithmetic is exact and
  // rounding cannot disturb the sequence.
  state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32;
  return Math.floor((state / 2 ** 32) * sides);
};

for (let n = 0; n < Number(changes); n++) {
  // The run picks the day and n the minute: run 3, change 5 is 3 January 2030, 00:05 UTC. Later
  // changes of a run get later times.
  const now = Date.UTC(2030, 0, Number(run), 0, n);
  const id = `c${roll(6)}`;
  const list = chats.listChats('claude');
  // A listing that failed counts as not new and goes on to a random move.
  const isNew = list.ok && !list.chats.some((chat) => chat.id === id);
  const message = { role: 'user', cid: `m${run}-${n}`, text: `text ${run}.${n}` };
  const say = () => chats.appendMessage('claude', id, { ...message, ts: now }, { updatedAt: now + 2 });
  const moves: (() => unknown)[] = [
    say,
    say,
    say,
    // Nothing in the journal tells the time of these two.
    () => chats.appendMessage('claude', id, message, { updatedAt: now }),
    () => chats.updateMeta('claude', id, { updatedAt: now }),
    () => chats.updateMeta('claude', id, { title: `title ${run}.${n}`, icon: n % 2 ? 'sun' : null }),
    () => chats.updateMeta('claude', id, { sessionId: `s${run}.${n}`, archived: n % 2 === 0 }),
    () => chats.patchMessage('claude', id, 0, { rating: 'up' }),
    () => chats.replaceChat('claude', id, [message], { updatedAt: now }),
    () => chats.deleteChat('claude', id),
  ];
  if (isNew) chats.appendMessage('claude', id, message, { title: `title ${run}.${n}`, updatedAt: now });
  else moves[roll(moves.length)]?.();
  // Written synchronously after each change, so the last line is in the file before the kill
  // below.
  appendFileSync(join(data, 'told'), `${JSON.stringify(chats.listChats('claude'))}\n`);
}
process.kill(process.pid, 'SIGKILL');
