// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { el } from '../base/el.ts';
import { closeFeedFold } from '../feed/fold.ts';
import { addBotText } from '../feed/saved-answer.ts';
import { noteEmptyTurn } from '../send/turn-display.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { pending } from '../state/turns.ts';
import { cInst } from '../state/windows.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { noteAnswerSaved } from './answer-extras.ts';
import { runTurn } from './fixture.ts';
import { closeAnswerSegment } from './segments.ts';
import { renderSubAgentStatus } from './sub-agent-line.ts';
import { appendOwnWords } from './work-notes.ts';

let page: ReturnType<typeof runTurn>;
/**
 * Collects what the page asks to persist. It is emptied in place before each test, so the stub
 * below can go on pushing into the same array.
 */
const stored: unknown[] = [];
beforeEach(() => {
  // The clock is faked before the turn starts, so that typing and durations move only when a test
  // advances it.
  vi.useFakeTimers({ now: 1_000_000 });
  stored.length = 0;
  playCalls({
    // Stands in for the call that joins a text with its cut mark: the mark follows as a line of
    // its own in italics.
    botDisplayText: ({ text, cut }) => (cut ? `${text}\n\n*${cut}*` : (text ?? '')),
    persistMessagePatch: (_agent, _chat, msg) => void stored.push(msg),
  });
  page = runTurn();
});
afterEach(() => void vi.useRealTimers());

/**
 * Searches the whole document, in document order. An element that is there but empty gives '', so
 * `['']` and `[]` tell different things.
 */
const textOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent?.trim());
/**
 * Without an outcome no `tool_done` is sent and the step stays open. The cast only satisfies the
 * event type, for `ok` is worked out from the real string.
 */
const tool = (toolId: string, label: string, outcome?: string, runs?: 'NO_TEST') => {
  page.event({ type: 'tool', toolId, label, actKind: 'cmd', actName: '', ...(runs && { runs }) });
  if (outcome)
    page.event({ type: 'tool_done', toolId, outcome: outcome as 'FAILED', ok: outcome !== 'FAILED' });
};

test('an answer is typed word by word and finished once', () => {
  page.event({ type: 'delta', text: 'One two three **fo' });
  vi.advanceTimersByTime(40);
  expect(textOf('.answer')).toEqual(['One two']);
  // After 240 ms in all, the fourth word is still held back, since nothing has shown yet that
  // `**fo` is complete.
  vi.advanceTimersByTime(200);
  expect(textOf('.answer')).toEqual(['One two three']);
  // The agent may be at a long step: no word waits for its end.
  vi.advanceTimersByTime(1000);
  expect(textOf('.answer')).toEqual(['One two three **fo']);
  // Completes the bold word and adds a bracketed memory mark, which must appear neither on the
  // page nor in the saved text.
  page.event({ type: 'delta', text: 'ur** ⟦ПАМЯТЬ: likes tea⟧' });
  page.event({ type: 'done', text: '', sessionId: 's1' });
  // The window is free and knows its session at once, but the turn stays in `pending` until its
  // remaining words are typed out.
  expect([cInst().busy, cInst().session, pending.size]).toEqual([false, 's1', 1]);
  vi.advanceTimersByTime(2000);
  expect([textOf('.answer'), textOf('.answer strong'), pending.size]).toEqual([
    ['One two three four'],
    ['four'],
    0,
  ]);
  expect(document.querySelectorAll('.answer-foot')).toHaveLength(1);
  expect(document.querySelector('.turn-live-dock')).toBeNull();
  // The clock stood 40 + 200 + 1000 = 1240 ms after the start when `done` came, which is kept as a
  // duration of 1.
  expect(cInst().chat?.messages).toMatchObject([
    { cid: 'aturn', text: 'One two three **four**', sid: 's1', dur: 1 },
  ]);
});

test('words that are written anew are replaced', () => {
  page.event({ type: 'delta', text: 'Three files. The first of them ho' });
  vi.advanceTimersByTime(1000);
  // "The first of them ho" has 20 characters, so exactly the second sentence is taken back. The
  // page shows this without any advance of the clock.
  page.event({ type: 'redraft', length: 20 });
  expect(textOf('.answer')).toEqual(['Three files.']);
  page.event({ type: 'delta', text: 'The first is empty.' });
  page.event({ type: 'done', text: '' });
  vi.advanceTimersByTime(1000);
  expect(textOf('.answer')).toEqual(['Three files. The first is empty.']);
  expect(cInst().chat?.messages).toMatchObject([{ text: 'Three files. The first is empty.' }]);
});

test('words that are written anew below a message of the person are saved once, from their first sign', () => {
  page.event({ type: 'delta', text: 'The first of them ho' });
  // Closes the words so far into a note above, as happens when the person writes in mid-answer.
  closeAnswerSegment(page.turn, true);
  // Takes back all 20 characters, though they already stand in the closed note. The note keeps
  // them, while the saved answer starts with the new words.
  page.event({ type: 'redraft', length: 20 });
  page.event({ type: 'delta', text: 'The first is empty.' });
  page.event({ type: 'done', text: '' });
  vi.advanceTimersByTime(1000);
  const [message] = cInst().chat?.messages ?? [];
  expect([message?.text, message?.work]).toEqual([
    'The first is empty.',
    { items: [{ k: 'note', text: 'The first of them ho', l: 1 }] },
  ]);
});

test('words before and between actions go into the feed, which folds at the end', () => {
  page.event({ type: 'delta', text: 'First I **look**.' });
  // The start of a step turns the words before it into a preamble and leaves the answer empty. As
  // the step is already over, the live line is back at "Thinking".
  tool('1', 'npm test', 'FAILED');
  expect([textOf('.preamble'), textOf('.answer'), textOf('.live-step')]).toEqual([
    ['First I look.'],
    [''],
    ['Thinking'],
  ]);
  page.event({ type: 'delta', text: 'Now I mend.\n\n```\ncode\n```' });
  // This step gets no end, so the live line keeps naming it, and the saved record gives it the
  // state `u` instead of `f`.
  tool('2', 'npm run lint', undefined, 'NO_TEST');
  expect(textOf('.live-step')).toEqual(['Running a command']);
  page.event({ type: 'delta', text: 'Done.' });
  page.event({ type: 'done', text: '' });
  vi.advanceTimersByTime(1000);
  expect(textOf('.works.done.collapsed .works-summary')).toEqual(['✕2 steps, some without success']);
  // Words right before the last step are lifted out of the fold into the bubble. The selector
  // takes paragraphs only, so the code block is not part of the match.
  expect(textOf('.bubble > .work-note.lifted p')).toEqual(['Now I mend.']);
  expect(textOf('.answer')).toEqual(['Done.']);
  const [message] = cInst().chat?.messages ?? [];
  // Now and when the chat is opened again, what was said before the actions is not read aloud.
  const read: string[] = [];
  playCalls({ speakAnswer: (text) => void read.push(text) });
  // Draws the saved message a second time beside the live one. The document then holds two feet,
  // and each must read the same text.
  addBotText(document.body, message?.text ?? '', message);
  for (const foot of document.querySelectorAll('.answer-foot'))
    foot.querySelector<HTMLElement>('[aria-label="Read aloud"]')?.click();
  expect(read).toEqual(Array(2).fill('Now I mend.\n\n```\ncode\n```\n\nDone.'));
  // `from` is the place in the saved text where the last part begins. The text before it is saved
  // too, so slicing there must give just the final words.
  expect(message?.text?.slice((message.work as { from: number }).from)).toBe('Done.');
  expect(message?.work?.items).toMatchObject([
    { k: 'note', text: 'First I **look**.' },
    { k: 'step', text: 'npm test', st: 'f' },
    { k: 'note', l: 1 },
    { k: 'step', text: 'npm run lint', st: 'u', r: 'NO_TEST' },
  ]);
});

test('an answer that was over before the next message is copied and read aloud by itself', () => {
  page.event({ type: 'delta', text: 'Dear all, come at six.' });
  // Marks the first text as a finished answer, so the text after it opens another one and does not
  // extend it.
  page.event({ type: 'phase', phase: 'answered' });
  page.event({ type: 'phase', phase: 'next' });
  page.event({ type: 'delta', text: '\n\nDear all, come for cake.' });
  page.event({ type: 'done', text: '' });
  vi.advanceTimersByTime(1000);
  const [message] = cInst().chat?.messages ?? [];
  const read: string[] = [];
  playCalls({ speakAnswer: (text) => void read.push(text) });
  addBotText(document.body, message?.text ?? '', message);
  for (const foot of document.querySelectorAll('.answer-foot'))
    foot.querySelector<HTMLElement>('[aria-label="Read aloud"]')?.click();
  const both = ['Dear all, come at six.', 'Dear all, come for cake.'];
  // Each of the two drawings, live and reopened, has a foot under both answers. That makes four
  // clicks, and each reads only its own answer, without the blank lines that led the second one.
  expect(read).toEqual([...both, ...both]);
  expect(textOf('.work-note.lifted')).toEqual(Array(2).fill('Dear all, come at six.'));
});

test.each([
  ['half an', 'half an\nstopped'],
  ['', 'stopped'],
])('Stop after "%s" keeps what was shown, with its mark; the stored text has none', (text, shown) => {
  if (text) page.event({ type: 'delta', text });
  // The stop text comes as the text of `done`, yet it must not be taken for an answer: only the
  // flag and the words typed before count.
  page.event({ type: 'done', text: '⏹ Остановлено', interrupted: true });
  vi.advanceTimersByTime(1000);
  // Joining the children with a line break proves that the mark is an element of its own, below
  // the words, or alone when there are none.
  expect([...document.querySelectorAll('.answer > *')].map((part) => part.textContent).join('\n')).toBe(
    shown,
  );
  expect(cInst().chat?.messages).toMatchObject([{ text, cut: 'stopped' }]);
});

test('an answer that quotes the stop text was not stopped; an empty one says so once', () => {
  // The same words without `interrupted` are an ordinary answer, so no cut is recorded.
  page.event({ type: 'done', text: 'It says "⏹ Остановлено"' });
  vi.advanceTimersByTime(1000);
  expect(cInst().chat?.messages[0]?.cut).toBeUndefined();
  page = runTurn();
  page.event({ type: 'done', text: '' });
  vi.advanceTimersByTime(1000);
  const chatId = cInst().chat?.id ?? '';
  // The empty end is told a second time for the same turn. The selector covers both places where
  // the notice could stand, so a double would show up as a second entry.
  noteEmptyTurn({ kind: 'turnEmpty', agent: 'claude', chatId, appTurnId: 'turn' });
  expect(textOf('.answer, .sys-note')).toEqual(['The agent finished without an answer']);
});

test('a failure stands under what was written, and the window is free', () => {
  page.event({ type: 'delta', text: 'Half of it' });
  page.event({ type: 'error', text: '<b>lost</b>' });
  vi.advanceTimersByTime(1000);
  // The tags come back as plain characters in `textContent`, which shows that the error text is
  // not drawn as markup.
  expect([textOf('.answer'), textOf('.turn-error'), cInst().busy]).toEqual([
    ['Half of it'],
    ['<b>lost</b>'],
    false,
  ]);
  expect(cInst().chat?.messages).toMatchObject([{ text: 'Half of it', cut: 'failed' }]);
});

test('the end of an earlier turn leaves the window busy with its newer one', () => {
  // The window now counts another turn as its present one, so the end of the fixture's turn must
  // not free it.
  cInst().currentId = 'newer';
  page.event({ type: 'done', text: 'late' });
  expect(cInst().busy).toBe(true);
});

test.each([true, false])(
  'the work is stored once the answer has its line, heard of first: %s',
  (savedFirst) => {
    // The record is for `aturn`, the id that the answer of `turn` carries in the chat, as the
    // stored patch below confirms.
    const saved = {
      kind: 'answerSaved',
      agent: 'claude',
      chatId: 'chat',
      appTurnId: 'turn',
      cid: 'aturn',
      msg: { role: 'bot' },
    } as const;
    page.event({ type: 'delta', text: 'Text' });
    if (savedFirst) noteAnswerSaved(saved);
    page.event({ type: 'done', text: '' });
    // The work needs two things, the end of the turn and the news that the answer is saved.
    // Whichever comes second triggers the one patch.
    expect(stored).toHaveLength(savedFirst ? 1 : 0);
    if (!savedFirst) noteAnswerSaved(saved);
    // No time passes on the faked clock in this test, hence a duration of 0.
    expect(stored).toMatchObject([{ cid: 'aturn', dur: 0 }]);
  },
);

test('messages sent into the turn, and words on a card, stay between the work before and after them', () => {
  const say = (text: string, qid: string) => {
    // The open fold is closed first, so that steps after the message start a new fold below it and
    // do not join the one above.
    closeFeedFold(page.turn);
    addUserBubble(page.feed, text, [], [], {
      appendTo: page.turn.timelineEl,
      msg: { role: 'user', cid: qid },
    });
  };
  say('Also this', 'q1');
  tool('1', 'a', 'SUCCEEDED');
  tool('2', 'a', 'SUCCEEDED');
  say('And that', 'q2');
  say('At once', 'q3');
  tool('3', 'b', 'SUCCEEDED');
  appendOwnWords(page.turn, 'Without the list');
  tool('4', 'b', 'SUCCEEDED');
  page.event({ type: 'delta', text: 'Done' });
  page.event({ type: 'done', text: '' });
  vi.advanceTimersByTime(1000);
  const order = [...page.turn.bubble.children].filter((part) => !(part as HTMLElement).hidden);
  // Of each visible part only the first element is read, so a fold gives its summary line without
  // its steps. Messages q2 and q3 follow each other with no work between them, and no empty fold
  // may appear there.
  expect(order.map((part) => part.firstElementChild?.textContent ?? part.textContent)).toEqual([
    'Also this',
    '✓2 steps taken',
    'And that',
    'At once',
    '✓1 step taken',
    'Without the list',
    '✓1 step taken',
    'Done',
    '',
  ]);
});

test('a message into a turn that only writes leaves no empty head of work', () => {
  page.event({ type: 'delta', text: 'First half' });
  // The turn has no steps, so closing the words here must not leave a heading for work that was
  // never done.
  closeAnswerSegment(page.turn, true);
  addUserBubble(page.feed, 'And?', [], [], { appendTo: page.turn.timelineEl });
  page.event({ type: 'delta', text: 'Second half' });
  page.event({ type: 'done', text: '' });
  vi.advanceTimersByTime(1000);
  const shown = [...page.turn.bubble.children].filter((part) => !(part as HTMLElement).hidden);
  // The last visible part, which follows the text, is left out of the comparison.
  expect(shown.slice(0, -1).map(({ textContent }) => textContent)).toEqual([
    'First half',
    'And?',
    'Second half',
  ]);
});

test('an answer that a message cut off at its very end has its foot', () => {
  page.event({ type: 'delta', text: 'All of it' });
  // Nothing is written after the cut, so the last segment stays empty. The foot must still appear,
  // and only once.
  closeAnswerSegment(page.turn, true);
  page.event({ type: 'done', text: '' });
  vi.advanceTimersByTime(1000);
  expect(document.querySelectorAll('.answer-foot')).toHaveLength(1);
});

test('three pulses of waiting make one line', () => {
  // Each pulse updates the same line. The last one, 121 000 ms, is a little over two minutes and
  // is shown as 2.
  for (const waitedMs of [29_999, 90_000, 121_000]) page.event({ type: 'subwait', waitedMs, live: 2 });
  expect(textOf('.work-note')).toEqual(['Waiting for helpers: 2, for 2 min']);
});

const helper = { type: 'subagent', agentId: 'a', label: 'Check links', instanceId: 'claude-1' } as const;

test('a helper that failed is told with a way to ask for its part again; a good end only after the turn', () => {
  // A good end during the turn leaves no line, so the failure after it is the only note.
  page.event({ ...helper, status: 'done' });
  page.event({ ...helper, status: 'failed', reason: 'no network' });
  expect(textOf('.work-note')).toEqual(['Helper failed: Check links — no network Ask again']);
  page.event({ type: 'done', text: 'Text' });
  // Lets the answer be typed to its end, so that the turn is over before the next helper events.
  // They then go into the chat as system notes.
  vi.advanceTimersByTime(1000);
  page.event({ ...helper, status: 'running' });
  page.event({ ...helper, status: 'done' });
  // Rendered directly, without a stream event: an end that nobody confirmed has its own wording
  // and offers the button too.
  renderSubAgentStatus({ ...helper, id: 'turn', status: 'stopped', unconfirmed: true });
  expect(textOf('.sys-note')).toEqual([
    'Helper finished: Check links',
    'Helper: Check links. Nobody confirmed how it ended Ask again',
  ]);
});

test('a helper that ends late says nothing in the chat that its window shows by then', () => {
  page.event({ ...helper, status: 'running' });
  page.event({ type: 'done', text: 'Text' });
  vi.advanceTimersByTime(1000);
  // The window moves on to another chat while the helper of the old one is still running, so its
  // end must not be written into the new chat.
  cInst('claude-1').chat = { id: 'next', title: 'Next', messages: [], updatedAt: 0 };
  page.event({ ...helper, status: 'done' });
  expect(textOf('.sys-note')).toEqual([]);
});

test('a turn that was refused before it began says why in its window', () => {
  const refusal = { id: 'never', type: 'error', text: 'skills.json is broken' } as const;
  // The refusal is sent without a window first and with one after that. A single line may stand,
  // since a refusal without a window has no place to be shown.
  page.event(refusal);
  page.event({ ...refusal, instanceId: 'claude-1' } as typeof refusal);
  expect(textOf('.sys-note')).toEqual([refusal.text]);
});

test('asking again only writes: below what stands in the field, for the person to send', () => {
  const field = el('textarea', 'input');
  document.querySelector('.agent-col')?.append(el('div', 'composer', field));
  page.event({ ...helper, status: 'failed' });
  const again = document.querySelector<HTMLButtonElement>('.work-note-act');
  let heard = 0;
  // Setting `value` from a script fires no event, so this counts just the events that the button
  // sends for the rest of the composer to react to.
  field.addEventListener('input', () => {
    heard += 1;
  });
  again?.click();
  expect([field.value, document.activeElement]).toEqual(['Do the part “Check links” again.', field]);
  // Trailing spaces and line breaks are cut before the request is added, so it stands exactly one
  // line below the person's words.
  field.value = 'Wait  \n';
  again?.click();
  expect([field.value, heard]).toEqual(['Wait\nDo the part “Check links” again.', 2]);
});

test('the end of a compaction frees the window and lets go what waited for it', () => {
  const kicked: unknown[] = [];
  Object.assign(window, { sundrel: { outboxKick: (...lane: unknown[]) => kicked.push(lane) } });
  const { feed, event } = page;
  const note = feed.appendChild(document.createElement('p'));
  const compaction = { compact: true, note, history: feed, instanceId: 'claude-1' } as const;
  pending.set('turn', compaction);
  // The window's present turn is another one, so this end neither frees the window nor kicks the
  // outbox.
  cInst().currentId = 'later';
  event({ type: 'done', text: '', compact: { ok: true } });
  expect([cInst().busy, kicked]).toEqual([true, []]);
  // Put back so that the second end meets a compaction again, this time as the window's present
  // turn.
  pending.set('turn', compaction);
  cInst().currentId = 'turn';
  event({ type: 'done', text: '', compact: { ok: true } });
  // The kick names the agent and the chat, so only the lane that waited for this compaction is let
  // go.
  expect([cInst().busy, kicked]).toEqual([false, [['claude', 'chat']]]);
});
