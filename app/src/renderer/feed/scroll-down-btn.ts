import { button, named } from '../base/buttons.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { initStickToBottom, scrollDown, stickToBottom } from '../base/stick-to-bottom.ts';
import { feedOf, focusInput } from '../windows/lookups.ts';

const FAR_PX = 120;

/** The latch is asked first: while an answer runs at the feed's end, nothing is measured. */
function shouldShow(feed: HTMLElement): boolean {
  if (stickToBottom(feed) || feed.clientHeight === 0) return false;
  return feed.scrollHeight - feed.scrollTop - feed.clientHeight > Math.max(FAR_PX, feed.clientHeight / 2);
}

/** The way back to the newest message, for a person who went far up. It hangs above the composer. */
export function setupScrollDownBtn(col: HTMLElement): void {
  const feed = feedOf(col);
  const row = col.querySelector('.composer-row');
  if (!feed || !row || row.querySelector('.scroll-down-btn')) return;
  const recompute = () => down.toggleAttribute('hidden', !shouldShow(feed));
  const jump = () => {
    scrollDown(feed, true);
    recompute();
    focusInput(col);
  };
  const down = named(
    button('scroll-down-btn', jump, svgIcon(['M12 5v14M6 13l6 6 6-6'])),
    t('chat.scrollDown'),
  );
  down.hidden = true;
  row.append(down);
  // Its listener has to run first: the button reads what it decided.
  initStickToBottom(feed);
  feed.addEventListener('scroll', recompute);
  new ResizeObserver(recompute).observe(feed);
  new MutationObserver(recompute).observe(feed, { subtree: true, childList: true, characterData: true });
}
