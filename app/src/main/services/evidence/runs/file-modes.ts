// Who may run a file that a command has changed.
import type { FileState } from './project-files.ts';

const EXECUTABLE = 0o111;

/**
 * Whether the command gave the file other permissions. Written to a new file that then took its place, as by `mktemp` or
 * from an archive of git, a text has those of that file, which nobody meant: the project's file keeps its own. What the
 * agent itself has just written it may make a program, in whichever line.
 */
export function hasOtherMode(
  before: FileState,
  now: FileState,
  { isSame, isOwn }: { readonly isSame: boolean; readonly isOwn: boolean },
): boolean {
  const isProgramNow = (now.mode & ~before.mode & EXECUTABLE) !== 0;
  if (isProgramNow && isOwn) return false;
  return isSame && now.writtenNs === before.writtenNs ? now.mode !== before.mode : isProgramNow;
}
