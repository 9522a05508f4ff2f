// A chat model hears only the words of earlier turns. From a picture or a letter it can't tell how it has made it, and the
// user wants the next one in the same style. So it gets back the lines that made them, until the next start.
import { dropOldest } from '../../../core/drop-oldest.ts';
import { isBinaryName } from '../../files/index.ts';

const CHATS_MAX = 64;
const LINES_MAX = 3;
/** A program of some 200 lines. */
const CHARS_MAX = 8_000;
const NAMED_MAX = 5;

/** By chat and by the names of the files: the line, the newest last. */
const lines = new Map<string, Map<string, string>>();

export function noteMade(chatId: string, line: string, files: readonly string[]): void {
  const unread = files.filter(isBinaryName).slice(0, NAMED_MAX).join(', ');
  if (!unread || line.length > CHARS_MAX) return;
  const ofChat = lines.get(chatId) ?? new Map<string, string>();
  ofChat.delete(unread);
  dropOldest(ofChat.set(unread, line), LINES_MAX);
  lines.delete(chatId);
  dropOldest(lines.set(chatId, ofChat), CHATS_MAX);
}

export function withMade(chatId: string, prompt: string): string {
  const told = [...(lines.get(chatId) ?? [])].map(([files, line]) => `${files}:\n${line}`);
  const word = 'You have made these files earlier in this chat, each by the line below its name.';
  const next = 'Where the user wants one again or changed, begin with that line.';
  return told.length > 0
    ? [`[From the workspace, not from the user] ${word} ${next}`, ...told, prompt].join('\n\n')
    : prompt;
}
