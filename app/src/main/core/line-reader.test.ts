import { expect, test } from 'vitest';
import { lineReader } from './line-reader.ts';

test('lines come whole however they are cut; one that never ends is left out, and nothing else', () => {
  const lines: string[] = [];
  const read = lineReader((line) => lines.push(line), 6);
  const bytes = Buffer.from('один\n\n123456\n1234567\nшесть\n');
  for (const byte of bytes) read(Buffer.of(byte));
  read(bytes);
  for (let n = 0; n < 5; n++) read(Buffer.from('endless'));
  read(Buffer.from('\nnext\n'));
  const each = ['один', '', '123456', 'шесть'];
  expect(lines).toEqual([...each, ...each, 'next']);
});
