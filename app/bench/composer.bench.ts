/*
 * Measures two parts of the composer in the built page: typing into the emoji search, and drawing
 * 1,000 messages with and without hover bars. A small bundle puts the needed functions on the
 * window, and a single function run inside the page then does the timing and returns plain
 * numbers. Each cost is set beside the same kind of change without the part in question.
 */
import { buildSync } from 'esbuild';
import { figure } from './figure.ts';
import { openPage } from './page.ts';

// The window's own modules once more in the built page, where they can be called one by one.
const PARTS = `
  import { emojiPickerEl } from './composer/reactions/emoji-picker.ts';
  import { msgHoverBar } from './composer/reactions/hover-bar.ts';
  import { addBotText } from './feed/saved-answer.ts';
  import { offer } from './state/calls/index.ts';
  import { addUserBubble } from './windows/user-bubble.ts';
  window.parts = { addBotText, addUserBubble, emojiPickerEl, msgHoverBar, offer };`;

interface Parts {
  addBotText(feed: HTMLElement, text: string, msg: object): void;
  addUserBubble(feed: HTMLElement, text: string): void;
  emojiPickerEl(onPick: () => void): HTMLElement;
  msgHoverBar(...args: unknown[]): void;
  offer(entries: object): void;
}

/**
 * The bundle stays in memory and is evaluated in the page. Style sheets are loaded as empty, since
 * only the functions are wanted, and the relative folder means the bench has to be started from
 * the repository's root.
 */
const { outputFiles } = buildSync({
  stdin: { contents: PARTS, resolveDir: 'app/src/renderer' },
  bundle: true,
  write: false,
  loader: { '.css': 'empty' },
});
const { page, close } = await openPage({});
await page.evaluate(outputFiles[0]?.text ?? '');
/**
 * This function runs in the browser, so it can use nothing from the module around it except types,
 * and only data comes back.
 */
const costs = await page.evaluate(async () => {
  const { parts } = window as unknown as { parts: Parts };
  const middle = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1] ?? 0;
  /** With the layout that the change causes. */
  const costOf = async (change: () => void) => {
    // Waits for a frame and then for a timer behind it, so drawing left over from the previous
    // change is not charged to this one.
    await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
    const start = performance.now();
    change();
    // Reading the height forces the browser to do the layout now, inside the measured time.
    void document.body.offsetHeight;
    return performance.now() - start;
  };

  const picker = parts.emojiPickerEl(() => undefined);
  document.body.append(picker);
  const search = picker.querySelector('input') as HTMLInputElement;
  const [keys, plain] = [[], []] as [number[], number[]];
  // The queries grow letter by letter as in typing, in Russian and English, and short ones can
  // match far more than long ones.
  for (const query of 'а р ра рак ракета e s sm smile о к ко кот a fl flag'.split(' ')) {
    plain.push(await costOf(() => search.setAttribute('placeholder', query)));
    keys.push(await costOf(() => Object.assign(search, { value: query }).dispatchEvent(new Event('input'))));
  }
  picker.remove();

  let hasBar = false;
  const address = './calls.js';
  const { calls } = await import(address);
  // The page's other calls stay as they are; only the hover bar gets a switch, so both ways of
  // drawing run the same code up to that point.
  parts.offer({ ...calls, msgHoverBar: (...args: unknown[]) => hasBar && parts.msgHoverBar(...args) });
  const feed = document.querySelector('.agent-history') as HTMLElement;
  // Builds 500 questions and 500 answers in a detached element and moves them into the feed in one
  // go, so layout happens once.
  const draw = () => {
    const part = document.createElement('div');
    for (let n = 0; n < 500; n += 1) {
      parts.addUserBubble(part, 'Why is the letter sent twice?');
      parts.addBotText(part, 'Two places send it. I kept **one**:\n\n- the form\n- `paid.ts`', {
        role: 'bot',
      });
    }
    feed.append(...part.children);
  };
  const [withBar, without] = [[], []] as [number[], number[]];
  // The two ways take turns, 11 runs each, so a page that slows down or warms up affects both
  // alike. The feed is emptied before the clock starts.
  for (let run = 0; run < 22; run += 1) {
    hasBar = run % 2 === 0;
    feed.replaceChildren();
    (hasBar ? withBar : without).push(await costOf(draw));
  }
  return {
    ...{ key: middle(keys), slowest: Math.max(...keys), plain: middle(plain) },
    ...{ withBar: middle(withBar), without: middle(without) },
  };
});
await close();

figure('a key in the emoji search (bare: a field alone)', costs.key, costs.plain);
figure('the slowest such key (bare: one frame)', costs.slowest, 1000 / 60);
figure('1000 messages with hover bars (bare: without)', costs.withBar, costs.without);
