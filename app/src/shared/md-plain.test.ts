import { expect, test } from 'vitest';
import { stripCiteMarkers } from './cite-markers.ts';
import { hasMdTable, mdTablesToText, mdToPlainPrompt } from './md-plain.ts';
import { ANSWER_CID_MAX, answerCid } from './turn-cid.ts';

test.each([
  [undefined, ''],
  ['```js\nconst a = b * c * d;\n```', 'const a = b * c * d;'],
  ['## Head\n\n\n\n> **bold** and *two\nlines*', 'Head\n\nbold and two\nlines'],
  ['* one\n* two\n- `three`', '* one\n* two\n- three'],
  ['[text](https://a.io) ![pic](/a b.png) [](x)', 'text pic [](x)'],
  ['__kept__ | a |', '__kept__ | a |'],
])('the plain copy of %j', (md, plain) => expect(mdToPlainPrompt(md)).toBe(plain));

test('the rows of all tables, without their dividers', () => {
  const md = '| a | b |\n|---|:-:|\n| 1 | 2 |\ntext | no\n\n|c|\n|-|\n|3|';
  expect(mdTablesToText(md)).toBe('a\tb\n1\t2\nc\n3');
  expect([md, '|---|', 'a | b', '|  |\n|::|', undefined].map(hasMdTable)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

const mark = '\uE200cite\uE202turn0search1\uE202turn2view3\uE201';
test.each([
  [`one ${mark} two`, 'one two'],
  [`one${mark}${mark}two`, 'one two'],
  [`${mark} one ${mark}\ntwo ${mark}`, 'one\ntwo'],
  ['one \uE200any\nthing\uE201 two', 'one two'],
  ['one \uE200cite\uE202turn0search1', 'one'],
  ['one \uE202 turn0view1 two', 'one two'],
  ['\uE202cited \uE200turn2view0abc', 'cited turn2view0abc'],
  [null, null],
  [undefined, undefined],
])('citation marks: %j', (raw, clean) => expect(stripCiteMarkers(raw as string)).toBe(clean));

const MEGABYTE = 1_000_000;
test.each([
  '[',
  '\n',
  ' ',
  '`',
  '*',
  '**a ',
  '|',
  '| ',
  '\uE200',
  '\uE200 ',
  '\uE202cite',
  ' \uE200\uE201',
  '\uE201 ',
])('a megabyte of %j is looked through once', (piece) => {
  const text = piece.repeat(MEGABYTE / piece.length);
  for (const work of [mdToPlainPrompt, mdTablesToText, hasMdTable, stripCiteMarkers])
    expect(String(work(text)).length).toBeLessThanOrEqual(text.length);
});

test('the id of an answer line begins with its letter and stays short', () => {
  expect([answerCid('tmb1x2y3zabcdef'), answerCid(undefined)]).toEqual(['atmb1x2y3zabcdef', 'a']);
  expect(answerCid('t'.repeat(100))).toBe(`a${'t'.repeat(ANSWER_CID_MAX - 1)}`);
});
