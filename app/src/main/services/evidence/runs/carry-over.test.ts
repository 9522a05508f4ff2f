import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { odfWith } from '../../files/testing/documents.ts';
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

test('a workbook with macros comes back where they are as they were, and else says what is wrong with them', async () => {
  const [project, folder] = [tempFolder(), tempFolder()];
  const write = async (place: string, hours: string, macros: Record<string, string>) =>
    writeFileSync(
      join(place, 'wages.xlsm'),
      await odfWith({ 'xl/sheet1.xml': `<a>${hours}</a>`, ...macros }),
    );
  const macros = { 'xl/vbaProject.bin': 'Sub Save()' };
  const none = { deleted: [], remoded: [], special: [], dropped: [], emptyFolders: [] };
  const carried = () =>
    carryOver({
      ...{ ...none, project, folder, files: ['wages.xlsm'] },
      alive() {},
      isOvertaken: async () => false,
    });
  await write(project, '8', macros);
  await write(folder, '9', macros);
  expect(await carried()).toMatchObject({ changes: [{ relative: 'wages.xlsm', operation: 'edit_file' }] });
  await write(folder, '9', {});
  expect(await carried()).toMatchObject({ files: [expect.stringContaining('wages.xlsm (has lost macros')] });
});
