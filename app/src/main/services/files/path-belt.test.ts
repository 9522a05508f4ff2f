/*
 * Checks which paths agents may reach, on real folders, files and links in a temporary place. All
 * tests that touch the disk share this one tree, the variable `roots` and the remembered projects,
 * so a test that changes them puts back what later ones need, and their order matters. The last
 * table needs none of this and looks at file names alone.
 */
import { linkSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import {
  closedFolders,
  configurePlaces,
  isAllowedPath,
  isChatAttachment,
  isInUploads,
  isWritablePath,
  listDirSafe,
  rememberProjects,
  writeDenyReason,
} from './index.ts';
import { safeName } from './safe-name.ts';

let dir: string;
let roots: string[];
beforeAll(() => {
  dir = tempFolder();
  roots = [join(dir, 'project')];
  // The function reads `roots` at each call, so a test switches projects by giving the variable a
  // new list.
  configurePlaces({ getEnabledRoots: () => roots });
  vi.stubEnv('VARNOLT_USER_DATA', join(dir, 'data'));
  for (const folder of [
    'project/.git',
    'project/.GIT',
    'project/sub',
    'outside',
    'data/uploads/outbox-spool',
  ])
    mkdirSync(join(dir, folder), { recursive: true });
  for (const file of ['project/.env', 'project/a.ts', 'project/b.ts', 'project/.git/config', 'outside/x'])
    writeFileSync(join(dir, file), '');
  const link = (path: string, target: string) => symlinkSync(target, join(dir, path));
  link('project/to-env', '.env');
  link('project/to-config', '.git/config');
  link('project/out', '../outside');
  link('project/token.txt', 'a.ts');
  // From `data/uploads` this leads to `outside`, so `out/x` only seems to be an upload.
  link('data/uploads/out', '../../outside');
  // A hard link has no target to resolve: `twice` lies in the project by its path, yet shares its
  // file with `outside/x`.
  linkSync(join(dir, 'outside', 'x'), join(dir, 'project', 'twice'));
});
afterAll(() => void vi.unstubAllEnvs());

// The first reason counts, so `out/x` ends at the access check. `projects` shares only its first
// letters with the project. `to-env` has a harmless name and a secret target, `token.txt` the
// reverse, and either is enough.
test.each([
  ['project/a.ts', ''],
  ['project/new/file.ts', ''],
  ['project/out/x', 'main.files.fileOutOfAccess'],
  ['project/../outside/x', 'main.files.fileOutOfAccess'],
  ['projects', 'main.files.fileOutOfAccess'],
  ['project/.GIT/config', 'main.files.serviceFolder'],
  ['project/to-config', 'main.files.serviceFolder'],
  ['project/to-env', 'main.files.writeSecretDenied'],
  ['project/token.txt', 'main.files.writeSecretDenied'],
  ['project/twice', 'main.files.writeManyNames'],
])('writing %s: "%s"', (path, reason) => {
  expect(writeDenyReason(join(dir, path))).toBe(reason);
  expect(isWritablePath(join(dir, path))).toBe(reason === '');
});

test('the nearest project decides: one that is off stays closed in one that is on', () => {
  const at = (...names: string[]) => join(dir, 'project', ...names);
  const places = ['', 'a.ts', 'sub', 'sub/x', 'sub/on', 'sub/on/x', 'subway'];
  const open = () => places.filter((place) => isAllowedPath(at(place)));
  // `outside` lies in no open project, so it's missing from the closed folders below.
  rememberProjects([at(), at('sub'), at('sub/on'), join(dir, 'outside')]);
  expect([open(), closedFolders()]).toEqual([
    ['', 'a.ts', 'subway'],
    [at('sub'), at('sub/on')],
  ]);
  expect(listDirSafe(at('sub'))).toMatchObject({ ok: false });
  // `sub/on` is the longest folder around its files and is open, so it wins over the closed `sub`,
  // whose other files stay shut.
  roots = [at(), at('sub/on')];
  expect([open(), closedFolders()]).toEqual([['', 'a.ts', 'sub/on', 'sub/on/x', 'subway'], [at('sub')]]);
  roots = [at()];
  rememberProjects([at()]);
  expect(open()).toEqual(places);
});

test('keys and settings stay closed where the whole home folder is a project, but not one that lies among them', () => {
  const at = (name: string) => join(dir, name);
  const open = (...projects: string[]) => {
    const getEnabledRoots = () => projects.map(at);
    configurePlaces({ getEnabledRoots, closedPlaces: [at('.ssh'), at('.config')] });
    return ['notes.md', '.ssh/key', '.config/gh', '.config/nvim/a'].filter((name) => isAllowedPath(at(name)));
  };
  expect(open('')).toEqual(['notes.md']);
  expect(open('', '.config/nvim')).toEqual(['notes.md', '.config/nvim/a']);
  // A closed place that is itself an open project no longer counts as closed.
  expect(open('.config')).toEqual(['.config/gh', '.config/nvim/a']);
  // This also drops `closedPlaces`, since the given object replaces the former one whole.
  configurePlaces({ getEnabledRoots: () => roots });
});

test('with no project on, nothing is open', () => {
  roots = [];
  expect(isAllowedPath(join(dir, 'project', 'a.ts'))).toBe(false);
  expect(listDirSafe(join(dir, 'project'))).toMatchObject({ ok: false });
  roots = [join(dir, 'project')];
});

test('a listing puts folders first and hides those of tools', () => {
  const listing = listDirSafe(join(dir, 'project'));
  const names = listing.ok ? listing.entries.map(({ name }) => name) : [];
  // `out` leads to a folder but stands among the files. Secrets are listed, though writing them is
  // denied.
  expect(names).toEqual(['sub', '.env', 'a.ts', 'b.ts', 'out', 'to-config', 'to-env', 'token.txt', 'twice']);
  expect(listDirSafe(join(dir, 'project', '.git'))).toMatchObject({ ok: false });
  expect(listDirSafe(join(dir, 'project', 'a.ts'))).toMatchObject({ ok: false });
});

test('uploads and attachments are known by where they really lie', () => {
  const uploads = ['', 'outbox-spool/q1', 'new.png', 'out/x', '../chats'];
  const inUploads = uploads.map((path) => isInUploads(join(dir, 'data', 'uploads', path)));
  expect(inUploads).toEqual([true, true, true, false, false]);

  // No such file was made: the place alone decides, as agent, `att`, chat and file under `chats`.
  const attachment = join(dir, 'data', 'chats', 'claude', 'att', 'c1', 'a.png');
  expect(isChatAttachment(attachment)).toBe(true);
  expect(isChatAttachment(attachment, 'claude', 'c1')).toBe(true);
  expect(isChatAttachment(attachment, 'claude', 'c2')).toBe(false);
  expect(isChatAttachment(attachment, 'claude')).toBe(false);
  const others = ['claude/att', 'claude/att/c1', 'claude/c1.jsonl', 'claude/index.json', 'claude/att/c1/a/b'];
  expect(others.filter((path) => isChatAttachment(join(dir, 'data', 'chats', path)))).toEqual([]);
});

// The long name loses letters before its ending, which stays; a name of which nothing is left
// becomes `file`.
test.each([
  ['отчёт за май.pdf', 'отчёт_за_май.pdf'],
  ['../../etc/passwd', '_.._etc_passwd'],
  ['.env', 'env'],
  ['...', 'file'],
  ['', 'file'],
  [`${'я'.repeat(300)}.jpeg`, `${'я'.repeat(45)}.jpeg`],
])('%j becomes the safe name %j', (name, safe) => expect(safeName(name)).toBe(safe));
