/*
 * The project list is run here against real folders, links and mounts in a temp folder. `open`
 * keeps the roots in memory and wires configurePlaces to the list's own `getAway` and `settle`, so
 * isAllowedPath, closedFolders and missingProject answer from the state that `list.set` changes.
 * What the window would be told gathers in `heard`. Tests that kill disks run only where
 * canKillDisks is true.
 */
import { mkdirSync, readdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { canKillDisks, dyingShare, killDisk } from '../../../../test/dead-disk.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { isSilent, resolveSafe } from '../../core/safe/index.ts';
import { closedFolders, configurePlaces, isAllowedPath, missingProject } from './index.ts';
import { createProjectList, type OpenRoot } from './project-list.ts';

function open() {
  const folder = tempFolder();
  const at = (name: string) => join(folder, name);
  for (const name of ['shop', 'site', 'site/private', 'other']) mkdirSync(at(name));
  let roots: readonly OpenRoot[] = [];
  const heard: string[] = [];
  const getEnabledRoots = () => roots.map(({ root }) => root).filter((root) => !isSilent(root));
  const list = createProjectList({
    // Refuses whatever really lies in `other`, so a link to it is refused too. Before a look has
    // noted the real path, `realOf` gives the path itself.
    gate: (paths, _all, realOf) => paths.filter((path) => !realOf(path).endsWith('other')),
    getRoots: () => roots,
    setRoots: (given) => (roots = given),
    onLooked: () => undefined,
    onSilence: (root) => heard.push(root),
  });
  const realRootOf = (path: string) => roots.find(({ root }) => root === path)?.real ?? path;
  configurePlaces({ getEnabledRoots, realRootOf, getAwayRoots: list.getAway, settleProjects: list.settle });
  const on = () => getEnabledRoots().map((root) => root.slice(folder.length + 1));
  return { at, list, heard, on };
}

test('only approved folders that exist are opened, and what is switched off is closed before any look', async () => {
  const { at, list, on } = open();
  symlinkSync('other', at('link'));
  // `other` and `link` fail at the gate; `gone` passes it but isn't there, so it is only noted as
  // away.
  const all = ['shop', 'site', 'site/private', 'other', 'link', 'gone'].map(at);
  await list.set(all, all);
  expect(on()).toEqual(['shop', 'site', 'site/private']);

  // Not awaited: the expectations below hold only because `set` drops the switched-off roots
  // before its first look at a disk.
  const older = list.set([at('shop'), at('site')], all);
  expect([on(), closedFolders(), isAllowedPath(at('site/private'))]).toEqual([
    ['shop', 'site'],
    [at('site/private')],
    false,
  ]);
  const newer = list.set([at('shop')], all);
  expect(on()).toEqual(['shop']);
  // The older call finds that it is no longer the newest and resolves with the newer one. If it
  // went on, it would open `site` again.
  await Promise.all([older, newer]);
  expect(on()).toEqual(['shop']);
});

test('a message sent right after a project was added has it', async () => {
  const { at, list, on } = open();
  void list.set([at('shop')], [at('shop')]);
  await list.settle();
  expect(on()).toEqual(['shop']);
});

test.each([
  ['the next work', (list: ReturnType<typeof createProjectList>) => list.settle()],
  ['the same list', (list: ReturnType<typeof createProjectList>, all: string[]) => list.set(all, all)],
])(
  'a folder that was away when the list came is open for %s once it is back, and the window hears of it',
  async (_what, next) => {
    const { at, list, heard, on } = open();
    const all = ['shop', 'stick', 'swapped', 'site'].map(at);
    await list.set(all, all);
    expect(on()).toEqual(['shop', 'site']);
    mkdirSync(at('stick'));
    // This one comes back as a link to `other`. It is there again, so the window hears of it, but
    // the gate now sees another real path and keeps it closed.
    symlinkSync('other', at('swapped'));
    await next(list, all);
    expect([on(), heard]).toEqual([['shop', 'stick', 'site'], ['stick', 'swapped'].map(at)]);
  },
);

test('a folder that somebody is told is missing is looked for again', async () => {
  const { at, list, heard, on } = open();
  const stick = at('stick');
  await list.set([stick], [stick]);
  mkdirSync(stick);
  // The answer still names the folder, though it exists by now. Nothing else in this test asks for
  // a new look, so what is heard next comes from this call, and has to be polled for.
  expect(missingProject(join(stick, 'a file'))).toBe(stick);
  await expect.poll(() => heard).toEqual([stick]);
  expect([on(), missingProject(stick)]).toEqual([['stick'], undefined]);
});

test.runIf(canKillDisks())(
  'disks that never answer hold nothing up, and are back by themselves',
  async () => {
    const { at, list, heard, on } = open();
    const dead = ['a', 'b', 'c', 'd', 'e', 'f'].map((name) => at(name));
    const all = [at('shop'), ...dead];
    // The last one holds a dead disk: whoever reads all of it would hang there.
    const mounts = [...dead.slice(0, -1), at('f/the server')];
    for (const folder of mounts) mkdirSync(folder, { recursive: true });
    // All are opened while their disks still answer. Once dead, they stay among the roots and are
    // only hidden by isSilent.
    await list.set(all, all);
    const disks = mounts.map(killDisk);
    await list.settle();
    // The second time nobody waits for them any more.
    await list.set(all, all);
    await expect.poll(() => heard.toSorted()).toEqual(dead);
    // Node refuses any path with a NUL in it, so a path resolved like this can't reach the dead
    // disk.
    expect([on(), resolveSafe(at('a/file')).includes('\0')]).toEqual([['shop'], true]);
    expect(readdirSync(at('shop'))).toEqual([]);

    // Nobody calls the list from here on: the roots must show up again once their disks answer.
    for (const disk of disks) disk.revive();
    await expect.poll(on).toEqual(['shop', 'a', 'b', 'c', 'd', 'e', 'f']);
    expect(isAllowedPath(at('a/file'))).toBe(true);
  },
);

test.runIf(canKillDisks())('a disk that comes back while the list is looked at stays open', async () => {
  const { at, list, on } = open();
  const all = ['shop', 'site', 'slow'].map(at);
  mkdirSync(at('slow'));
  const slow = await dyingShare(at('slow'), at('other'));
  await list.set(all, all);
  const dead = killDisk(at('shop'));
  await list.settle();
  await list.set(all, all);
  await expect.poll(on).toEqual(['site', 'slow']);

  slow.die();
  // `shop` comes back while this call still waits for `slow`. A folder that was noted as silent
  // and no longer is makes `look` start over, so its real path is read anew before the roots are
  // set.
  const again = list.set(all, all);
  dead.revive();
  // It can show before `again` is done: its root never left the list.
  await expect.poll(on).toContain('shop');
  slow.comeBack();
  await again;
  expect(on()).toEqual(['shop', 'site', 'slow']);
});
