import { join } from 'node:path';
import type { Refusal } from '../../../shared/channels/files.ts';
import { gitLine } from '../../../shared/git-line.ts';
import { isThere } from '../../core/safe/index.ts';
import { conflictsWithoutMarks } from './conflict-markers.ts';
import { gitFolderOf } from './git-folder.ts';
import { refuse } from './refusals.ts';
import { repoRootOf } from './repo-lock.ts';

/** What git has begun in a terminal and waits to go on with, by a file that it keeps until then. */
const BEGUN = [
  ['rebase-merge', 'rebase'],
  ['rebase-apply', 'rebase'],
  ['MERGE_HEAD', 'merge'],
  ['CHERRY_PICK_HEAD', 'cherry-pick'],
  ['REVERT_HEAD', 'revert'],
] as const;

/** Nobody reads a longer line. */
const NAMES_MAX = 5;

/** Says how to end it. */
export async function refuseForUnfinished(project: string): Promise<Refusal | undefined> {
  const root = (await repoRootOf(project)) ?? project;
  const folder = await gitFolderOf(root);
  const what = folder && BEGUN.find(([file]) => isThere(join(folder, file)))?.[1];
  if (!what) return undefined;
  const [on, back] = ['--continue', '--abort'].map((flag) => gitLine(root, what, flag));
  // Who settles a file in an editor, or has an agent do it, hasn't told git so. Git would also take one that isn't settled.
  const others = (await conflictsWithoutMarks(root)).map((name) => `:(exclude,literal)${name}`);
  const add = gitLine(root, 'add', '-u', ...(others.length > 0 ? ['--', ...others] : []));
  // Of a whole folder that one side deleted, git itself lists the files when it is told to go on.
  const steps = [`! ${gitLine(root, 'grep', '^<<<<<<< ')}`, ...(others.length > NAMES_MAX ? [] : [add]), on];
  const go = steps.join(' && ');
  return refuse('main.git.unfinished', { what, go, back });
}
