// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { button } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { winSetMin } from '../base/win-dots.ts';
import { msgHoverBar } from '../composer/reactions/hover-bar.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { cInst } from '../state/windows.ts';
import { barOf } from '../windows/tabs-bar.ts';
import { liveCopy, passOnInput } from './live-copy.ts';
import { planDetach } from './plan-detach.ts';
import { PLAN_GRIP, PLAN_WIN_KEY, PLAN_WIN_MIN, planUncover, planWinFullToggle } from './plan-geometry.ts';
import { planMirrorFeed } from './plan-mirror.ts';
import { closePlanWindow, isPlate, type PlanStage, planStageOf, planStages } from './plan-stage.ts';
import { openPlanWindow } from './plan-window.ts';

const one = (selector: string) => document.querySelector(selector) as HTMLElement;
/**
 * It has to bubble, since a copy listens at its root. `detail` stays 0 here, as with a click made
 * by the keyboard.
 */
const click = (element: Element) => element.dispatchEvent(new MouseEvent('click', { bubbles: true }));

/**
 * The press starts at 0, 0, so the given coordinates are also the distance moved. No pointerup
 * follows: the drag has to end at the first move that reports no pressed button.
 */
function drag(handle: HTMLElement, clientX: number, clientY: number): void {
  handle.setPointerCapture = () => undefined;
  handle.dispatchEvent(new PointerEvent('pointerdown', { button: 0 }));
  handle.dispatchEvent(new PointerEvent('pointermove', { buttons: 1, clientX, clientY }));
  // The release was swallowed.
  handle.dispatchEvent(new PointerEvent('pointermove', { buttons: 0 }));
}

/**
 * Builds the least that an agent window needs here, a feed and a composer, and opens its plan
 * window. Each call adds a further chat.
 */
function open(within: HTMLElement = document.body): PlanStage {
  const col = el(
    'div',
    'agent-col',
    el('div', 'agent-history'),
    el('div', 'composer-row', el('textarea', 'input')),
  );
  within.append(col);
  openPlanWindow(col);
  return planStageOf(col) as PlanStage;
}

// The pixel numbers in the tests below rest on this size. The storage is emptied because a window
// opens where the last one was stored.
beforeEach(() => {
  localStorage.clear();
  document.body.replaceChildren();
  Object.assign(window, { innerWidth: 1440, innerHeight: 900 });
});
// The set of open stages belongs to the module and outlives a test. `planStages` returns a copy,
// so closing while looping is fine.
afterEach(() => {
  for (const stage of planStages()) closePlanWindow(stage);
});

test('a chat that is renamed is called so in its plan window, too', async () => {
  const screen = el('div', 'group');
  document.body.append(screen);
  // The chat stands in its group before the window opens, because the tab bar to watch is looked
  // up once, at opening.
  const stage = open(screen);
  Object.assign(stage._col.dataset, { agent: 'claude', instanceId: 'claude-1' });
  cInst('claude-1').chat = { id: 'c', title: 'Guests', messages: [], updatedAt: 0 };
  // The new title alone changes nothing in the page. This change in the tab bar is what the
  // observer sees, and it answers later, hence the poll.
  barOf(screen).append('Guests');
  await expect.poll(() => stage.querySelector('.plan-chat-head')?.textContent).toBe('Guests');
});

test('a copy follows its source and keeps what did not change', () => {
  const kept = el('p', '', 'one');
  const growing = el('p', '', 'two');
  const source = el('div', '', el('div', 'row', kept, growing));
  const root = el('div', '');
  const copy = liveCopy(source, root, () => undefined);
  // The copy of `kept`. It must still be the same element after the update, although a row was put
  // before it and its neighbour changed.
  const first = root.querySelector('p');
  growing.append(' and more');
  growing.className = 'grown';
  source.prepend(el('div', 'older', 'zero'));
  copy.update();
  expect([root.innerHTML, root.querySelector('p')]).toEqual([source.innerHTML, first]);
  // The paragraph leaves, changes while it is outside the source, and returns in another place. A
  // copy remembered from before would show the old text.
  growing.remove();
  copy.update();
  growing.textContent = 'changed while away';
  kept.before(growing);
  copy.update();
  expect(root.innerHTML).toBe(source.innerHTML);
});

test('a click in an old copy never reaches the card that came since; one on an icon reaches its button', () => {
  const allowed: string[] = [];
  const card = (name: string) => button('allow', () => allowed.push(name), icon('plus'));
  const source = el('div', '', card('first'));
  const root = el('div', '');
  document.body.append(source, root);
  passOnInput(root, liveCopy(source, root, () => undefined).update);
  // There is no update and no await after this, so the copy still shows the first card when it is
  // clicked. That click must not allow the second one, which the person hasn't seen.
  source.replaceChildren(card('second'));
  click(root.querySelector('button') as Element);
  expect(allowed).toEqual([]);
  // The first click has brought the copy up to date. This one lands on the drawing inside the
  // button and must still count for the button.
  click(root.querySelector('use') as Element);
  expect(allowed).toEqual(['second']);
});

test('an answer chosen with the mouse in a copy is sent by Enter from there, as in the card itself', () => {
  const sent = vi.fn();
  const field = el('input', '');
  field.addEventListener('keydown', ({ key }) => key === 'Enter' && sent());
  // Takes the focus only for a mouse click, whose `detail` is above 0. So the click that is passed
  // on must carry the `detail` of the one in the copy.
  const accept = button('accept', ({ detail }) => detail > 0 && field.focus(), 'Accept');
  const source = el('div', '', accept, field);
  const root = el('div', '');
  document.body.append(source, root);
  passOnInput(root, liveCopy(source, root, () => undefined).update);
  root.querySelector('.accept')?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  // The card focuses its own field, but the caret has to show in the copy, where the person is.
  // Enter pressed there must then reach the real field, and just once.
  expect(document.activeElement).toBe(root.querySelector('input'));
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(sent).toHaveBeenCalledTimes(1);
});

test('a message in a copy gets its bar under the pointer, and its reactions open in the window of the copy', async () => {
  const bubble = el('div', 'bubble', 'Hello');
  const feed = document.body.appendChild(el('div', 'agent-history', el('div', 'bubble-row user', bubble)));
  msgHoverBar(bubble, () => 'Hello', null, undefined);
  const mirror = planMirrorFeed(feed);
  // This mirror belongs to no stage, so closing the stages after the test wouldn't stop it.
  onTestFinished(mirror.stop);
  // A second document plays the page of a separate window. The bubble's listeners were set up in
  // the first one, yet the bar and the reactions must appear in this one.
  const separate = document.implementation.createHTMLDocument();
  separate.body.append(mirror.el);
  mirror.el.querySelector('.bubble')?.dispatchEvent(new Event('pointerover', { bubbles: true }));
  await expect.poll(() => mirror.el.querySelector('.msg-bar')).not.toBeNull();
  click(mirror.el.querySelector('.msg-bar button') as Element);
  expect([separate, document].map((page) => !!page.querySelector('.react-float'))).toEqual([true, false]);
});

test('a copy that was scrolled up stays there, until the person writes', async () => {
  const feed = document.body.appendChild(el('div', 'agent-history', el('div', 'bubble-row user', 'Hello')));
  const mirror = planMirrorFeed(feed);
  onTestFinished(mirror.stop);
  // The test page has no layout, so the height is given by hand. 1000 is then also the value that
  // a scroll to the end sets.
  Object.defineProperty(mirror.el, 'scrollHeight', { value: 1000 });
  // Setting the place and sending the event tells the mirror that the person has scrolled up.
  mirror.el.scrollTop = 100;
  mirror.el.dispatchEvent(new Event('scroll'));
  const placeAfter = async (row: HTMLElement) => {
    feed.append(row);
    await expect.poll(() => mirror.el.textContent).toContain(row.textContent);
    return mirror.el.scrollTop;
  };
  // The agent's row leaves the copy at 100; the person's own row takes it to the end, at 1000.
  expect(await placeAfter(el('div', 'bubble-row', 'An answer'))).toBe(100);
  expect(await placeAfter(el('div', 'bubble-row user', 'And now?'))).toBe(1000);
});

test('the composer stands where the person pressed last, and returns when the window closes', () => {
  const stage = open();
  // The ghost holds the place where the composer is not, so a press on it fetches the composer
  // there. At first the composer is out in the plan window and the ghost is in the column.
  const pressGhost = () =>
    one('.composer-ghost').dispatchEvent(new PointerEvent('pointerdown', { button: 0 }));
  const isOut = () => stage._col.classList.contains('plan-composer-out');
  expect([isOut(), one('.composer-ghost').parentElement]).toEqual([true, stage._col]);
  pressGhost();
  expect([isOut(), document.activeElement]).toEqual([false, one('.agent-col .input')]);
  pressGhost();
  expect(isOut()).toBe(true);
  closePlanWindow(stage);
  // The inline position has to go too, or the composer would stay shifted in its own column.
  expect([isOut(), one('.composer-ghost'), one('.composer-row').style.left]).toEqual([false, null, '']);
});

test('a window that last stood on a larger screen opens whole in sight', () => {
  // The right edge would be at 2400 and the lower one at 1200. The size itself fits into 1440 by
  // 900, so only the place may change.
  localStorage.setItem(PLAN_WIN_KEY, '{"x":1300,"y":500,"w":1100,"h":700}');
  const { x = 0, y = 0, w = 0, h = 0 } = open()._win._geom ?? {};
  expect([w, h, x + w < 1440, y + h < 900]).toEqual([1100, 700, true, true]);
});

test('an open window comes along when the main one goes to a smaller screen, and else stays half out of sight', () => {
  const { _win: win } = open();
  // Tells whether the window's right edge is inside the new width.
  const resize = (innerWidth: number) => {
    Object.assign(window, { innerWidth });
    window.dispatchEvent(new Event('resize'));
    return (win._geom?.x ?? 0) + (win._geom?.w ?? 0) <= innerWidth;
  };
  drag(one('.plan-win-bar'), 5000, 0);
  // The person may leave a window half outside: the same width and a larger one don't move it.
  // Only the smaller 1200 pulls it in.
  expect([resize(1440), resize(1500), resize(1200)]).toEqual([false, false, true]);
  // Here the page shrinks while the window fills it. The place that it returns to must be fitted
  // as well, since a resize to an unchanged width moved nothing above.
  one('.win-dot-full').click();
  resize(1000);
  one('.win-dot-full').click();
  expect(resize(1000)).toBe(true);
});

test('a window keeps a grip inside the app, and its far edge when it can shrink no more', () => {
  // Readable JSON with a useless place in it must not keep the window from opening.
  localStorage.setItem(PLAN_WIN_KEY, '{"x":"left"}');
  const { _win: win } = open();
  const { x = 0, w = 0 } = win._geom ?? {};
  // The left edge is pulled far to the right. The width stops at its minimum and the right edge
  // stays where it was, so `x` is that edge less the least width.
  drag(one('.plan-rz-w'), 5000, 0);
  expect(win._geom).toMatchObject({ x: x + w - PLAN_WIN_MIN.w, w: PLAN_WIN_MIN.w });
  // Exactly `PLAN_GRIP` pixels stay in sight at the left, and the top stops at 44.
  drag(one('.plan-win-bar'), -5000, -5000);
  expect(win._geom).toMatchObject({ x: PLAN_GRIP - PLAN_WIN_MIN.w, y: 44 });
  const stored = localStorage.getItem(PLAN_WIN_KEY);
  // While the window fills the area, 16 pixels narrower than the page, dragging neither moves it
  // nor touches the stored place. The comparison with the stored text at the end shows that it
  // returns to the very same geometry.
  one('.win-dot-full').click();
  drag(one('.plan-win-bar'), 50, 50);
  expect([win._geom?.w, localStorage.getItem(PLAN_WIN_KEY)]).toEqual([1424, stored]);
  one('.win-dot-full').click();
  expect(JSON.stringify(win._geom)).toBe(stored);
});

test('where no separate window opens, the yellow dot makes a plate; plates close ranks', () => {
  // With no window to be had, `planDock` can't take the press, and the dot falls back to a plate
  // in the page.
  const opening = vi.spyOn(window, 'open').mockReturnValue(null);
  onTestFinished(() => opening.mockRestore());
  const other = document.body.appendChild(el('div', ''));
  winSetMin(other, true);
  const { _win: win } = open();
  const { left } = win.style;
  one('.win-dot-min').click();
  // The plates line up from the right, 208 pixels apart: 1440 - 208 = 1232, then 1232 - 208 =
  // 1024. When the first one goes, the second moves up to 1232.
  expect([other.style.left, win.style.left, win.style.top]).toEqual(['1232px', '1024px', '862px']);
  winSetMin(other, false);
  expect([other.style.left, win.style.left]).toEqual(['', '1232px']);
  // Read before the click, which brings the last plate back and so takes the class away.
  const hadPlates = document.body.matches('.has-plates');
  one('.plan-win-bar').click();
  expect([win.style.left, hadPlates, document.body.matches('.has-plates')]).toEqual([left, true, false]);
});

test('who opens a chat sees it: what filled the work area becomes a plate, and its own window comes to the front', () => {
  const [studio, aside] = [open(), open()];
  planWinFullToggle(studio._win);
  // This chat has a window of its own, so coming to the front is enough and the full one stays.
  // The column further down has none, and there the full window has to give way.
  planUncover(aside._col);
  const before = isPlate(studio._win);
  planUncover(el('div', 'agent-col'));
  expect([before, isPlate(studio._win), isPlate(aside._win)]).toEqual([false, true, false]);
});

test('who opens a chat whose agent asks sees the card: only the window that hides it becomes a plate', () => {
  const [over, aside] = [open(), open()];
  const card = el('div', 'perm-card');
  const col = el('div', 'agent-col', el('div', 'composer-row', card));
  const place = (element: Element, x: number, w: number) =>
    Object.assign(element, { getBoundingClientRect: () => new DOMRect(x, 0, w, 100) });
  // The card spans 300 to 700. The first window, from 120 to 1160, hides it; the second starts at
  // 800 and leaves it free, so it stays open.
  place(card, 300, 400);
  place(over._win, 120, 1040);
  place(aside._win, 800, 300);
  planUncover(col);
  expect([over, aside].map(({ _win }) => isPlate(_win))).toEqual([true, false]);
});

test('on a small screen the windows of several chats are whole in sight, each a step beside the last', () => {
  Object.assign(window, { innerWidth: 1024, innerHeight: 700 });
  const places = [open(), open(), open()].map(({ _win }) => _win._geom ?? { x: 0, y: 0, w: 0, h: 0 });
  const [first, , third] = places;
  // The third is two steps from the first, 28 pixels each.
  expect(third).toMatchObject({ x: (first?.x ?? 0) + 56, y: (first?.y ?? 0) + 56 });
  for (const { x, y, w, h } of places) expect([x + w <= 1024, y + h <= 700]).toEqual([true, true]);
});

test('a second separate window stands beside the first, which keeps the place for the next start', () => {
  const places: number[][] = [];
  const opening = vi.spyOn(window, 'open').mockImplementation((_url, _name, features = '') => {
    // The first four numbers of the feature text are read as left, top, width and height, and the
    // made-up window reports them back as its own. It has no `closed`, which counts as still open;
    // otherwise `planStages` would close its stage.
    const [screenX = 0, screenY = 0, innerWidth = 0, innerHeight = 0] =
      features.match(/\d+/g)?.map(Number) ?? [];
    places.push([screenX, screenY]);
    const page = document.implementation.createHTMLDocument();
    const events = { addEventListener: () => undefined, close: () => undefined, focus: () => undefined };
    return { document: page, screenX, screenY, innerWidth, innerHeight, ...events } as unknown as Window;
  });
  onTestFinished(() => opening.mockRestore());
  const stages = [open(), open()];
  expect(stages.map((stage) => planDetach(stage))).toEqual([true, true]);
  const [[x = 0, y = 0] = [], second] = places;
  expect(second).toEqual([x + 28, y + 28]);
  // The second window's shifted place must not be stored, or the windows would wander by 28 pixels
  // with each start.
  expect(JSON.parse(localStorage.getItem('vnt.detachWin') ?? '')).toMatchObject({ x, y });
  const areMarked = () => stages.map(({ _col }) => 'separate' in _col.dataset);
  expect(areMarked()).toEqual([true, true]);
  stages.forEach(closePlanWindow);
  expect(areMarked()).toEqual([false, false]);
});

test('who returns to a separate window finds a project there whose folder is back', () => {
  const refreshProjectsAvailability = vi.fn(async () => {});
  playCalls({ refreshProjectsAvailability });
  // A real event target, so that the focus event below reaches the listeners which the detaching
  // adds.
  const separate = Object.assign(new EventTarget(), {
    document: document.implementation.createHTMLDocument(),
    close: () => undefined,
  });
  const opening = vi.spyOn(window, 'open').mockReturnValue(separate as unknown as Window);
  onTestFinished(() => opening.mockRestore());
  planDetach(open());
  separate.dispatchEvent(new Event('focus'));
  expect(refreshProjectsAvailability).toHaveBeenCalledOnce();
});
