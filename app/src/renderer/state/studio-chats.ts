// The chats whose studio stands open. Only they lead back to a film or a house, so a restart opens them again.
import { readStoredList, writeStored } from '../base/stored.ts';

const KEY = 'studio:chats';
/** The end of the workspace closes the studios as well, which nobody has asked for. */
const PAUSE_MS = 3000;
let timer: number | undefined;
let openNow: () => readonly unknown[] = () => [];

export function noteStudioChats(chatsNow: () => readonly unknown[]): void {
  openNow = chatsNow;
  window.clearTimeout(timer);
  timer = window.setTimeout(() => writeStored(KEY, JSON.stringify(chatsNow())), PAUSE_MS);
}

/** Those of the last run, until somebody uses the window: a system may restart twice. */
export function studioChatsOfBefore(): readonly unknown[] {
  const chats = readStoredList(KEY);
  if (chats.length > 0)
    window.addEventListener('pointerdown', () => noteStudioChats(openNow), { once: true });
  return chats;
}
