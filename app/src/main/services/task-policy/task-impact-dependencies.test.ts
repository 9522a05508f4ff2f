/*
 * Checks that module references are read from source texts, and matched against a map of collected
 * sources, without touching the disk. Single texts go to moduleReferences first; the last test
 * sends a small project through dependencySnapshot. What can't be resolved must come back as a
 * word in `unknown`, not as an exception.
 */
import { expect, test } from 'vitest';
import { dependencySnapshot, moduleReferences } from './task-impact-dependencies.ts';

test('every way to name a module by a quoted string is found', () => {
  const text = `import a from 'a'; export * from 'b'; import c = require('c'); type D = import('d').D;
    await import('e'); require('f'); export { a };`;
  expect(moduleReferences('x.ts', text)).toEqual({ references: [...'abcdef'], unknown: [] });
});

// The blank text is one character over MAX_SOURCE_LENGTH (262,144), so it is turned away before
// parsing. Titles use the row number, which keeps the huge texts out of them.
test.each([
  ['import a from', 'SOURCE_SYNTAX_ERROR'],
  ['('.repeat(50_000), 'SOURCE_SYNTAX_ERROR'],
  [' '.repeat(262_145), 'UNSUPPORTED_SOURCE'],
  ['/// <reference types="node" />', 'REFERENCE_DIRECTIVE_UNRESOLVED'],
  ['import a = B.c', 'IMPORT_ALIAS_UNRESOLVED'],
  ['type A = import(B)', 'IMPORT_TYPE_UNRESOLVED'],
  ['new Worker("a")', 'RESOURCE_REFERENCE_UNRESOLVED'],
  ['import.meta.resolve("a")', 'RESOURCE_REFERENCE_UNRESOLVED'],
  ['require(`a`)', 'DYNAMIC_MODULE'],
  ['require.resolve("a")', 'REQUIRE_BINDING_UNRESOLVED'],
  ['module["a"]', 'INDIRECT_DEPENDENCY_POSSIBLE'],
  ['eval("a")', 'INDIRECT_DEPENDENCY_POSSIBLE'],
])('source %# is told by its word', (text, word) =>
  expect(moduleReferences('x.ts', text)).toEqual({ references: [], unknown: [word] }),
);

test('a walk cut short keeps what it found', () => {
  // Each `b;` makes a statement and an identifier, so 60,000 of them pass the limit of 100,000
  // nodes while the text stays well under the length limit.
  expect(moduleReferences('x.js', `import 'a'; ${'b;'.repeat(60_000)}`)).toEqual({
    references: ['a'],
    unknown: ['SOURCE_NODE_LIMIT'],
  });
});

test.each([
  ['const a = require("a"); module.exports = a;', []],
  ['module.exports = __dirname', ['TRANSFER_EXECUTION_CONTEXT']],
  ['list[0]', ['TRANSFER_MODULE_CONTEXT']],
  ['module.id', ['TRANSFER_MODULE_CONTEXT']],
  ['export const a = 1', ['TRANSFER_MODULE_CONTEXT']],
  ['export default 1', ['TRANSFER_MODULE_CONTEXT']],
])('moved to another file, %j notes %j', (text, words) =>
  expect(moduleReferences('x.js', text, true).unknown).toEqual(words),
);

test.each(['NODE_NEXT', 'BUNDLER'])('%s resolves among the collected sources only', (resolution) => {
  const text = `import './b.js'; require('./b'); import '../data.json'; import './lib'; import 'p'; import 'p/sub';`;
  const sources = new Map(
    Object.entries({ 'src/a.ts': text, 'src/b.ts': '', 'src/lib/index.js': '', 'data.json': '{}' }),
  );
  const snapshot = (content: string) => dependencySnapshot('src/a.ts', content, sources, resolution);
  // toEqual minds the order: data.json comes first although the text imports it later. './b.js'
  // and './b' both resolve to src/b.ts and share one edge.
  expect(snapshot(text)).toEqual({
    complete: true,
    unknown: [],
    dependencies: [
      ...['data.json', 'src/b.ts', 'src/lib/index.js'].map((target) => ({ target, external: false })),
      ...['p', 'p/sub'].map((target) => ({ target, external: true })),
    ],
  });
  // From src/, '../../etc/passwd' climbs above the made-up root, where the host has no files.
  expect(snapshot(`import '../../etc/passwd'; import '#own'; import 'p';`)).toEqual({
    complete: false,
    unknown: ['MODULE_SPECIFIER_UNSUPPORTED', 'MODULE_TARGET_UNRESOLVED'],
    dependencies: [{ target: 'p', external: true }],
  });
  expect(dependencySnapshot('../a.ts', '', sources, resolution).unknown).toEqual([
    'RESOLUTION_PROFILE_REQUIRED',
  ]);
  // This must stay last: one bad name spoils the shared map, even for a text without imports.
  sources.set('/b.ts', '');
  expect(snapshot('').unknown).toEqual(['INVALID_SOURCE_INVENTORY']);
});
