import { join } from 'node:path';
import { configurePlaces } from '../../../files/index.ts';
import { noteFsChange } from '../project-snapshot.ts';
import { projectFolder, type Tree, writeTree } from './project-folder.ts';

/** A function long enough to count as a whole definition; those of one `seed` have the same body. */
export const longFunction = (name: string, seed = 'a'): string =>
  `export function ${name}(list) {\n${[1, 2, 3, 4, 5, 6, 7].map((n) => `  list.push('${seed}${n}');\n`).join('')}}\n`;

/** Switches these folders on, and all others off. */
export function enable(...roots: string[]): void {
  configurePlaces({ getEnabledRoots: () => roots });
  noteFsChange({ roots });
}

/** The only enabled project. The test plays its watcher. */
export function enabledProject(tree: Tree, root = projectFolder({})) {
  writeTree(root, tree);
  enable(root);
  const changed = (...names: string[]) => {
    for (const filename of names) noteFsChange({ root, filename });
  };
  return {
    root,
    at: (name: string) => join(root, name),
    changed,
    write(more: Tree) {
      writeTree(root, more);
      changed(...Object.keys(more));
    },
  };
}
