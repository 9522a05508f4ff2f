// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { clampPopupToViewport, keyActivate, makeSwitch } from './elements.ts';
import { menuRow, openMenuPop } from './menu-pop.ts';
import { atBottom, type Feed, scrollDown, stickToBottom } from './stick-to-bottom.ts';
import { drawWave } from './wave.ts';

/** An element whose sizes are given: nothing is laid out here. */
const sized = (sizes: Record<string, number>): Feed => {
  const element = document.createElement('div');
  // Own properties hide the getters of the prototype. They are writable because the code under
  // test sets `scrollTop` and the tests change the heights later.
  for (const [name, value] of Object.entries(sizes))
    Object.defineProperty(element, name, { value, writable: true });
  document.body.append(element);
  return element;
};

test('a feed follows its end until the person leaves it', () => {
  // 1000 - 300 - 621 leaves 79 pixels below the view, which still counts as the end. At 620 it is
  // 80, and the feed counts as left.
  const feed = sized({ scrollHeight: 1000, clientHeight: 300, scrollTop: 621 });
  const gesture = (top: number) => {
    feed.scrollTop = top;
    feed.dispatchEvent(new Event('scroll'));
  };
  expect([atBottom(feed), stickToBottom(feed), stickToBottom(undefined)]).toEqual([true, true, false]);
  scrollDown(feed);
  // The event that a browser sends after the feed's own scrolling must not be taken for the
  // person's.
  feed.dispatchEvent(new Event('scroll'));
  expect([feed.scrollTop, stickToBottom(feed)]).toEqual([1000, true]);
  gesture(620);
  scrollDown(feed);
  expect([feed.scrollTop, stickToBottom(feed)]).toEqual([620, false]);
  gesture(621);
  expect(stickToBottom(feed)).toBe(true);
  gesture(0);
  // The second argument takes the feed to its end although the person has left it, and from then
  // on it follows again.
  scrollDown(feed, true);
  expect([feed.scrollTop, stickToBottom(feed)]).toEqual([1000, true]);

  // A part of a long answer gets its real height, and the browser moves the feed down with it, but not to the end.
  Object.assign(feed, { scrollHeight: 9000 });
  // 9000 - 300 - 8000 leaves 700 pixels, far more than the 80 that counted as leaving above. But
  // the feed moved down from 1000, not up, so the scroll event alone must bring it to the end.
  gesture(8000);
  expect([feed.scrollTop, stickToBottom(feed)]).toEqual([9000, true]);

  // A picture that comes late makes the feed longer.
  feed.append(document.createElement('img'));
  Object.assign(feed, { scrollHeight: 1200 });
  // A load event doesn't bubble, so an ordinary listener on the feed would miss it.
  feed.firstChild?.dispatchEvent(new Event('load'));
  expect(feed.scrollTop).toBe(1200);

  // So does a list that the person unfolds, but that one is being read.
  Object.assign(feed, { scrollHeight: 2000 });
  // After the click 2000 - 300 - 1200 leaves 500 pixels below, and a `scrollDown` without its
  // second argument must leave the place alone.
  feed.firstChild?.dispatchEvent(new Event('click', { bubbles: true }));
  scrollDown(feed);
  expect(feed.scrollTop).toBe(1200);
});

// At zoom 1.25 the window is 1000 / 1.25 = 800 wide, so the left may be 800 - 8 - 200 = 592 at
// most. A popup wider than the window ends at the margin of 8, as the lower bound is applied last.
// An empty or zero zoom counts as 1, which gives 600 - 8 - 200 = 392 for the top. A set `bottom`,
// even `0px`, leaves the top alone, and a side without a number isn't touched.
test.each([
  ['left: 700px', 200, '1.25', 'left: 592px'],
  ['left: 100px', 200, '1', 'left: 100px'],
  ['left: 700px', 2000, '', 'left: 8px'],
  ['top: 700px', 200, '0', 'top: 392px'],
  ['top: 700px; bottom: 0px', 200, '1', 'top: 700px; bottom: 0px'],
  ['', 5000, '1', ''],
])('a popup at "%s", %i wide and high, at zoom "%s" ends at "%s"', (style, size, zoom, expected) => {
  Object.assign(window, { innerWidth: 1000, innerHeight: 600 });
  document.documentElement.style.setProperty('--app-zoom', zoom);
  const popup = sized({ offsetWidth: size, offsetHeight: size });
  popup.style.cssText = style;
  clampPopupToViewport(popup);
  expect(popup.style.cssText.replace(/;$/, '')).toBe(expected);
});

test('a locked switch is silent, the same switch reports once it is free', () => {
  const seen: boolean[] = [];
  const box = makeSwitch(1, (on) => seen.push(on), true).querySelector('input') as HTMLInputElement;
  const toggle = () => {
    box.checked = !box.checked;
    box.dispatchEvent(new Event('change'));
  };
  toggle();
  box.disabled = false;
  toggle();
  // The switch starts on, so the locked toggle would have reported false and the free one reports
  // true. A single true shows that the first stayed silent.
  expect(seen).toEqual([true]);
});

test('Enter and space work on what is no button, and space does not scroll', () => {
  const element = document.createElement('div');
  const keys: string[] = [];
  keyActivate(element, (event) => keys.push(event.key));
  // The events go straight to the element, since `keyActivate` ignores keys whose target is
  // something inside it.
  const pressed = ['Enter', ' ', 'a'].map((key) => {
    const event = new KeyboardEvent('keydown', { key, cancelable: true });
    element.dispatchEvent(event);
    return event.defaultPrevented;
  });
  expect([keys, pressed, element.tabIndex, element.getAttribute('role')]).toEqual([
    ['Enter', ' '],
    [true, true, false],
    0,
    'button',
  ]);
});

test('the wave draws its bars while the microphone is on', () => {
  const bars: number[][] = [];
  const surface = { clearRect() {}, fillRect: (...bar: number[]) => bars.push(bar) };
  const canvas = { width: 280, height: 20, getContext: () => surface } as unknown as HTMLCanvasElement;
  const analyser = {
    frequencyBinCount: 56,
    // Only the first two of the 56 levels are loud. The 28 bars take two each, so the first has
    // the full height of 20, and a silent one keeps 2, centred at (20 - 2) / 2 = 9.
    getByteFrequencyData: (levels: Uint8Array) => levels.fill(255, 0, 2),
  } as unknown as AnalyserNode;
  // The callback says yes once and no from then on, so the drawing ends by itself.
  let frames = 1;
  drawWave(canvas, analyser, () => frames-- > 0);
  expect([bars.length, bars[0], bars[1]]).toEqual([28, [1, 0, 8, 20], [11, 9, 8, 2]]);
});

test('a double click opens a menu, and the next press closes it', () => {
  const anchor = document.createElement('button');
  document.body.append(anchor);
  // The handler only asks to open; ignoring the second press and closing on the third are left to
  // the menu.
  anchor.onclick = () => openMenuPop(anchor, [menuRow(null, 'Copy', () => undefined)]);
  const open = [1, 2, 1].map((detail) => {
    anchor.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
    return document.querySelectorAll('.menu-pop').length;
  });
  expect(open).toEqual([1, 1, 0]);
});
