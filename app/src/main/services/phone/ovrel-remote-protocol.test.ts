/*
 * These tests hold the protocol's pure functions to fixed results: canonical JSON and its
 * signature, attachment verdicts and folder keys. The expected values are written out, so a change
 * to the wire format shows here.
 */
import { expect, test } from 'vitest';
import { canonicalPayload, folderKey, hmacSign, validateAttachment } from './ovrel-remote-protocol.ts';

test('a signature equals the one that openssl makes', () => {
  // The key is the bytes 0 to 31 in hex.
  const key = Buffer.from(Array.from({ length: 32 }, (_, byte) => byte)).toString('hex');
  const text = canonicalPayload({
    method: 'phone-events',
    deviceId: 'dev-0123456789ab',
    body: { cursor: 0 },
  });
  expect(hmacSign(key, text)).toBe('dff61f94bfae121566653f8c4743d0b1a430ae2f8f742f68ef6178a3e32a621f');
});

/**
 * At 100,000 levels a recursive writer would overflow the stack.
 */
const DEEP = '['.repeat(100_000) + ']'.repeat(100_000);

test.each([
  ['at every depth', '{"b":1,"a":[{"d":"я\\n","c":null},2]}', '{"a":[{"c":null,"d":"я\\n"},2],"b":1}'],
  [
    'whole numbers first',
    '{"a9":1,"a10":1,"Z":1,"10":1,"9":1,"-1":1}',
    '{"9":1,"10":1,"-1":1,"Z":1,"a10":1,"a9":1}',
  ],
  ['__proto__ like any other', '{"a":1,"__proto__":{"x":1}}', '{"__proto__":{"x":1},"a":1}'],
  ['however deep', DEEP, DEEP],
])('members are ordered: %s', (_name, json, canonical) => {
  // JSON.parse makes `__proto__` an ordinary own member, which an object literal would not.
  expect(canonicalPayload(JSON.parse(json))).toBe(canonical);
});

// The limit is 20 * 1024 * 1024 = 20,971,520 bytes, itself allowed. 'я' is one character but two
// bytes in UTF-8, so only size 2 fits.
test.each([
  [{ name: 'n'.repeat(256) }, 'bad-name'],
  [{ kind: 'path' }, 'bad-kind'],
  [{ size: 20_971_521 }, 'too-big'],
  [{ size: 20_971_520 }, undefined],
  [{ ref: 'a..b' }, 'bad-ref'],
  [{ ref: '../x' }, 'bad-ref'],
  [{ kind: 'text', text: 'я', size: 1 }, 'bad-size'],
  [{ kind: 'text', text: 'я', size: 2 }, undefined],
])('an attachment with %j gives %s', (fields, error) => {
  // toEqual treats an undefined `error` like a missing one.
  expect(validateAttachment({ name: 'a', kind: 'ref', size: 1, ref: 'r', ...fields })).toEqual({
    ok: !error,
    error,
  });
});

test('a folder has one key, with or without a closing separator', () => {
  expect(new Set(['/a/b', '/a/b/', '/a/b\\'].map(folderKey)).size).toBe(1);
  expect([folderKey('/'), folderKey('/c/b') === folderKey('/a/b')]).toEqual(['', false]);
});
