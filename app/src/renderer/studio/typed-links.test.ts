/*
 * Runs followText over a table of links: each row gives the address, the text shown before, the
 * text typed over it and the address expected afterwards.
 */
import { expect, test } from 'vitest';
import { followText } from './typed-links.ts';

// In the second row 000000 is the tail of +74942000000, so the remaining +74942 goes before
// 451288.
test.each([
  ['tel:+74942000000', '+7 4942 00-00-00', '+7 4942\u00a045-12-88', 'tel:+74942451288'],
  ['tel:+7-4942-00-00-00', '00-00-00', '45-12-88', 'tel:+74942451288'],
  ['tel:+74942000000', '+7 4942 00-00-00', 'Call us', 'tel:+74942000000'],
  ['tel:+74942000001', 'Line 1', 'Line 2', 'tel:+74942000001'],
  ['mailto:a@b.de?subject=Hi', 'a@b.de', 'anna@inn.de', 'mailto:anna@inn.de?subject=Hi'],
  ['mailto:a@b.de', 'a@b.de', 'Write to us', 'mailto:a@b.de'],
  ['https://old.example/', 'old.example', 'new.example', 'https://new.example/'],
  ['https://old.example', 'example', 'sample', 'https://old.example'],
  ['rooms.html', 'rooms.html', 'food.html', 'rooms.html'],
])('%s, shown as "%s" and then as "%s", leads to %s', (href, text, now, leadsTo) => {
  expect(followText({ href, text }, now)).toBe(leadsTo);
});
