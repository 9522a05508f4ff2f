// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { playCalls } from '../state/testing/play-calls.ts';
import { nextReqId } from '../state/turns.ts';
import { cInst, codexInstances, xInst } from '../state/windows.ts';
import { addBotBubble } from './bot-bubble.ts';
import { addSysNote } from './sys-note.ts';
import { addUserBubble, tintMessages } from './user-bubble.ts';

/**
 * Set anew before each test, so no row, note or turn of one test is found by the next.
 */
let feed: HTMLElement;
beforeEach(() => {
  document.body.innerHTML = '<div class="agent-col"><div class="agent-history"></div></div>';
  feed = document.querySelector('.agent-history') as HTMLElement;
});

/**
 * Reads the whole document, in document order whatever the order of the selectors in a list.
 */
const textOf = (selector: string): (string | null)[] =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent);

// The 195 fits a cut at 200 characters of the raw quote: "a", a line break, two spaces and "b" are
// five, and 195 are left for the "c"s. The gap then shrinks to one space.
test('a long quote is cut and put on one line; its hint holds it whole, and of what only the agent reads the name', () => {
  const quote = `a\n  b${'c'.repeat(250)}`;
  const row = addUserBubble(feed, '<b>hi</b>', [], [{ text: quote }, { text: '' }]);
  const line = row.querySelector<HTMLElement>('.bubble-quote');
  expect(line?.textContent).toBe(`💬 a b${'c'.repeat(195)}…`);
  expect(line?.title).toBe(quote);
  // Had the message been parsed as markup, the text here would be a bare "hi".
  expect(textOf('.bubble-text')).toEqual(['<b>hi</b>']);
  // With a label from this call, the hint holds the label and not the quoted text.
  playCalls({ studioQuoteLabel: () => '▣ Studio · Our fair' });
  const told = addUserBubble(feed, 'hi', [], [{ text: 'Rules of the studio' }]);
  expect(told.querySelector<HTMLElement>('.bubble-quote')?.title).toBe('▣ Studio · Our fair');
});

test('rows out of a spreadsheet stand in columns, and code keeps its own look', () => {
  const widthOf = (text: string) =>
    addUserBubble(feed, text).querySelector<HTMLElement>('.bubble-text')?.style.tabSize;
  // Trailing and doubled tabs stand for empty cells, and 600,000 characters make a slow check of
  // the text show.
  const rows = `Which costs most of all?${'Rent, shop\t1450\t\nSales\t\t80938\n'.repeat(20_000)}`;
  // The code has two tabs as well, but one of them only indents its line.
  expect([rows, 'if a:\n\tb = 1\t# one', 'hi'].map(widthOf)).toEqual(['12ch', '', '']);
});

test('a long message is folded, and one press shows it whole', () => {
  const row = addUserBubble(feed, 'Rent\t1450\n'.repeat(900));
  expect(row.querySelectorAll('.is-folded')).toHaveLength(1);
  row.querySelector<HTMLElement>('.linkbtn')?.click();
  expect(row.querySelectorAll('.is-folded, .linkbtn')).toHaveLength(0);
});

test('messages that are drawn follow another colour of their project', () => {
  const row = addUserBubble(feed, 'hi');
  // The order matters: red is set first, so the empty string proves that a missing colour takes
  // the old one away.
  const colors = ['red', undefined].map((color) => {
    playCalls({ chatColorOf: () => color });
    tintMessages();
    return row.style.getPropertyValue('--chat-color');
  });
  expect(colors).toEqual(['red', '']);
});

test('only a message of the queue gets its address', () => {
  const drawn = (cid: string) =>
    addUserBubble(feed, 'hi', [], [], { msg: { role: 'user', cid } }).dataset.qid;
  // Both messages have a cid, but only the one of the form "q12" is written to the row.
  expect([drawn('q12'), drawn('V1StGXR8')]).toEqual(['q12', undefined]);
});

test('a message sent into a running turn stands there, while the turn is in the page', () => {
  const { timelineEl } = addBotBubble(feed);
  const inside = addUserBubble(feed, 'more', [], [], { appendTo: timelineEl, queued: true });
  expect(inside.parentElement).toBe(timelineEl);
  // The timeline still exists as an object after this, but a message put into it would be seen by
  // nobody, so the feed has to take it.
  timelineEl.closest('.bubble-row')?.remove();
  expect(addUserBubble(feed, 'more', [], [], { appendTo: timelineEl }).parentElement).toBe(feed);
});

test('a new turn ends what still moved of the one before', () => {
  const stopped = vi.spyOn(window, 'clearInterval');
  // 77 plays the timer's id, by which the test knows that this very timer was cleared.
  playCalls({ startThinking: () => 77 });
  const first = addBotBubble(feed);
  const second = addBotBubble(feed);
  expect(stopped).toHaveBeenCalledWith(77);
  expect([first.liveDockEl.isConnected, second.liveDockEl.isConnected]).toEqual([false, true]);
  second.worksSummaryEl.click();
  // Compares the whole class name, so any further class left on the element fails too.
  expect(second.worksEl.className).toBe('works collapsed');
});

// "first" comes before there is a bubble and stands in the feed itself. The later two go into the
// bubble, each directly above the answer, so "third" lands below "second".
test('notes stand above the last answer, in their order', () => {
  addSysNote(feed, 'first');
  addBotBubble(feed).answerEl.textContent = 'answer';
  addSysNote(feed, 'second');
  addSysNote(feed, 'third');
  expect(textOf('.agent-history > .sys-note, .bubble > .sys-note, .answer')).toEqual([
    'first',
    'second',
    'third',
    'answer',
  ]);
});

test('a window has one record; ids of messages never repeat', () => {
  expect(cInst()).toBe(cInst('claude-1'));
  expect(xInst()).toBe(codexInstances.get(''));
  // A set drops duplicates, so one repeated id would leave fewer than 100.
  const ids = new Set(Array.from({ length: 100 }, () => nextReqId('m')));
  expect(ids.size).toBe(100);
  for (const id of ids) expect(id).toMatch(/^m[0-9a-f]{24}$/);
});

test('an answer that gets its last look after the next turn has begun does not push the line that tells who works out of sight', () => {
  const watched: (readonly [Element, () => void])[] = [];
  // A plain function, since an arrow function can't be called with new. The object it returns
  // takes the place of the new instance.
  function watcher(tell: () => void) {
    return { observe: (element: Element) => watched.push([element, tell]) };
  }
  vi.stubGlobal('ResizeObserver', watcher);
  // Runs also when an expectation fails, so the stub doesn't reach other tests.
  onTestFinished(() => void vi.unstubAllGlobals());
  const { answerEl } = addBotBubble(feed);
  addBotBubble(feed);
  const footer = document.createElement('div');
  answerEl.after(footer);
  // There is no layout here that would give the feed a height.
  Object.defineProperty(feed, 'scrollHeight', { value: 900 });
  // Plays the resize only for what holds the late footer, which is the first turn's part.
  for (const [element, tell] of watched) if (element.contains(footer) && element !== feed) tell();
  expect(feed.scrollTop).toBe(900);
});
