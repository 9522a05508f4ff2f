// The chat in which the person was last. A start opens some chats again, and knows by it which one comes to the front.
import { readStored, writeStored } from '../base/stored.ts';
import { chatIdOfWindow } from './windows.ts';

const KEY = 'tabs:front';

/** Until the windows of this run are noted. */
export const chatInFrontBefore = (): string | null => readStored(KEY);

/** Of several screens the one with the keyboard counts. */
export function noteChatInFront(windows: readonly HTMLElement[]): void {
  const inSight = windows.filter((col) => !col.classList.contains('is-bg'));
  const col = inSight.find((each) => each.contains(document.activeElement)) ?? inSight[0];
  const chatId = col ? chatIdOfWindow(col) : null;
  if (chatId !== readStored(KEY)) writeStored(KEY, chatId);
}
