/*
 * Runs stored forms through cleanDraft alone, then through cleanDraft and videoFit together,
 * comparing only the fields that a row names.
 */
import { expect, test } from 'vitest';
import { cleanDraft, videoFit } from './video-draft.ts';
import type { VideoCatalog } from './video-jobs.ts';

test.each([
  [null, { model: 'veo-lite', from: 'text', talkLen: 0, duration: 4, length: 0, audio: true, ratio: '16:9' }],
  [
    { talkLen: 'long', at: -3, length: 11, model: 7 },
    { talkLen: 3, at: 0, length: 0, model: 'veo-lite' },
  ],
  [
    { talkLen: 9999, at: 1.5, length: 10, from: 'talk' },
    { talkLen: 600, at: 1.5, length: 10, from: 'talk' },
  ],
])('the stored form %j is cleaned', (stored, draft) => {
  expect(cleanDraft(stored, [5, 10])).toMatchObject(draft);
});

// In the second row 4 and 6 are equally far from 5; the stable sort keeps the list's order, so 4
// wins.
test.each([
  [{ res: { '1080p': 1 }, durations: [5, 10, 15] }, { duration: 7 }, { resolution: '1080p', duration: 5 }],
  [{ durations: [4, 6, 8] }, { duration: 5, resolution: '4k' }, { resolution: '720p', duration: 4 }],
  [{ longOnly1080: 8 }, { resolution: '1080p' }, { duration: 8, ratio: '16:9' }],
  [{ ratios: ['1:1', '9:16'] }, {}, { ratio: '1:1' }],
])('a model with %j fits the form %j', (model, stored, fitted) => {
  // The model has no id, so videoModel falls back to the first one; a row's fields replace these
  // defaults.
  const models = [{ res: { '1080p': 1, '720p': 1 }, durations: [4, 8], ratios: [], ...model }];
  const draft = cleanDraft(stored, []);
  // Changes the draft in place, so the same object is checked afterwards.
  videoFit({ cat: { models } as unknown as VideoCatalog, draft });
  expect(draft).toMatchObject(fitted);
});
