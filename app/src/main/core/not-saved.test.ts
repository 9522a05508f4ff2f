import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../test/temp-folder.ts';
import { t } from './i18n.ts';
import { whyNotSaved } from './not-saved.ts';

const of = (code: string) => whyNotSaved(Object.assign(new Error(code), { code }));

test('a full disk is told from a stick that takes no file of this size', () => {
  expect([of('ENOSPC'), of('EFBIG')]).toEqual([t('main.files.diskFull'), t('main.files.tooBigForDisk')]);
});

test.runIf(process.platform === 'linux')('a full folder for temporary files is named, not the disk', () => {
  vi.stubEnv('VARNOLT_USER_DATA', tempFolder());
  // It never has room.
  vi.stubEnv('TMPDIR', '/proc');
  expect(of('ENOSPC')).toBe(t('main.files.tempFull', { path: '/proc' }));
  vi.unstubAllEnvs();
});
