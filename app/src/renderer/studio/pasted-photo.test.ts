// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { takePastedPhotos } from './pasted-photo.ts';

test('who pastes a photo that no page can show is told which ones it can', async () => {
  // smallPhoto rejects with this, and the catch in the paste listener turns it into undefined,
  // which leads to the message.
  vi.stubGlobal('createImageBitmap', () =>
    Promise.reject(new Error('The source image could not be decoded.')),
  );
  takePastedPhotos(document);
  const files = [new File(['heic'], 'IMG_1.HEIC', { type: 'image/heic' })];
  document.dispatchEvent(Object.assign(new Event('paste'), { clipboardData: { files, getData: () => '' } }));
  // The listener awaits the photo, so the toast comes after dispatchEvent has returned.
  await expect.poll(() => document.querySelector('.toast')?.textContent).toContain('PNG, JPEG or WebP');
});
