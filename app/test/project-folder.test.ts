/*
 * Runs one workspace against real folders and checks two promises: only a folder picked in the
 * system's dialog can be switched on, with changes from outside then reported to the page, and a
 * save is refused when the file has changed since it was read. The tests share the workspace and
 * go in order, as the first one chooses the project that the second switches on again.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { FsChange } from '../src/shared/channels/files.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

const folder = tempFolder();
const project = join(folder, 'my project');
const other = join(folder, 'other');
let workspace: Workspace;

beforeAll(async () => {
  for (const path of [project, other, join(folder, 'tools')]) mkdirSync(path);
  // The person's answer to the system's folder dialog.
  writeFileSync(join(folder, 'tools/zenity'), `#!/bin/sh\necho '${project}'\n`, { mode: 0o755 });
  // The folder stands first in PATH, so this script is found before an installed zenity.
  const env = { PATH: `${join(folder, 'tools')}:${process.env.PATH}` };
  workspace = await startWorkspace({ home: join(folder, 'home'), data: join(folder, 'data'), env });
});
afterAll(async () => {
  await workspace.stop();
});

const switchOn = (...paths: string[]) =>
  workspace.page.evaluate((given) => window.sundrel.setProjects(given), paths);

test('a chosen folder is switched on, one that was not chosen stays off; what is made in it from outside is heard', async () => {
  const { page } = workspace;
  expect(await page.evaluate(() => window.sundrel.chooseProject())).toBe(project);
  expect(await switchOn(project)).toEqual({ ok: true, projectDir: project, extra: [] });
  // The folder that was not chosen is dropped without an error: the answer equals the one for the
  // project alone.
  expect(await switchOn(project, other)).toEqual({ ok: true, projectDir: project, extra: [] });

  const heard: FsChange[] = [];
  // The page calls this function, but it runs here, so the changes gather in the test's own array.
  await page.exposeFunction('hear', (change: FsChange) => heard.push(change));
  await page.evaluate(() =>
    window.sundrel.onFsChanged((window as unknown as { hear(change: FsChange): void }).hear),
  );
  // The folder is watched a moment after it was switched on.
  const change = () => {
    // Polling writes the file again each time, so a write made before the watch began does no
    // harm.
    writeFileSync(join(project, 'notes.txt'), 'one');
    return heard[0];
  };
  await expect.poll(change).toEqual({ root: project, dirs: [project] });
});

test('a file changed on both sides is not overwritten; read again, it can be saved', async () => {
  const file = join(project, 'plan.txt');
  writeFileSync(file, 'one');
  await switchOn(project);
  const read = () => workspace.page.evaluate((path) => window.sundrel.readFile(path), file);
  // The mark is the modification time from an earlier read, or 0 if that read gave none. A save
  // with the mark of "one" fails after the terminal's write, and passes with the mark of a fresh
  // read.
  const save = (view: object) =>
    workspace.page.evaluate(([path, mark]) => window.sundrel.writeFile(path, 'from the window', mark), [
      file,
      'mtimeMs' in view ? (view.mtimeMs as number) : 0,
    ] as const);
  const opened = await read();
  writeFileSync(file, 'from a terminal');
  expect(await save(opened)).toMatchObject({ ok: false, conflict: true });
  expect(readFileSync(file, 'utf8')).toBe('from a terminal');
  expect(await save(await read())).toMatchObject({ ok: true });
  expect(readFileSync(file, 'utf8')).toBe('from the window');
});
