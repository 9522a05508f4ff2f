import { expect, test } from 'vitest';
import { KINDS, run } from '../testing/redact-fixture.ts';
import { csvSafeCell, redactKnownSecret, redactSecrets } from './index.ts';

test.each(Object.entries(KINDS))('%s', (_kind, [secret, masked]) => {
  expect(redactSecrets(`Here: ${secret} and on.`)).toBe(`Here: ${masked} and on.`);
  expect(redactSecrets(masked)).toBe(masked);
});

test.each([
  'a task-runner-with-a-long-name-2 and sk-learn-container-id-12-long-name',
  'Use a bearer token, or Bearer authentication; curl -H "Authorization: Bearer $TOKEN"',
  'const key = GEMINI_API_KEY = process.env.GEMINI_API_KEY\nGOOGLE_API_KEY=\nNAME=value',
  'if (text.includes("-----BEGIN PRIVATE KEY-----")) refuse();',
  '-----BEGIN CERTIFICATE-----\nMIIB\n-----END CERTIFICATE-----',
  'Broken \ud83d half \udc00 signs',
])('a clean text comes back as it is: %j', (text) => expect(redactSecrets(text)).toBe(text));

test.each([
  ['plain', '\n'],
  ['escaped in JSON', '\\n'],
  ['with line numbers', '\n  12→'],
])('of a private key without its end only the key goes: %s', (_how, line) => {
  const key = `-----BEGIN RSA PRIVATE KEY-----${line}Proc-Type: 4,ENCRYPTED${line}${line}${run(64)}${line}${run(64)}${line}${run(9)}`;
  expect(redactSecrets(`Key: ${key}\nThe rest stays.`)).toBe('Key: [private-key]***\nThe rest stays.');
  expect(redactSecrets(key.slice(0, -40))).toBe('[private-key]***');
});

test('a key is seen behind an escaped line break, a percent sign and a terminal colour', () => {
  for (const before of ['\\n', 'key%3D', '\\u0022', '\u001b[32m'])
    expect(redactSecrets(`${before}sk-${run(20)}`)).toBe(`${before}[key]***`);
});

test('overlapping secrets leave nothing open', () => {
  expect(redactSecrets(`GOOGLE_API_KEY = Bearer ${run(12)} end`)).not.toContain(run(8));
  expect(redactSecrets(`Bearer x1-GEMINI_API_KEY=${run(12)}:x end`)).toBe('Bearer [token]***:x end');
});

test('the cost of hostile texts grows with their length only', () => {
  const parts = [
    '-----BEGIN PRIVATE KEY-----\n',
    'GEMINI_API_KEY=',
    'Bearer ',
    '-eyJ',
    'sk-',
    'X: -----BEGIN PRIVATE KEY-----\n',
    'SG.a',
    '=',
    ' ',
    'A',
    '-----BEGIN ',
  ];
  for (const part of parts) expect(typeof redactSecrets(part.repeat(2e6 / part.length))).toBe('string');
});

test('a known secret goes wherever it stands, unless it is too short to be one', () => {
  expect(redactKnownSecret('a 12345678 b 12345678', '12345678')).toBe('a [key]*** b [key]***');
  expect(redactKnownSecret('a 12345678', '12345678', '$&')).toBe('a $&');
  expect(redactKnownSecret('a 1234567', '1234567')).toBe('a 1234567');
  expect([redactKnownSecret(undefined, '12345678'), redactKnownSecret(5, undefined)]).toEqual([
    undefined,
    '5',
  ]);
});

test.each([
  ['  =1+1', "'  =1+1"],
  ['a;b\r\nc', 'a b  c'],
  [undefined, ''],
  ['-5', "'-5"],
])('the cell %j', (value, cell) => expect(csvSafeCell(value)).toBe(cell));
