/*
 * Writes small PDFs and zipped letters to temporary folders and checks whether two of them count
 * as written by the same program. PDFs are compared by the producer they name, letters by the
 * checksums of the parts that office programs fill with their own words. A file without such facts
 * matches nothing, not even itself.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { odfWith, savedIn } from '../testing/documents.ts';
import { hasSameWriter, isOfSameRun, namesWriter } from './same-document.ts';

/**
 * One end mark and one producer are what the comparison needs. A second %%EOF, as in the third
 * case below, means that something was added later, and then no producer is read.
 */
const CHART = '%PDF-1.4\n<< /Creator (Plots) /Producer (Plots 3.6) >>\n%%EOF\n';

test.each([
  ['drawn by the same program', CHART.replace('%PDF-1.4', '%PDF-1.4 of June'), true],
  ['printed by another one', CHART.replace('Plots 3.6', 'Printer'), false],
  ['in which somebody has written a comment', `${CHART}<< /Type /Annot >>\n%%EOF\n`, false],
])('a PDF %s', (_, other, isSame) => {
  const folder = tempFolder();
  const [one, two] = [CHART, other].map((text, at) => {
    const path = join(folder, `${at}.pdf`);
    writeFileSync(path, text);
    return path;
  }) as [string, string];
  expect(hasSameWriter(two, one)).toBe(isSame);
  expect(hasSameWriter('', one)).toBe(false);
});

test('a letter that somebody has saved is known though the script has kept the words of their letterhead', async () => {
  const made = join(tempFolder(), 'letter.docx');
  const saved = `${made}.docx`;
  writeFileSync(made, await savedIn('LibreOffice', await odfWith({})));
  const zip = await JSZip.loadAsync(readFileSync(made));
  // JSZip packs the same contents anew: their checksums stay, so the writer is still known, but
  // the packing differs, so it is no longer the same run.
  writeFileSync(saved, await zip.generateAsync({ type: 'nodebuffer', platform: 'UNIX' }));
  expect([hasSameWriter(made, saved), isOfSameRun(made, saved), isOfSameRun(made, made)]).toEqual([
    ...[true, false, true],
  ]);
  expect(isOfSameRun(made, '')).toBe(false);
});

test('a letter from Google Docs, which doesn’t name itself, is known again once a script has changed a word there', async () => {
  const folder = tempFolder();
  const save = async (name: string, parts: Readonly<Record<string, string>>) => {
    writeFileSync(join(folder, name), await odfWith(parts));
    return join(folder, name);
  };
  const letter = await save('letter', { 'word/document.xml': '5 May', 'word/fontTable.xml': 'Arial' });
  const changed = await save('changed', { 'word/document.xml': '6 May', 'word/fontTable.xml': 'Arial' });
  const anew = await save('anew', { 'word/document.xml': '6 May', 'word/fontTable.xml': 'Times' });
  // The fonts are those of the first letter, but docProps/app.xml adds a second fact, and the
  // lists must be equal as a whole.
  const named = await save('named', { 'docProps/app.xml': 'Word', 'word/fontTable.xml': 'Arial' });
  const bare = await save('bare', { 'word/document.xml': '5 May' });
  expect([changed, anew, named, bare].map((other) => hasSameWriter(letter, other))).toEqual([
    ...[true, false, false, false],
  ]);
  expect([letter, named, bare].map(namesWriter)).toEqual([true, true, false]);
});
