/*
 * Runs the calls of a turn against files of an enabled project and checks what the model is told
 * and what the trace counts. `openRunner` makes a new project and runner for each test, so the
 * counts start at zero. `setContextUsage` decides how much room the next reads have, and so it
 * comes before them. The list of paths is tested apart from the runner.
 */
import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { enabledProject } from '../../evidence/project/testing/enabled-project.ts';
import { createReadMap } from '../../evidence/reads/agent-read-map.ts';
import { isAllowedPath } from '../../files/index.ts';
import { buildFsTree, FALLBACK_TREE_LINES } from './fs-tree.ts';
import { createToolRunner, TOOL_CALLS_PER_TURN } from './provider-tools.ts';
import { contextToolCharBudget, TOOL_CHARS_HARD_MAX, TOOL_CHARS_PER_TURN } from './tool-budget.ts';

function openRunner(tree: Record<string, string>, ceiling = 0) {
  const project = enabledProject(tree);
  const taskTools = {
    handles: (name: string) => name === 'varnolt_command',
    run: async () => ({ ok: true, text: 'ran' }),
  };
  const runner = createToolRunner(
    { readMap: createReadMap(), isAllowedPath, taskTools },
    { contextWindow: 100_000, ceiling },
  );
  const read = (name: string, offset = 0) =>
    runner.run('read_file', JSON.stringify({ path: project.at(name), offset }));
  return { ...project, runner, read };
}

// A fill that isn't given differs from a fill of 0: the first gets the standard budget, the second
// the room of an empty window. In the last case 60,000 of 100,000 is 0.6, above the ceiling of
// 0.5, and nothing is left.
test.each([
  ['an unknown fill', {}, 100_000, 0, TOOL_CHARS_PER_TURN],
  ['an empty window', { prompt_tokens: 0 }, 100_000, 0, 180_000],
  ['a huge one', { used: 0 }, 1_000_000, 0, TOOL_CHARS_HARD_MAX],
  ['a fill above the ceiling', { input_tokens: 60_000 }, 100_000, 0.5, 0],
])('the budget of %s', (_, usage, window, ceiling, chars) => {
  expect(contextToolCharBudget(usage, window, ceiling)).toBe(chars);
});

test('above the ceiling a model is told once to wait for the compaction, then that the window is full', async () => {
  const { runner, read } = openRunner({ 'a.txt': 'words' }, 0.5);
  runner.setContextUsage({ used: 60_000 });
  expect([(await read('a.txt')).text, (await read('a.txt')).text]).toEqual(
    [/compacted/, /window is full/].map((words) => expect.stringMatching(words)),
  );
  runner.setContextUsage({ used: 10_000 });
  expect((await read('a.txt')).progress).toMatchObject({ fullFile: true });
});

test('past the ceiling of calls three reads remain, and nothing else', async () => {
  const { runner, read } = openRunner({ 'a.txt': 'words' });
  // The file is tiny so that the calls run out before the characters do. Refused calls count too:
  // the command and four reads make 5 above the limit.
  for (let n = 0; n < TOOL_CALLS_PER_TURN; n++) await read('a.txt');
  const more = [await runner.run('varnolt_command', '{}')];
  for (let n = 0; n < 4; n++) more.push(await read('a.txt'));
  expect(more.map(({ ok }) => ok)).toEqual([false, true, true, true, false]);
  expect(runner.executionTrace(false, '').attemptBudget).toEqual({
    callLimit: TOOL_CALLS_PER_TURN,
    callsMade: TOOL_CALLS_PER_TURN + 5,
  });
});

test('a call of a tool that isn’t there is not counted among those that may have changed something', async () => {
  const { runner } = openRunner({});
  expect((await runner.run('write_file', '{"path":"guests.md"}')).ok).toBe(false);
  await runner.run('varnolt_command', '{}');
  // Two calls were made, but `write_file` reached no tool and is taken off again: 2 - 1 = 1.
  expect(runner.executionTrace(false, '').attemptBudget.callsMade).toBe(1);
});

test('portions of two revisions are never glued, and a portion never splits a character', async () => {
  const { runner, read, write } = openRunner({ 'a.txt': '😀'.repeat(3000) });
  runner.setContextUsage({ used: 89_000 });
  // Each emoji is two UTF-16 units. Under the `u` flag a lone half doesn't match, so a portion cut
  // inside a character would fail here.
  expect((await read('a.txt')).text).toMatch(/\n(😀)+\n\[The file goes on/u);
  // The room is given back first, so that the refusal below comes from the changed file and not
  // from the budget.
  runner.setContextUsage({ used: 0 });
  write({ 'a.txt': 'word '.repeat(1000) });
  expect(await read('a.txt', 1000)).toMatchObject({ ok: false, text: expect.stringMatching('has changed') });
  expect(runner.executionTrace(false, '').partialReadCount).toBe(1);
  await read('a.txt');
  expect(runner.executionTrace(false, '').partialReadCount).toBe(0);
});

test('of a long table the model first gets the beginning, and all the rest where it goes on', async () => {
  const { runner, read } = openRunner({ 'rows.csv': 'a;b;c;d;e\n'.repeat(9000) });
  runner.setContextUsage({ used: 0 });
  const first = await read('rows.csv');
  // The table has 90,000 characters and the turn room for 180,000, so the short first portion is
  // no lack of room. The rest then fits into one call.
  expect(first.text.length).toBeLessThan(22_000);
  expect(first.text).toMatch(/A command or a script goes through all of it at once\]$/);
  expect(await read('rows.csv', first.progress?.current)).toMatchObject({ progress: { fullFile: true } });
});

test('a list in an old encoding is read whole, and no secret is said to be hidden in it', async () => {
  const { at, read } = openRunner({});
  // Written as bytes, because in latin1 `ü` is the single byte 0xFC, which valid UTF-8 never
  // contains.
  writeFileSync(at('stops.csv'), Buffer.from('1004;Klinikum Süd\r\n', 'latin1'));
  const { text, progress } = await read('stops.csv');
  expect(text).toContain('Klinikum Süd');
  expect(progress).toMatchObject({ masked: false, fullFile: true });
});

test('a page with large photos is read whole, with a note for each photo', async () => {
  const photo = (signs: number) => `<img src="data:image/jpeg;base64,${'A'.repeat(signs)}">`;
  // The 3,000,000 base64 signs stand for 2,250,000 bytes, a little over 2197 KB, which the note
  // gives as 2198.
  const page = `<h1>Fair</h1>\n${photo(3_000_000)}\n<p>Open daily</p>\n${photo(900_000)}\n`;
  const { read } = openRunner({ 'Студия/Fair/index.html': page });
  const { text, progress } = await read('Студия/Fair/index.html');
  expect(text.split('\n').slice(1, 4)).toEqual([
    '<h1>Fair</h1>',
    '<img src="data:image/jpeg;base64,[2198 KB left out]">',
    '<p>Open daily</p>',
  ]);
  expect(progress).toMatchObject({ fullFile: true });
});

test('the list of paths ends at its limit, and says so', () => {
  // The root's own line counts too, so as many files as the limit are already one too many. The
  // note about the cut comes on top: 400 + 1 lines.
  enabledProject(Object.fromEntries(Array.from({ length: FALLBACK_TREE_LINES }, (_, n) => [`${n}.txt`, ''])));
  const lines = buildFsTree().split('\n');
  expect([lines.length, lines.at(-1)]).toEqual([FALLBACK_TREE_LINES + 1, expect.stringMatching('cut here')]);
});
