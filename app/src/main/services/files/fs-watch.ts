import { dirname, join } from 'node:path';
import type { FsChange } from '../../../shared/channels/files.ts';
import { messageOf } from '../../../shared/errors.ts';
import { attempt } from '../../core/attempt.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { warn } from '../../core/log.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import type { WindowHandle } from '../../core/shell-types.ts';
import { walkClosedNames } from './closed-names.ts';
import { type TreeWatcher, watchTree } from './tree-watcher.ts';

const FS_WATCH_DEBOUNCE_MS = 300;

/** What listeners inside the main process hear at once and unfiltered. */
export type FsEvent =
  { readonly roots: readonly string[] } | { readonly root: string; readonly filename: string };

interface FsWatchPorts {
  readonly getMainWindow: () => WindowHandle | null | undefined;
  readonly isSkipped: (path: string) => boolean;
}

let ports: FsWatchPorts = { getMainWindow: () => undefined, isSkipped: () => false };
let wanted: ReadonlySet<string> = new Set();
const opening = new Set<string>();
const watchers = new Map<string, TreeWatcher>();
/** Roots that were watched before, or couldn't be: the window knows nothing of what is in them by now. */
const left = new Set<string>();
const listeners = new Set<(event: FsEvent) => void>();
/** The changed folders of a root, or "all" when the system didn't say what changed. */
const pending = new Map<string, Set<string> | 'all'>();
let flushTimer: NodeJS.Timeout | undefined;

export function init(given: FsWatchPorts): void {
  ports = given;
}

export function onFsChange(listener: (event: FsEvent) => void): void {
  listeners.add(listener);
}

/** The files of secrets and the repositories in a project, relative to it. */
export function closedNames(root: string): string[] {
  const watched = [...watchers].find(([known]) => resolveSafe(known) === resolveSafe(root));
  return watched?.[1].closedNames() ?? walkClosedNames(root);
}

/** Watches exactly these folders. An empty list ends every watcher. */
export function syncWatchRoots(roots: readonly string[]): void {
  wanted = new Set(Array.isArray(roots) ? roots.map(String) : []);
  tell({ roots: [...wanted] });
  for (const [root, watcher] of watchers) {
    if (wanted.has(root)) continue;
    watcher.close();
    watchers.delete(root);
    left.add(root);
    pending.delete(root);
  }
  for (const root of wanted) if (!watchers.has(root) && !opening.has(root)) void openLater(root);
  if (watchers.size > 0 || opening.size > 0) return;
  clearTimeout(flushTimer);
  flushTimer = undefined;
  pending.clear();
}

/** Listed first, in the background: the system may ask the person whether we may look into the folder at all. */
async function openLater(root: string): Promise<void> {
  opening.add(root);
  try {
    if (!(await diskReader(root).list(root))) throw new Error('the disk does not answer');
    if (!wanted.has(root)) return;
    watchers.set(root, openWatcher(root));
    if (left.delete(root)) queueChange(root, '');
  } catch (error) {
    warn('fs watch:', root, messageOf(error));
    left.add(root);
  } finally {
    opening.delete(root);
  }
}

function openWatcher(root: string): TreeWatcher {
  return watchTree(root, {
    isSkipped: ports.isSkipped,
    onChange: (name) => queueChange(root, name),
    onError: (error) => {
      warn('fs watch error:', root, error.message);
      watchers.get(root)?.close();
      watchers.delete(root);
      left.add(root);
      // Most likely the folder was moved or its disk pulled out: the window marks the project.
      queueChange(root, '');
    },
  });
}

function queueChange(root: string, filename: string): void {
  tell({ root, filename });
  if (filename && ports.isSkipped(filename)) return;
  const folders = pending.get(root) ?? new Set();
  if (!filename) pending.set(root, 'all');
  else if (folders !== 'all') pending.set(root, folders.add(dirname(join(root, filename))));
  // Never pushed back: a steady stream of changes still shows every 300 ms.
  flushTimer ??= setTimeout(flush, FS_WATCH_DEBOUNCE_MS);
}

function flush(): void {
  flushTimer = undefined;
  const changes = [...pending];
  pending.clear();
  const window = ports.getMainWindow();
  if (!window || window.isDestroyed()) return;
  for (const [root, folders] of changes) {
    const change: FsChange = folders === 'all' ? { root, all: true } : { root, dirs: [...folders] };
    attempt('fs:changed send', () => window.webContents.send('fs:changed', change));
  }
}

function tell(event: FsEvent): void {
  for (const listener of listeners) attempt('fs listener', () => listener(event));
}
