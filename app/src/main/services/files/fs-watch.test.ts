/*
 * Tests the folder watching against real folders on the disk, with a fake window that records what
 * it is sent. Each test gets a new temporary folder with the projects `one` and `two`, calls
 * `watching` to be sure that the system reports changes, changes files and then polls. Two records
 * are compared: `heard` holds what listeners in the process get at once, `sent` what the window
 * gets after the delay. Both are shared by all the tests and emptied between them.
 */
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { FsChange } from '../../../shared/channels/files.ts';
import { closedNames, type FsEvent, init, onFsChange, syncWatchRoots } from './fs-watch.ts';
import { hasSkippedSegment } from './path-belt.ts';

let dir: string;
let sent: FsChange[];
/**
 * Emptied through its length and never replaced.
 */
const heard: FsEvent[] = [];
/** Whether the window has been told of everything that was heard. */
let isTold = true;
// Registered once for the whole run. A change in a skipped folder leaves `isTold` alone, because
// nothing will be sent for it and a wait for it would never end.
onFsChange((event) => {
  heard.push(event);
  if ('filename' in event && !hasSkippedSegment(event.filename)) isTold = false;
});

beforeEach(() => {
  dir = tempFolder();
  for (const folder of ['one/sub', 'one/.git/objects', 'two'])
    mkdirSync(join(dir, folder), { recursive: true });
  sent = [];
  heard.length = 0;
  const send = (_channel: string, change: unknown) => {
    sent.push(change as FsChange);
    isTold = true;
  };
  const webContents = { send };
  // The fake has just the two members that the flush uses. `send` reads the variable `sent` at the
  // time of the call, so it fills the list of the current test.
  init({ getMainWindow: () => ({ isDestroyed: () => false, webContents }), isSkipped: hasSkippedSegment });
});
afterEach(() => {
  // Closes the watchers and clears the timer and the pending changes, so that no late event
  // reaches the next test.
  syncWatchRoots([]);
});

/**
 * Random content makes each write a real change of the file.
 */
const touch = (path: string) => writeFileSync(join(dir, path), String(Math.random()));
const dirsOf = (root: string) =>
  sent.filter((change) => change.root === join(dir, root)).flatMap(({ dirs }) => dirs);
const names = () => heard.flatMap((event) => ('filename' in event ? [event.filename] : []));

/** Watching begins in the background, folder by folder: a probe in each shows when it has. */
async function watching(...roots: string[]): Promise<void> {
  syncWatchRoots(roots.map((root) => join(dir, root)));
  const changed = () =>
    heard.flatMap((event) => ('filename' in event ? [join(event.root, event.filename)] : []));
  for (const folder of [...roots, ...(roots.includes('one') ? ['one/sub', 'one/.git'] : [])]) {
    const path = join(dir, folder, 'probe');
    // Looks first and writes afterwards, again at each poll: a write made before the watcher was
    // ready is never reported, so one alone wouldn't do.
    const isWatched = () => {
      if (changed().includes(path)) return true;
      touch(`${folder}/probe`);
      return false;
    };
    await vi.waitUntil(isWatched);
  }
  // The probes themselves are changes. Without this wait their delayed message could arrive after
  // the lists are emptied and be taken for the test's own.
  await vi.waitUntil(() => isTold);
  sent.length = 0;
  heard.length = 0;
}

test('changes in one window of time are one event for each project', async () => {
  await watching('one', 'two');
  for (const path of ['one/sub/a', 'one/sub/b', 'one/c', 'two/d']) touch(path);
  await expect.poll(() => sent).toHaveLength(2);
  // The files `a` and `b` lie in the same folder, which therefore appears once; four writes end as
  // two messages.
  expect(sent).toEqual([
    { root: join(dir, 'one'), dirs: [join(dir, 'one/sub'), join(dir, 'one')] },
    { root: join(dir, 'two'), dirs: [join(dir, 'two')] },
  ]);
});

test('new and moved folders are followed', async () => {
  await watching('one');
  mkdirSync(join(dir, 'one/x/y'), { recursive: true });
  // Written right after its folders were made, perhaps before they are watched; the folder must be
  // reported all the same.
  touch('one/x/y/early');
  await expect.poll(() => dirsOf('one')).toContain(join(dir, 'one/x/y'));
  renameSync(join(dir, 'one/x'), join(dir, 'one/z'));
  await expect.poll(() => dirsOf('one')).toContain(join(dir, 'one/z/y'));
  sent.length = 0;
  touch('one/z/y/late');
  await expect.poll(() => dirsOf('one')).toEqual([join(dir, 'one/z/y')]);
});

test('a folder that takes the place of a project is followed', async () => {
  await watching('one');
  renameSync(join(dir, 'one'), join(dir, 'old'));
  renameSync(join(dir, 'two'), join(dir, 'one'));
  // Touches the file anew at each poll, as the watcher may need a moment to notice that another
  // folder now has this path.
  const change = () => {
    touch('one/a');
    return names();
  };
  await expect.poll(change).toContain('a');
});

test('service folders reach the listeners and not the window', async () => {
  await watching('one');
  touch('one/.git/HEAD');
  await expect.poll(() => names()).toContain('.git/HEAD');
  touch('one/a');
  // The exact comparison also proves that the earlier change in `.git` was not sent along.
  await expect.poll(() => sent).toEqual([{ root: join(dir, 'one'), dirs: [join(dir, 'one')] }]);
});

test('a dropped project sends nothing more; a lost one is watched again when it is back', async () => {
  await watching('one', 'two');
  touch('one/a');
  await expect.poll(() => names()).toContain('a');
  // Comes before the delay for `one/a` is over, so that change is dropped with its project. The
  // root given twice is kept once.
  syncWatchRoots([join(dir, 'two'), join(dir, 'two')]);
  expect(heard.at(-1)).toEqual({ roots: [join(dir, 'two')] });
  touch('two/b');
  await expect.poll(() => dirsOf('two')).toContain(join(dir, 'two'));
  // By now the window has been told of `two`; a change still pending for `one` would have gone out
  // with it.
  expect(dirsOf('one')).toEqual([]);
  const logged = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  rmSync(join(dir, 'two'), { recursive: true });
  // The window marks it at once.
  await expect.poll(() => sent).toContainEqual({ root: join(dir, 'two'), all: true });
  expect(logged).toHaveBeenCalledTimes(1);
  mkdirSync(join(dir, 'two'));
  sent.length = 0;
  // The same root as before, yet it is opened anew, because the error has removed its watcher.
  syncWatchRoots([join(dir, 'two')]);
  // Nobody saw what changed in it meanwhile.
  await expect.poll(() => sent).toEqual([{ root: join(dir, 'two'), all: true }]);
  await watching('two');
});

test('a project that was away when the workspace started is told as changed once it is there', async () => {
  const logged = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  const late = join(dir, 'late');
  syncWatchRoots([late]);
  // When the warning appears, the root is free for a new try: the rest of that failed attempt runs
  // without a pause.
  await expect.poll(() => logged.mock.calls.length).toBe(1);
  mkdirSync(late);
  syncWatchRoots([late]);
  await expect.poll(() => sent).toEqual([{ root: late, all: true }]);
});

test('the files of secrets are known at any depth, and without a look at every folder', async () => {
  mkdirSync(join(dir, 'two/a/b/c/d'), { recursive: true });
  touch('two/a/b/c/d/.env');
  const names = () => closedNames(join(dir, 'two')).sort();
  // Nothing is watched yet, so this answer comes from a walk through the folders; those after
  // `watching` come from the watcher, which must follow new, moved and deleted files.
  expect(names()).toEqual(['a/b/c/d/.env']);
  await watching('two');
  touch('two/a/id_rsa');
  await expect.poll(names).toEqual(['a/b/c/d/.env', 'a/id_rsa']);
  renameSync(join(dir, 'two/a/b'), join(dir, 'two/z'));
  await expect.poll(names).toEqual(['a/id_rsa', 'z/c/d/.env']);
  rmSync(join(dir, 'two/a/id_rsa'));
  await expect.poll(names).toEqual(['z/c/d/.env']);
});
