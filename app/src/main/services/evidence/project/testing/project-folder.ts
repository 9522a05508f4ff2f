/*
 * Writes a map of relative paths to contents into a temporary folder, which can also become a git
 * repository.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { tempFolder } from '../../../../../../test/temp-folder.ts';

export type Tree = Readonly<Record<string, string | Buffer>>;

export function writeTree(root: string, tree: Tree): void {
  for (const [name, content] of Object.entries(tree)) {
    // `writeFileSync` creates no parents; `recursive` also accepts a folder that already exists.
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), content);
  }
}

export function projectFolder(tree: Tree): string {
  const root = tempFolder();
  writeTree(root, tree);
  return root;
}

export function gitProject(tree: Tree): string {
  const root = projectFolder(tree);
  execFileSync('git', ['init', '-q'], { cwd: root });
  // Staged but never committed, so `HEAD` has no commit yet; what the tree's own `.gitignore`
  // matches stays untracked.
  execFileSync('git', ['add', '-A'], { cwd: root });
  return root;
}
