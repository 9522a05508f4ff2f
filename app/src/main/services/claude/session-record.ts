// What the Claude program keeps of a conversation: it begins each turn from there.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { isFolder, namesIn } from '../../core/look-up.ts';
import { isSafeArg, readPlainFile } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { takeAway } from '../engines/engine-homes.ts';
import { lackingIn } from '../engines/lost-answers.ts';
import type { CarriedMessage } from '../engines/queued-message.ts';

const foldersIn = (folder: string): string[] => namesIn(folder).map((name) => join(folder, name));
const recordFolders = () => foldersIn(join(userDataDir(), 'claude-home/projects'));

/** So many of the chat's last messages the program no longer knows. */
export function forgottenIn(sessionId: string, messages: readonly CarriedMessage[]): number {
  if (!isSafeArg(sessionId)) return 0;
  const read = () =>
    recordFolders()
      .map((folder) => orElse(() => readPlainFile(join(folder, `${sessionId}.jsonl`)), undefined))
      .find(Boolean);
  return lackingIn(read, sessionId, messages);
}

/** Removes what the Claude program keeps of one conversation: its record, its sub-agents' and its pictures. */
export function forgetClaudeSession(sessionId: string): void {
  if (!isSafeArg(sessionId)) return;
  const temporary = foldersIn(join(userDataDir(), 'claude-work')).filter((path) =>
    /\/claude-\d+$/.test(path),
  );
  for (const folder of [...recordFolders(), ...temporary.flatMap(foldersIn)]) {
    rmSync(join(folder, `${sessionId}.jsonl`), { force: true });
    const more = join(folder, sessionId);
    if (isFolder(more)) takeAway(more);
  }
}
