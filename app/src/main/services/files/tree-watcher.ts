import { type FSWatcher, watch } from 'node:fs';
import { basename, join } from 'node:path';
import { codeOf, messageOf } from '../../../shared/errors.ts';
import { breathe } from '../../core/breathe.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { lastSeenAt } from '../../core/folder-looks.ts';
import { warn } from '../../core/log.ts';
import { isFar } from '../../core/mounts.ts';
import { isClosedName } from './closed-names.ts';
import { watchFar } from './far-watch.ts';

export interface TreeWatcher {
  close(): void;
  /** What `closedNames` would find by walking the folder; null while not all of it is known. */
  closedNames(): string[] | null;
}

interface TreeWatcherPorts {
  /** A path relative to the root, or the empty text when the system didn't say. */
  readonly onChange: (name: string) => void;
  /** The watcher is of no more use, for example because the root is gone. */
  readonly onError: (error: Error) => void;
  /** Such a folder is watched itself and never entered. */
  readonly isSkipped: (name: string) => boolean;
}

/** Watches a folder with everything below it. */
export function watchTree(root: string, ports: TreeWatcherPorts): TreeWatcher {
  return process.platform === 'linux' ? watchEachFolder(root, ports) : watchRecursively(root, ports);
}

function watchRecursively(root: string, { onChange, onError }: TreeWatcherPorts): TreeWatcher {
  const listener = (_kind: string, name: string | null) => onChange(name ?? '');
  let watcher: FSWatcher;
  try {
    watcher = watch(root, { recursive: true }, listener);
  } catch {
    watcher = watch(root, listener);
  }
  watcher.on('error', onError);
  return { close: () => watcher.close(), closedNames: () => null };
}

/** Linux watches single folders, and Node's own recursion would take one watch for every file, packages included. */
function watchEachFolder(root: string, { onChange, onError, isSkipped }: TreeWatcherPorts): TreeWatcher {
  const watchers = new Map<string, { close(): void; readonly ready?: Promise<unknown> }>();
  let isFollowing = false;
  const moved = new Map<string, { readonly folder: string; readonly name: string }>();
  /** By their folder. */
  const closedNames = new Map<string, Set<string>>();
  let isWhole = false;
  /** The system had no watches left. */
  let isBlind = false;
  let closed = false;
  const disk = diskReader(root);
  const isOnNetwork = isFar(lastSeenAt(root));

  const letGo = () => {
    for (const watcher of watchers.values()) watcher.close();
    watchers.clear();
    closedNames.clear();
    isWhole = false;
  };
  const close = () => {
    closed = true;
    letGo();
  };
  const fail = (error: Error) => {
    if (closed) return;
    close();
    onError(error);
  };

  function open(folder: string): void {
    const listener = (kind: string, name: string | null) => {
      if (closed) return;
      if (!name) return onChange('');
      onChange(join(folder, name));
      if (kind !== 'rename') return;
      // A command that starts now must not see a new file of secrets.
      if (isClosedName(name, false)) return void follow(folder, name);
      moved.set(join(folder, name), { folder, name });
      if (!isFollowing) void followMoved();
    };
    const path = join(root, folder);
    const watcher = isOnNetwork ? watchFar(root, path, listener) : watch(path, listener);
    watcher.on('error', (error) => (folder === '' ? fail(error) : forget(folder)));
    watchers.set(folder, watcher);
  }

  function forget(folder: string): void {
    // Most names that come and go are files.
    if (!watchers.has(folder)) return;
    for (const [known, watcher] of watchers) {
      if (known !== folder && !known.startsWith(`${folder}/`)) continue;
      watcher.close();
      watchers.delete(known);
      closedNames.delete(known);
    }
  }

  function note(folder: string, name: string, isThere: boolean): void {
    const names = closedNames.get(folder) ?? new Set();
    if (isThere) closedNames.set(folder, names.add(name));
    else names.delete(name);
  }

  /** A switch of the branch reports thousands at once. */
  async function followMoved(): Promise<void> {
    isFollowing = true;
    for (const [path, { folder, name }] of moved) {
      moved.delete(path);
      void follow(folder, name);
      await breathe();
    }
    isFollowing = false;
  }

  /** A name came or went: a new folder is entered, one that has gone is let go. */
  async function follow(folder: string, name: string): Promise<void> {
    const path = join(folder, name);
    const found = await disk.lstat(join(root, path)).catch(() => undefined);
    const isThere = found?.isDirectory() === true;
    note(folder, name, found !== undefined && isClosedName(name, isThere));
    // A folder reports its own end under its own name.
    if (!isThere && folder === '' && name === basename(root)) {
      const rootNow = await disk.lstat(root).catch(() => undefined);
      if (!rootNow?.isDirectory()) return fail(new Error(`ENOENT: ${root}`));
      // Another folder has taken its place.
      letGo();
      return enterRoot(true);
    }
    forget(path);
    if (isThere && !isSkipped(folder)) await enter(path, true);
  }

  /** `isNew`: what was made in a folder before it was watched counts as changed. */
  async function enter(start: string, isNew: boolean): Promise<void> {
    const queue = [start];
    for (const folder of queue) {
      try {
        const found = await disk.lstat(join(root, folder));
        if (closed) return;
        if (found && !watchers.has(folder)) open(folder);
        await watchers.get(folder)?.ready;
        if (isSkipped(folder)) continue;
        const entries = await disk.list(join(root, folder));
        // What comes after a silence is watched from the start.
        if (!entries) return fail(new Error('the disk does not answer'));
        for (const entry of entries) {
          const path = join(folder, entry.name);
          if (isNew && !closed) onChange(path);
          if (entry.isDirectory()) queue.push(path);
          if (isClosedName(entry.name, entry.isDirectory())) note(folder, entry.name, true);
        }
      } catch (error) {
        // Most often the folder is gone again. Without free watches the upper levels are still followed.
        if (codeOf(error) !== 'ENOSPC') continue;
        warn('fs watch:', root, messageOf(error));
        isBlind = true;
        return;
      }
    }
  }

  async function enterRoot(isNew: boolean): Promise<void> {
    await enter('', isNew);
    isWhole = true;
  }

  open('');
  void enterRoot(false);
  return {
    close,
    closedNames: () =>
      isWhole && !isBlind
        ? [...closedNames].flatMap(([folder, names]) => [...names].map((name) => join(folder, name)))
        : null,
  };
}
