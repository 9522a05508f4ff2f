/*
 * Runs the decision whether a store may keep secrets through fake stores, each with its platform
 * and expected answer.
 */
import { expect, test } from 'vitest';
import { encryptionTrusted } from './index.ts';

const store = (backend?: () => string, available = true) => ({
  // Without a backend the method is absent altogether, not merely returning nothing.
  isEncryptionAvailable: () => available,
  ...(backend && { getSelectedStorageBackend: backend }),
});
const failing = () => {
  throw new Error('no bus');
};

// A failing store gives false once asked, so true on `darwin` proves it wasn't.
test.each([
  ['no store', undefined, 'linux', false],
  ['no encryption', store(() => 'varnolt_secret_box', false), 'darwin', false],
  ['a Mac, whose store is not asked', store(failing), 'darwin', true],
  ['plain text', store(() => 'basic_text'), 'linux', false],
  ['a store that cannot name itself', store(), 'linux', false],
  ['a store that fails', store(failing), 'linux', false],
  ['the own box', store(() => 'varnolt_secret_box'), 'linux', true],
])('%s', (_case, asked, platform, answer) => expect(encryptionTrusted(asked, platform)).toBe(answer));
