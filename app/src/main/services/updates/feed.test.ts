/*
 * Checks the two decisions about an update: whether a version is newer than the installed one, and
 * whether a feed is accepted. Both functions work on plain values, so no test needs a network.
 */
import { expect, test } from 'vitest';
import { isNewer, parseFeed } from './feed.ts';

test.each([
  ['0.1.343', '0.1.342', true],
  ['0.2.0', '0.1.999', true],
  ['0.1.10', '0.1.9', true],
  ['0.1.5', '0.1.5', false],
  ['0.1.5', '0.2.0', false],
  ['1.0', '0.1.0', false],
  ['1.2.x', '0.1.0', false],
  ['0.1.0', '0.1', false],
  ['0.1.1', '0.1.0-beta.7', true],
])('%s over %s: %s', (remote, local, newer) => {
  expect(isNewer(remote, local)).toBe(newer);
});

/**
 * The size is exactly the maximum, 800 × 1024 × 1024. Without the 7, thirteen notes remain, one
 * more than is kept, and the first is one character too long.
 */
const feed = {
  version: '0.1.6',
  file: 'VARNOLT-0.1.5-mac-arm64.zip',
  sha256: 'a'.repeat(64),
  size: 838_860_800,
  notes: ['x'.repeat(301), 7, ...Array(12).fill('more')],
};
const read = (json: unknown) => parseFeed(json, 'https://host/mac/latest.json');

test('a feed gives the archive beside it, and at most twelve short notes', () => {
  expect(read(feed)).toEqual({
    ...feed,
    notes: ['x'.repeat(300), ...Array(11).fill('more')],
    url: 'https://host/mac/VARNOLT-0.1.5-mac-arm64.zip',
  });
  expect(read({ ...feed, notes: 'all new' })).toMatchObject({ notes: [] });
});

test.each([
  { version: '0.1.6\n' },
  { version: '0.1.6; reboot' },
  { file: 'VARNOLT-0.1.6-win-x64.zip' },
  { file: '../VARNOLT-0.1.6-mac-arm64.zip' },
  { sha256: 'A'.repeat(64) },
  { size: 0 },
  { size: 838_860_801 },
  { size: '100' },
])('no feed with %o', (wrong) => {
  expect([read({ ...feed, ...wrong }), read(null)]).toEqual([undefined, undefined]);
});
