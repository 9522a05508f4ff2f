/*
 * Holds the readers of proposed changes to exact results. Real git diffs must turn one text into
 * the other, and malformed or misplaced ones must give null. Claude tool calls run against a file
 * on disk, through the change they are read into, to the resulting text and its line count. Codex
 * patches are read twice, once for edits and once for moves, as one patch can answer differently
 * to each.
 */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectFolder } from '../project/testing/project-folder.ts';
import {
  claudeToolChange,
  codexPatchChanges,
  codexPatchMoves,
  diffDelta,
  lineChange,
  patchedText,
  resultingText,
} from './agent-change-facts.ts';

const long = Array.from({ length: 30 }, (_, line) => `line ${line}\n`).join('');
/**
 * A final line feed adds no line here, unlike in `lineCountOf`: 'a\nb' and 'a\nb\n' both count 2,
 * so losing that feed is a delta of 0.
 */
const lineCount = (text: string) => text.match(/[^\n]*\n|[^\n]+/g)?.length ?? 0;

test.each([
  [long, long.replace('line 2\n', '').replace('line 25\n', 'a\n-- b\n')],
  ['a\nb', 'a\nc'],
  ['a\nb', 'a\nb\nc\n'],
  ['a\nb\n', 'a\nb'],
  ['', 'a\nb\n'],
  ['a\n', ''],
  ['a\r\nb\r\n', 'a\r\nnew\r\nb\r\n'],
])('a diff of git leads from one text to the other (%#)', (before, after) => {
  const cwd = projectFolder({ before, after });
  // Without context lines, an insertion is placed by the hunk header's numbers alone.
  for (const context of ['-U3', '-U0']) {
    const diff = spawnSync('git', ['diff', '--no-index', context, 'before', 'after'], {
      cwd,
    }).stdout.toString();
    expect(patchedText(before, diff)).toBe(after);
    expect(diffDelta(diff)).toBe(lineCount(after) - lineCount(before));
  }
});

test.each([
  ['@@ -1 +1 @@\n-a \n+b\n', 0],
  ['@@ -2 +2 @@\n-b\n+c\n@@ -1 +1 @@\n-a\n+c\n', 0],
  ['@@ -9,0 +10 @@\n+c\n', 1],
  ['@@ -1,2 +1,2 @@\n a\n\n', null],
  ['@@ -1,2 +1,2 @@\n a\n', null],
  ['rename from a\n@@ -1 +1 @@\n-a\n+b\n', null],
  ['@@ -1 +1 @@\n-a\n+b\n--- a/other\n', null],
  ['', null],
])('%j fits no text', (diff, delta) => {
  expect([patchedText('a\nb\n', diff), diffDelta(diff)]).toEqual([null, delta]);
});

const piece = (old_string: string, new_string: string, replace_all = false) => ({
  old_string,
  new_string,
  replace_all,
});

// 'aa' occurs twice in 'aaa', overlapping, so it isn't unique. Replacing each 'a' by 51 characters
// makes 153, over the limit of 100: no text, but still 1 + 3 line feeds = 4 lines.
test.each([
  ['a b a', 'Edit', piece('b', '$&\n'), 'a $&\n a', 2],
  ['a b a', 'Edit', piece('a', 'c'), null, null],
  ['aaa', 'Edit', piece('aa', 'c'), null, null],
  ['aaa', 'Edit', piece('a', '', true), '', 0],
  ['aaa', 'Edit', piece('a', `${'x'.repeat(50)}\n`, true), null, 4],
  ['a\r\nb\r\n', 'Edit', piece('a\nb', 'a\nc\nb'), 'a\r\nc\r\nb\r\n', 4],
  ['a', 'MultiEdit', { edits: [piece('a', 'b'), piece('b', 'c\n')] }, 'c\n', 2],
  ['a', 'MultiEdit', { edits: [] }, null, null],
  ['a', 'Write', { content: 'x\ny\n' }, 'x\ny\n', 3],
])('%j after %s %j', (source, tool, input, text, absolute) => {
  const change = claudeToolChange(tool, {
    file_path: join(projectFolder({ file: source }), 'file'),
    ...input,
  });
  expect(change?.kind).toBe('EDIT');
  expect([resultingText(change, source, 100), lineChange(change, source, 100)]).toEqual([
    text,
    { delta: null, absolute },
  ]);
});

test('a Write to a missing file creates it; other calls are no change', () => {
  expect(claudeToolChange('Write', { file_path: ' /nowhere/a ', content: '' })).toMatchObject({
    kind: 'CREATE',
    path: '/nowhere/a',
  });
  expect([
    claudeToolChange('Read', { file_path: '/a' }),
    claudeToolChange('Write', { file_path: ' ' }),
  ]).toEqual([null, null]);
});

const diff = '@@ -3,2 +3,2 @@\n a\n-b\n+c\n';
const update = { path: '/p/a', kind: { type: 'update', move_path: null }, diff };
const deletion = { path: '/p/b', kind: { type: 'delete' }, diff: '- a list\n' };
const moving = (move_path: string, text = '') => ({
  path: '/p/a',
  kind: { type: 'update', move_path },
  diff: `${text}\n\nMoved to: ${move_path}`,
});

// An empty list means there is nothing of that sort, null that the patch can't be read so: an edit
// beside a deletion gives null changes, yet its moves are known.
test.each([
  [[update], [{ kind: 'EDIT', format: 'UNIFIED_DIFF', oldLineEnd: 4 }], []],
  [{ '/p/n': { Add: { content: 'x' } } }, [{ kind: 'CREATE', format: 'WHOLE_FILE', newText: 'x' }], []],
  [
    [deletion, moving('/p/c')],
    [],
    [
      { from: '/p/b', to: null },
      { from: '/p/a', to: '/p/c' },
    ],
  ],
  [[update, deletion], null, [{ from: '/p/b', to: null }]],
  [[moving('/p/c', diff)], null, [{ from: '/p/a', to: '/p/c' }]],
  [[moving('relative')], [], null],
  [[update, { ...update, path: '/p/./a' }], null, []],
  [[{ ...update, path: '/p/a ' }], null, []],
  [[{ ...update, type: 'add' }], null, []],
  [['no record'], null, []],
])('the patch %j', (patch, changes, moves) => {
  expect([codexPatchChanges(patch), codexPatchMoves(patch)]).toMatchObject([changes, moves]);
});
