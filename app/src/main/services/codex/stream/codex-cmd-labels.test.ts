/*
 * Runs tables of commands through the label, act and shell-body functions, and compares the
 * results with fixed values. The first table fixes what the feed says of a line, the next two fix
 * when a shell wrapper is taken off and when it stays. The last two tests go through
 * CODEX_ITEM_STEPS, so they also cover how a server item reaches those functions.
 */
import { expect, test } from 'vitest';
import { cmdAct, cmdShellBody, cmdText, codexCmdLabel } from './codex-cmd-labels.ts';
import { CODEX_ITEM_STEPS } from './codex-feed-items.ts';

// The columns are the command, its label, its kind and its name. In the first row sed reads and
// grep searches; read stands before search in KINDS, so the line is a read and only sed's file
// gives the name. Two different files leave the name empty, while one file read twice keeps it.
test.each([
  [
    "/bin/zsh -lc 'sed -n 1,80p docs/plan.md | grep -i note'",
    'sed -n 1,80p docs/plan.md | grep -i note',
    'read',
    'plan.md',
  ],
  ['sed -i.bak s/a/b/ notes.txt', 'sed -i.bak s/a/b/ notes.txt', 'edit', 'notes.txt'],
  ['cat a.md | tee b.md', 'cat a.md | tee b.md', 'edit', 'b.md'],
  ['rg -n "needle" src', 'rg -n "needle" src', 'search', 'src'],
  ['rg needle src README.md', 'rg needle src README.md', 'search', ''],
  ['cat src/a.rs src/b.rs', 'cat src/a.rs src/b.rs', 'read', ''],
  ["rg -g '!.git' -iw needle", "rg -g '!.git' -iw needle", 'search', ''],
  ['rg -l needle | head', 'rg -l needle | head', 'search', ''],
  ["find . -name '*.md'", "find . -name '*.md'", 'search', ''],
  ['ls src/', 'ls src/', 'search', 'src'],
  ['rm -rf build', 'rm -rf build', 'cmd', ''],
  ['ssh -c aes128-ctr host', 'ssh -c aes128-ctr host', 'cmd', ''],
  ["/usr/local/bin/zsh -lc 'ls src\n  pwd'", 'ls src pwd', 'search', 'src'],
  ['ls Plans; cat plans.py', 'ls Plans; cat plans.py', 'read', 'plans.py'],
  [
    'cd src && sed -n 1,9p a.rs; sed -n 9,20p a.rs',
    'cd src && sed -n 1,9p a.rs; sed -n 9,20p a.rs',
    'read',
    'a.rs',
  ],
  ['cat a.rs; cat b.rs', 'cat a.rs; cat b.rs', 'read', ''],
  ['ls; python3 plans.py | tail -n 3', 'ls; python3 plans.py | tail -n 3', 'cmd', ''],
  ['git log | head -n 3', 'git log | head -n 3', 'cmd', ''],
  ['  \n ', 'команда', 'cmd', ''],
  ['x'.repeat(70), `${'x'.repeat(63)}…`, 'cmd', ''],
])('%j is told as what it does', (command, label, kind, name) => {
  // The last row has 70 characters: 63 are kept and the ellipsis makes 64, the longest label. A
  // blank command gets the fallback text.
  expect(codexCmdLabel(command)).toBe(label);
  expect(cmdAct(command)).toMatchObject({ kind, name });
});

// In the third row three quoted pieces touch without a blank, so they join into one word, a'b. An
// empty body counts as a body and stays empty. An array is already split into words, so its quotes
// are left alone.
test.each<[unknown, string]>([
  [`/bin/zsh -lc "cat -- 'a.md' 'b.md'"`, "cat -- 'a.md' 'b.md'"],
  ["bash -lc 'ls -la'", 'ls -la'],
  [`sh -c 'a'"'"'b'`, "a'b"],
  ['sh -c ls', 'ls'],
  ["zsh -lc ''", ''],
  [['/bin/zsh', '-lc', 'ls "my folder"'], 'ls "my folder"'],
])('%j runs its body', (command, body) => expect(cmdShellBody(command)).toBe(body));

// Each row breaks one condition for unwrapping: a variable to expand, a further command or word, a
// second blank, a shell in another folder, an open quote, or no text at all.
test.each<[unknown]>([
  ['zsh -lc "echo $HOME"'],
  ["zsh -lc 'a' ; rm x"],
  ["zsh -lc 'a b' c"],
  ["/bin/zsh  -lc 'ls'"],
  ["/usr/local/bin/zsh -lc 'ls src'"],
  ["zsh -lc 'open"],
  [['/opt/bin/zsh', '-lc', 'ls']],
  [42],
])('%j is judged as it stands', (command) => expect(cmdShellBody(command)).toBe(cmdText(command)));

// Paths keep their folders, so two files called x.ts stay two entries although their short names
// are equal.
test.each([
  ['commandExecution', { command: "/bin/bash -lc 'sed -n 1,80p fares/rates.ts'" }, ['fares/rates.ts']],
  ['commandExecution', { command: 'cat a/x.ts b/x.ts' }, ['a/x.ts', 'b/x.ts']],
  [
    'fileChange',
    { changes: [{ path: '/shop/a/x.ts' }, { path: '/shop/b/x.ts' }] },
    ['/shop/a/x.ts', '/shop/b/x.ts'],
  ],
  ['dynamicToolCall', { tool: 'varnolt_file_edit', arguments: { path: 'a/x.ts' } }, ['a/x.ts']],
  ['imageView', { path: '/shop/a/x.png' }, ['/shop/a/x.png']],
  ['webSearch', { query: 'fares' }, undefined],
])('a step of the kind %s names its files with their folders', (type, item, files) => {
  expect(CODEX_ITEM_STEPS[type]?.act(item)?.files).toEqual(files);
});

test('a line held in the own shell is known again when the workspace runs it', () => {
  const line = `npm test | grep -E "it's" | tail`;
  // Inside the double quotes the shell text has \" for each inner quote; unwrapping turns it back
  // into a plain quote, which makes the body equal to the line above.
  const held = { command: `/bin/bash -lc "npm test | grep -E \\"it's\\" | tail"`, cwd: '/p/a' };
  const run = { tool: 'varnolt_command', arguments: { executable: 'bash', argv: ['-c', line], cwd: '/p/a' } };
  const acts = [CODEX_ITEM_STEPS.commandExecution?.act(held), CODEX_ITEM_STEPS.dynamicToolCall?.act(run)];
  const shown = { label: line, folder: '/p/a' };
  expect(acts).toMatchObject([shown, shown]);
});
