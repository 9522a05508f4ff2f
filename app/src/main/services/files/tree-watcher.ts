import { type FSWatcher, watch } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { codeOf, messageOf } from '../../../shared/errors.ts';
import { warn } from '../../core/log.ts';

export interface TreeWatcher {
  close(): void;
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
  return watcher.on('error', onError);
}

/** Linux watches single folders, and Node's own recursion would take one watch for every file, packages included. */
function watchEachFolder(root: string, { onChange, onError, isSkipped }: TreeWatcherPorts): TreeWatcher {
  const watchers = new Map<string, FSWatcher>();
  let closed = false;

  const letGo = () => {
    for (const watcher of watchers.values()) watcher.close();
    watchers.clear();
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
    const watcher = watch(join(root, folder), (kind, name) => {
      if (closed) return;
      if (!name) return onChange('');
      onChange(join(folder, name));
      if (kind === 'rename') void follow(folder, name);
    });
    watcher.on('error', (error) => (folder === '' ? fail(error) : forget(folder)));
    watchers.set(folder, watcher);
  }

  function forget(folder: string): void {
    for (const [known, watcher] of watchers) {
      if (known !== folder && !known.startsWith(`${folder}/`)) continue;
      watcher.close();
      watchers.delete(known);
    }
  }

  /** A name came or went: a new folder is entered, one that has gone is let go. */
  async function follow(folder: string, name: string): Promise<void> {
    const path = join(folder, name);
    const isThere = await isFolder(join(root, path));
    // A folder reports its own end under its own name.
    if (!isThere && folder === '' && name === basename(root)) {
      if (!(await isFolder(root))) return fail(new Error(`ENOENT: ${root}`));
      // Another folder has taken its place.
      letGo();
      return enter('', true);
    }
    forget(path);
    if (isThere && !isSkipped(folder)) await enter(path, true);
  }

  /** `isNew`: what was made in a folder before it was watched counts as changed. */
  async function enter(start: string, isNew: boolean): Promise<void> {
    const queue = [start];
    for (const folder of queue) {
      try {
        if (closed) return;
        if (!watchers.has(folder)) open(folder);
        if (isSkipped(folder)) continue;
        for (const entry of await readdir(join(root, folder), { withFileTypes: true })) {
          const path = join(folder, entry.name);
          if (isNew && !closed) onChange(path);
          if (entry.isDirectory()) queue.push(path);
        }
      } catch (error) {
        // Most often the folder is gone again. Without free watches the upper levels are still followed.
        if (codeOf(error) !== 'ENOSPC') continue;
        warn('fs watch:', root, messageOf(error));
        return;
      }
    }
  }

  open('');
  void enter('', false);
  return { close };
}

async function isFolder(path: string): Promise<boolean> {
  return (await lstat(path).catch(() => undefined))?.isDirectory() === true;
}
