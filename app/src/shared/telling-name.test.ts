import { expect, test } from 'vitest';
import { tellingName } from './telling-name.ts';

test.each([
  ['/home/ann/shop/modules/fares/src/index.test.ts', 'fares/src/index.test.ts'],
  ['modules/fares/src/fares.ts', 'fares.ts'],
  ['./src/index.ts', 'src/index.ts'],
  ['/index.html', 'index.html'],
  [undefined, ''],
])('%s is told as "%s"', (path, name) => {
  expect(tellingName(path)).toBe(name);
});
