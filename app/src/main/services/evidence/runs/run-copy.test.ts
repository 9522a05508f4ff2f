/*
 * Runs prepareRunCopy against real temporary projects. Most tests build a project, take a copy
 * through copyOf, alter the copy as a command would or the project as the person would, and then
 * check what collect answers: either the changes to carry over, with new folders and dropped
 * output, or one code with the files concerned. The order matters, because the baseline is taken
 * while copying: what changes in the project before copyOf belongs to it, and what changes
 * afterwards counts as the person's own work. The last test drives the sweep of leftover folders
 * on its own.
 */
import {
  chmodSync,
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  truncateSync,
  utimesSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { orElse } from '../../../core/attempt.ts';
import { gitProject, projectFolder, writeTree } from '../project/testing/project-folder.ts';
import { prepareRunCopy, sweepStaleCopies } from './native-run-check.ts';

const TREE = {
  '.gitignore': 'out/\n',
  'src/a.js': 'one\n',
  'b.md': 'text\n',
  '.env': 'A=1\n',
  'out/old.js': '',
};

async function copyOf(root: string) {
  const run = await prepareRunCopy(root, () => undefined, new Set(['.env']));
  // Registered before any assertion can fail, so a broken test still removes its folder. A test
  // may also call dispose itself, since removing a missing folder is no error.
  onTestFinished(run.dispose);
  return run;
}

test('edits and new files come back as texts, ignored output is counted, and the project stays as it was', async () => {
  const root = gitProject(TREE);
  const { copy, collect, dispose } = await copyOf(root);
  // `.env` is in the hidden set and `out/` is ignored by git, so neither is cloned.
  expect(readdirSync(copy).sort()).toEqual(['.gitignore', 'b.md', 'src']);
  writeTree(copy, { 'src/a.js': 'two\n', 'x/y/z/новый.md': 'new\n', 'out/отчёт.txt': 'coverage' });
  // New times alter the signature of b.md but not its bytes, so it must not come back as a change.
  utimesSync(join(copy, 'b.md'), 1, 1);
  chmodSync(join(copy, 'x/y'), 0o750);
  const found = await collect();
  expect(found).toMatchObject({
    changes: expect.arrayContaining([
      { relative: 'src/a.js', operation: 'edit_file', beforeRevision: sha256Hex('one\n'), content: 'two\n' },
      expect.objectContaining({ relative: 'x/y/z/новый.md', operation: 'create_file', content: 'new\n' }),
    ]),
    directories: [{ relative: 'x' }, { relative: 'x/y', mode: 0o750 }, { relative: 'x/y/z' }],
    dropped: ['out/'],
  });
  // arrayContaining tolerates extra entries; only the count shows that b.md was not reported.
  expect(found).toHaveProperty('changes.length', 2);
  expect(readFileSync(join(root, 'src/a.js'), 'utf8')).toBe('one\n');
  await dispose();
  expect(existsSync(dirname(copy))).toBe(false);
});

/** Both the command and the person write the file. */
function save(root: string, copy: string, name: string): void {
  // In b.md the person's text is as long as the old one, five bytes, so size alone can't reveal
  // the save.
  writeTree(copy, { [name]: 'command\n' });
  writeTree(root, { [name]: 'mine\n' });
}

test('what the person saved meanwhile is no concern of a command that left it alone', async () => {
  const root = gitProject(TREE);
  const { copy, collect } = await copyOf(root);
  writeTree(root, { 'b.md': 'mine\n', 'new.md': '' });
  writeTree(copy, { 'src/a.js': 'two\n', '.env': 'KEY=\n' });
  // toMatchObject compares array lengths too, so b.md and new.md are proven absent.
  expect(await collect()).toMatchObject({ changes: [{ relative: 'src/a.js' }], dropped: ['.env'] });
});

// Each row gives a title, the end of the expected code and the act, which takes the copy first and
// the project second.
test.each<[string, string, (copy: string, root: string) => void]>([
  ['a deletion', 'DELETE_UNSUPPORTED', (copy) => rmSync(join(copy, 'b.md'))],
  ['new permission bits', 'MODE_CHANGE', (copy) => chmodSync(join(copy, 'b.md'), 0o755)],
  ['a link', 'UNSUPPORTED_CHANGE', (copy) => symlinkSync('b.md', join(copy, 'c.md'))],
  ['bytes that are no text', 'UNSUPPORTED_CHANGE', (copy) => writeTree(copy, { 'b.md': Buffer.from([255]) })],
  ['a key in a text', 'UNSUPPORTED_CHANGE', (copy) => writeTree(copy, { 'c.md': `ghp_${'a1B2'.repeat(9)}` })],
  ['a save of the person', 'SOURCE_CHANGED', (copy, root) => save(root, copy, 'b.md')],
  ['a new file of the person', 'SOURCE_CHANGED', (copy, root) => save(root, copy, 'c.md')],
])('after %s nothing is carried over', async (_, code, act) => {
  const root = gitProject(TREE);
  const { copy, collect } = await copyOf(root);
  act(copy, root);
  expect(await collect()).toMatchObject({ code: `TASK_WORKCOPY_${code}`, files: [expect.any(String)] });
});

test('build output stays out, also where no ignore rule names it', async () => {
  const { copy, collect } = await copyOf(projectFolder({ 'app/pom.xml': '', 'a.md': '' }));
  // `app/target` lies beside a pom.xml and `cache` holds a CACHEDIR.TAG, so both are dropped; the
  // top `target` has neither, so its b.md is carried over.
  writeTree(copy, { 'app/target/a.class': '', 'cache/CACHEDIR.TAG': '', 'cache/x': '', 'target/b.md': '' });
  expect(await collect()).toMatchObject({
    changes: [{ relative: 'target/b.md' }],
    dropped: ['cache/', 'app/target/'],
  });
});

test('libraries are linked, caches left out, and a package of the project leads into the copy', async () => {
  const root = projectFolder({
    'own/i.js': '',
    'node_modules/@s/p/i.js': '',
    'node_modules/.vite-temp/c': '',
  });
  symlinkSync('../own', join(root, 'node_modules/own'));
  const { copy, libraryRoots } = await copyOf(root);
  expect(libraryRoots).toEqual([join(root, 'node_modules')]);
  expect(readdirSync(join(copy, 'node_modules')).sort()).toEqual(['@s', 'own']);
  expect(readlinkSync(join(copy, 'node_modules/@s/p'))).toBe(join(root, 'node_modules/@s/p'));
  // A link to the project's own folder would let the command bypass its copy.
  expect(readlinkSync(join(copy, 'node_modules/own'))).toBe(join(copy, 'own'));
});

test('a tracked folder that has become a link brings nothing foreign into the copy', async () => {
  const root = gitProject(TREE);
  rmSync(join(root, 'src'), { recursive: true });
  // Git still lists src/a.js here, though its folder now leads outside the project.
  symlinkSync(projectFolder({ 'a.js': 'foreign' }), join(root, 'src'));
  const { copy, collect } = await copyOf(root);
  expect(existsSync(join(copy, 'src'))).toBe(false);
  expect(await collect()).toMatchObject({ changes: [], directories: [], goneFolders: [], dropped: [] });
});

test('a copy that is too large or is stopped leaves nothing behind', async () => {
  const root = projectFolder({ 'a.bin': '', 'b.md': '' });
  // Thrown at the first file, when the private folder already exists and has to be cleaned up.
  const stop = () => {
    throw new Error('stopped');
  };
  await expect(prepareRunCopy(root, stop, new Set())).rejects.toThrow('stopped');
  // One MiB above the 256 MiB that may be copied byte by byte.
  truncateSync(join(root, 'a.bin'), 257 * 1024 * 1024);
  // Where the disk lets files share their contents, as on a Mac, none is too large.
  const shared = () => copyFileSync(join(root, 'b.md'), join(root, 'c.md'), constants.COPYFILE_FICLONE_FORCE);
  // copyFileSync returns undefined on success and throws where sharing is impossible, which orElse
  // turns into false.
  if (orElse(() => shared() === undefined, false)) await copyOf(root);
  else await expect(copyOf(root)).rejects.toMatchObject({ code: 'TASK_WORKCOPY_LIMIT' });
  expect(readdirSync(tmpdir()).filter((name) => name.includes(`run-copy-${process.pid}-`))).toEqual([]);
});

test('the sweep takes only the folders of ended processes, and those with whatever a command has closed in them', () => {
  const dir = projectFolder({ 'varnolt-secrets-8-abcdef/closed/a': '' });
  // Without permission bits its owner can't list this folder, so the sweep has to cope with that
  // to remove it.
  chmodSync(join(dir, 'varnolt-secrets-8-abcdef/closed'), 0);
  // They stay for different reasons: process 7 is reported alive, the second is our own, and the
  // third carries no process id.
  const stay = [
    'varnolt-run-copy-7-abcdef',
    `varnolt-run-copy-${process.pid}-abcdef`,
    'varnolt-run-copy-abcdef',
  ];
  for (const name of stay) mkdirSync(join(dir, name));
  expect(sweepStaleCopies({ dirs: [dir], isAlive: (pid) => pid === 7 })).toBe(1);
  expect(readdirSync(dir).sort()).toEqual(stay.sort());
});
