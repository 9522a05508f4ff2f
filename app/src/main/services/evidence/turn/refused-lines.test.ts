import { writeFileSync } from 'node:fs';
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
  const end = (id: string, name: string, input: object, word: StepWord) =>
    madeGoodBy(turn, id, { name, args: JSON.stringify(input), target: folder, word }, '{}').madeGood;
  const run = (id: string, line: string, word: StepWord) =>
    end(id, 'varnolt_command', { executable: 'bash', argv: ['-c', line], cwd: folder }, word);
  const edit = (id: string, name: string) => {
    writeFileSync(join(folder, name), 'Edited by a tool.');
    return end(id, 'varnolt_file_edit', { path: join(folder, name) }, 'SUCCEEDED');
  };

  run(
    'a',
    'page="site/Our bees.html"; perl -pi -e "s/@1@/$(make photo)/" "$page" photos/1.jpg',
    'HELD_BY_DOOR',
  );
  run('b', 'cd site && sed -i "s/1/$(make year)/" "Our bees.html" about.html', 'HELD_BY_DOOR');
  // Sent with them: it says nothing of them.
  expect(edit('c', 'site/Our bees.html')).toBeUndefined();
  turn.refusedEdits.noteAnswer('2');
  expect(run('d', 'cat photos/1.jpg site/about.html', 'SUCCEEDED')).toBeUndefined();
  writeFileSync(join(folder, 'site/Our bees.html'), 'The photo is in.');
  const script = "python3 -c \"put('photos/1.jpg', 'site/Our bees.html')\"";
  expect(run('e', script, 'SUCCEEDED')).toEqual(['a']);
  expect(edit('f', 'site/about.html')).toEqual(['b']);
});
