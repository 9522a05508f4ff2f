/*
 * Runs real Git in a scratch project and checks the pieces cut from its diffs, first for a plain
 * edit, then for a conflicted merge. Both branches change the same line, so the order of checkouts
 * and commits matters.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectFolder } from '../project/testing/project-folder.ts';
import { diffPieces } from './diff-pieces.ts';

test('the lines of a diff stand so in the file, also where a merge has a conflict', () => {
  const lines = Array.from({ length: 20 }, (_, line) => `line ${line}`);
  const root = projectFolder({ 'draft.md': `${lines.join('\n')}\n` });
  const git = (...args: string[]) => {
    const me = ['-c', 'user.name=Ada', '-c', 'user.email=ada@localhost'];
    // A conflicted merge exits with an error status, which `spawnSync` returns without throwing.
    return spawnSync('git', [...me, ...args], { cwd: root, encoding: 'utf8' }).stdout;
  };
  const change = (text: string) => {
    writeFileSync(
      join(root, 'draft.md'),
      readFileSync(join(root, 'draft.md'), 'utf8').replace('line 9', text),
    );
    // Taken before the commit, after which `git diff` would print nothing.
    const diff = git('diff');
    git('commit', '-qam', text);
    return diff;
  };
  execFileSync('git', ['init', '-q', root]);
  git('add', '.');
  git('commit', '-qm', 'first');
  git('checkout', '-qb', 'roth');
  const plain = change('his');
  // The piece as it became precedes the one as it was, each with three unchanged lines on either
  // side.
  expect(diffPieces(root, plain)).toEqual([
    [join(root, 'draft.md'), 'line 6\nline 7\nline 8\nhis\nline 10\nline 11\nline 12\n'],
    [join(root, 'draft.md'), 'line 6\nline 7\nline 8\nline 9\nline 10\nline 11\nline 12\n'],
  ]);
  git('checkout', '-q', '-');
  change('mine');
  git('merge', 'roth');
  const [[path, piece] = []] = diffPieces(root, git('diff'));
  expect([path, piece]).toEqual([join(root, 'draft.md'), expect.stringContaining('mine\n=======\nhis\n')]);
  expect(readFileSync(join(root, 'draft.md'), 'utf8')).toContain(piece);
});
