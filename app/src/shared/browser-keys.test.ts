/*
 * Checks by key, place on the keyboard and held modifiers which presses `isBrowserKey` claims, on
 * Latin and other layouts.
 */
import { expect, test } from 'vitest';
import { isBrowserKey } from './browser-keys.ts';

// `щ` on KeyO counts as `o`, while a Latin `z` on KeyW stays `z`.
test.each([
  ['ctrl', 'щ', 'KeyO', true],
  // Printing.
  ['ctrl', 'з', 'KeyP', false],
  ['ctrl', 'ы', 'KeyS', true],
  ['ctrl shift', 'Ш', 'KeyI', true],
  ['ctrl', 'w', 'KeyW', true],
  ['shift', 'Escape', 'Escape', true],
  ['ctrl', 'с', 'KeyC', false],
  // Undo on a French keyboard.
  ['ctrl', 'z', 'KeyW', false],
  ['', 'ц', 'KeyW', false],
  ['', 'Escape', 'Escape', false],
])('%s with %s on %s is kept from the browser: %s', (held, key, code, kept) => {
  const modifiers = { ctrlKey: held.includes('ctrl'), shiftKey: held.includes('shift'), metaKey: false };
  expect(isBrowserKey({ key, code, ...modifiers })).toBe(kept);
});
