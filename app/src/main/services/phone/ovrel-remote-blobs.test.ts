/*
 * Feeds base64 chunks to the joiner without a phone or a network, with the clock, the saving and
 * the speech recognition replaced by small functions. Replies show how each chunk was judged; the
 * state and the stored paths show what was kept.
 */
import { expect, test } from 'vitest';
import { createBlobs } from './ovrel-remote-blobs.ts';

const chunk = (blobId: string, index: unknown, bytes: Buffer | string, more = {}) => ({
  blobId,
  index,
  chunk: Buffer.from(bytes).toString('base64'),
  ...more,
});

test('chunks are joined in their order; a repeated or a late one drops the upload, a malformed one does not', async () => {
  let now = 0;
  const blobs = createBlobs({ now: () => now, saveUpload: async (name, bytes) => `${name}=${bytes}` });
  const take = (...given: Parameters<typeof chunk>) => blobs.take('dev', chunk(...given));
  void take('a', 0, 'x');
  expect(take('a', 0, 'x')).toEqual({ ok: false, reason: 'chunk-out-of-order' });
  // The repeated chunk has dropped the upload, so index 0 opens a new one under the same id.
  void take('a', 0, 'he');
  // 120,000 bytes make 160,000 base64 characters and one more byte makes 160,004, which is over
  // the limit.
  expect([take('a', 512, 'x'), take('a', 1, 'x'.repeat(120_001))]).toMatchObject([
    { reason: 'bad-index' },
    { reason: 'chunk-too-big' },
  ]);
  expect(await take('a', '1', 'llo', { last: true })).toEqual({ ok: true, ref: 'a', name: 'file', size: 5 });
  expect([blobs.pathOf('dev', 'a'), blobs.pathOf('other', 'a')]).toEqual(['file=hello', null]);
  void take('b', 0, 'x');
  // One millisecond past the ten minutes since the last chunk at time 0.
  now = 600_001;
  expect([take('b', 1, 'x'), blobs.state()]).toMatchObject([
    { reason: 'chunk-out-of-order' },
    { open: 0, bytes: 0 },
  ]);
});

test('when memory is short the oldest upload gives way', () => {
  const blobs = createBlobs({});
  const big = chunk('', 0, Buffer.alloc(120_000));
  // Each upload comes to 36,000,000 bytes, and two don't fit in 64 MiB. The old one falls at the
  // 260th chunk of the new one.
  for (const blobId of ['old', 'new'])
    for (let index = 0; index < 300; index++) void blobs.take('dev', { ...big, blobId, index });
  expect(blobs.state()).toMatchObject({ open: 1, bytes: 36_000_000 });
  expect(blobs.take('dev', { ...big, blobId: 'new', index: 300 })).toMatchObject({ got: 301 });
});

test.each([
  [[0, 128, 0, 64], (samples: Float32Array) => ` ${samples.join()} `, { ok: true, text: '-1,0.5' }],
  [[0, 0], () => ({ text: ' ' }), { ok: true, text: '', empty: true }],
  [[0, 0, 0], () => 'never', { ok: false, reason: 'bad-audio' }],
  [[0, 0], () => Promise.reject(new Error('down')), { ok: false, reason: 'voice-failed' }],
])('speech %j', async (bytes, transcribe, reply) => {
  expect(
    await createBlobs({ transcribe }).take(
      'dev',
      chunk('a', 0, Buffer.from(bytes), { kind: 'dictate', last: true }),
    ),
  ).toEqual(reply);
});
