import { expect, test } from 'vitest';
import { macroFault } from './same-macros.ts';
import { odfWith } from './testing/documents.ts';

const BOOK = {
  'xl/workbook.xml': '<workbook/>',
  'xl/vbaProject.bin': 'Sub Save()',
  'xl/worksheets/sheet1.xml': '<row>8</row>',
  'xl/drawings/drawing1.xml': '<xdr:sp macro="[0]!Save"/>',
};
const LIST = {
  'Basic/Standard/Module1.xml': '<script:module>Sub Save</script:module>',
  'content.xml':
    '<script:event-listener script:event-name="form:performaction" xlink:href="vnd.sun.star.script:Standard.Module1.Save?language=Basic"/>',
};
const LETTER = {
  'word/document.xml': '<w:t>8</w:t>',
  'word/_rels/settings.xml.rels':
    '<Relationship Type="a/attachedTemplate" Target="https://firm.example/letter.dotx"/>',
};
const hidden = Buffer.from('\ufeff<xdr:sp macro="[0]!Shell"/>', 'utf16le');

test.each<
  [string, string, Record<string, string>, Record<string, string | Buffer | undefined>, RegExp | undefined]
>([
  ['with another hour in it', 'a.xlsm', BOOK, { 'xl/worksheets/sheet1.xml': '<row>9</row>' }, /^$/],
  ['without its button', 'a.xlsm', BOOK, { 'xl/drawings/drawing1.xml': undefined }, /^$/],
  ['without its macros', 'a.xlsm', BOOK, { 'xl/vbaProject.bin': undefined }, /lost macros.*keep_vba/],
  ['with other macros', 'a.xlsm', BOOK, { 'xl/vbaProject.bin': 'Sub Shell()' }, /other macros/],
  [
    'with another call',
    'a.xlsm',
    BOOK,
    { 'xl/drawings/drawing1.xml': '<xdr:sp macro="[0]!Shell"/>' },
    /other/,
  ],
  [
    'with macros under another name',
    'a.xlsm',
    BOOK,
    { 'xl/notes.bin': Buffer.from('d0cf11e0a1b11ae1', 'hex') },
    /other/,
  ],
  [
    'with macros in a sheet',
    'a.xlsm',
    BOOK,
    { 'xl/worksheets/sheet2.xml': '<xm:macrosheet><f>EXEC("a")</f></xm:macrosheet>' },
    /other/,
  ],
  [
    'with a link that starts a program',
    'a.xlsm',
    BOOK,
    {
      'xl/_rels/workbook.xml.rels': '<Relationship Type="a/externalLink" Target="links/one.xml"/>',
      'xl/links/one.xml': '<ddeLink ddeService="cmd" ddeTopic="/c calc"/>',
    },
    /other/,
  ],
  ['with a call that nobody sees', 'a.xlsm', BOOK, { 'xl/drawings/drawing1.xml': hidden }, /damaged/],
  [
    'with what SharePoint keeps in it',
    'a.xlsm',
    BOOK,
    { 'customXml/item1.xml': '<?mso-contentType?><a/>' },
    /^$/,
  ],
  [
    'that keeps its template from the internet',
    'a.docx',
    LETTER,
    { 'word/document.xml': '<w:t>9</w:t>' },
    /^$/,
  ],
  [
    'that has another template now',
    'a.docx',
    LETTER,
    { 'word/_rels/settings.xml.rels': LETTER['word/_rels/settings.xml.rels'].replace('firm', 'evil') },
    undefined,
  ],
  ['of LibreOffice with another row', 'a.ods', LIST, { 'meta.xml': '<office:meta/>' }, /^$/],
  [
    'of LibreOffice with a button that now runs by itself',
    'a.ods',
    LIST,
    { 'content.xml': LIST['content.xml'].replace('form:performaction', 'dom:load') },
    /other/,
  ],
  ['of LibreOffice with one more macro', 'a.ods', LIST, { 'Basic/Standard/Module2.xml': '<a/>' }, /other/],
  [
    'that never had any',
    'a.ods',
    { 'content.xml': '<a/>' },
    { 'Basic/Standard/Module1.xml': '<a/>' },
    undefined,
  ],
])('a workbook %s', async (_, name, parts, changed, fault) => {
  const now = Object.entries({ ...parts, ...changed }).flatMap(([part, text]) =>
    text === undefined ? [] : [[part, text] as const],
  );
  const found = macroFault(name, await odfWith(parts), await odfWith(Object.fromEntries(now)));
  if (fault) expect(found).toMatch(fault);
  else expect(found).toBeUndefined();
});
