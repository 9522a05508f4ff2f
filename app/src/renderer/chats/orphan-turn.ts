import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import type { Chat } from '../state/chats.ts';
import { instOf } from '../state/windows.ts';
import { addSysNote } from '../windows/sys-note.ts';

/** The note goes with the turn. */
export const STILL_RUNNING = '.still-running';

/** A turn begun before the page was loaded is shown again here; where it can't be, a note says that it runs. */
export async function noteOrphanTurn(
  agent: OutboxAgent,
  instanceId: string,
  chat: Chat,
  feed: HTMLElement,
): Promise<void> {
  const answer = await sundrel()
    .turnsOrphans(agent, chat.id, instanceId)
    .catch(() => undefined);
  if (!answer?.ok || answer.resumed.ok || !answer.list.some(({ chatId }) => chatId === chat.id)) return;
  const inst = instOf(agent, instanceId);
  if (inst.chat !== chat || inst.busy || !feed.isConnected || feed.querySelector(STILL_RUNNING)) return;
  addSysNote(feed, t('chat.turnStillRunning')).classList.add(STILL_RUNNING.slice(1));
}
