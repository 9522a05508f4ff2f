import { linkSync, mkdirSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { isWithin, multiNamed, pathResolved, resolveSafe, SAFE_ARG, toAbsolute } from './real-path.ts';

let dir: string;
beforeAll(() => {
  dir = tempFolder();
  mkdirSync(join(dir, 'project', 'sub'), { recursive: true });
  mkdirSync(join(dir, 'outside', 'deep'), { recursive: true });
  writeFileSync(join(dir, 'project', 'file'), '');
  const link = (name: string, target: string) => symlinkSync(target, join(dir, 'project', name));
  link('link', join(dir, 'outside', 'deep'));
  link('dangling', join(dir, 'outside', 'new'));
  link('relative', '../outside/new');
  link('loop', 'loop');
  link('chain0', 'nothing');
  for (let hop = 1; hop <= 33; hop += 1) link(`chain${hop}`, `chain${hop - 1}`);
});

test.each([
  ['project/sub/../file', 'project/file'],
  ['project/link/../secret', 'outside/secret'],
  ['project/none/../link/x', 'outside/deep/x'],
  ['project/none/../link/../secret', 'outside/secret'],
  ['project/none/./../sub/../link/../secret', 'outside/secret'],
  ['project/new', 'project/new'],
  ['project/a/b/new', 'project/a/b/new'],
  ['project/dangling', 'outside/new'],
  ['project/dangling/more', 'outside/new/more'],
  ['project/relative', 'outside/new'],
  ['project/chain31', 'project/nothing'],
])('%s opens %s', (path, real) => {
  expect(relative(dir, resolveSafe(`${dir}/${path}`))).toBe(real);
});

test.each(['loop', 'loop/x', 'file/x', 'chain33', 'nul\0'])('%j has no honest answer', (name) => {
  const [one, other] = [resolveSafe(`${dir}/project/${name}`), resolveSafe(`${dir}/project/${name}`)];
  expect(one).not.toBe(other);
  expect(pathResolved(one)).toBe(false);
  expect(isWithin(one, '/')).toBe(false);
  expect(isWithin(one, one)).toBe(false);
});

test('relative paths start at the base, and ".." is left alone', () => {
  expect(resolveSafe('')).toBe(realpathSync(process.cwd()));
  expect(toAbsolute('link/../x', dir)).toBe(`${dir}/link/../x`);
  expect(toAbsolute('x', 'no/base')).toBe(`${process.cwd()}/x`);
});

test('a folder holds itself and what is below it, not its namesakes', () => {
  const inside = ['/a', '/a/b', '/a/..b', '/ab', '/'].map((path) => isWithin(path, '/a'));
  expect(inside).toEqual([true, true, true, false, false]);
});

test('a second name shows', () => {
  expect(multiNamed(join(dir, 'project', 'file'))).toBe(false);
  linkSync(join(dir, 'project', 'file'), join(dir, 'outside', 'second'));
  const names = ['project/file', 'project', 'none', 'project/dangling', 'project/loop'];
  expect(names.map((name) => multiNamed(join(dir, name)))).toEqual([true, false, false, false, undefined]);
});

test('a launch argument is no flag', () => {
  const values = ['a'.repeat(64), 'gpt-5.1_x', 'a'.repeat(65), '-rf', '.x', 'a b', 'a\n', ''];
  expect(values.map((value) => SAFE_ARG.test(value))).toEqual([true, true, ...Array(6).fill(false)]);
});
