/*
 * Runs the seal on real files in a temporary data folder, where each start builds a new seal
 * object, so that only what lies on disk carries over, as between two launches. A sealed folder is
 * prepared first, then a test tampers with it, starts again and compares the reported state, the
 * files and the archive. Disk faults are injected through a replaceable file system call that
 * outlives a single start, so a test has to put the plain call back before it needs a working
 * disk.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { attempt } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { callHere, callWith } from '../../core/safe/patient-fs.ts';
import { approve, init } from '../access/approved-roots.ts';
import type { ConfirmDangerous } from '../access/native-confirm.ts';
import { recordFile, type Seal } from '../files/index.ts';
import { fillDisk } from '../files/testing/full-disk.ts';
import { createFileSeal } from './control-file-seal.ts';

/**
 * Reversing the bytes makes a round trip without the system's key store. The check must also
 * accept this as trusted encryption, or it would end as UNAVAILABLE before reading any seal.
 */
const secrets = {
  isEncryptionAvailable: () => true,
  getSelectedStorageBackend: () => 'box',
  encryptString: (text: string) => Buffer.from(text).reverse(),
  decryptString: (blob: Buffer) => Buffer.from(blob).reverse().toString(),
};
const POLICY = 'perm-policy.json';
const JOURNAL = 'task-memory/tasks.jsonl';
/**
 * The rewritten-line case changes the first `x`, which lies about 150,000 characters before the
 * end, so comparing a short tail of the journal would not notice it.
 */
const LINES = `first\n${'x'.repeat(150_000)}\n`;

/** A data folder as a run of the workspace leaves it. */
async function sealedFolder() {
  const folder = tempFolder();
  const at = (name: string) => join(folder, name);
  // The flag is the person's answer: by default the change is refused and the files are restored.
  // The question stays undefined when no dialog was opened.
  async function start(accept = false) {
    const seal = createFileSeal();
    const confirm = vi.fn<ConfirmDangerous>(async () => accept);
    const result = await seal.verifyAtStart({ getUserDataDir: () => folder, secrets, confirm });
    return { ...seal, result, asked: confirm.mock.calls[0]?.[0] };
  }
  // An empty folder has nothing that differs from absent files, so the first start writes a seal
  // without asking.
  const first = await start();
  expect(first.result).toEqual({ state: 'FIRST' });
  mkdirSync(at('task-memory'));
  for (const [name, text] of Object.entries({
    [POLICY]: 'ask',
    [JOURNAL]: LINES,
    'project-roots.initialized': '1',
  })) {
    writeFileSync(at(name), text);
    // A written file counts as changed until it is stamped, even when the workspace wrote it
    // itself.
    expect(first.intact(at(name))).toBe(false);
    first.stamp(at(name));
    expect(first.intact(at(name))).toBe(true);
  }
  const text = (name: string) => (existsSync(at(name)) ? readFileSync(at(name), 'utf8') : undefined);
  const archived = (name: string) =>
    text(join('control-seal-archive', readdirSync(at('control-seal-archive'))[0] ?? '', name));
  return { at, start, text, archived };
}

// The last column is the text after restoring. Undefined means that the file is gone: it was
// absent when sealed, or, for the journal, its sealed part was altered. Lines merely added to the
// journal are cut off again.
test.each<[string, string, (path: string) => void, string | undefined]>([
  ['an edited setting', POLICY, (path) => writeFileSync(path, 'auto'), 'ask'],
  ['a new setting', 'control-guards.json', (path) => writeFileSync(path, '{}'), undefined],
  ['a link', 'project-roots.json', (path) => symlinkSync('/etc/hosts', path), undefined],
  ['lines added to the journal', JOURNAL, (path) => appendFileSync(path, 'forged\n'), LINES],
  ['a rewritten last line', JOURNAL, (path) => writeFileSync(path, LINES.replace('x', 'y')), undefined],
])('%s is put to the person, restored and kept in the archive', async (_name, file, forge, restored) => {
  const { at, start, text, archived } = await sealedFolder();
  forge(at(file));
  const forged = text(file);
  expect((await start()).result).toEqual({ state: 'RESTORED', changed: [file] });
  expect([text(file), archived(file)]).toEqual([restored, forged]);
  // Restoring also writes a new seal, so the following start has nothing to ask.
  expect((await start()).result).toEqual({ state: 'INTACT' });
});

test('an accepted change is asked about once', async () => {
  const { at, start, text } = await sealedFolder();
  rmSync(at(POLICY));
  const { result, asked } = await start(true);
  expect(result.state).toBe('ACCEPTED');
  expect(asked?.message).toBe(t('main.seal.ask', { files: t('main.seal.filePerm') }));
  // The deletion itself was sealed as the accepted state, so the file stays away and no second
  // question comes.
  expect([(await start()).result.state, text(POLICY)]).toEqual(['INTACT', undefined]);
});

// The first case swaps the sealed policy text inside the seal, the second spoils the key. Either
// way the seal can't be read as genuine, and the check goes on as if there were none.
test.each([
  ['control-seal.json', (seal = '') => seal.replace(btoa('ask'), btoa('auto'))],
  ['control-seal.key', () => 'lost'],
])('with a forged %s there is no seal, and restoring leaves the safe state', async (name, forge) => {
  const { at, start, text } = await sealedFolder();
  writeFileSync(at(POLICY), 'auto');
  writeFileSync(at(name), forge(text(name)));
  expect((await start()).asked?.cancelLabel).toBe(t('main.seal.restoreSafe'));
  // With no seal to restore from, each file falls back to its safe state: the policy and the
  // journal are removed, while the marker of the project folders remains, but empty.
  expect([text(POLICY), text(JOURNAL), text('project-roots.initialized')]).toEqual([
    undefined,
    undefined,
    '',
  ]);
});

// Each row opens one real writer on the folder with the given seal, and returns a function that
// saves a value through it.
test.each<[string, (folder: string, seal: Seal) => (value: string) => void]>([
  [
    POLICY,
    (folder, seal) => {
      const file = recordFile(() => join(folder, POLICY), { damaged: 'setAside', seal });
      return (value) => file.write({ value });
    },
  ],
  [
    'project-roots.json',
    (folder, seal) => {
      vi.stubEnv('VARNOLT_USER_DATA', folder);
      init({ seal });
      return (value) => approve(join(folder, value));
    },
  ],
])(
  'a full disk that takes no seal takes no change of %s either, and no start asks about one',
  async (name, open) => {
    const { at, start, text } = await sealedFolder();
    const save = open(at(''), await start());
    save('one');
    const saved = text(name);
    // Only the seal's file meets the full disk. The setting itself could still be written, and
    // would then disagree with its seal at the next start.
    fillDisk(at('control-seal.json'));
    // Who saves the folders only tells it.
    attempt('not saved', () => save('two'));
    expect((await start()).result).toEqual({ state: 'INTACT' });
    writeFileSync(at(name), 'forged');
    // The disk has room again, which the next start needs to write back the sealed content.
    callWith(callHere);
    expect((await start()).result).toEqual({ state: 'RESTORED', changed: [name] });
    expect(text(name)).toBe(saved);
  },
);

test('a setting that could not take its name stays as it was, without a question at the next start', async () => {
  const { at, start, text } = await sealedFolder();
  const file = recordFile(() => at(POLICY), { damaged: 'setAside', seal: await start() });
  file.write({ value: 'one' });
  const saved = text(POLICY);
  // As while another program holds the file open.
  callWith((name, given) => {
    // Only the rename onto the setting fails. The seal's own writes pass, so it can be stamped and
    // taken back.
    if (name === 'renameSync' && given[1] === at(POLICY))
      throw Object.assign(new Error('EPERM'), { code: 'EPERM' });
    return callHere(name, given);
  });
  onTestFinished(() => callWith(callHere));
  expect(() => file.write({ value: 'two' })).toThrow('EPERM');
  expect([file.read(), text(POLICY)]).toEqual([{ value: 'one' }, saved]);
  // Had the seal kept the entry for "two", this start would find "one" on disk and ask the person
  // about it.
  expect((await start()).result).toEqual({ state: 'INTACT' });
});
