/*
 * Installs the menu with a fake that records each template it is given, then switches languages
 * and checks the labels.
 */
import { afterEach, expect, test } from 'vitest';
import { setOnLangChange, setUiLang } from '../../core/i18n.ts';
import type { MenuEntry } from '../../core/shell-types.ts';
import { install } from './app-menu.ts';

// The language and its listener outlive a test, so both are put back.
afterEach(() => {
  setOnLangChange(null);
  setUiLang('ru');
});

test('the menu of macOS follows the language; elsewhere there is none', () => {
  const set: (readonly MenuEntry[])[] = [];
  const menu = {
    buildFromTemplate: (template: readonly MenuEntry[]) => template,
    setApplicationMenu: (built: readonly MenuEntry[]) => set.push(built),
  };
  expect(install({ menu, platform: 'linux' })).toBe(false);
  expect(install({ menu, platform: 'darwin' })).toBe(true);
  for (const lang of ['en', 'en', 'hy']) setUiLang(lang);
  // Three menus come from one install and three switches: the second 'en' changes nothing and
  // builds none.
  expect(set.map(([, edit]) => edit?.label)).toEqual(['Правка', 'Edit', 'Խմբագրում']);
  expect(set[1]?.[0]).toMatchObject({
    label: 'VARNOLT',
    submenu: { 0: { role: 'about', label: 'About VARNOLT' } },
  });
  const items = set.flatMap((menus) => menus.flatMap(({ submenu = [] }) => submenu));
  // A label that still starts with `menu.` is taken for a key without a translation.
  expect(items.filter(({ label, type }) => !type && (!label || label.startsWith('menu.')))).toEqual([]);
});
