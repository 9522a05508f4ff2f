import { agent } from '../../../core/i18n.ts';
import { enabledRoots, listDirSafe } from '../../files/index.ts';

export const FALLBACK_TREE_LINES = 400;
const FALLBACK_TREE_DEPTH = 4;

/** The paths in the enabled folders, for a model that can't list them itself. */
export function buildFsTree(): string {
  const lines: string[] = [];

  /** False when the tree is full. */
  function walk(folder: string, depth: number): boolean {
    const listing = listDirSafe(folder);
    return (listing.ok ? listing.entries : []).every(({ path, dir }) => {
      if (lines.length >= FALLBACK_TREE_LINES) return false;
      lines.push(dir ? `${path}/` : path);
      return !dir || depth >= FALLBACK_TREE_DEPTH || walk(path, depth + 1);
    });
  }

  const isWhole = enabledRoots().every((root) => {
    lines.push(`${root}/`);
    return walk(root, 1);
  });
  return [...lines, ...(isWhole ? [] : [agent('main.prov.treeCut')])].join('\n');
}
