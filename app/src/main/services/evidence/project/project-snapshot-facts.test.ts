/*
 * Made-up paths are enough here, since `fileFacts` is handed the text and takes from the path's
 * ending whether to read it as a document, as code or not at all. The cases pin down what counts
 * as a rule number, a title or a repeated run of lines, and which paths the ignore rules leave
 * out.
 */
import { expect, test } from 'vitest';
import { ignoreRules } from '../../../core/ignore-rules.ts';
import { excludedFile } from './left-out.ts';
import { fileFacts, keyOf, titleOf } from './project-snapshot-facts.ts';

// `NOTE.` has the form of a rule but no digit. The fence opened inside the list item hides R1, and
// its indented end frees R2.
test.each([
  ['## RULE-12 — Names', ['RULE-12']],
  ['- **G04:** no twins', ['G04']],
  ['ПР1а. Одно место', ['ПР1а']],
  ['# Q1\r', ['Q1']],
  ['As RULE-12: says', []],
  ['NOTE. Nothing', []],
  ['| R1: | a |', []],
  ['> R1: quoted', []],
  ['1. ```\nR1: fenced\n   ```\nR2: free', ['R2']],
])('the rule numbers defined by %j are %j', (text, ids) => {
  expect(fileFacts('/p/a.md', text)?.rules.map(({ id }) => id)).toEqual(ids);
});

test('five substantive lines make a window, whatever stands between them', () => {
  const said = (n: number) => `Sentence number ${n} is long enough to count`;
  const four = [said(1), '', 'x'.repeat(23), said(2), said(3), 'ab, cd; '.repeat(5), said(4)].join('\n');
  expect(fileFacts('/p/a.md', four)?.runs.keys).toEqual([]);
  expect(fileFacts('/p/a.md', `${four}\n${said(5)}`)?.runs).toMatchObject({ starts: [1], ends: [8] });
});

test('a run of code is the same under other comments and indentation, but not in other letters', () => {
  const lines = [...'abcdefgh'].map((name) => `${name} = 1`);
  const keysOf = (text: string) => fileFacts('/p/a.py', text)?.runs.keys;
  // Eight lines make exactly one window, whose key is that of the trimmed lines joined by single
  // line breaks.
  expect(keysOf(lines.join('\n\n# note\n\t  '))).toEqual([keyOf(lines.join('\n'))]);
  expect(keysOf(lines.join('\n').toUpperCase())).not.toEqual(keysOf(lines.join('\n')));
  // Pins the key to the first 13 hex digits of the SHA-1. Style sheets give null, not empty facts.
  expect([keyOf('abc'), fileFacts('/p/a.css', '')]).toEqual([2983610221359208, null]);
});

// Each has eight names, enough to fill a window if the lines inside the brackets counted as code.
test.each([
  ['a.go', ['import (', ...[...'abcdefgh'].map((name) => `\t"shop/${name}"`), ')']],
  ['a.ts', ['import {', ...[...'abcdefgh'].map((name) => `  ${name},`), "} from './a.ts';"]],
  ['a.py', [...'abcdefgh'].map((name) => `import ${name}`)],
])('what %s uses of others is no repeated code', (name, lines) => {
  expect(fileFacts(`/p/${name}`, lines.join('\n'))?.runs.keys).toEqual([]);
});

// Only a heading may end in `!` or a comma; a plain first line that does is a greeting.
test.each([
  ['\n ## The  Plan ## \ntext', 'the  plan'],
  ['---\nlayout: page\n---\n\nAdd vouchers.\n', 'add vouchers.'],
  ['---\nlayout: page\n---', ''],
  ['Dear $name,\n\nour books show an open fee.', ''],
  ['Уважаемые соседи!\n\nВ субботу субботник.', ''],
  ['# Welcome!\n', 'welcome!'],
])('the title of %j is %j', (text, title) => {
  expect(titleOf(text)).toBe(title);
});

// `*` stops at a slash and `**` does not, while brackets stand for themselves. The long row of
// `*a` must fail without trying every split. The last path is left out with no rule given.
test.each([
  ['logs/', 'a/logs/x', true],
  ['logs/', 'a/logs', false],
  ['/top', 'top', true],
  ['/top', 'a/top', false],
  ['docs/*.md', 'docs/a.md', true],
  ['docs/*.md', 'docs/deep/a.md', false],
  ['docs/**.m?', 'docs/deep/a.md', true],
  ['!a.md\n#b.md', '!a.md', false],
  ['[ab].md', 'a.md', false],
  ['[ab].md', '[ab].md', true],
  [`${'*a'.repeat(50)}b*c`, `${'a'.repeat(200)}b`, false],
  ['', 'src/dist/a.js', true],
])('under the rule %j, %s is left out: %s', (rule, path, isLeftOut) => {
  expect(excludedFile(ignoreRules(rule), path)).toBe(isLeftOut);
});
