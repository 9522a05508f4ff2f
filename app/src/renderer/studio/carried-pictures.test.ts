// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { setMd } from '../base/set-md.ts';
import { carriedText } from './carried-pictures.ts';
import { openStudio } from './studio-window.ts';
import { one, openStudioPage, press, STUDIO, textsOf } from './testing/studio-page.ts';

const CHART = 'data:image/png;base64,AAAA';

test('a saved text carries the pictures that lie beside it, and shows them when it is opened again', async () => {
  Object.assign(window, {
    sundrel: {
      // Just the decoded path inside the folder resolves, so `my%20chart.png` is found, while
      // `gone.png` isn't and stays as it is written.
      resolveFile: async (path: string) => ({ ok: path === '/studio/my chart.png', path }),
      readFile: async () => ({ ok: true, kind: 'image', dataUrl: CHART }),
    },
  });
  // None of this may change: a picture in a code block, one that can't be had, and a plain link to
  // the very file that is carried for the picture above.
  const rest = '\n\n1. ```\n   ![a](my%20chart.png)\n   ```\n\n![gone](gone.png), [a link](my%20chart.png)';
  const { text: saved } = await carriedText('doc', `![Sales](my%20chart.png)${rest}\n`, '/studio');
  expect(saved).toBe(`![Sales][picture-1]${rest}\n\n[picture-1]: ${CHART}\n`);
  // With no picture found the text comes back as it was, without the trimming and the line end
  // that carried pictures bring.
  expect(await carriedText('doc', rest, '/studio')).toMatchObject({ text: rest });

  const page = document.createElement('div');
  setMd(page, saved);
  // The definition at the end must draw the picture and not be read as words of the page.
  expect([page.querySelector('img')?.src, page.textContent?.includes('AAAA')]).toEqual([CHART, false]);
});

test.each([
  ['plan.md', 'Save the document', 'my lake.png'],
  ['page.html', 'Save the document', 'photo.jpg, other.html'],
  ['plan.md', 'All documents as an archive', 'my lake.png, photo.jpg'],
])('whoever saves %s by "%s" hears that it is without %s', async (name, row, missing) => {
  const saved = async () => ({ ok: true, path: '/saved' });
  const resolveFile = async () => ({ ok: false });
  const { col, write } = openStudioPage({ exportChat: saved, studioZip: saved, resolveFile });
  // The https and data addresses need no file, so just the lake can be missing.
  const near = '![A](img/my%20lake.png) ![B](https://a.example/b.png) ![C](data:image/png;base64,AA)';
  write('plan.md', near);
  // Saved alone, this page lacks both files; an archive brings `other.html` along as a document of
  // its own, so there the photo alone is named.
  write('page.html', '<img src="img/photo.jpg"><img src="data:image/png;base64,AA"><embed src="other.html">');
  write('other.html', 'Hello');
  await openStudio(col, `${STUDIO}/${name}`);
  one('.studio-download-btn').click();
  press(row);
  await vi.waitFor(() => expect(textsOf('.toast-warn .toast-text')[0]).toContain(`without ${missing}.`));
});
