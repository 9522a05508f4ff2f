import { expect, test } from 'vitest';
import { createFanout } from './ovrel-wire.ts';

test('a listener that fails, at once or later, keeps no other from its event', async () => {
  const heard: number[] = [];
  const lines: string[] = [];
  const good = { name: 'good', onEvent: (_event: unknown, seq: number) => heard.push(seq) };
  const throws = () => {
    throw Object.create(null);
  };
  const listeners = [
    { name: 'a\nb', onEvent: throws },
    { name: 'late', onEvent: () => Promise.reject(new Error('no')) },
    good,
    good,
    { ...good },
    { name: '' },
  ];
  const fanout = createFanout(listeners, (line) => lines.push(line.replace('[ovrel-wire] listener ', '')));
  fanout.onWatchersChanged([]);
  fanout.onEvent({ kind: 'dropped', qid: 'q', agent: 'claude', chatId: 'c' });
  await Promise.resolve();
  expect(heard).toEqual([1]);
  expect(lines).toEqual([
    'good skipped: duplicate record',
    'good skipped: duplicate name',
    'unnamed skipped: listens to nothing',
    'a b failed on onEvent: (unreadable reason)',
    'late failed on onEvent: no',
  ]);
});
