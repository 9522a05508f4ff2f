/*
 * These tests damage, seal and change a small JSON file on a real disk, then check what recordFile
 * reads, and what is left beside the file after a write. A new recordFile knows nothing of the
 * file's state until its first load, so several tests make one just before they write.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { recordFile } from './record-file.ts';

const rest = (folder: string) => readdirSync(folder).filter((name) => name !== 'a.json');

const DAMAGE: [string, (file: string) => void][] = [
  ['cut off', (file) => writeFileSync(file, '{"a":')],
  ['a list', (file) => writeFileSync(file, '[1]')],
  ['of another version', (file) => writeFileSync(file, '{"version":2}')],
  ['a link', (file) => symlinkSync('/etc/hostname', file)],
  ['a folder', (file) => mkdirSync(file)],
];

test.each(DAMAGE)(
  'a file that is %s reads as empty, is told, and outlives the next write',
  (_what, damage) => {
    const folder = tempFolder();
    const file = join(folder, 'a.json');
    damage(file);
    const tellDamage = vi.fn();
    const isKnownShape = ({ version }: Readonly<Record<string, unknown>>) => version === 1;
    const record = recordFile(() => file, { damaged: 'setAside', mode: 0o600, isKnownShape, tellDamage });
    expect(record.read()).toEqual({});
    expect(tellDamage).toHaveBeenCalledOnce();
    record.write({ version: 1 });
    expect(rest(folder)).toEqual([expect.stringMatching(/^a\.json\.unreadable-\d+$/)]);
    expect(record.read()).toEqual({ version: 1 });
    expect(statSync(file).mode & 0o777).toBe(0o600);
    // The write before has cleared the damage, so this change sets nothing aside and the one kept
    // file stays the only one.
    record.change((stored) => ({ ...stored, b: 2 }));
    expect(readFileSync(file, 'utf8')).toBe('{"version":1,"b":2}');
    expect(rest(folder)).toHaveLength(1);
  },
);

test('a write that nobody read before keeps a damaged file too, unless it can be found out anew', () => {
  const folder = tempFolder();
  const file = join(folder, 'a.json');
  for (const [damaged, kept] of [
    ['replace', 0],
    ['setAside', 1],
  ] as const) {
    writeFileSync(file, '{');
    // With `replace` the write never looks at the old file. With `setAside` it loads first, finds
    // the damage and moves the file away.
    recordFile(() => file, { damaged }).write({});
    expect(rest(folder)).toHaveLength(kept);
  }
  rmSync(file);
  // A missing file is not a damaged one: the change starts from an empty record, and the kept file
  // is still the one from the loop.
  recordFile(() => file, { damaged: 'setAside' }).change((stored) => ({ ...stored, a: 1 }));
  expect(rest(folder)).toHaveLength(1);
});

test('what was changed behind the seal is not read, and each write is sealed anew', () => {
  const file = join(tempFolder(), 'a.json');
  const sealed = new Set<string>();
  // A path counts as intact only once it was stamped, so the file written by hand below reads as
  // empty.
  const seal = { intact: () => sealed.has(file), stamp: (path: string) => void sealed.add(path) };
  const record = recordFile(() => file, { damaged: 'setAside', seal });
  writeFileSync(file, '{"a":1}');
  expect(record.read()).toEqual({});
  record.write({ a: 2 });
  expect(record.read()).toEqual({ a: 2 });
});

test('while a file can not be read for a passing reason, no change builds on nothing', () => {
  const file = join(tempFolder(), 'a.json');
  writeFileSync(file, '{"spent":5}');
  const intact = vi
    .fn(() => true)
    .mockImplementationOnce(() => {
      throw Object.assign(new Error('too many open files'), { code: 'EMFILE' });
    });
  const record = recordFile(() => file, { damaged: 'setAside', seal: { intact, stamp() {} } });
  const add = () => record.change(({ spent }) => ({ spent: Number(spent) + 1 }));
  // Had the failed read passed for an empty record, `spent` would become NaN, which JSON stores as
  // null, and the 5 would be lost. The second try reads 5 and writes 6.
  expect(add).toThrow('too many');
  add();
  expect(record.read()).toEqual({ spent: 6 });
});
