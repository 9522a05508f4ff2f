/*
 * Zips a few XML parts into a real file and reads them back through documentPieces, which must
 * give equal lines for texts that differ only in how a program writes them, and nothing at all
 * above its size limit. Each call overwrites the same file, so calls have to be awaited one after
 * another.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { documentPieces } from './document-pieces.ts';

const at = join(tempFolder(), 'one.docx');
const piecesOf = async (parts: Readonly<Record<string, string>>) => {
  const zip = new JSZip();
  for (const [name, xml] of Object.entries(parts)) zip.file(name, xml);
  writeFileSync(at, await zip.generateAsync({ type: 'nodebuffer' }));
  return documentPieces(at).split('\n').filter(Boolean);
};

/**
 * All between begin and end is cut out, so the filled-in 1 counts for nothing and both forms leave
 * "Page ".
 */
const field = (shown: string) =>
  `<w:t>Page </w:t><w:fldChar w:fldCharType="begin"/><w:instrText>PAGE</w:instrText>${shown}<w:fldChar w:fldCharType="end"/></w:p>`;

test.each([
  [
    'word/document.xml',
    '<w:t>“A "Müller" & Co”</w:t></w:p>',
    '<w:t>“A &quot;M&#252;ller&quot; &amp; Co”</w:t></w:p>',
  ],
  ['word/footer1.xml', field(''), field('<w:fldChar w:fldCharType="separate"/><w:t>1</w:t>')],
  ['xl/worksheets/sheet1.xml', '<c r="A1"><v>421.4</v></c>', '<c r="A1" s="2"><v>421.39999999999998</v></c>'],
])('%s says the same after another office program has saved it', async (name, own, saved) => {
  const pieces = await piecesOf({ [name]: own });
  expect(pieces).toHaveLength(1);
  expect(await piecesOf({ [name]: saved })).toEqual(pieces);
});

test('no more is unpacked than a person could have written', async () => {
  const slide = `<a:t>${'a b. '.repeat(200_000)}</a:t>`;
  const deck = (slides: number) =>
    piecesOf(
      Object.fromEntries(Array.from({ length: slides }, (_, n) => [`ppt/slides/slide${n}.xml`, slide])),
    );
  // One slide is 1,000,011 bytes; five come to 5,000,055, above the 4,194,304 allowed, and give an
  // empty text.
  expect([(await deck(1)).length, (await deck(5)).length]).toEqual([200_000, 0]);
});
