/*
 * Follows jobs through cleaning, pricing and request building, then checks the guides, the index
 * entry and the subtitles. Nothing is mocked: the expected numbers come from the real model
 * tables, so a changed price or length there must be changed here as well.
 */
import { expect, test } from 'vitest';
import * as models from '../media-video-models.ts';

const { buildVideo, normalizeVideo, quoteVideo } = models;

// Each row pairs a raw job with the fields that matter after cleaning; other fields of the job are
// not compared. Arrays must match in full, which is how the cut to 60 clips is proved.
test.each([
  [null, { kind: 'video', model: 'veo-lite', resolution: '720p', duration: 4, ratio: '16:9', audio: true }],
  [
    { kind: 'constructor', model: 'constructor', resolution: '1080p' },
    { model: 'veo-lite', duration: 8 },
  ],
  [
    { model: 'kling-3', duration: 7.5, audio: 0 },
    { duration: 5, resolution: '1080p', audio: true },
  ],
  [
    { model: 'hailuo-2.3', audio: true, negative: 'rain' },
    { audio: false, ratio: '', negative: '' },
  ],
  [
    { kind: 'talk', from: 5, to: 6, fast: true, resolution: '720p' },
    { to: 8, resolution: '480p' },
  ],
  [
    { kind: 'talk', to: 900 },
    { from: 0, to: 600 },
  ],
  [
    { kind: 'dub', lang: 'xx', video: 7 },
    { lang: 'en', video: '' },
  ],
  [
    { kind: 'timeline', ops: [1, { op: 2 }, { op: 'split' }] },
    { ops: [{ op: 'split' }], render: false },
  ],
  [{ kind: 'montage', clips: Array(70).fill(1) }, { cut: { clips: Array(60).fill(1), fps: 30, duck: true } }],
])('%j is made clean', (raw, clean) => expect(normalizeVideo(raw)).toMatchObject(clean));

// The rows hold a raw job, the measured seconds of its source, and the price. The dub row claims 1
// s but is measured at 1000 s, and its price of 9 shows that the measured length counts, up to the
// dub's limit.
test.each([
  [{ model: 'kling-3' }, 0, 0.63],
  [{ model: 'veo-fast' }, 0, 0.6],
  [{ model: 'veo-fast', audio: false }, 0, 0.4],
  [{ model: 'pixverse-6', resolution: '1080p' }, 0, 0.575],
  [{ model: 'grok-video', resolution: '480p', image: 'a.png' }, 0, 0.25],
  [{ model: 'hailuo-2.3', duration: 10 }, 0, 0.56],
  [{ kind: 'talk', from: 6.1, to: 16.1 }, 0, 0.31],
  [{ kind: 'upscale', target: '4k' }, 0.4, 0.029],
  [{ kind: 'restyle' }, 1, 0.4],
  [{ kind: 'restyle' }, 30, 2],
  [{ kind: 'dub', seconds: 1 }, 1000, 9],
  [{ kind: 'montage' }, 0, 0],
])('%j of %d s costs %d', (raw, seconds, total) =>
  expect(quoteVideo(normalizeVideo(raw), seconds)).toEqual({ each: total, total, count: 1 }),
);

// A length missing from a flat table is priced at 0 without an error, so this loop is what catches
// a gap. It covers clips from text; no photo is given.
test('no model is free in any length or resolution', () => {
  for (const { id, durations, res } of models.videoCatalog().models)
    for (const duration of durations)
      for (const resolution of Object.keys(res))
        expect(quoteVideo(normalizeVideo({ model: id, duration, resolution })).total).toBeGreaterThan(0.1);
});

test('a request holds just the fields that its model takes', () => {
  const body = (raw: object, image = '', video = '', seconds = 0) => {
    // The row is spread last, so that it can replace the prompt with an empty one.
    const job = normalizeVideo({ prompt: 'p', ...raw });
    // The photo is upright, 1080 by 1920, which is exactly 9:16.
    const built = buildVideo(job, image, video, seconds, { width: 1080, height: 1920 });
    return 'body' in built ? built.body : built.errorKey;
  };
  // The strict comparison proves that no resolution or sound field is sent. With a photo, the size
  // must be gone too.
  expect(body({ model: 'sora-2', ratio: '9:16' })).toEqual({ prompt: 'p', duration: 4, size: '720*1280' });
  expect(body({ model: 'sora-2' }, 'i')).toEqual({ prompt: 'p', image: 'i', duration: 4 });
  // This model has a ratio field of its own, so it is told the photo's shape, 9:16, even though no
  // ratio was asked for.
  expect(body({ model: 'luma-ray-3.2' }, 'i')).toMatchObject({ size: '9:16', resolution: '720p' });
  expect(body({ model: 'kling-3', negative: 'n' })).toMatchObject({ sound: true, negative_prompt: 'n' });
  // A source of 12 s is over the limit, so 10 is sent; a source within it would send 0.
  expect(body({ kind: 'restyle' }, '', 'v', 12)).toMatchObject({ video: 'v', duration: 10 });
  expect(body({ kind: 'subs' }, '', 'v')).not.toHaveProperty('language');
  // The three refusals in turn: neither prompt nor photo, a portrait without a voice, and a dub
  // without a source.
  expect([body({ prompt: '' }), body({ kind: 'talk' }, 'i'), body({ kind: 'dub' })]).toEqual(
    ['needPrompt', 'noAudio', 'noVideo'].map((key) => `main.mvideo.${key}`),
  );
});

test('the guide tells agents the prices with the markup', () => {
  expect(models.videoGuide(2)[0]).toMatch(
    /^veo-lite \(Veo 3.1 Lite\) — \$0.1\/s 720p, \$0.16\/s 1080p, 4–8 s — /,
  );
  expect(models.videoGuide().join('\n')).toContain('$0.28 per 5 s clip, from a photo only, 5–10 s');
  // These talk prices already include the voice isolation.
  expect(models.videoEditGuide()).toContain('720p $0.061/s, fast 480p $0.016/s — per second of the part');
});

test('a clip is titled by its first words, and empty phrases are dropped', () => {
  const job = normalizeVideo({ prompt: 'Slow pan across a quiet city street, rain and wind' });
  expect(models.videoMeta(job, 'L').title).toBe('Slow pan across a quiet city street');
  const phrase = { start: 0, end: 1, text: 'hi' };
  // Just the first phrase survives, with its start raised to 0. The second has no length, the
  // third no text, and null is read as an empty record.
  const text_details = [{ ...phrase, start: -1 }, { ...phrase, start: 1 }, { end: 2 }, null];
  expect(models.subsOf({ text_details })).toEqual({ lines: [phrase], srt: '', text: '' });
});
