/*
 * Lets a dragged tab or chat be dropped on a screen, with one set of listeners on the area around
 * all screens. While something is dragged, the screen under the pointer is looked up and its tab
 * bar marked. On a drop the mark goes first, then a tab moves its window there, or a chat is
 * opened there.
 */
import { calls } from '../state/calls/index.ts';
import { groupOf } from './lookups.ts';
import { moveToGroup } from './screens.ts';
import { barOf } from './tabs-bar.ts';

/** What a tab carries while it is dragged. */
export const WINDOW_DRAG_TYPE = 'text/instance-id';
/** What a chat carries while it is dragged out of the list. */
export const CHAT_DRAG_TYPE = 'text/x-varnolt-chat';

/** A tab or a chat that is dropped on a screen opens there. */
export function wireDrops(area: HTMLElement): void {
  // The one marked screen; dragover fires again and again, and only a change touches the classes.
  let over: HTMLElement | null = null;
  const mark = (screen: HTMLElement | null) => {
    if (over === screen) return;
    if (over) barOf(over).classList.remove('dragover');
    if (screen) barOf(screen).classList.add('dragover');
    over = screen;
  };
  // Asks for the types alone, because the browser withholds the data until the drop.
  const screenUnder = ({ target, dataTransfer }: DragEvent) =>
    [WINDOW_DRAG_TYPE, CHAT_DRAG_TYPE].some((type) => dataTransfer?.types.includes(type))
      ? groupOf(target as Element)
      : null;

  area.addEventListener('dragover', (event) => {
    const screen = screenUnder(event);
    mark(screen);
    if (!screen || !event.dataTransfer) return;
    // Without this the browser refuses the drop.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
  });
  area.addEventListener('dragleave', ({ relatedTarget }) => {
    // Also fires between elements inside the area; only a pointer that left it clears the mark.
    if (!area.contains(relatedTarget as Node | null)) mark(null);
  });
  area.addEventListener('drop', (event) => {
    const screen = screenUnder(event);
    mark(null);
    if (!screen || !event.dataTransfer) return;
    event.preventDefault();
    const instanceId = event.dataTransfer.getData(WINDOW_DRAG_TYPE);
    // A type that isn't carried reads as an empty string.
    if (instanceId) moveToGroup(instanceId, screen);
    else openChat(event.dataTransfer.getData(CHAT_DRAG_TYPE), screen);
  });
}

/**
 * Text that isn't JSON, or lacks either string, opens nothing.
 */
function openChat(dropped: string, screen: HTMLElement): void {
  try {
    const { agent, chatId } = JSON.parse(dropped);
    if (typeof agent === 'string' && typeof chatId === 'string') calls.openChatInGroup(agent, chatId, screen);
  } catch {}
}
