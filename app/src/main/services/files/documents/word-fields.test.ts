/*
 * Checks that `withoutResults` empties fields that the program works out, nested and simple ones
 * too, but keeps the words of a link.
 */
import { expect, test } from 'vitest';
import { withoutResults } from './word-fields.ts';

const mark = (kind: string) => `<w:r><w:fldChar w:fldCharType="${kind}"/></w:r>`;
const word = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;
const field = (order: string, result: string) =>
  `${mark('begin')}<w:r><w:instrText>${order}</w:instrText></w:r>${mark('separate')}${result}${mark('end')}`;
/**
 * The instruction goes together with its tag, or the order of the field would count as words of
 * the letter.
 */
const textIn = (xml: string) => withoutResults(xml).replace(/<w:instrText>[^<]*|<[^>]*>/g, '');

test.each([
  [field(' PAGE ', word('3')), ''],
  [field('TOC \\o "1-2"', word('Plans ') + field('PAGEREF _1', word('4')) + word(' Money')), ''],
  [field(' HYPERLINK "https://a.example"', word('our prices')), 'our prices'],
  ['<w:fldSimple w:instr=" NUMPAGES "><w:r><w:t>3</w:t></w:r></w:fldSimple>', ''],
])('of a letter only what people write is compared: %s', (xml, text) => {
  // The spaces around an emptied field stay, so two stand side by side.
  expect(textIn(`${word('On ')}${xml}${word(' paper')}`)).toBe(`On ${text} paper`);
});
