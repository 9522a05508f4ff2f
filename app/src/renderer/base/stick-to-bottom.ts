/** One conscious turn of the wheel goes farther, a slip doesn't. */
const STICK_BOTTOM_PX = 80;

/** A feed follows its end until the person scrolls away from it; the latch is kept with the element. */
export interface Feed extends HTMLElement {
  _stickInit?: boolean;
  _pinBottom?: boolean;
  /** Where `scrollDown` itself scrolled to: that scroll event is no gesture. */
  _lastAutoTop?: number;
  /** Where it last stood, whoever moved it. */
  _lastTop?: number;
}

export const atBottom = (feed?: Feed | null): boolean =>
  !!feed && feed.scrollHeight - feed.scrollTop - feed.clientHeight < STICK_BOTTOM_PX;

/** A module that listens to the same scrolling calls this first, so that it reads the new state. */
export function initStickToBottom(feed?: Feed | null): void {
  if (!feed?.addEventListener || feed._stickInit) return;
  feed._stickInit = true;
  feed._pinBottom ??= true;
  const size = () => `${feed.clientWidth} ${feed.clientHeight}`;
  let known: string | undefined;
  feed.addEventListener('scroll', () => {
    const isLower = feed.scrollTop > (feed._lastTop ?? Infinity);
    feed._lastTop = feed.scrollTop;
    if (feed.scrollTop === feed._lastAutoTop) return;
    known ??= size();
    // In a feed of a new size the text has moved, not the person.
    if (size() !== known) return;
    // Nobody leaves the end downwards: a part of a long text has got its real height.
    if (feed._pinBottom && isLower) scrollDown(feed);
    else feed._pinBottom = atBottom(feed);
  });
  // Who unfolds something reads it: what comes below then waits.
  for (const gesture of ['click', 'keyup'])
    feed.addEventListener(gesture, () => {
      feed._pinBottom = atBottom(feed);
    });
  // A picture has its height only now.
  feed.addEventListener('load', () => scrollDown(feed), true);
  // A composer that grows takes the room from below.
  new ResizeObserver(() => {
    known = size();
    scrollDown(feed);
  }).observe(feed);
}

export function stickToBottom(feed?: Feed | null): boolean {
  if (!feed) return false;
  return feed._stickInit ? !!feed._pinBottom : atBottom(feed);
}

/** `force` is an explicit move down: from then on the feed follows its end again. */
export function scrollDown(feed?: Feed | null, force = false): void {
  if (!feed) return;
  initStickToBottom(feed);
  if (!force && !stickToBottom(feed)) return;
  if (force) feed._pinBottom = true;
  // To measure a window behind its tab it would have to be laid out; it scrolls when it comes to the front.
  if (feed.closest('.is-bg')) return;
  feed.scrollTop = feed.scrollHeight;
  feed._lastTop = feed._lastAutoTop = feed.scrollTop;
}
