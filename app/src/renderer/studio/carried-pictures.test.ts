// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { setMd } from '../base/set-md.ts';
import { withPictures } from './carried-pictures.ts';

const CHART = 'data:image/png;base64,AAAA';

test('a saved text carries the pictures that lie beside it, and shows them when it is opened again', async () => {
  Object.assign(window, {
    sundrel: {
      resolveFile: async (path: string) => ({ ok: path === '/studio/my chart.png', path }),
      readFile: async () => ({ ok: true, kind: 'image', dataUrl: CHART }),
    },
  });
  const rest = '\n\n```\n![a](my%20chart.png)\n```\n\n![gone](gone.png), [a link](my%20chart.png)';
  const saved = await withPictures(`![Sales](my%20chart.png)${rest}\n`, '/studio');
  expect(saved).toBe(`![Sales][picture-1]${rest}\n\n[picture-1]: ${CHART}\n`);
  expect(await withPictures(rest, '/studio')).toBe(rest);

  const page = document.createElement('div');
  setMd(page, saved);
  expect([page.querySelector('img')?.src, page.textContent?.includes('AAAA')]).toEqual([CHART, false]);
});
