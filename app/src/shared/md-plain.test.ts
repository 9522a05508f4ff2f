/*
 * Runs the Markdown converters on short samples with exact results, then on a megabyte of one
 * repeated piece, and checks the ids of answer lines.
 */
import { expect, test } from 'vitest';
import { hasMdTable, mdTablesToText, mdToPlainPrompt, withPlainTables } from './md-plain.ts';
import { ANSWER_CID_MAX, answerCid } from './turn-cid.ts';

test.each([
  [undefined, ''],
  ['```js\nconst a = b * c * d;\n```', 'const a = b * c * d;'],
  ['1. ```sh\n   # **all**\n   ls `x`\n   ```\n2. a `````', '1. # **all**\nls `x`\n2. a `````'],
  ['1. a\n\n   ```py\n   if x:\n     y()\n   ```\n   b', '1. a\n\nif x:\n  y()\n   b'],
  ['```py\n>>> 1 + 1\n```\n> ```sh\n> # **all**\n> ```\n> *now*', '>>> 1 + 1\n# **all**\nnow'],
  ['Run ```npm test``` or ``ls`` *now*', 'Run npm test or ls now'],
  ['## Head\n\n\n\n> **bold** and *two\nlines*', 'Head\n\nbold and two\nlines'],
  ['* one\n* two\n- `three`', '* one\n* two\n- three'],
  ['[text](https://a.io) ![pic](/a b.png) [](x)', 'text pic [](x)'],
  ['Volga[^1] `[^2]`\n```\n/[^3]/\n```\n[^1]: a river', 'Volga[1] [^2]\n/[^3]/\n[1] a river'],
  ['__kept__ | a |', '__kept__ | a |'],
  ['Yours,\\\nAnna\n```\nnpm i \\\n  vite\n```', 'Yours,\nAnna\nnpm i \\\n  vite'],
])('the plain copy of %j', (md, plain) => expect(mdToPlainPrompt(md)).toBe(plain));

test('a text with its tables as lines of words; code keeps its bars', () => {
  // The tilde block and the lone row at the end must come back unchanged: one is code, and a table
  // needs at least two rows in a run.
  const around = (table: string) => `Roses:\n\n${table}\n\n~~~\n| a |\n|---|\n~~~\n| or | nothing |`;
  const md = around('| Kind | Price |\n|---|--:|\n| Red \\| pink | 3 |');
  expect(withPlainTables(md)).toBe(around('Kind\tPrice\nRed | pink\t3'));
});

test('the rows of all tables, without their dividers', () => {
  const md = '| a | b |\n|---|:-:|\n| 1 | 2 |\ntext | no\n\n|c|\n|-|\n|3|';
  expect(mdTablesToText(md)).toBe('a\tb\n1\t2\nc\n3');
  // A divider alone is enough: it needs a hyphen with a bar somewhere after it, which `|::|`
  // lacks.
  expect([md, '|---|', 'a | b', '|  |\n|::|', undefined].map(hasMdTable)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

const MEGABYTE = 1_000_000;
test.each(['[', '[a](b(c) ', '\n', ' ', '`', '*', '**a ', '|', '| '])(
  'a megabyte of %j is looked through once',
  (piece) => {
    const text = piece.repeat(MEGABYTE / piece.length);
    // The length is only a loose check. What matters is the test's time limit: a scan that starts
    // anew at each of a million pieces would need about 10^12 steps.
    for (const work of [mdToPlainPrompt, mdTablesToText, hasMdTable, withPlainTables])
      expect(String(work(text)).length).toBeLessThanOrEqual(text.length);
  },
);

test('the id of an answer line begins with its letter and stays short', () => {
  expect([answerCid('tmb1x2y3zabcdef'), answerCid(undefined)]).toEqual(['atmb1x2y3zabcdef', 'a']);
  // The leading letter counts towards the limit, so one character less of the turn's id fits.
  expect(answerCid('t'.repeat(100))).toBe(`a${'t'.repeat(ANSWER_CID_MAX - 1)}`);
});
