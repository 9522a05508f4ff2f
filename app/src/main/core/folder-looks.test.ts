import { expect, test } from 'vitest';
import { tempFolder } from '../../../test/temp-folder.ts';
import { lookAtFolder } from './folder-looks.ts';

test('a workspace that was busy for seconds still sees its folders', async () => {
  const folder = tempFolder();
  const seen = lookAtFolder(folder);
  const until = Date.now() + 3500;
  while (Date.now() < until);
  expect(await seen).toBe(folder);
});
