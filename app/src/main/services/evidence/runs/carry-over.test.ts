import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { carryOver } from './carry-over.ts';

test('a long table that the person saves while the one of the script is looked through stays theirs', async () => {
  const rows = 'a;b\n'.repeat(600_000);
  const [project, folder] = [tempFolder(), tempFolder()];
  const theirs = join(project, 'a.csv');
  writeFileSync(theirs, rows);
  writeFileSync(join(folder, 'a.csv'), `${rows}c;d\n`);
  const none = { deleted: [], remoded: [], special: [], dropped: [], emptyFolders: [] };
  let looks = 0;
  const found = await carryOver({
    ...{ ...none, project, folder, files: ['a.csv'] },
    alive() {
      looks += 1;
      if (looks === 2) writeFileSync(theirs, 'theirs');
    },
    isOvertaken: async () => readFileSync(theirs, 'utf8') === 'theirs',
  });
  expect(found).toMatchObject({ code: 'TASK_WORKCOPY_SOURCE_CHANGED', files: ['a.csv'] });
});
