// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { openProjectEditor } from './project-editor.ts';

test('a double click makes one new folder', async () => {
  localStorage.setItem('ui:lang', 'en');
  const made: string[] = [];
  // `push` returns the new length, so the first folder is "/docs/Sale 1" and a second would get
  // another path.
  const createProjectFolder = async (name: string) => `/docs/${name} ${made.push(name)}`;
  Object.assign(window, { sundrel: { createProjectFolder } });
  openProjectEditor();
  // The name has to be filled in first, as the editor creates no folder without one.
  Object.assign(document.querySelector('.proj-ed input') ?? {}, { value: 'Sale' });
  const buttons = [...document.querySelectorAll('.proj-ed-folder button')];
  const create = buttons.find(({ textContent }) => textContent === 'Create a new one');
  // `detail` carries the click count, 1 and then 2, as in a real double click.
  for (const detail of [1, 2]) create?.dispatchEvent(new MouseEvent('click', { detail }));
  await Promise.resolve();
  expect(made).toEqual(['Sale']);
});
