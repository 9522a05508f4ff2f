/*
 * Deletes the files of one session under the program's two folders in the user data: the `.jsonl`
 * record and the folder that bears the session's id.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { isFolder, namesIn } from '../../core/look-up.ts';
import { isSafeArg } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { takeAway } from '../engines/engine-homes.ts';

const foldersIn = (folder: string): string[] => namesIn(folder).map((name) => join(folder, name));

/** Removes what the Claude program keeps of one conversation: its record, its sub-agents' and its pictures. */
export function forgetClaudeSession(sessionId: string): void {
  // The id becomes part of paths that are deleted, so an unfit one must stop here.
  if (!isSafeArg(sessionId)) return;
  const records = foldersIn(join(userDataDir(), 'claude-home/projects'));
  const temporary = foldersIn(join(userDataDir(), 'claude-work')).filter((path) =>
    /\/claude-\d+$/.test(path),
  );
  // The temporary tree is one level deeper: its `claude-` folders with a number hold the folders
  // to search.
  for (const folder of [...records, ...temporary.flatMap(foldersIn)]) {
    rmSync(join(folder, `${sessionId}.jsonl`), { force: true });
    const more = join(folder, sessionId);
    if (isFolder(more)) takeAway(more);
  }
}
