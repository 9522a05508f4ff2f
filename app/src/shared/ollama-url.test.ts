import { expect, test } from 'vitest';
import { normalizeOllamaServer } from './ollama-url.ts';

test.each([
  [' http://127.0.0.1:11434/ ', 'http://127.0.0.1:11434'],
  ['HTTP://[::1]:11434', 'http://[::1]:11434'],
  ['https://models.example:443/?', 'https://models.example'],
  ['http://localhost#', 'http://localhost'],
  ['localhost:11434', null],
  ['127.0.0.1:11434', null],
  ['http://localhost:11434/api/chat', null],
  ['http://localhost/?key=1', null],
  ['http://localhost/#x', null],
  ['http://me:secret@localhost', null],
  ['ftp://localhost', null],
  ['  ', null],
  [42, null],
])('the server address %j', (raw, base) => expect(normalizeOllamaServer(raw)).toBe(base));
