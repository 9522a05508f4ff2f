// What the Claude program keeps of a conversation: it begins each turn from there.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { isFolder, namesIn } from '../../core/look-up.ts';
import { isSafeArg, readPlainFile } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { takeAway } from '../engines/engine-homes.ts';
import type { CarriedMessage } from '../engines/queued-message.ts';

const foldersIn = (folder: string): string[] => namesIn(folder).map((name) => join(folder, name));
const recordFolders = () => foldersIn(join(userDataDir(), 'claude-home/projects'));

const END_CHARS = 80;
/** Of an answer's last paragraph, as it stands in the record: what was said before a step stands there by itself. */
const endOf = (answer: string): string =>
  JSON.stringify(answer.trim().split('\n\n').at(-1)?.slice(-END_CHARS)).slice(1, -1);

/** So many of the chat's last messages are to be told again: a full disk has kept the answers to them out of the record. */
export function lackingIn(sessionId: string, messages: readonly CarriedMessage[]): number {
  const answers = messages.flatMap(({ text, sid }, at) => (sid === sessionId ? [{ text, at }] : []));
  if (!isSafeArg(sessionId) || !answers[0]) return 0;
  const record = recordFolders()
    .map((folder) => orElse(() => readPlainFile(join(folder, `${sessionId}.jsonl`)), undefined))
    .find(Boolean);
  if (!record) return 0;
  // A record may be long, and its last answer stands at its end.
  const known = answers.findLastIndex(({ text }) => record.lastIndexOf(endOf(text)) >= 0);
  const lost = answers[known + 1];
  // With its question.
  return lost ? messages.length - Math.max(0, lost.at - 1) : 0;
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
