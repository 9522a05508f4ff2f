import { confirmDialog } from '../base/dialog.ts';
import { t } from '../base/i18n.ts';
import { startNewChatInWindow } from '../chats/window-chat.ts';
import { isSendBusy } from '../send/busy.ts';
import { stopColumn } from '../send/stop.ts';
import { calls } from '../state/calls/index.ts';
import { claudeInstances, codexInstances } from '../state/windows.ts';
import { colOf, groupOf, openWindowsOf, toggleOf } from './lookups.ts';
import { tidyScreens } from './screens.ts';
import { forgetTabOrder } from './tab-order.ts';
import { markToggle } from './tabs.ts';
import { returnTabsBar } from './tabs-bar.ts';

/** By a press of the person, who may only want the window out of the way: work is ended on their word alone. */
export async function closeOnPress(col: HTMLElement | null): Promise<void> {
  const question = {
    title: t('main.wg.busyMsg'),
    text: t('main.wg.busyDetail'),
    yes: t('main.wg.close'),
  };
  if (!col || !isSendBusy(col) || (await confirmDialog(question))) closeWindow(col);
}

/** Stops what the window does and takes it away. Its chat stays in the list. */
export function closeWindow(col: HTMLElement | null): void {
  if (!col || col.classList.contains('is-closed')) return;
  const { agent = '', instanceId = '' } = col.dataset;
  const screen = groupOf(col);
  const hadFocus = col.contains(document.activeElement);
  for (const step of [() => stopColumn(col), () => startNewChatInWindow(agent, instanceId)]) {
    // A window whose engine fails can be closed all the same.
    try {
      step();
    } catch {}
  }
  calls.closePlanWindowOf(col);
  calls.endComposer(col);
  calls.endDictation(col);
  calls.endReading(col);
  returnTabsBar(col);
  // The agent's first window is found by its agent, also while it is closed.
  if (col === colOf(agent)) col.classList.add('is-closed');
  else col.remove();
  forgetTabOrder(instanceId);
  (agent === 'claude' ? claudeInstances : codexInstances).delete(instanceId);
  toggleOf(agent)?.classList.toggle('is-on', openWindowsOf(agent).length > 0);
  markToggle(agent);
  tidyScreens(screen);
  if (hadFocus) (nextInFront(screen) ?? toggleOf(agent))?.focus();
}

const nextInFront = (screen: HTMLElement | null): HTMLElement | null =>
  (screen?.isConnected ? screen : document).querySelector('.tab.active');
