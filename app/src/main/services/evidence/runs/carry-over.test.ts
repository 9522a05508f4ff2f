/*
 * Runs carryOver on real temporary folders, one as the project and one as what a command wrote,
 * and checks the changes or the obstacle it answers. carryOver only collects and writes nothing to
 * the project, so several cases can share one pair of folders.
 */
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
      // The loop over the files makes the first call, before it asks isOvertaken. The second comes
      // while the 2,400,004 bytes are looked through, so only the check after that can notice the
      // save.
      looks += 1;
      if (looks === 2) writeFileSync(theirs, 'theirs');
    },
    isOvertaken: async () => readFileSync(theirs, 'utf8') === 'theirs',
  });
  expect(found).toMatchObject({ code: 'TASK_WORKCOPY_SOURCE_CHANGED', files: ['a.csv'] });
});

test('a workbook brings only macros that lie in the project, as a new one does that is made from another', async () => {
  const [project, folder] = [tempFolder(), tempFolder()];
  // The project's workbook says 8 and the command's 9: with the same bytes carryOver would find no
  // change at all.
  const write = async (place: string, name: string, hours: string, parts: Record<string, string>) =>
    writeFileSync(join(place, name), await odfWith({ 'xl/sheet1.xml': `<a>${hours}</a>`, ...parts }));
  const macros = { 'xl/vbaProject.bin': 'Sub Save()' };
  const others = { 'xl/vbaProject.bin': 'Sub Shell()' };
  const none = { deleted: [], remoded: [], special: [], dropped: [], emptyFolders: [] };
  const carried = async (name: string, parts: Record<string, string>) => {
    await write(folder, name, '9', parts);
    // Only the named file is looked at, though workbooks of earlier cases still lie in the folder.
    return carryOver({
      ...{ ...none, project, folder, files: [name] },
      alive() {},
      isOvertaken: async () => false,
    });
  };
  await write(project, 'wages.xlsm', '8', macros);
  const comes = (operation: string) => ({ changes: [expect.objectContaining({ operation })] });
  const fault = (why: string) => ({ files: [expect.stringContaining(why)] });
  expect(await carried('wages.xlsm', macros)).toMatchObject(comes('edit_file'));
  expect(await carried('wages.xlsm', {})).toMatchObject(fault('wages.xlsm (has lost macros'));
  // The project has no may.xlsm, so its macros are held against those of wages.xlsm.
  expect(await carried('may.xlsm', macros)).toMatchObject(comes('create_file'));
  expect(await carried('may.xlsm', others)).toMatchObject(fault('may.xlsm (brings a macro'));
});
