// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { designSystemRow } from './settings-rows.ts';

// Reading the file fails here, so the name must come from the path alone, with the suffix cut and
// the underscore made a space. Polling waits for the row's late fill.
test('the default design system is named while the project it lies in is switched off', async () => {
  const path = '/shop/My_brand.design.json';
  const bridge = {
    designDefaultGet: async () => ({ ok: true, path }),
    readFile: async () => ({ ok: false }),
  };
  Object.assign(window, { sundrel: bridge });
  const row = designSystemRow({} as never);
  await expect.poll(() => row.textContent).toContain('My brand');
  expect(row.querySelector(':disabled')).toBeNull();
});
