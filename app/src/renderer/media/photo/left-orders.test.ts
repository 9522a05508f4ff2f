// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { openStudios } from '../../studio/studio-state.ts';
import { openStudio } from '../../studio/studio-window.ts';
import { one, openStudioPage, STUDIO } from '../../studio/testing/studio-page.ts';
import { mediaReload } from '../media-view.ts';

// Follows a run left by an earlier page: its record is found, its answer is a failure, and its
// prompt must return to the request's field and survive a reload of the library.
test('the words of a picture that fails after the page was loaded anew are in the field again', async () => {
  const job = { kind: 'create', prompt: 'A bakery window at night' };
  // Must be written before the studio opens, as the record is what the earlier page would have
  // left behind.
  sessionStorage.setItem(
    'vnt.studioRuns',
    JSON.stringify([{ id: 'm1', section: 'photo', studio: STUDIO, job }]),
  );
  const mediaAnswer = vi.fn(async () => ({ ok: false, error: 'worker lost' }));
  const { col } = openStudioPage({
    mediaAnswer,
    mediaList: async () => ({
      ok: true,
      items: [{ path: `${STUDIO}/old.png`, name: 'old.png', url: 'old.png', time: 1 }],
      refs: [],
      jobs: [],
      spend: {},
      photo: { tools: {}, models: [] },
    }),
    mediaQuote: async () => ({ ok: false }),
    onMediaProgress: () => () => {},
  });
  await openStudio(col, null, 'media');
  // The warning shows that the failure has been handled; looking at the field earlier could find
  // it still empty.
  await vi.waitUntil(() => one('.toast-warn'));
  expect(mediaAnswer).toHaveBeenCalledExactlyOnceWith('m1');
  // Looks the field up each time, since a reload may have put another element in its place.
  const words = () => one<HTMLTextAreaElement>('[data-focus="request"]')?.value;
  expect(words()).toBe(job.prompt);
  // An older picture doesn't take its place.
  for (const studio of openStudios()) await mediaReload(studio);
  expect(words()).toBe(job.prompt);
});
