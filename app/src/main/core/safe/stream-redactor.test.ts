import { expect, test } from 'vitest';
import { KINDS } from '../testing/redact-fixture.ts';
import { makeStreamRedactor, redactSecrets, stripCiteMarkers } from './index.ts';

function stream(chunks: readonly string[]): string {
  const redactor = makeStreamRedactor();
  return chunks.map((chunk) => redactor.feed(chunk)).join('') + redactor.flush();
}

const whole = (text: string) => redactSecrets(stripCiteMarkers(text));

test('every kind of secret comes out the same, wherever the text is cut', () => {
  const text = Object.values(KINDS)
    .map(([secret]) => `Next ${secret} then`)
    .join('\n');
  const clean = whole(text);
  for (const [secret] of Object.values(KINDS)) expect(clean).not.toContain(secret);
  for (let at = 0; at <= text.length; at += 1)
    expect(stream([text.slice(0, at), text.slice(at)])).toBe(clean);
  expect(stream([...text])).toBe(clean);
});

// Pieces that can meet in every order: what one begins, the next may end.
const PIECES = [
  ...[
    'Bearer',
    'bearer ',
    'GEMINI_API_KEY',
    'CLAUDE_CODE_OAUTH_TOKEN',
    '=',
    ' = ',
    ' ',
    '\n',
    '\t',
    '"',
    'word',
    '.',
  ],
  ...[
    'abc12345',
    'sk-',
    'aB3dE5gH7jK9mN1pQ2sT4vW6',
    '-',
    '😀',
    '\ud83d',
    '-----BEGIN',
    ' RSA',
    ' PRIVATE KEY-----',
  ],
  ...[
    '-----END PRIVATE KEY-----',
    '-----BEGIN PRIVATE KEY-----\n',
    'CERTIFICATE-----',
    'Proc-Type: 4\n',
    '\\n',
  ],
  ...['\uE200', '\uE201', '\uE202', 'cite', 'turn0search1', '\uE200cite\uE202turn0view1\uE201'],
];

test('any pieces in any order, cut anywhere, come out as the whole text does, and stay so', () => {
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  for (let round = 0; round < 20_000; round += 1) {
    const text = Array.from({ length: 2 + random(12) }, () => PIECES[random(PIECES.length)]).join('');
    const chunks: string[] = [];
    for (let at = 0; at < text.length; ) {
      const next = at + 1 + random(8);
      chunks.push(text.slice(at, next));
      at = next;
    }
    const clean = whole(text);
    expect(stream(chunks), JSON.stringify(chunks)).toBe(clean);
    expect(redactSecrets(clean), JSON.stringify(text)).toBe(clean);
  }
});

test('shows each word as soon as it is complete and holds what may become a secret', () => {
  const redactor = makeStreamRedactor();
  const key = ['-----BEGIN PRIVATE KEY-----\n', 'AAAA\n', '-----END PRIVATE KEY-----\n', 'then'];
  expect(['one two', ' Bearer', ' abc1', '2345', ' on ', 'x ', ...key, ' '].map(redactor.feed)).toEqual([
    'one',
    ' two',
    '',
    '',
    ' Bearer [token]*** on',
    ' x',
    '',
    '',
    '',
    '',
    ' [private-key]***\nthen',
  ]);
  expect([redactor.feed(undefined), redactor.flush(), redactor.flush()]).toEqual(['', ' ', '']);
});

test('a certificate is not held past its header; an open mark holds its line', () => {
  const redactor = makeStreamRedactor();
  expect(['a -----BEGIN CERT', 'IFICATE-----\n', 'MIIB\n'].map(redactor.feed).join('')).toContain(
    '-----BEGIN',
  );
  redactor.flush();
  expect(redactor.feed('first\nsecond \uE202 third ')).toBe('first');
  expect(redactor.flush()).toBe('\nsecond  third ');
});

test('a held text of a megabyte costs no more than its length', () => {
  const chunks = ['-----BEGIN PRIVATE KEY-----\n', ...new Array<string>(250_000).fill('a w')];
  expect(stream(chunks)).toBe(chunks.join(''));
});
