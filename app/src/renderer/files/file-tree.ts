// A folder is listed when it is opened, and listed again only while it is open.
import type { DirEntry, DirListing } from '../../shared/channels/files.ts';
import { oneAtATime } from '../../shared/one-at-a-time.ts';
import { firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { keyActivate } from '../base/elements.ts';
import { fileName } from '../base/file-names.ts';
import { t } from '../base/i18n.ts';
import { drawLongList } from '../base/long-list.ts';
import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls/index.ts';
import { kindIcon } from './file-kinds.ts';

interface Branch {
  readonly path: string;
  readonly box: HTMLElement;
  isOpen(): boolean;
  setOpen(isOpen: boolean): Promise<void>;
  refresh(): Promise<void>;
  /** Its rows are gone: neither it nor a folder below it is listed again. */
  forget(): void;
}

interface TreeNode {
  readonly element: HTMLElement;
  readonly branch?: Branch;
}

/** A set, since a project inside another shows the same folder twice. */
const openDirs = new Set<Branch>();
const painters = new Set<(row: HTMLElement) => void>();

/** The form in which paths from the main process are compared with the rows'. */
export const normalPath = (path = ''): string => path.replaceAll('\\', '/').replace(/\/+$/, '');

export const isAtOrBelow = (path: string, root: string): boolean =>
  path === root || path.startsWith(`${root}/`) || path.startsWith(`${root}\\`);

export function refreshOpenDirs(isChanged: (path: string) => boolean): void {
  for (const branch of openDirs) if (isChanged(branch.path)) void branch.refresh();
}

/** Folders whose rows went while they were open: they open again with their new ones. */
const toReopen = new Set<string | undefined>();

/** The trees are about to be drawn anew. */
export function forgetOpenDirs(): void {
  for (const row of document.querySelectorAll<HTMLElement>('#folder-tree [aria-expanded="true"]'))
    toReopen.add(row.dataset.dpath);
  openDirs.clear();
}

/** Every new row goes to `paint`; its path is `dataset.dpath`. The answer paints the rows that are there. */
export function paintTreeRows(paint: (row: HTMLElement) => void): () => void {
  painters.add(paint);
  return () => {
    for (const row of document.querySelectorAll<HTMLElement>('#folder-tree .tree-row')) paint(row);
  };
}

export function makeTreeEmpty(key: string, depth: number): HTMLElement {
  const note = el('div', 'tree-empty', t(key));
  note.style.setProperty('--depth', String(depth - 1));
  return note;
}

/** The children of a folder, at this depth. Rows outlive a new listing, and so does what is open below them. */
export function createBranch(path: string, depth: number, list: () => Promise<DirListing>): Branch {
  const box = el('div', 'tree-children');
  box.hidden = true;
  const nodes = new Map<string, TreeNode>();
  const keyOf = ({ name, dir }: DirEntry) => (dir ? `${name}/` : name);
  let isLoaded = false;

  function rowOf(entry: DirEntry): HTMLElement {
    const node = nodes.get(keyOf(entry)) ?? makeTreeNode(entry, depth);
    nodes.set(keyOf(entry), node);
    return node.element;
  }

  const refresh = oneAtATime(async () => {
    const listing = await list().catch(() => undefined);
    if (!listing?.ok) {
      // An error never erases a tree that is there.
      if (!isLoaded) box.replaceChildren(makeTreeEmpty('files.treeOpenFailed', depth));
      return;
    }
    isLoaded = true;
    const present = new Set(listing.entries.map(keyOf));
    for (const [key, node] of nodes) {
      if (present.has(key)) continue;
      node.branch?.forget();
      nodes.delete(key);
    }
    drawLongList(
      box,
      listing.entries,
      rowOf,
      present.size === 0 ? [makeTreeEmpty('files.treeEmpty', depth)] : [],
    );
  });

  const branch: Branch = {
    path,
    box,
    refresh,
    isOpen: () => openDirs.has(branch),
    async setOpen(isOpen) {
      box.hidden = !isOpen;
      if (!isOpen) return void openDirs.delete(branch);
      openDirs.add(branch);
      await refresh();
    },
    forget() {
      openDirs.delete(branch);
      for (const node of nodes.values()) node.branch?.forget();
    },
  };
  return branch;
}

function makeTreeNode(entry: DirEntry, depth: number): TreeNode {
  const { name, path, dir } = entry;
  const row = el(
    'div',
    `tree-row ${dir ? 'is-dir' : 'is-file'}`,
    kindIcon(name, dir),
    fileName('tree-name', name),
  );
  row.dataset.dpath = path;
  row.draggable = true;
  row.style.setProperty('--depth', String(depth - 1));
  const branch = dir ? createBranch(path, depth + 1, () => sundrel().listDir(path)) : undefined;
  const use = () => {
    if (!branch) return void calls.openFileViewer(entry, row);
    void branch.setOpen(!branch.isOpen());
    row.setAttribute('aria-expanded', String(branch.isOpen()));
  };
  if (branch) row.setAttribute('aria-expanded', 'false');
  keyActivate(row, use);
  row.addEventListener('click', firstPress(use));
  for (const paint of painters) paint(row);
  if (toReopen.delete(path)) use();
  return branch ? { element: el('div', '', row, branch.box), branch } : { element: el('div', '', row) };
}
