/*
 * Fixes the exact text that a card shows for a change: '−' for a removed line, '+' for an added
 * one, two spaces for an unchanged line between them, and '⋮' for lines left out. Pieces of a file
 * are first widened to whole lines by inWholeLines and then go through changePreview. Embedded
 * data and mail drafts are shortened to what a person can read.
 */
import { expect, test } from 'vitest';
import { setUiLang } from '../../core/i18n.ts';
import { mailAsRead } from '../files/index.ts';
import { changePreview, inWholeLines } from './change-preview.ts';

/**
 * 20,000 base64 characters, which decode to 15,000 bytes; the mail test below shows them as 14.6
 * KB.
 */
const BYTES = 'aB+/'.repeat(5_000);
const FILM = 'aB+/'.repeat(2_000_000);
// Every PNG ends with the same bytes.
const photo = (own: string) => `<img src="data:image/png;base64,${BYTES}${own}AAAABJRU5ErkJggg==">`;
const HALL = 'use Depot;\n\nfn find() {}\n\nDepot::open();\n';

// Of embedded data the last 24 characters stay. A photo ends with 18 fixed ones, so the 6 before
// them, 'first+' or 'second', still tell the two apart.
test.each([
  ['a line in the middle', 'a\nb\nc', 'a\nB\nc', '− b\n+ B'],
  [
    'the first line and the last',
    HALL,
    HALL.replaceAll('Depot', 'Stock'),
    '− use Depot;\n+ use Stock;\n⋮\n− Depot::open();\n+ Stock::open();',
  ],
  ['a line that moves past another', 'hut\nshelves\ngate', 'shelves\nhut\ngate', '− hut\n  shelves\n+ hut'],
  ['a line that moves far', 'a\nb\nc\nd\ne', 'b\nc\nd\na\ne', '− a\n  b\n  ⋮\n  d\n+ a'],
  ['lines that come and go', 'a\nb\nc\nd', 'b\nc\nx\ny\nd', '− a\n⋮\n+ x\n+ y'],
  [
    'a photo that stands in the text',
    `a\n${photo('first+')}`,
    `a\n${photo('second')}`,
    '− <img src="data:image/png;base64,…first+AAAABJRU5ErkJggg==">\n+ <img src="data:image/png;base64,…secondAAAABJRU5ErkJggg==">',
  ],
  [
    'a film and a font that are put into the text',
    'a\nb',
    `a\n<video src="data:video/mp4;base64,${FILM}mdat"></video>\nsrc: url(data:font/woff2;charset=utf-8;base64,${BYTES}woff)\nb`,
    '+ <video src="data:video/mp4;base64,…aB+/aB+/aB+/aB+/aB+/mdat"></video>\n+ src: url(data:font/woff2;charset=utf-8;base64,…aB+/aB+/aB+/aB+/aB+/woff)',
  ],
  ['a file that is emptied', 'a\nb', '', '− a\n− b\n+ '],
])('%s', (_what, oldText, newText, text) => {
  // Shortened data is not reported as a cut, even for the film of 8,000,000 characters.
  expect(changePreview([{ oldText, newText }])).toEqual({ text, isCut: false });
});

test('a word that is renamed all over a long file shows the lines that hold it, and no others', () => {
  const lessons = '{\n  "klass": "7a",\n  "room": 7\n},\n'.repeat(400);
  const { text } = changePreview([{ oldText: lessons, newText: lessons.replaceAll('klass', 'form') }]);
  // Each of the 400 blocks changes one of its four lines, so there are 400 separate pairs with a
  // gap between neighbours.
  expect(text.split('\n⋮\n')).toEqual(Array(400).fill('−   "klass": "7a",\n+   "form": "7a",'));
});

/**
 * The line endings are mixed on purpose: the carriage return of the second line has to survive in
 * the expected text.
 */
const PRICES = 'urea;4.90;5.10\ntotal protein;4.90;5.10\r\nsugar;1;2';

test.each([
  ['protein;4.90', 'protein;5.30', '− total protein;4.90;5.10\r\n+ total protein;5.30;5.10\r'],
  ['urea;4.90;5.10\n', '', '− urea;4.90;5.10'],
  ['1;2', '1;3', '− sugar;1;2\n+ sugar;1;3'],
  // Somebody has changed it meanwhile.
  ['gone', 'new', '− gone\n+ new'],
])('the piece %j that an agent replaces is shown in its line', (oldText, newText, text) => {
  expect(changePreview([inWholeLines({ oldText, newText }, PRICES)]).text).toBe(text);
});

test('of a paragraph or a packed script only the piece is shown', () => {
  const piece = { oldText: 'a1', newText: 'a2' };
  // The piece shares its line with 500 characters before it, so it comes back as it was instead of
  // being widened.
  expect(inWholeLines(piece, `${'word '.repeat(100)}a1`)).toEqual(piece);
});

test('a mail draft is shown by its words and the names of what is attached, and not by their code', () => {
  setUiLang('en');
  const mail = (words: string, name: string, bytes: string, header = '') =>
    [
      `Subject: December\n${header}Content-Type: multipart/mixed; boundary="b"\n\n--b`,
      `Content-Type: text/plain; charset="utf-8"\nContent-Transfer-Encoding: base64\n`,
      `${Buffer.from(words).toString('base64')}\n--b`,
      `Content-Type: application/pdf\nContent-Transfer-Encoding: base64`,
      `Content-Disposition: attachment; filename="${name}"\n\n${bytes}\n--b--\n`,
    ].join('\n');
  const old = mail('Liebe Grüße', 'bill.pdf', BYTES);
  const shown = (newText: string) => changePreview([{ oldText: old, newText, asRead: mailAsRead }]).text;
  // The new draft has other line endings than the old one, and that alone must not show as a
  // change. Its attachment lost 4,096 characters, a multiple of four, so it still decodes: 15,904
  // characters are 11,928 bytes, or 11.6 KB.
  expect(shown(mail('Viele Grüße', 'report.pdf', BYTES.slice(4096)).replaceAll('\n', '\r\n'))).toBe(
    '− Liebe Grüße\n− bill.pdf (14.6 KB)\n+ Viele Grüße\n+ report.pdf (11.6 KB)',
  );
  // Words and attachment are equal here, so only the added header line remains.
  expect(shown(mail('Liebe Grüße', 'bill.pdf', BYTES, 'X-Unsent: 1\n'))).toBe('+ X-Unsent: 1');
});
