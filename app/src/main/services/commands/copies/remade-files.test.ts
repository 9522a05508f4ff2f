/*
 * Checks `remadeIn` on a project whose `.gitignore` covers everything, so being ignored can't tell
 * builds from work.
 */
import { expect, test } from 'vitest';
import { gitProject } from '../../evidence/project/testing/project-folder.ts';
import { remadeIn } from './remade-files.ts';

/**
 * `tmp/server` has no ending to go by: its four bytes must mark it as a program.
 */
const BUILT = {
  'dist/assets/main.js': '',
  'dist/index.html': '',
  'dist/manifest.json': '',
  'dist/logo.svg': '',
  'tmp/server': '\x7fELF',
  'generated/schema.ts': '',
  'log/dev.log': '',
  'app.tsbuildinfo': '',
};
/** Somebody works in these, or a script counts on what it has noted there. */
const WORK = {
  'out/report.html': '',
  'out/state.json': '',
  'dist/prices.csv': '',
  'shop.db': '',
  'config.local.js': '',
  '.vscode/tasks.json': '',
};

test('what a watcher makes anew is told from what somebody works in, though git ignores both', async () => {
  const root = gitProject({ ...BUILT, ...WORK, '.gitignore': '*\n' });
  const names = Object.keys({ ...BUILT, ...WORK });
  const remade = await remadeIn(root, root, names, 'sed -i s/1/2/ config.local.js; npm run build');
  // The comparison keeps order, so `BUILT` has to come first in `names`.
  expect([...remade]).toEqual(Object.keys(BUILT));
  // The same files under a line without a build: none counts as remade.
  expect([...(await remadeIn(root, root, names, 'sed -i s/1/2/ config.local.js'))]).toEqual([]);
});
