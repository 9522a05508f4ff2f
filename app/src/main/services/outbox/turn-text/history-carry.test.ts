/*
 * Checks the block that carries a chat's earlier messages into a new turn: which entries it takes,
 * in what order, how it labels them and where it cuts a long one.
 */
import { expect, test } from 'vitest';
import { buildHistoryBlock } from './history-carry.ts';

const HEAD = 'Прошлая переписка этого чата (для памяти, продолжай её как свою):\n';
const entry = (text: unknown, role = 'user') => ({ role, text });

test('the last twenty messages follow each other, oldest first', () => {
  const tail = Array.from({ length: 100 }, (_, n) => entry(` line ${n}\nmore `, n % 2 ? 'bot' : 'user'));
  // Each trimmed entry ends in "more" and a newline, so twenty entries split into twenty rows plus
  // the newline that closes the block.
  const rows = buildHistoryBlock(tail).slice(HEAD.length).split('\nmore\n');
  expect(rows).toHaveLength(21);
  expect(rows[0]).toBe('Я: line 80');
  expect(rows[19]).toBe('Ты: line 99');
  expect(rows[20]).toBe('\n');
});

test('entries of any other shape are skipped, and nothing to carry gives no block', () => {
  // The last role is the name of a method that plain objects inherit, and it must not pass for a
  // known role.
  const odd = [null, 'text', entry(5), entry('  '), entry('rules', 'system'), entry('x', 'toString')];
  expect(buildHistoryBlock([...odd, entry('kept')])).toBe(`${HEAD}Я: kept\n\n`);
  for (const tail of [odd, [], undefined, 'text']) expect(buildHistoryBlock(tail)).toBe('');
});

test('a long message is cut at its limit, never through half a character', () => {
  const carried = (text: string) => buildHistoryBlock([entry(text)]).slice(`${HEAD}Я: `.length, -2);
  expect(carried('a'.repeat(3_000))).toBe('a'.repeat(3_000));
  expect(carried('a'.repeat(3_001))).toBe(`${'a'.repeat(3_000)}…(обрезано)`);
  // The emoji takes two UTF-16 units, 3,001 in all; a cut at 3,000 would keep half of it, so the
  // text stops at 2,999.
  expect(carried(`${'a'.repeat(2_999)}😀`)).toBe(`${'a'.repeat(2_999)}…(обрезано)`);
});
