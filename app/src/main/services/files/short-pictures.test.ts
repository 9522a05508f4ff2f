import { expect, test } from 'vitest';
import { shortPictures } from './short-pictures.ts';

test('wherever the shown text is cut, it stands for a whole part of the page', () => {
  const photo = `data:image/png;base64,${'iVBO'.repeat(600)}==`;
  const page = `<img src="${photo}"><p>Fair</p><img src="${photo}">`;
  const { shown, start } = shortPictures(page);
  expect(shown).toBe(page.replaceAll(photo, 'data:image/png;base64,[2 KB left out]'));
  for (let n = 0; n <= shown.length; n++) {
    const { content, length } = start(n);
    expect(shortPictures(page.slice(0, length)).shown).toBe(content);
  }
});

test('a film that fills a page is left out whole', () => {
  const film = `<video src="data:video/mp4;base64,${'AAAA'.repeat(2_000_000)}">`;
  expect(shortPictures(film).shown).toBe('<video src="data:video/mp4;base64,[5860 KB left out]">');
});
