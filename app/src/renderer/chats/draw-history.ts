import type { ChatMessage } from '../../shared/chat-records.ts';
import { el } from '../base/el.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';

const PAGE = 20;
/** How far above the shown part earlier messages are made ready. */
const AHEAD = '800px';

/** Draws the end of a chat; what stands above comes as the person scrolls up to it, however long the chat is. */
export function drawHistory(
  feed: HTMLElement,
  messages: readonly ChatMessage[],
  draw: (page: HTMLElement, msg: ChatMessage) => void,
): void {
  const shown = [...messages];
  const takePage = (): Node[] => drawPage(feed, shown.splice(-PAGE), draw);
  feed.replaceChildren(...takePage());
  scrollDown(feed, true);
  if (shown.length === 0) return;

  const top = el('div', 'feed-earlier');
  const watcher = new IntersectionObserver(
    (entries) => {
      if (!top.isConnected) watcher.disconnect();
      // The last one tells how it is now.
      if (!entries.at(-1)?.isIntersecting) return;
      keepPlace(feed, top.nextElementSibling, () => top.after(...takePage()));
      // Looked at anew: the place may be in sight still.
      watcher.unobserve(top);
      if (shown.length > 0) watcher.observe(top);
      else top.remove();
    },
    { root: feed, rootMargin: `${AHEAD} 0px 0px` },
  );
  feed.prepend(top);
  watcher.observe(top);
}

/** Beside the feed and out of sight: in the feed itself each message would cost a layout of all before it. */
export function drawPage(
  feed: HTMLElement,
  messages: readonly ChatMessage[],
  draw: (page: HTMLElement, msg: ChatMessage) => void,
): Node[] {
  const page = el('div', 'agent-history');
  page.style.display = 'none';
  feed.after(page);
  for (const msg of messages) draw(page, msg);
  page.remove();
  return [...page.childNodes];
}

/** What the person reads stays where it is while something grows above it. */
function keepPlace(feed: HTMLElement, anchor: Element | null, change: () => void): void {
  const topOf = () => anchor?.getBoundingClientRect().top ?? 0;
  const before = topOf();
  change();
  feed.scrollTop += topOf() - before;
}
