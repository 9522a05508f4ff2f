import { execFileSync } from 'node:child_process';
import { chmodSync, renameSync, rmSync, symlinkSync, truncateSync } from 'node:fs';
import { expect, test } from 'vitest';
import {
  consumers,
  duplicateFacts,
  duplicateNames,
  namesakes,
  recordFor,
  relOfPath,
  rootOf,
  type ScanLook,
  titleTwins,
  walked,
} from './project-snapshot.ts';
import { enable, enabledProject, longFunction } from './testing/enabled-project.ts';
import { projectFolder, writeTree } from './testing/project-folder.ts';

const found = ({ state, paths }: ScanLook) => (state === 'SCANNED' ? paths.map(relOfPath).sort() : state);
const PROSE = [1, 2, 3, 4, 5].map((n) => `This is sentence number ${n} of a long story`).join('\n');

test('namesakes and title twins are found across the project, but not across its rooms', () => {
  const { root, at } = enabledProject({
    '.gitignore': 'hidden/',
    ...Object.fromEntries(
      [
        'a/b/Readme.md',
        'c/README.md',
        'archive/readme.md',
        'hidden/readme.md',
        'node_modules/p/readme.md',
        'inner/readme.md',
        'Студия/one/readme.md',
        'Студия/two/readme.md',
      ].map((name) => [name, '# Plan']),
    ),
    'plan.txt': 'Plan',
  });
  enable(root, at('inner'));
  expect(found(namesakes(at('a/b/readme.md')))).toEqual(['archive/readme.md', 'c/README.md']);
  expect(found(titleTwins(at('c/README.md'), 'PLAN'))).toEqual(['a/b/Readme.md', 'archive/readme.md']);
  expect(found(namesakes(at('Студия/one/css/readme.md')))).toEqual(['Студия/one/readme.md']);
  expect([found(namesakes('/nowhere/a.md')), rootOf('/nowhere'), rootOf(at('inner/x'))]).toEqual([
    'SCAN_FAILED',
    null,
    at('inner'),
  ]);
});

test('neither installed libraries of Python nor what git is told to ignore are searched', () => {
  const { at, write } = enabledProject({ 'venv/lib/python3.12/site-packages/sum.py': '', 'old/sum.py': '' });
  expect(found(namesakes(at('sum.py')))).toEqual(['old/sum.py']);
  write({ '.gitignore': 'old/' });
  expect(found(namesakes(at('sum.py')))).toEqual([]);
});

test('letters with one letterhead are no twins, while a second one beside the first is', () => {
  const letters = (...names: string[]) =>
    enabledProject(Object.fromEntries(names.map((name) => [name, '**Quince & Leaf**\n\nDear Ms Albers'])));
  const twins = ({ at }: ReturnType<typeof letters>) =>
    found(titleTwins(at('letters/new.md'), '**Quince & Leaf**\n\nDear Mr Roth'));
  expect(twins(letters('letters/a.md'))).toEqual(['letters/a.md']);
  expect(twins(letters('letters/a.md', 'letters/b.md'))).toEqual([]);
});

test('the report of a week is no twin of the same week in another year', () => {
  const { at } = enabledProject({ 'reports/2026/week_27.md': '# Week 27', 'plans/week.md': '# Week 27' });
  expect(found(titleTwins(at('reports/2025/week_27.md'), '# Week 27'))).toEqual(['plans/week.md']);
});

test('a test named like the code that it tests is no second one of it', () => {
  const { at } = enabledProject({ 'src/pages.rs': '', 'tests/old/pages.rs': '' });
  const names = ['tests/pages.rs', '__tests__/pages.rs', 'src/new/pages.rs'];
  expect(names.map((name) => found(namesakes(at(name))))).toEqual([
    ['tests/old/pages.rs'],
    ['tests/old/pages.rs'],
    ['src/pages.rs'],
  ]);
});

test('a file at the same place of another package is no second one of it', () => {
  const { at } = enabledProject({
    'package.json': '{}',
    'README.md': '',
    'sites/booking/package.json': '{}',
    'sites/booking/src/app.test.tsx': '',
    'sites/staff/package.json': '{}',
    'loose/src/app.test.tsx': '',
  });
  const names = [
    'sites/staff/README.md',
    'sites/staff/docs/README.md',
    'sites/staff/src/app.test.tsx',
    'sites/staff/src/pages/app.test.tsx',
    'src/app.test.tsx',
    'sites/new/src/app.test.tsx',
    'sites/new/package.json',
  ];
  expect(names.map((name) => found(namesakes(at(name))))).toEqual([
    [],
    ['README.md'],
    ['loose/src/app.test.tsx'],
    ['loose/src/app.test.tsx', 'sites/booking/src/app.test.tsx'],
    ['loose/src/app.test.tsx', 'sites/booking/src/app.test.tsx'],
    ['loose/src/app.test.tsx'],
    [],
  ]);
});

test('consumers follow edits, moves and deletions', async () => {
  const { at, write, changed } = enabledProject({
    'lib/index.ts': 'export const a = 1;',
    'src/one.ts': "import { a } from '../lib/index.js';",
    'src/two.cjs': "require('../lib');",
    'made.js': "// @generated\nimport './lib';",
  });
  const users = () => found(consumers(at('lib/index.ts')));
  await walked();
  expect(users()).toEqual(['src/one.ts', 'src/two.cjs']);
  write({ 'src/one.ts': '', 'new/deep/three.ts': "export * from '../../lib';" });
  expect(users()).toEqual(['new/deep/three.ts', 'src/two.cjs']);
  renameSync(at('src'), at('moved'));
  rmSync(at('new'), { recursive: true });
  changed('src', 'moved', 'new/deep/three.ts', 'new');
  expect(users()).toEqual(['moved/two.cjs']);
  for (const name of ['lib', 'moved', 'made.js']) rmSync(at(name), { recursive: true });
  changed('lib', 'moved', 'made.js');
  const { files, names, imports, exported, contentBytes } = recordFor(at('x')) ?? {};
  expect([files?.size, names?.size, imports?.size, exported?.size, contentBytes]).toEqual([0, 0, 0, 0, 0]);
});

test('who imports a file by its package or by an alias is a consumer, too', async () => {
  const { at } = enabledProject({
    'packages/cart/package.json': '{ "name": "@shop/cart", "main": "dist/index.js" }',
    'packages/cart/src/index.ts': '',
    'packages/cart/src/price.ts': '',
    'packages/cart/src/react.ts': '',
    'apps/site/package.json': '{ "name": "site" }',
    'apps/site/app/page.tsx': "import '@shop/cart'; import '@/lib/price'; import 'react';",
    'apps/site/lib/price.ts': "import '@shop/cart/price';",
    'apps/admin/package.json': '{ "name": "admin" }',
    'apps/admin/src/main.ts': "import '@/lib/price'; import 'admin/menu';",
  });
  await walked();
  const users = (name: string) => found(consumers(at(name)));
  expect(users('packages/cart/src/index.ts')).toEqual(['apps/site/app/page.tsx']);
  expect(users('packages/cart/src/price.ts')).toEqual(['apps/site/lib/price.ts']);
  expect(users('packages/cart/src/react.ts')).toEqual([]);
  expect(users('apps/site/lib/price.ts')).toEqual(['apps/site/app/page.tsx']);
});

test('links to folders, a pipe, one endless line and a vanished folder end in an answer', async () => {
  const { root, at, changed } = enabledProject({
    'min.js': `x=[${'1,'.repeat(400_000)}]`,
    'gone/a.md': '',
    'big/a.md': 'x'.repeat(2 ** 21),
  });
  execFileSync('mkfifo', [at('a.md')]);
  const walk = walked();
  await new Promise(setImmediate);
  rmSync(at('gone'), { recursive: true });
  await walk;
  symlinkSync(root, at('loop'));
  symlinkSync(projectFolder({ 'a.md': '' }), at('foreign'));
  changed('loop', 'foreign/a.md');
  expect([found(namesakes(at('x/a.md'))), found(titleTwins(at('b.md'), 'x'))]).toEqual([['big/a.md'], []]);
});

test('nobody is asked for more files than a word names, and it names only those that the plan does not', () => {
  const pages = Array.from({ length: 9 }, (_, at) => [`${at}/page.ts`, "import '../types';"]);
  const { at } = enabledProject({ 'types.ts': '', ...Object.fromEntries(pages) });
  expect(namesakes(at('new/page.ts'))).toEqual({
    state: 'SCAN_LIMIT',
    paths: [],
    oneOfMany: at('0/page.ts'),
  });
  const few = namesakes(at('0/page.ts'));
  expect(few.paths).toHaveLength(8);
  const searchReceipt = { paths: few.paths.slice(2), names: [] };
  const owed = duplicateNames(at('0/page.ts'), { namesakes: few, searchReceipt });
  expect(owed?.candidates).toEqual(['1/page.ts', '2/page.ts']);
});

test('a ceiling holds until the project is walked anew', () => {
  const deep = (levels: number) => `${'d/'.repeat(levels)}a.md`;
  const { root, at, write, changed } = enabledProject({ [deep(16)]: '' });
  expect(found(namesakes(at('a.md')))).toEqual([deep(16)]);
  write({ [deep(17)]: '' });
  expect(found(namesakes(at('a.md')))).toBe('SCAN_LIMIT');
  rmSync(at('d'), { recursive: true });
  changed('d');
  expect(found(namesakes(at('a.md')))).toBe('SCAN_LIMIT');
  // A file without blocks is one whose bytes lie in a cloud.
  writeTree(root, { 'cloud.md': '' });
  truncateSync(at('cloud.md'), 100_000);
  changed('');
  expect([found(namesakes(at('a.md'))), duplicateFacts(at('a.md'), null, '')?.state]).toEqual([
    [],
    'SCAN_LIMIT',
  ]);
});

test('a folder that cannot be listed fails every search until it can, but for those of a whole disk', () => {
  const { root, at } = enabledProject({
    'closed/a.md': '',
    'lost+found/a.md': '',
    '.Trash-1000/a.md': '',
  });
  chmodSync(root, 0o755);
  for (const folder of ['closed', 'lost+found', '.Trash-1000']) chmodSync(at(folder), 0);
  // Nothing is closed to root.
  const user = process.geteuid?.() ?? 0;
  process.seteuid?.(user || 'nobody');
  const { state } = namesakes(at('a.md'));
  const named = duplicateNames(at('a.ts'), {});
  process.seteuid?.(user);
  expect([state, named?.unlisted]).toEqual(['SCAN_FAILED', ['closed']]);
  chmodSync(at('closed'), 0o700);
  expect(found(namesakes(at('a.md')))).toEqual(['closed/a.md']);
});

test('a change is told only what it newly brings', () => {
  const { at } = enabledProject({
    'a.js': `\n\n${longFunction('fill')}`,
    'page.js': 'function shared() {}',
    'index.js': "export { sent } from './b.js';",
  });
  const copy = longFunction('load');
  expect(duplicateFacts(at('b.js'), null, copy)).toMatchObject({
    symbols: [],
    secondDefinitions: [{ kind: 'BODY', name: 'load', line: 1, path: at('a.js'), otherLine: 3 }],
    overlaps: [],
  });
  const nothing = { state: 'SCANNED', symbols: [], secondDefinitions: [] };
  expect(duplicateFacts(at('b.js'), copy, copy.replace('{\n', '{\n// why\n'))).toMatchObject(nothing);
  expect(duplicateFacts(at('b.js'), longFunction('fill', 'old'), longFunction('fill'))).toMatchObject(
    nothing,
  );
  expect(duplicateFacts(at('b.js'), null, 'export const fill = 1, shared = 2;')?.symbols).toEqual([
    at('a.js'),
  ]);
  expect(duplicateFacts(at('b.js'), null, 'var fill, shared;')?.symbols).toEqual([at('page.js')]);
  expect(duplicateFacts(at('b.js'), null, 'export const sent = 1;')?.symbols).toEqual([]);
  const states = ['b.png', 'dist/b.js', 'archive/b.js', 'Студия/one/b.md'].map(
    (name) => duplicateFacts(at(name), null, copy)?.state,
  );
  expect(new Set(states)).toEqual(new Set(['NOT_APPLICABLE']));
  expect([duplicateFacts(at('b.js'), null, null), duplicateFacts('/nowhere/b.js', null, '')?.state]).toEqual([
    null,
    'SCAN_FAILED',
  ]);
});

test('old twins that are renamed one after the other are no new ones, copied lines are', () => {
  const setUp = (name: string) =>
    [1, 2, 3, 4, 5, 6, 7, 8].map((n) => `${name}.add(${n}, ${name});\n`).join('');
  const { at } = enabledProject({ 'a.js': setUp('portCall') });
  const overlaps = (before: string) => duplicateFacts(at('b.js'), before, setUp('portCall'))?.overlaps.length;
  expect([setUp('callRef'), 'other();\n'].map(overlaps)).toEqual([0, 1]);
});

test('two tests may have the same example, but not the same helper', () => {
  const customer = `const customer = {\n${[1, 2, 3, 4, 5, 6, 7, 8].map((n) => `line${n}: 'Main Street ${n}',\n`).join('')}};\n`;
  const { at } = enabledProject({
    'orders/a.test.ts': customer + longFunction('help'),
    'orders/a.ts': customer,
  });
  const found = (name: string, text: string) => {
    const { secondDefinitions = [], overlaps = [] } = duplicateFacts(at(name), null, text) ?? {};
    return [...secondDefinitions, ...overlaps].map(({ path }) => relOfPath(path));
  };
  expect(found('mails/b.test.ts', customer)).toEqual([]);
  expect(found('mails/b.ts', customer)).toEqual(['orders/a.ts']);
  expect(found('mails/b.test.ts', longFunction('help'))).toEqual(['orders/a.test.ts']);
});

test('a script in an old encoding holds up no new one, since no agent can prove to have read it', () => {
  const script = `${longFunction('sum')}// Kühnast\n`;
  const { at } = enabledProject({ 'sum.js': Buffer.from(script, 'latin1') });
  expect(duplicateFacts(at('new.js'), null, script)).toMatchObject({ secondDefinitions: [], overlaps: [] });
});

test('a rule number defined twice is proven, shared prose is a candidate, and the word names both', () => {
  const { at } = enabledProject({
    'rules.md': '\nR1: one',
    'archive/old.md': 'R2: two',
    'story.md': `Title\n${PROSE}`,
  });
  const duplicates = duplicateFacts(at('docs/plan-b.md'), null, `R1: again\nR2: new\n${PROSE}`);
  const siblings = {
    state: 'SCANNED',
    names: ['zoo.md', 'art.md', 'plan-a.md', 'plain.md', 'plan-b copy.txt', 'yak.md'],
  };
  expect(duplicateNames(at('docs/plan-b.md'), { duplicates, siblings, targetName: 'plan-b.md' })).toEqual({
    candidates: ['story.md', 'docs/plan-b copy.txt'],
    definitions: [{ kind: 'RULE', name: 'R1', line: 1, path: 'rules.md', otherLine: 2 }],
    overlaps: [{ line: 3, endLine: 7, path: 'story.md', otherLine: 2 }],
    opinions: [],
  });
  expect(duplicateFacts(at('letters/february.txt'), null, PROSE)?.overlaps).toEqual([]);
});

test('lines that many files share are shown by one of them, beside every other copy', () => {
  const setUp = PROSE.replaceAll('sentence', 'set-up line');
  const { at } = enabledProject({
    ...Object.fromEntries(Array.from({ length: 9 }, (_, n) => [`tests/${n}.md`, `Test ${n}\n${setUp}`])),
    'story.md': PROSE,
  });
  const paths = (text: string) =>
    duplicateFacts(at('new.md'), null, text)?.overlaps.map(({ path }) => relOfPath(path));
  expect(paths(`${setUp}\n${PROSE}`)).toEqual([expect.stringMatching(/^tests/), 'story.md']);
});
