// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { isShortcut } from './shortcuts.ts';

/**
 * Shorthand for the rows: `{ ctrlKey }` spreads into the event as held down, and a modifier that a
 * row leaves out is false.
 */
const [ctrlKey, metaKey, shiftKey, altKey] = [true, true, true, true];

// In the first row `Comma` turns `б` into `,`, and Control yields `Mod+,` and `Ctrl+,`, of which
// the first is the shortcut. Command yields only `Mod+` names, so it can't match a shortcut that
// is written with `Ctrl+`.
test.each([
  ['a Russian layout has a letter in place of the comma', 'settings', 'б', 'Comma', { ctrlKey }, true],
  ['a French one has the comma elsewhere', 'settings', ',', 'KeyM', { ctrlKey }, true],
  ['Shift makes another sign', 'terminal', '~', 'Backquote', { ctrlKey, shiftKey }, true],
  ['Command is not Control', 'terminal', '`', 'Backquote', { metaKey }, false],
  ['Z is what the keyboard says', 'undoDocument', 'z', 'KeyY', { ctrlKey }, true],
  ['a letter of another alphabet is its place', 'undoDocument', 'я', 'KeyZ', { metaKey }, true],
  ['an Armenian one has them, too', 'redoDocument', 'Զ', 'KeyZ', { ctrlKey, shiftKey }, true],
  ['without Shift it goes the other way', 'redoDocument', 'z', 'KeyZ', { ctrlKey }, false],
  ['with Alt it is free for another use', 'saveFile', 's', 'KeyS', { ctrlKey, altKey }, false],
  ['without Shift the shell gets it', 'copyOutput', 'c', 'KeyC', { ctrlKey }, false],
] as const)('%s', (_, name, key, code, held, expected) => {
  expect(isShortcut(new KeyboardEvent('keydown', { key, code, ...held }), name)).toBe(expected);
});
