/*
 * Checks `pageLayout` against the default style: sizes are in half points, so 22 is told as 11 pt
 * over a default of 20, and not over 22.
 */
import { expect, test } from 'vitest';
import { pageLayout } from './word-layout.ts';

test('the size of all words in a letter counts as a layout only where it is not the one of its styles', () => {
  const letter = '<r><rPr><sz w:val="22"/></rPr><t>Dear Ada</t></r>';
  const styles = (size: number) =>
    `<docDefaults><rPrDefault><rPr><sz w:val="${size}"/></rPr></rPrDefault></docDefaults>`;
  expect([pageLayout(letter, styles(20)), pageLayout(letter, styles(22))]).toEqual([
    { 'Layout:11 pt': 1 },
    {},
  ]);
});
