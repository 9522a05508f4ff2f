/*
 * Checks when a line that was held back counts as done by later calls. Nothing is executed:
 * `madeGoodBy` is told of each call and its outcome, while the tests change the files themselves.
 * The order matters: the held line comes first, so that the state of its files is kept,
 * `noteAnswer` then starts a later answer, and a file is changed before the call that is to
 * account for it is reported. One `turn` has to serve all calls of a test.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { writeTree } from '../project/testing/project-folder.ts';
import { madeGoodBy } from './made-good.ts';
import { createTurnSteps, type StepWord } from './turn-steps.ts';

test('a refused line is made good once its agent, knowing of that, has done the same otherwise', () => {
  const folder = tempFolder();
  writeTree(folder, { 'site/Our bees.html': '@1@', 'site/about.html': '1', 'photos/1.jpg': 'jpg' });
  const turn = createTurnSteps();
  const end = (id: string, name: string, input: object, word: StepWord, answer = '{}') =>
    madeGoodBy(turn, id, { name, args: JSON.stringify(input), target: folder, word }, answer).madeGood;
  const run = (id: string, line: string, word: StepWord, answer?: string) =>
    end(id, 'varnolt_command', { executable: 'bash', argv: ['-c', line], cwd: folder }, word, answer);
  const edit = (id: string, name: string) => {
    writeFileSync(join(folder, name), 'Edited by a tool.');
    return end(id, 'varnolt_file_edit', { path: join(folder, name) }, 'SUCCEEDED');
  };

  run('a', 'page="site/Our bees.html"; perl -pi -e "s/@1@/$(base64 photos/1.jpg)/" "$page"', 'HELD_BY_DOOR');
  // `cd site` places both names in `site`, and both files have to change before this line is done.
  // It shares `Our bees.html` with the line above, which only reads its photo.
  run('b', 'cd site && sed -i "s/1/$(make year)/" "Our bees.html" about.html', 'HELD_BY_DOOR');
  // Sent with them: it says nothing of them.
  expect(edit('c', 'site/Our bees.html')).toBeUndefined();
  turn.refusedEdits.noteAnswer('2');
  // The stamps were taken anew after `c`, so what that edit wrote doesn't count later, and `cat`
  // brings no change of its own.
  expect(run('d', 'cat photos/1.jpg site/about.html', 'SUCCEEDED')).toBeUndefined();
  writeFileSync(join(folder, 'site/Our bees.html'), 'The photo is in.');
  const script = "python3 -c \"put('photos/1.jpg', 'site/Our bees.html')\"";
  // One changed file ends `a` but only begins `b`, which still waits for `about.html`.
  expect(run('e', script, 'SUCCEEDED', '{"value":{"appliedFiles":1}}')).toEqual(['a']);
  expect(edit('f', 'site/about.html')).toEqual(['b']);
});

// Each line reaches `letters/Ann.txt` in its own way, and changing that letter alone is enough.
// `letters/$n.txt`, for instance, is taken as any name in `letters` that ends in `.txt`, so its
// stamp joins those of `Ann.txt` and `Ben.txt` and differs once one of them does. `errors.txt`
// isn't waited for, since `2>>` and its target are cut off first.
test.each([
  'for f in letters/*.txt; do sed -i "s/2026/$(make year)/" "$f"; done',
  'for n in Ann Ben; do sed -i "s/2026/$(make year)/" letters/$n.txt; done',
  "find . -name '*.txt' -exec sed -i 's/2026/2027/' {} +",
  'cat > letters/Ann.txt <<EOF\n$(make year)\nEOF',
  'grep -rl 2026 letters | xargs -I{} sed -i "s/2026/$(make year)/" {}',
  "grep -rlwE '2026|2025' --include='*.txt' --include='*.md' . | xargs sed -i 's/2026/2027/'",
  'eval "sort sign.txt > letters/Ann.txt"; sed -i s/sign.txt/note.txt letters/Ann.txt',
  'source .env; cat sign.txt >> letters/Ann.txt; cat letters/Ann.txt',
  'cat sign.txt letters/Ben.txt; sed -i "s/2026/$(make year)/" letters/Ann.txt',
  'cp sign.txt letters/Ann.txt && sed -i "s/Ida/$(make name)/" letters/Ann.txt',
  'sed "s/2026/$(make year)/" letters/Ann.txt > new.txt && mv new.txt letters/Ann.txt',
  'sed -i "s/2026/$(make year)/" letters/Ann.txt 2>> errors.txt',
])('an edit of the letter is what its agent has decided on: `%s`', (line) => {
  const folder = tempFolder();
  writeTree(folder, { 'letters/Ann.txt': '2026', 'letters/Ben.txt': '', 'sign.txt': 'Ida' });
  const turn = createTurnSteps();
  const end = (id: string, name: string, input: object, word: StepWord) =>
    madeGoodBy(turn, id, { name, args: JSON.stringify(input), target: folder, word }, '{}').madeGood;
  const args = { executable: 'bash', argv: ['-c', line], cwd: folder };
  expect(end('a', 'varnolt_command', args, 'HELD_BY_DOOR')).toBeUndefined();
  turn.refusedEdits.noteAnswer('2');
  writeFileSync(join(folder, 'letters/Ann.txt'), 'Changed by a service.');
  // A call that changed no file decides nothing, though the letter differs by now. That state
  // becomes the one to compare with, so the service's text isn't put down to a later edit.
  expect(end('b', 'Read', {}, 'SUCCEEDED')).toBeUndefined();
  writeFileSync(join(folder, 'letters/Ann.txt'), '2027, yours');
  const edited = { path: join(folder, 'letters/Ann.txt') };
  expect(end('c', 'varnolt_file_edit', edited, 'SUCCEEDED')).toEqual(['a']);
});

// Here an edit of `page.html` leaves something undone, such as a push, a test run or another file.
// `next` is the call that does it: a shell line as a string, or a file tool's input as an object.
test.each([
  ['rm page.html', 'varnolt_file_move', {}],
  ['git mv page.html visit.html', 'varnolt_file_move', {}],
  ['sed -i "s/1/$(make year)/" page.html && git push', 'varnolt_command', 'git push'],
  ['sed -i "s/1/$(make year)/" page.html; npm test', 'varnolt_command', 'npm test'],
  ['sed -i "s/1/$(make year)/" page.html; make deploy', 'varnolt_command', 'make deploy'],
  ['source bin/activate; python3 page.py page.html', 'varnolt_command', 'bin/python page.py page.html'],
  ['scp page.html me@host:/www', 'varnolt_command', 'scp page.html me@host:/www'],
  ['mail -s Hi ann@b.example < page.html', 'varnolt_command', 'mail -s Hi ann@b.example < page.html'],
  ['tar czf /mnt/site.tgz .', 'varnolt_command', 'tar czf /mnt/site.tgz .'],
  ['cp -r /mnt/photos .', 'varnolt_command', 'cp -r /mnt/photos .'],
  ['git restore .', 'varnolt_command', 'git restore .'],
  ['sqlite3 shop.db < "page.html"', 'varnolt_command', 'sqlite3 shop.db < "page.html"'],
  ['sed "s/1/$(make year)/" page.html > next.html', 'varnolt_command', 'cat page.html > next.html'],
  ['sed -i "s/1/$(make year)/" page.html; chmod +x page.html', 'varnolt_command', 'chmod +x page.html'],
])('an edit of its file does not do the work of `%s`', (line, name, next) => {
  const folder = tempFolder();
  const page = join(folder, 'page.html');
  writeFileSync(page, '1');
  const turn = createTurnSteps();
  const end = (id: string, tool: string, input: object | string, word: StepWord) => {
    const args = typeof input === 'string' ? { executable: 'bash', argv: ['-c', input], cwd: folder } : input;
    const answer = JSON.stringify({ value: { appliedFiles: word === 'SUCCEEDED' ? 1 : 0 } });
    return madeGoodBy(turn, id, { name: tool, args: JSON.stringify(args), target: folder, word }, answer)
      .madeGood;
  };
  end('a', 'varnolt_command', line, 'HELD_BY_DOOR');
  turn.refusedEdits.noteAnswer('2');
  writeFileSync(page, 'Edited by a tool.');
  expect(end('b', 'varnolt_file_edit', { path: page }, 'SUCCEEDED')).toBeUndefined();
  // For the move rows it is enough that `page.html` is gone, even with `git mv`, as `visit.html`
  // is never made here. In the other rows `next.html` is the change that comes with the call,
  // though only the row with `> next.html` names it.
  if (name === 'varnolt_file_move') rmSync(page);
  else writeFileSync(join(folder, 'next.html'), '1');
  expect(end('c', name, next, 'SUCCEEDED')).toEqual(['a']);
});
