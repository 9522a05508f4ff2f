// The person's own folders, such as Downloads. One server carries all chats, so its cage hides these folders from each: of a
// file that the person opens to one chat, its agent gets a copy.
import { isExistingFile } from '../../../core/look-up.ts';
import { isThere } from '../../../core/safe/index.ts';
import { commandPlaces } from '../../access/bulk-safe.ts';
import { outsideReadable } from '../../engines/claude-cage.ts';
import { isHiddenInTurn } from '../../engines/turn-belt.ts';
import { copyForChat } from '../../files/index.ts';
import type { CodexTurn } from '../turn/codex-turn.ts';
import { readAnywhereOf } from './codex-approval-info.ts';
import type { CardInfo } from './codex-door.ts';

const HIDDEN =
  "Nothing ran, and nobody was asked: your shell can't see the user's own folders, so these look missing or empty there: {files}. Do not call them so. Of a single file you get a copy: open it by its full path, such as `cat /home/ann/Downloads/prices.csv`, and the user is asked. If you don't know its name, ask them for it, or to attach the file to a message. With full access, working by yourself, you can read all of it as it is.";
const COPIED =
  "The user allowed this. Your shell can't see their own folders, so the line did not run, and you have copies: {files}. Run it with these.";
const NOT_COPIED =
  'The user allowed this, but no copy could be made for you of {files}: it is larger than 100 MB, or the disk is full. Ask them to put it into the project.';

/** What a command that only reads would open of those folders. */
export function hiddenFrom({ kind, detail, cwd }: CardInfo, turn: CodexTurn): string[] {
  if (kind !== 'command' || readAnywhereOf(turn)) return [];
  return commandPlaces(detail, cwd).filter(
    (path) => isThere(path) && isHiddenInTurn(turn.rec.chatId ?? '', path),
  );
}

/** For a whole folder, or a file that stays closed: no card could open it. */
export function wordForHidden(hidden: readonly string[]): string | undefined {
  const canHaveCopies = hidden.every((path) => isExistingFile(path) && outsideReadable(path));
  return canHaveCopies ? undefined : HIDDEN.replace('{files}', () => hidden.join(', '));
}

/** After the person's yes. */
export async function copiesWord(hidden: readonly string[], turn: CodexTurn): Promise<string | undefined> {
  if (hidden.length === 0) return undefined;
  const copies: string[] = [];
  for (const path of hidden) {
    const copy = await copyForChat(path, turn.ag, turn.rec.chatId ?? '');
    if (!copy) return NOT_COPIED.replace('{files}', () => path);
    copies.push(`${copy} is ${path}`);
  }
  return COPIED.replace('{files}', () => copies.join(', '));
}
