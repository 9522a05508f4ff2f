/*
 * Checks where new projects are put, using real folders below a temporary one. `beforeEach` points
 * the data folder, the home and the documents folder there, so what `choose` writes to
 * `storage.json` is what `state` and `base` read back. The folder dialog is replaced by a function
 * handed to `choose`.
 */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { base, choose, cloudPlaces, configureStoragePlace, state } from './storage-place.ts';

let dir: string;
beforeEach(() => {
  dir = tempFolder();
  for (const folder of ['data', 'Documents', 'disk']) mkdirSync(join(dir, folder));
  vi.stubEnv('VARNOLT_USER_DATA', join(dir, 'data'));
  // `homedir()` follows this variable on POSIX systems, so `cloudPlaces` looks for `Library` in
  // here.
  vi.stubEnv('HOME', dir);
  configureStoragePlace({ documentsDir: () => join(dir, 'Documents') });
});
afterEach(() => void vi.unstubAllEnvs());

const cancelled = async () => null;

test('new projects go to the chosen disk, and home while it is away', async () => {
  expect(state()).toMatchObject({
    ok: true,
    kind: 'local',
    id: '',
    path: join(dir, 'Documents'),
    missing: false,
  });
  const disk = join(dir, 'disk');
  expect(await choose('folder', '', async () => disk)).toMatchObject({
    ok: true,
    kind: 'folder',
    path: disk,
  });
  renameSync(disk, `${disk}-away`);
  expect(state()).toMatchObject({ kind: 'folder', path: join(dir, 'Documents'), missing: true });
  renameSync(`${disk}-away`, disk);
  // A cancelled dialog writes nothing, so the earlier disk stays chosen and the answer is still
  // `ok`.
  expect(await choose('folder', '', cancelled)).toMatchObject({ ok: true, path: disk, missing: false });
  mkdirSync(join(dir, 'Documents', 'проекты'));
  expect(await choose('local', '', cancelled)).toMatchObject({ path: join(dir, 'Documents', 'проекты') });
});

test.each(['[]', '7', '{', '{"kind":"moon"}', '{"kind":"cloud"}'])('a stored %s leads home', (text) => {
  writeFileSync(join(dir, 'data', 'storage.json'), text);
  expect(base()).toBe(join(dir, 'Documents'));
  // Only the cloud text keeps a valid kind. It has no path, and `undefined` differs from the
  // folder in use, so it counts as missing; the others are read as `local`.
  expect(state().missing).toBe(text.includes('cloud'));
});

test('a cloud drive is chosen by its id', async () => {
  const storage = join(dir, 'Library', 'CloudStorage');
  // `Boxes` starts with `Box` but has no hyphen behind it, so it matches no provider.
  for (const name of ['Box', 'Boxes', 'Dropbox-me', 'GoogleDrive-me/Мой диск']) {
    mkdirSync(join(storage, name), { recursive: true });
  }
  const places = cloudPlaces().sort((a, b) => a.id.localeCompare(b.id));
  expect(places.map(({ id }) => id)).toEqual(['cs:Box', 'cs:Dropbox-me', 'cs:GoogleDrive-me']);
  expect(places[2]).toMatchObject({
    name: 'Google Drive',
    path: join(storage, 'GoogleDrive-me', 'Мой диск'),
  });

  const chosen = { ok: true, kind: 'cloud', id: 'cs:Box', path: join(storage, 'Box', 'VARNOLT') };
  expect(await choose('cloud', 'cs:Box', cancelled)).toMatchObject(chosen);
  // Refused choices return before the write: `ok` is false, yet the rest still describes `cs:Box`.
  expect(await choose('cloud', 'cs:Boxes', cancelled)).toMatchObject({ ...chosen, ok: false });
  expect(await choose('', '', cancelled)).toMatchObject({ ...chosen, ok: false });
  expect(JSON.parse(readFileSync(join(dir, 'data', 'storage.json'), 'utf8'))).toEqual({
    kind: 'cloud',
    id: 'cs:Box',
    path: chosen.path,
  });
});
