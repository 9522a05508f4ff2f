// A command brings its work into the project first and its build after that: the person's own watcher builds, too, whenever a
// source is saved, also while a card is open, and what it has left there will do.
import { dirname } from 'node:path';
import { isThere } from '../../../core/safe/index.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { isBuild } from '../../actions/own-output.ts';
import { isOpenPlace } from '../../actions/sweep.ts';
import { leaveAsIs, recoveryPlan } from '../../edits/provider-edits.ts';
import { isOvertaken } from '../command-answer.ts';
import type { CommandRunResult } from '../sandbox/job-types.ts';

type Changes = readonly CopyChange[];

function foldersOf(files: Changes): ReadonlySet<string> {
  const folders = new Set<string>();
  for (const { path } of files)
    for (let folder = dirname(path); !folders.has(folder); folder = dirname(folder)) folders.add(folder);
  return folders;
}

/** Each with the new folders that it needs. */
export function buildApart(changes: Changes): { readonly work: Changes; readonly build: Changes } {
  const isFolder = ({ content }: CopyChange) => content === null;
  const files = changes.filter((change) => !isFolder(change));
  const built = new Set(files.filter((change) => isBuild(change) && isOpenPlace(change)));
  const ofBuild = foldersOf([...built]);
  const ofWork = foldersOf(files.filter((change) => !built.has(change)));
  const isOfBuild = (change: CopyChange) =>
    isFolder(change) ? ofBuild.has(change.path) && !ofWork.has(change.path) : built.has(change);
  return {
    work: changes.filter((change) => !isOfBuild(change)),
    build: changes.filter(isOfBuild),
  };
}

const isAsFound = (change: CopyChange): boolean =>
  change.beforeRevision === null ? !isThere(change.path) : !isOvertaken(change);

/** Answers what has come, or why nothing could though nobody else was at work there. */
export async function publishBuild(
  build: Changes,
  publish: (changes: Changes) => Promise<{ readonly held?: CommandRunResult | undefined }>,
): Promise<{ readonly brought: Changes; readonly held?: CommandRunResult }> {
  let left = build.filter(isAsFound);
  while (left[0]) {
    const { held } = await publish(left);
    if (!held) break;
    // Halfway through, somebody else wrote what had already come. Nobody has to put a build back.
    const plan = held.summary.code === 'TASK_BATCH_RECOVERY_REQUIRED' && recoveryPlan(left[0].path);
    if (plan) await leaveAsIs(plan);
    const open = left.filter(isAsFound);
    if (open.length === left.length) return { brought: [], held };
    left = open;
  }
  return { brought: left };
}
