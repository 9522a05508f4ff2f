import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempFolder } from '../../../test/temp-folder.ts';
import { removeShown, showTemporary, wasShown } from './shown-temp.ts';

test('only a plain file in the own /tmp of the commands is shown, wherever a link there leads', () => {
  const folder = tempFolder();
  const tmp = join(folder, 'tmp');
  mkdirSync(join(tmp, 'sub'), { recursive: true });
  mkdirSync(join(folder, 'keys'));
  writeFileSync(join(folder, 'keys/id'), 'key');
  writeFileSync(join(tmp, 'out.txt'), 'log');
  writeFileSync(join(tmp, 'sub/a.txt'), 'deep');
  writeFileSync(join(tmp, 'huge'), '');
  truncateSync(join(tmp, 'huge'), 2 ** 40);
  symlinkSync(join(folder, 'keys/id'), join(tmp, 'link'));
  symlinkSync('../keys/id', join(tmp, 'near'));
  symlinkSync(join(folder, 'keys'), join(tmp, 'folder'));
  execFileSync('mkfifo', [join(tmp, 'pipe')]);
  // The person's own file, which no command of the turn has seen.
  const own = `/tmp/${folder.replaceAll('/', '-')}`;
  writeFileSync(own, 'own');
  onTestFinished(() => {
    execFileSync('rm', [own]);
    removeShown('chat');
  });

  const shown = (path: string) => {
    const copy = showTemporary('chat', tmp, path);
    return copy && readFileSync(copy, 'utf8');
  };
  const cases = {
    '/tmp/out.txt': 'log',
    '/tmp/sub/../sub/a.txt': 'deep',
    '/tmp/link': undefined,
    '/tmp/near': undefined,
    '/tmp/folder/id': undefined,
    '/tmp/../keys/id': undefined,
    '/tmp/sub/../../keys/id': undefined,
    '/tmp/sub': undefined,
    '/tmp': undefined,
    '/tmp/pipe': undefined,
    '/tmp/huge': undefined,
    'out.txt': undefined,
    [own]: undefined,
  };
  expect(Object.keys(cases).map((path) => [path, shown(path)])).toEqual(Object.entries(cases));

  // A copy is what was there when it was asked for.
  const copy = showTemporary('chat', tmp, '/tmp/out.txt') ?? '';
  execFileSync('ln', ['-sf', join(folder, 'keys/id'), join(tmp, 'out.txt')]);
  expect([readFileSync(copy, 'utf8'), shown('/tmp/out.txt')]).toEqual(['log', undefined]);
  expect([wasShown('chat', '/tmp/out.txt'), wasShown('other', '/tmp/out.txt')]).toEqual([true, false]);
  removeShown('chat');
  expect(existsSync(copy)).toBe(false);
});
