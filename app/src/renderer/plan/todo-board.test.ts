// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { el } from '../base/el.ts';
import { addBotText } from '../feed/saved-answer.ts';
import { performSend } from '../send/perform-send.ts';
import { forgetCalls } from '../state/testing/play-calls.ts';
import { pending } from '../state/turns.ts';
import { runTurn } from '../turns/fixture.ts';
import { receiveTurnEvent } from '../turns/receiver.ts';
import { feedOf } from '../windows/lookups.ts';
import { newTurn } from '../windows/new-turn.ts';
import { planDocLink, planDocNew, planDocSave } from './plan-doc.ts';
import { closePlanWindow, planStages } from './plan-stage.ts';
import { startPlan } from './start.ts';
import { planHandOff, planSendQuotes } from './todo-board.ts';

const one = (selector: string) => document.querySelector(selector) as HTMLElement;
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
/**
 * A timer set now runs after those already waiting, such as the sheet's check after a blur.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
/**
 * It doesn't bubble, so the key counts only for listeners on the element itself or capturing ones
 * above it.
 */
const press = (element: Element, key: string) => element.dispatchEvent(new KeyboardEvent('keydown', { key }));

/**
 * Closes what an earlier call left open and runs a turn afresh. Calling it twice in one test plays
 * a reload, as the stored plans remain.
 */
function open() {
  for (const stage of planStages()) closePlanWindow(stage);
  const page = runTurn();
  const col = one('.agent-col');
  col.append(el('div', 'composer-row', el('textarea', 'input')));
  const list = (...names: string[]) =>
    page.event({ type: 'todo', items: names.map((text) => ({ text, status: 'todo' })) });
  let turns = 0;
  /** The agent's next turn in the same chat. */
  const next = () => {
    // Each turn needs an id of its own and must be pending before its list arrives, because the
    // event names the turn by nothing but that id.
    const id = `turn-${++turns}`;
    pending.set(id, newTurn(page.feed, 'claude-1', page.turn.chat));
    const items = (names: string[]) => names.map((text) => ({ text, status: 'todo' as const }));
    return { list: (...names: string[]) => receiveTurnEvent({ id, type: 'todo', items: items(names) }) };
  };
  return { ...page, col, list, next };
}

/**
 * The focus comes first, since a sheet counts as being typed in only while a line has it. Setting
 * the text sends no event, so the input event is sent by hand. The caret stays in the line
 * afterwards.
 */
function rewrite(index: number, text: string): HTMLElement {
  const line = document.querySelectorAll<HTMLElement>('.plan-item-text')[index] as HTMLElement;
  line.focus();
  line.textContent = text;
  line.dispatchEvent(new Event('input'));
  return line;
}

function storedPlan(title: string) {
  const doc = { ...planDocNew([{ text: 'A' }]), title };
  planDocSave(doc);
  return doc;
}

beforeEach(() => {
  localStorage.clear();
  forgetCalls();
  // Has to be there before `startPlan`, which sets up the separate windows. The calls are
  // forgotten first, so that each test starts with freshly offered ones.
  Object.assign(window, { sundrel: { onDetachRestored() {} } });
  startPlan();
});

test('a list that comes while the person types waits for the caret to leave, and loses nothing', async () => {
  const { list } = open();
  list('A', 'B');
  one('.plan-strip-open').click();
  const line = rewrite(1, 'B2');
  // The caret is in the second line, so C is only noted and the line stays the same element. After
  // the blur C appears, and the agent's B doesn't overwrite B3.
  list('A', 'B', 'C');
  rewrite(1, 'B3');
  expect([line.isConnected, texts('.plan-item-text')]).toEqual([true, ['A', 'B3']]);
  line.blur();
  await settled();
  expect(texts('.plan-item-text')).toEqual(['A', 'B3', 'C']);
  // Backspace in the emptied line removes A, and Enter in B3 adds an empty item after it. The
  // agent then repeats A, B, C: A stays deleted, the empty item stays, and B is still known as B3.
  press(rewrite(0, ''), 'Backspace');
  press(one('.plan-item-text'), 'Enter');
  list('A', 'B', 'C');
  expect(texts('.agent-col .plan-chip-text')).toEqual(['B3', '', 'C']);
});

test('a turn told again after a reload finds its edited plan; an empty list ends it', () => {
  open().list('A');
  one('.plan-strip-open').click();
  rewrite(0, 'Mine');
  // The same turn runs a second time with the agent's first list. The edited text wins, since the
  // plan is found in the storage again.
  const { list } = open();
  list('A');
  expect(texts('.plan-chip-text')).toEqual(['Mine']);
  one('.plan-strip-open').click();
  list();
  expect(texts('.plan-chip, .plan-strip, .plan-window')).toEqual([]);
});

test('an answer that a crash cut off finds its plan by its turn, and keeps it', () => {
  open().list('A');
  const { feed } = open();
  const msg = { role: 'bot', cut: 'died', appTurnId: 'turn' } as const;
  const saved: unknown[] = [];
  // A copy goes in, so that the expected value below is built from the untouched message. The
  // message names no plan, only its turn; the plan's id is found and handed back for saving.
  addBotText(feed, 'Half', { ...msg }, (changed) => saved.push(changed));
  expect(texts('.plan-chip-text')).toEqual(['A']);
  expect(saved).toEqual([{ ...msg, planId: expect.stringMatching(/^[a-z0-9]+$/) }]);
});

test('the next turn goes on with the plan as the person left it, in the open window too; edits are told once', async () => {
  const { list, col, turn, next } = open();
  list('A', 'B', 'C');
  one('.plan-strip-open').click();
  press(rewrite(0, ''), 'Backspace');
  rewrite(0, 'Mine');
  // The chat's last message names the plan, as a finished answer would. That ties the next turn's
  // list to it.
  turn.chat?.messages.push({ role: 'bot', planId: turn.planId ?? '' });
  const then = next();
  expect(planSendQuotes(col, '').map(({ text }) => text)).toEqual([expect.stringContaining('- [ ] Mine')]);
  // Edited after the new turn began but before its list came. The list A, B, C, D then means: A
  // stays deleted, B is Mine, C is Late, and only D is new.
  rewrite(1, 'Late');
  then.list('A', 'B', 'C', 'D');
  // The caret stays where the person writes.
  expect(document.activeElement?.textContent).toBe('Late');
  rewrite(1, 'Later');
  (document.activeElement as HTMLElement).blur();
  await settled();
  expect(texts('.plan-item-text')).toEqual(['Mine', 'Later', 'D']);
  // The first two belong to the former turn and keep Late, the state at the moment when the new
  // turn took the plan over. The later edit shows only in the second list.
  expect(texts('.agent-col .plan-chip-text')).toEqual(['Mine', 'Late', 'Mine', 'Later', 'D']);
  expect(planSendQuotes(col, '').map(({ text }) => text)).toEqual([expect.stringContaining('- [ ] Later')]);
  // What has been told once isn't told again until something changes.
  expect(planSendQuotes(col, '')).toEqual([]);

  // Another task has a plan of its own; what was changed in the former one is told all the same.
  rewrite(0, 'Last word');
  // One shared item, D, isn't enough to go on with the old plan. The new one takes the strip, yet
  // the last edit of the old one must still reach the agent.
  next().list('X', 'Y', 'D');
  one('.plan-x').click();
  expect(texts('.agent-col .plan-chip-text').slice(-3)).toEqual(['X', 'Y', 'D']);
  expect(planSendQuotes(col, '').map(({ text }) => text)).toEqual([
    expect.stringContaining('- [ ] Last word'),
  ]);
});

test('a later task names its plan, which takes the open window over from one that is done', () => {
  const { event, turn, next, col } = open();
  const say = (text: string) => turn.chat?.messages.push({ role: 'user', text });
  say('Read the price list and tell me what is missing');
  event({ type: 'todo', items: [{ text: 'A', status: 'done' }] });
  one('.plan-strip-open').click();
  say('Now write the reminder letters to all members');
  // The plan takes its name from the task and not from this short consent, although the consent is
  // the latest message.
  say('Yes, do it');
  next().list('X');
  expect(col.querySelector('.plan-strip .cut')?.textContent).toBe(
    'Plan: Now write the reminder letters to all members, 0 of 1 done',
  );
  expect(texts('.plan-item-text')).toEqual(['X']);
});

test('edits go with one message, and with the next if that one is refused', async () => {
  const { list, col } = open();
  list('A');
  expect(planSendQuotes(col, '')).toEqual([]);
  one('.plan-strip-open').click();
  rewrite(0, 'Mine');
  // A window without a feed refuses the message.
  feedOf(col)?.remove();
  await performSend(col, { text: 'Go on', atts: [], quotes: [] });
  expect(planSendQuotes(col, '')).toMatchObject([
    { text: expect.stringMatching(/^I have edited.*- \[ \] Mine\n$/s) },
  ]);
  const link = planDocLink(storedPlan('Other'));
  // Three links, one quote: the same link in capitals adds no second one, and a plan that isn't
  // stored adds none. The edit to Mine is gone too, as it was told just above.
  const quotes = planSendQuotes(col, `${link} ${link.toUpperCase()} varnolt://plan/gone`);
  expect(quotes).toMatchObject([{ text: expect.stringContaining('# Other') }]);
});

test('a closed strip stays away, and a plan handed over leaves the written text alone', () => {
  const { list, col } = open();
  list('A');
  // Closing holds for the lists that follow in this plan. A plan that is handed over shows the
  // strip again.
  one('.plan-x').click();
  list('A', 'B');
  expect(texts('.plan-strip')).toEqual([]);
  const input = one('.input') as HTMLTextAreaElement;
  input.value = 'My words';
  planHandOff(col, storedPlan('Given').id);
  expect([input.value, texts('.plan-strip .cut')]).toEqual(['My words', ['Plan: Given, 0 of 1 done']]);
  // The calls run from left to right: the first takes the plan that was handed over, the second
  // finds nothing left to tell.
  expect([planSendQuotes(col, '').length, planSendQuotes(col, '').length]).toEqual([1, 0]);
});

test('the newest saved plan has the strip: an older page does not take it, another chat ends it', async () => {
  const { feed } = open();
  const pageOf = (...titles: string[]) => {
    const page = el('div', '');
    feed.after(page);
    for (const title of titles) addBotText(page, 'Done', { role: 'bot', planId: storedPlan(title).id });
    return [...page.children];
  };
  feed.replaceChildren(...pageOf('Second', 'Third'));
  await settled();
  // This plan is stored last but stands first in the feed. The place in the feed decides, so the
  // strip stays with Third.
  feed.prepend(...pageOf('First'));
  await settled();
  expect(texts('.plan-strip .cut')).toEqual(['Plan: Third, 0 of 1 done']);
  one('.plan-strip-open').click();
  // An emptied feed is how a change of chat looks from here. The open window has to go along with
  // the strip.
  feed.replaceChildren();
  await settled();
  expect(texts('.plan-strip, .plan-window')).toEqual([]);
});
