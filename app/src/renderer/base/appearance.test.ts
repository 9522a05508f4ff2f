// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import { accentRgb } from './accent.ts';
import {
  applyAppearance,
  getAccent,
  getAccentShade,
  getZoom,
  setAccentShade,
  setTheme,
} from './appearance.ts';
import { buildSizePick } from './look-picks.ts';

const root = document.documentElement;
// Only the storage starts empty; styles and attributes on `root` stay from one test to the next.
beforeEach(() => localStorage.clear());

// The last column is what storage holds afterwards. 1.3 lies 0.05 from 1.25 and 0.15 from 1.15, so
// 1.25 is written back; `abc` reads as 1 but is left as it was.
test.each([
  ['1.3', 1.25, '1.25'],
  ['0.5', 0.9, '0.9'],
  ['1.15', 1.15, '1.15'],
  ['abc', 1, 'abc'],
])('a stored text size of %s reads as %d', (stored, factor, kept) => {
  localStorage.setItem('look:zoom', stored);
  expect([getZoom(), localStorage.getItem('look:zoom')]).toEqual([factor, kept]);
});

test('the accent follows theme and shade', () => {
  // One of the keys that `applyAppearance` deletes, checked near the end.
  localStorage.setItem('look:glass', '1');
  applyAppearance();
  const accent = () =>
    ['--accent', '--accent-rgb', '--on-accent'].map((name) => root.style.getPropertyValue(name));
  // Nothing is stored, so this is blue at shade 50 on dark: red lies halfway between 198 and 47,
  // 122.5, rounded to 123. The luminance is about 0.63, above 0.6, so the text on it is dark.
  expect(accent()).toEqual(['#7ba1ff', '123, 161, 255', '#0c0d0f']);
  setTheme('light');
  expect([...accent(), root.dataset.theme]).toEqual(['#2655cf', '38, 85, 207', '#ffffff', 'light']);
  setTheme('dark');
  // Defaults are told by a missing attribute, not by a value.
  expect(
    root.hasAttribute('data-theme') ||
      root.hasAttribute('data-density') ||
      root.hasAttribute('data-contrast'),
  ).toBe(false);
  expect(localStorage.getItem('look:glass')).toBeNull();
  // Shade 0 gives the quiet form and 100 the bright one in either theme; an unknown name counts as
  // blue.
  expect([accentRgb('sky', 0, false), accentRgb('sky', 100, true), accentRgb('pink', 100, true)]).toEqual([
    [196, 234, 255],
    [31, 178, 255],
    [47, 107, 255],
  ]);
});

test('stored colours of older versions and broken shades', () => {
  const read = (name: string) => {
    localStorage.setItem('look:accent-color', name);
    return getAccent();
  };
  // `toString` is inherited by plain objects, so a lookup without an own-key check would find a
  // function.
  expect(['teal', 'graphite', 'pink', 'toString', 'lime'].map(read)).toEqual([
    'green',
    'white',
    'blue',
    'blue',
    'lime',
  ]);
  setAccentShade(33.6);
  expect(getAccentShade()).toBe(34);
  localStorage.setItem('look:accent-shade', '150');
  expect(getAccentShade()).toBe(50);
});

test('choosing a text size scales the page and marks the button', () => {
  const pick = buildSizePick(true);
  const marked = () => pick.querySelector('[aria-pressed="true"]')?.textContent;
  expect(marked()).toBe('M');
  (pick.lastElementChild as HTMLElement).click();
  expect([marked(), root.style.getPropertyValue('--app-zoom'), getZoom()]).toEqual(['XL', '1.25', 1.25]);
});
