// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { openStudio } from '../../studio/studio-window.ts';
import { one, openStudioPage, STUDIO } from '../../studio/testing/studio-page.ts';

test('the words of a picture that fails after the page was loaded anew are in the field again', async () => {
  const job = { kind: 'create', prompt: 'A bakery window at night' };
  sessionStorage.setItem(
    'vnt.studioRuns',
    JSON.stringify([{ id: 'm1', section: 'photo', studio: STUDIO, job }]),
  );
  const mediaAnswer = vi.fn(async () => ({ ok: false, error: 'worker lost' }));
  const { col } = openStudioPage({
    mediaAnswer,
    mediaList: async () => ({
      ok: true,
      items: [],
      refs: [],
      jobs: [],
      spend: {},
      photo: { tools: {}, models: [] },
    }),
    mediaQuote: async () => ({ ok: false }),
    onMediaProgress: () => () => {},
  });
  await openStudio(col, null, 'media');
  await vi.waitUntil(() => one('.toast-warn'));
  expect(mediaAnswer).toHaveBeenCalledExactlyOnceWith('m1');
  expect(one<HTMLTextAreaElement>('[data-focus="request"]').value).toBe(job.prompt);
});
