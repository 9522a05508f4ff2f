/*
 * Wraps a changed page like the earlier one with wrappedAs, then checks through changedLines that
 * only real changes are left, not the lines that merely end elsewhere.
 */
import { expect, test } from 'vitest';
import { changedLines } from '../changes/changed-words.ts';
import { wrappedAs } from './read-pdf.ts';

const PAGE = 'We leave\nat nine from\nthe station.\n\nSole 12.50\nCod 8.00\n\nBring a\nhat.\n';

// In the first case a line end behind a digit stays, as after 12.50, while "leave" and "at" come
// to stand on one line.
test.each<[string, string, string, string]>([
  ['the same words in smaller letters', PAGE.replace(/(?<!\d)\n(?!\n)/g, ' '), '', ''],
  [
    'another hour',
    'We leave at ten from the\nstation. Sole 12.50 Cod 8.00 Bring a hat.',
    'at nine from\n',
    'at ten from\n',
  ],
  ['another price', PAGE.replace('8.00', '9.00'), 'Cod 8.00\n', 'Cod 9.00\n'],
  ['one line less', PAGE.replace('Cod 8.00\n', '').replace('a\nhat', 'a hat'), 'Cod 8.00\n', ''],
  ['one paragraph more', `${PAGE.replaceAll('\n', ' ')}\nAnd a cup\nof tea.`, '', 'And a cup\nof tea.\n'],
])('of a page with %s only what has changed goes and comes', (_, now, go, come) => {
  expect(changedLines(PAGE, wrappedAs(PAGE, now))).toEqual({ go, come });
});
