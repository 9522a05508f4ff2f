/*
 * Two tables test the rules for macros on small documents that are packed from a few named parts.
 * The first compares a changed document with its former state: what runs in it, and what calls
 * that, must all have been there before, so taking something away passes and adding something does
 * not. The second asks of a single document whether LibreOffice may find a macro or a call of one
 * in it.
 */
import { expect, test } from 'vitest';
import { actingIn, actsLike, mayRunMacro } from './same-macros.ts';
import { odfWith } from './testing/documents.ts';

/**
 * The macro file is compared by its name and digest, the drawing only by the call in it. The sheet
 * holds neither, so its text may change freely.
 */
const BOOK = {
  'xl/workbook.xml': '<workbook/>',
  'xl/vbaProject.bin': 'Sub Save()',
  'xl/worksheets/sheet1.xml': '<row>8</row>',
  'xl/drawings/drawing1.xml': '<xdr:sp macro="[0]!Save"/>',
};
/**
 * The button yields two entries, the event's name and the script's address. That is why a change
 * of the event alone, with the same macro, is noticed.
 */
const LIST = {
  'Basic/Standard/Module1.xml': '<script:module>Sub Save</script:module>',
  'content.xml':
    '<script:event-listener script:event-name="form:performaction" xlink:href="vnd.sun.star.script:Standard.Module1.Save?language=Basic"/>',
};
/**
 * A plain letter is no macro kind, so only the links that it loads on opening are compared, here
 * its template.
 */
const LETTER = {
  'word/document.xml': '<w:t>8</w:t>',
  'word/_rels/settings.xml.rels':
    '<Relationship Type="a/attachedTemplate" Target="https://firm.example/letter.dotx"/>',
};
/**
 * The same kind of call in UTF-16: a search of the bytes as UTF-8 would find zero bytes between
 * the letters and no call.
 */
const hidden = Buffer.from('\ufeff<xdr:sp macro="[0]!Shell"/>', 'utf16le');

// Each row gives the file's name, its former parts and what changes in them; `undefined` takes a
// part out.
test.each<[string, string, Record<string, string>, Record<string, string | Buffer | undefined>, boolean]>([
  ['with another hour in it', 'a.xlsm', BOOK, { 'xl/worksheets/sheet1.xml': '<row>9</row>' }, true],
  ['without its button', 'a.xlsm', BOOK, { 'xl/drawings/drawing1.xml': undefined }, true],
  ['without its macros', 'a.xlsm', BOOK, { 'xl/vbaProject.bin': undefined }, true],
  ['with other macros', 'a.xlsm', BOOK, { 'xl/vbaProject.bin': 'Sub Shell()' }, false],
  ['with another call', 'a.xlsm', BOOK, { 'xl/drawings/drawing1.xml': '<xdr:sp macro="[0]!Shell"/>' }, false],
  [
    'with macros under another name',
    'a.xlsm',
    BOOK,
    { 'xl/notes.bin': Buffer.from('d0cf11e0a1b11ae1', 'hex') },
    false,
  ],
  [
    'with macros in a sheet',
    'a.xlsm',
    BOOK,
    { 'xl/worksheets/sheet2.xml': '<xm:macrosheet><f>EXEC("a")</f></xm:macrosheet>' },
    false,
  ],
  [
    'with a link that starts a program',
    'a.xlsm',
    BOOK,
    {
      'xl/_rels/workbook.xml.rels': '<Relationship Type="a/externalLink" Target="links/one.xml"/>',
      'xl/links/one.xml': '<ddeLink ddeService="cmd" ddeTopic="/c calc"/>',
    },
    false,
  ],
  ['with a call that nobody sees', 'a.xlsm', BOOK, { 'xl/drawings/drawing1.xml': hidden }, false],
  [
    'with what SharePoint keeps in it',
    'a.xlsm',
    BOOK,
    { 'customXml/item1.xml': '<?mso-contentType?><a/>' },
    true,
  ],
  [
    'that keeps its template from the internet',
    'a.docx',
    LETTER,
    { 'word/document.xml': '<w:t>9</w:t>' },
    true,
  ],
  [
    'that has another template now',
    'a.docx',
    LETTER,
    { 'word/_rels/settings.xml.rels': LETTER['word/_rels/settings.xml.rels'].replace('firm', 'evil') },
    false,
  ],
  ['of LibreOffice with another row', 'a.ods', LIST, { 'meta.xml': '<office:meta/>' }, true],
  [
    'of LibreOffice with a button that now runs by itself',
    'a.ods',
    LIST,
    { 'content.xml': LIST['content.xml'].replace('form:performaction', 'dom:load') },
    false,
  ],
  ['of LibreOffice with one more macro', 'a.ods', LIST, { 'Basic/Standard/Module2.xml': '<a/>' }, false],
  ['that never had any', 'a.ods', { 'content.xml': '<a/>' }, { 'Basic/Standard/Module1.xml': '<a/>' }, false],
])('a workbook %s', async (_, name, parts, changed, isAlike) => {
  const now = Object.entries({ ...parts, ...changed }).flatMap(([part, text]) =>
    text === undefined ? [] : [[part, text] as const],
  );
  // The new state comes first, and the order matters: `actsLike` asks whether everything in its
  // first argument is in the second. Turned round, a workbook that lost its button would fail, and
  // one more macro would pass.
  const states = [await odfWith(Object.fromEntries(now)), await odfWith(parts)];
  const [acting, before] = states.map((document) => actingIn(name, document));
  // A state that can't be read gives `undefined` and counts as not alike.
  expect(Boolean(acting && before && actsLike(acting, before))).toBe(isAlike);
});

const CALL = '<script:event-listener xlink:href="vnd.sun.star.script:Tools.Start"/>';
// A mere mention of the macro folder in the text is no call, while a part inside that folder
// counts even when empty. A colon written as an entity, UTF-7 and UTF-16 must not hide a call:
// text that can't be read counts as one that may hold it.
test.each([
  ['letter.odt', { 'content.xml': '<p>The macro is in Basic/Standard</p>' }, false],
  ['letter.odt', { 'content.xml': '', 'Basic/script-lc.xml': '' }, true],
  ['list.ods', { 'content.xml': CALL }, true],
  ['list.ods', { 'content.xml': CALL.replace('script:T', 'script&#58;T') }, true],
  ['list.ods', { 'content.xml': '<a xlink:href="macro:///Tools.Start"/>' }, true],
  [
    'list.ods',
    { 'content.xml': '<script:event-listener script:macro-name="application:Tools.Start"/>' },
    true,
  ],
  ['list.ods', { 'content.xml': '<?xml version="1.0" encoding="UTF-7"?><p/>' }, true],
  ['list.ods', { 'content.xml': Buffer.from(`\ufeff${CALL}`, 'utf16le') }, true],
  // LibreOffice goes by what is in it. Word and Excel keep macros in files of other names.
  ['letter.docx', { 'content.xml': CALL }, true],
  ['letter.docx', { 'word/styles.xml': CALL }, false],
])('%s with the parts %j may run a macro: %s', async (name, parts, mayRun) => {
  expect(mayRunMacro(name, await odfWith(parts))).toBe(mayRun);
});
