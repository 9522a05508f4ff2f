/*
 * Checks what the readers find in one text, and what `qualityFacts` makes of a text before and
 * after a change. The first tables feed single texts to `scriptFindings`; the later ones go
 * through `qualityFacts`, where only what the change adds or takes away counts for exports,
 * consumers and dead names. Tests that look for consumers need a real project on disk, while the
 * syntax rows get by with paths under `/p`.
 */
import { expect, test, vi } from 'vitest';
import { enabledProject } from '../project/testing/enabled-project.ts';
import { declarationFacts, importCandidates, qualityFacts, qualityWordParams } from './code-quality-facts.ts';
import { scriptFindings } from './script-findings.ts';

/**
 * The endless deadline keeps the parse budget out of these results, so a slow machine can't turn a
 * finding into null.
 */
const findings = (text: string, name = 'a.js') => scriptFindings(name, text, Infinity);

// A use has to be a real reference: a property, an object key, a label or an export alias of the
// same name doesn't count, but a JSDoc type does. `React` is used by the mere presence of JSX. A
// lone unused function is reported only when the text exports something.
test.each([
  ["const a = require('./a'), { b, c: [d] } = require('b'); b();", ['a', 'd']],
  ['function unused() {}', []],
  ['function unused() {} export function used() {} const x = { unused: 1 }; x.unused;', ['unused']],
  ["import a, { b as c, d } from 'a'; function f(a) {} export { f as d };", ['c', 'd']],
  ["import { T } from './t.js';\n/** @type {T} */ export let t;", []],
  ["import * as a from 'a'; import b from 'b'; export default { a }; b: for (;;) break b;", ['b']],
  ["import React, { useState } from 'react'; export const a = <b />;", ['useState']],
  ["import { h, Fragment, render } from 'preact'; export const a = <>b</>;", ['render']],
  ["import React from 'react'; export const a = 1;", ['React']],
])('the dead names of %s are %j', (text, names) => {
  expect(findings(text, 'a.jsx')?.unusedNames).toEqual(names);
});

// Writing into an object imported from a relative path counts, also through `delete` or
// `Object.assign`. Members of a package, a destructured part, rebinding the name itself and plain
// reads do not.
test.each([
  ['own.a.b = 1; own[0] ||= 2; own.n++; delete (own).x; Object.assign(own, {})', 5],
  ['lib.a = 1; part.a = 1; own = 2; own.a == 1; -own.a; Object.keys(own)', 0],
])('%s writes foreign state %i times', (text, foreignWrites) => {
  const head = "let own = require('./own'), lib = require('lib'), { part } = require('./own');";
  expect(findings(head + text)).toMatchObject({
    foreignWrites,
    foreignSpecs: foreignWrites ? ['./own'] : [],
  });
});

// A mark has to open its comment or a line of it. The same words in mid-sentence, in a string or
// in JSX text are no debt.
test.each([
  ['/* why\n * FIXME: a\n * TODO: b */ f(); // todo : c\nif (a) {\n// HACK: d\n}\n// XXX: e', 4],
  ['/** TODO: a */ function f() {}', 1],
  ["// a TODO: in a sentence\nf('// TODO: a', <p>// TODO: b</p>)", 0],
])('%j has %i debt marks', (text, debtMarks) => {
  expect(findings(text, 'a.jsx')?.debtMarks).toBe(debtMarks);
});

// Comments, layout and function bodies are not part of the signature, but parameters and plain
// values are. A new export beside the old ones is no change, because only old signature lines that
// are gone count; a rename loses one.
test.each([
  ['module.exports = make({ a: 1 });', 'module.exports = make({\n  // Why one.\n  a: 1\n});', false],
  ['module.exports = { a, b };', 'module.exports = { a, /* Why b. */ b };', false],
  ['export default function () {\n  return 1;\n}', 'export default function () {\n  return 2;\n}', false],
  ['export default memo((a) => <b>{a}</b>);', 'export default memo((a) => <i>{a}</i>);', false],
  ['export default { a() { f(1); } };', 'export default { /** Why. */ a() { f(2); } };', false],
  ['export const a = 1;', 'export const a = 1;\nexport const b = 2;', false],
  ['export const a = 1;', 'export const b = 1;', true],
  ['export default memo((a) => a);', 'export default memo((a, b) => a);', true],
  ['export default { a() {}, b: 1 };', 'export default { a() {}, b: 2 };', true],
])('from %j to %j the exports change: %s', (before, after, exportsChanged) => {
  const { at } = enabledProject({});
  expect(qualityFacts(at('a.jsx'), before, after)).toMatchObject({ exportsChanged });
});

// `three.js` imports the file but never names `b`, so the loss of `b` leaves `one.js` and
// `two.js`. The first is already read, which leaves `two.js` for the word.
test('only a change of what is exported asks for the consumers, and the word names the unread ones', () => {
  const { at } = enabledProject({
    'one.js': "require('./a').b",
    'two.js': "const { b } = require('./a.js')",
    'three.js': "require('./a.js').a",
  });
  // `old` is dead before and after, so it must not show up among the newly unused names; `b`
  // becomes dead only when its export goes.
  const before = 'const old = 0, a = 1, b = 2; module.exports = { a, b };';
  const look = (after: string) => qualityFacts(at('a.js'), before, after);
  expect(look(before.replace('a, b }', 'b, a }'))).toMatchObject({
    exportsChanged: false,
    consumers: { state: 'NOT_NEEDED' },
  });
  const quality = look(before.replace('a, b }', 'a }'));
  expect(quality).toMatchObject({ exportsChanged: true, newlyUnused: ['b'] });
  expect(qualityWordParams(at('a.js'), { quality, readConsumerPaths: [at('one.js')] }, 250)).toEqual({
    line: '?',
    owners: [],
    users: ['two.js'],
    lines: 250,
  });
});

// A member that is renamed or gets another type loses its old signature line, and its name `rows`
// then picks out `list.ts` and passes over `price.ts`. An added optional member loses no line, so
// nobody is asked for.
test.each([
  ['rows: number', 'lines: number', ['list.ts']],
  ['rows: number', 'rows: string', ['list.ts']],
  ['rows: number', 'rows: number; more?: string', undefined],
])('where a type holds `%s` and then `%s`, the users of that member are asked for: %j', (old, now, users) => {
  const { at } = enabledProject({
    'list.ts': "import { config } from './config.ts';\nexport const rows = config.rows;",
    'price.ts': "import { config } from './config.ts';\nexport const price = config.price;",
  });
  // An interface and a type alias with the same members must give the same answer.
  for (const [open, close] of [
    ['interface Config {', '}'],
    ['type Config = {', '};'],
  ]) {
    const text = (member: string) => `export ${open} readonly price: number; ${member} ${close}`;
    const look = qualityFacts(at('config.ts'), text(old), text(now));
    expect(look).toMatchObject({ exportsChanged: users !== undefined });
    expect(look?.state === 'SCANNED' && look.consumers.paths).toEqual((users ?? []).map(at));
  }
});

// An unclosed brace or fence is reported at the line where it opens, and a brace inside a string
// closes nothing. For JSON the old text matters: comments are allowed if it already had them, or
// if the name is one of the commented settings. `package.json` is neither, so its comment is an
// error.
test.each([
  ['a.ts', null, 'let a = 1;\nlet b = ;', 1, 2],
  ['a.css', null, 'a {}\n\nb { content: "}"', 1, 3],
  ['a.css', null, 'a { (\n}', 2, 1],
  ['a.css', null, 'a {}\n/* open }', 1, 2],
  ['a.css', null, ".w-\\[1\\'px { a: b }", 0, null],
  ['a.md', null, 'text\n````\ncode\n```\n~~~~', 1, 2],
  ['a.md', null, '``` a ` b\n1. ~~~\n   ~~~~ ', 0, null],
  ['a.json', '{}', '{\n"a": 1,\n}', 1, 3],
  ['a.json', '{}', '{\n"a": 1,\n"b": tru\n}', 1, 3],
  ['a.json', '{}', '{\n"a": [1,\n2', 1, 3],
  ['a.json', null, '\uFEFF{}', 0, null],
  ['a.json', '{ /* why */ }', '{ "a": 1, // why\n}', 0, null],
  ['a.json', '{ /* why */ }', '{ // why\n"a" 1 }', 1, 2],
  ['tsconfig.json', '{}', '{ // why\n}', 0, null],
  ['.vscode/launch.json', null, '{ // why\n}', 0, null],
  ['web/.eslintrc.json', '{}', '{ // why\n}', 0, null],
  ['package.json', '{}', '{ // why\n}', 1, 1],
])('%s from %j to %j has %i errors, the first at line %s', (name, before, after, syntaxErrors, errorLine) => {
  expect(qualityFacts(`/p/${name}`, before, after)).toMatchObject({
    state: 'SCANNED',
    syntaxErrors,
    errorLine,
  });
});

// Null means a kind of file that isn't read, such as `.py`; `TEXT_UNKNOWN` means a kind that is
// read, but whose text is absent or can't be parsed.
test('what cannot be read is unknown, never clean', () => {
  const nested = '('.repeat(100_000);
  const unknown = { state: 'TEXT_UNKNOWN' };
  expect([
    qualityFacts('/p/a.py', null, ''),
    qualityFacts('/p/a.js', '', null),
    qualityFacts('/p/a.js', '', nested),
  ]).toEqual([null, unknown, unknown]);
  // A deadline of 0 has already passed, so even an empty text gives null and not a result without
  // findings.
  expect([scriptFindings('a.js', '', 0), declarationFacts('a.js', nested)]).toEqual([null, null]);
});

// Each call of `Date.now` jumps a minute ahead, far past the budget of 1500 ms. The text is still
// scanned, so the budget must not be measured by that clock.
test('a text is not held for the time that a busy machine lets the workspace wait', () => {
  let now = 0;
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => (now += 60_000));
  expect(qualityFacts('/p/slow.js', null, 'export const slow = 1;')).toMatchObject({ state: 'SCANNED' });
  clock.mockRestore();
});

test('one body has one form under any name and layout; a long file gives only its imports', () => {
  // The two functions differ in name, spacing and a comment, and must still give the same `form`,
  // or copies of a body could not be matched.
  const bodies = declarationFacts(
    'a.js',
    'function a(x) { return x; }\nfunction b( x ) { // why\nreturn x; }',
    1,
  )?.bodies;
  expect(bodies).toEqual(
    [1, 2].map((line) => ({ name: 'ab'[line - 1], line, form: '( x ) { return x ; }' })),
  );
  // Blanks alone bring the text to this length, so the missing declarations come from its size and
  // not from its content. `./b.js` and `lib` are still told apart as import and package.
  const long = `import './b.js'; import 'lib'; export const a = 1;`.padEnd(262_145);
  expect(declarationFacts('a.js', long)).toEqual({
    own: [],
    exported: [],
    bodies: [],
    values: [],
    scope: 'MODULE',
    imports: ['./b.js'],
    packages: ['lib'],
  });
  // An index file can also be imported by its folder, hence `/src`, and a TypeScript file under a
  // `.js` ending.
  expect(importCandidates('/src/index.ts')).toEqual(['/src/index.ts', '/src/index', '/src', '/src/index.js']);
  expect(importCandidates('/View.tsx')).toEqual(['/View.tsx', '/View', '/View.js']);
});
