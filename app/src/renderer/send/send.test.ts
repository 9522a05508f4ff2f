// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { QueuedMessage } from '../../shared/outbox-events.ts';
import { setUiLang, t } from '../base/i18n.ts';
import { rightDrawerMode, setRightDrawer } from '../frame/side-drawers.ts';
import { offer } from '../state/calls/index.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { cInst, xInst } from '../state/windows.ts';
import { drawAgentWindow } from '../windows/agent-window.ts';
import { addBotBubble } from '../windows/bot-bubble.ts';
import { feedOf } from '../windows/lookups.ts';
import { answered, newChat, openPage, queued } from './fixture.ts';
import { performSend } from './perform-send.ts';

/**
 * These tests drive the send code from outside: they type into the composer, press buttons or feed
 * it queue events, then compare what the person sees (bubbles, tags, notes, the field) with what
 * the bridge was told. `page` is opened anew before each test, so a test may replace
 * `bridge.submit`, `attach` or `decide` on it. The bubble is drawn at once, while the hand-over to
 * the queue runs in promises, so a test awaits `answered()` before it looks at the outcome. Tests
 * that start from `page.event` follow a message by its queue record alone.
 */
let page: ReturnType<typeof openPage>;
beforeEach(() => {
  page = openPage();
  setUiLang('en');
});
/**
 * Asked anew at each call, because bubbles are added, replaced and moved during a test. Rows that
 * were moved into an answer are found too, in document order.
 */
const rows = () => [...page.feed.querySelectorAll<HTMLElement>('.bubble-row.user')];

test('Enter draws the bubble, empties the composer and hands the message over', async () => {
  const inst = cInst('claude-1');
  // `justStopped` is what makes the next Claude message a branch: the hand-over turns it into
  // `fork: true` in the settings expected below.
  Object.assign(inst, {
    cfg: { mode: 'folder' },
    justStopped: true,
    quotes: [{ text: 'said' }],
    attachments: [{ kind: 'image', name: 'cat.png', path: '/cat.png' }],
  });
  page.type('  say hello ');
  // Looked at before the first await: bubble and empty composer must not depend on the queue's
  // answer.
  expect(rows().map((row) => row.querySelector('.bubble-text')?.textContent)).toEqual(['say hello']);
  expect([page.input.value, inst.quotes, inst.attachments]).toEqual(['', [], []]);
  await answered();
  // `web` comes from the Claude window itself, not from its `cfg`, which holds only the mode here.
  // `fork` belongs to the settings alone, since `modeNow` is what the queue compares later.
  const modeNow = { mode: 'folder', web: true };
  expect(page.bridge.submitted).toEqual([
    expect.objectContaining({
      crid: rows()[0]?.dataset.crid,
      chatId: 'c1',
      instanceId: 'claude-1',
      text: 'say hello',
      quotes: ['said'],
      atts: [{ kind: 'image', name: 'cat.png', path: '/cat.png' }],
      settings: { ...modeNow, fork: true },
      modeNow,
    }),
  ]);
  // The `qid` is known only from the answer, and `justStopped` is cleared only once the queue has
  // taken the message.
  expect([rows()[0]?.dataset.qid, inst.justStopped]).toEqual(['q1', false]);
  // It may wait for long: its chat must be found by name.
  expect(page.chats[0].title).toBe('say hello');
});

test('whoever sends with the button writes on at once', () => {
  page.input.value = 'say hello';
  const button = page.input.closest('.composer')?.querySelector<HTMLElement>('.send');
  // Setting `value` from a script fires no event, so the button has to be told by hand. While it
  // is disabled, `click()` would do nothing.
  page.input.dispatchEvent(new Event('input'));
  // `click()` moves no focus by itself. The button takes it first, so that the check shows it
  // going back to the field.
  button?.focus();
  button?.click();
  expect([rows().length, document.activeElement === page.input]).toEqual([1, true]);
});

test('a double click on Send stops nothing, a press on Stop does', () => {
  const button = page.input.closest('.composer')?.querySelector<HTMLElement>('.send');
  // `detail` is the click count of a mouse event: 1 for a single press, 2 for the second half of a
  // double click.
  const press = (detail: number) => button?.dispatchEvent(new MouseEvent('click', { detail }));
  page.input.value = 'say hello';
  page.input.dispatchEvent(new Event('input'));
  press(1);
  // With the field empty and the column busy the same button now means Stop, which is where the
  // second click of a quick double click would land.
  page.first.classList.add('is-busy');
  page.input.dispatchEvent(new Event('input'));
  press(2);
  expect([rows().length, page.bridge.told]).toEqual([1, []]);
  press(1);
  expect(page.bridge.told).toContainEqual([{ instanceId: 'claude-1' }]);
});

// An Enter with `isComposing` belongs to the input method and only confirms a word. The third text
// is blank but not empty, so a check for length alone would let it through. In each case the field
// keeps its text as it was.
test.each([
  ['a word is being composed', 'こんにちは', { isComposing: true }],
  ['a new line is meant', 'hello', { shiftKey: true }],
  ['there is nothing to say', ' \n ', {}],
])('Enter sends nothing when %s', async (_, text, key) => {
  page.type(text, key);
  await answered();
  expect([rows(), page.bridge.submitted, page.input.value]).toEqual([[], [], text]);
});

test('a message whose quotes are still being read keeps its place before the next', async () => {
  // Filled in when the promise for “one” is created; calling it later delivers the quotes at a
  // moment the test chooses.
  let read = (_quotes: { text: string }[]) => {};
  playCalls({
    chatSendQuotes: (text) =>
      text === 'one' ? new Promise((resolve) => (read = resolve)) : Promise.resolve([]),
  });
  page.type('one');
  page.type('two');
  await answered();
  // Both bubbles stand, yet nothing was submitted. “two” has its quotes already, but its hand-over
  // is chained behind that of “one” in the same window.
  expect([rows().length, page.bridge.submitted.length]).toEqual([2, 0]);
  // The bubble grows by the quote, and the end of the feed stays in sight.
  Object.defineProperty(page.feed, 'scrollHeight', { configurable: true, value: 5000 });
  read([{ text: 'another chat' }]);
  await answered();
  // happy-dom computes no layout, so the height was set by hand to 5000, and a feed that follows
  // its end takes over that number.
  expect(page.feed.scrollTop).toBe(5000);
  expect(page.bridge.submitted.map(({ text, quotes }) => [text, quotes])).toEqual([
    ['one', ['another chat']],
    ['two', []],
  ]);
  expect(rows()[0]?.querySelector('.bubble-quote')?.textContent).toBe('💬 another chat');
  // Leaves a call without quotes behind, so that no later test waits for a promise that nobody
  // resolves.
  playCalls({ chatSendQuotes: async () => [] });
});

// `disk` and `textTooLong` have texts of their own; `ipc`, which also stands for a call that
// threw, has none and falls back to the general one.
test.each([
  ['disk', 'Not sent: the disk is full or can’t be written to'],
  ['textTooLong', expect.stringContaining('Save the long text as a file')],
  ['ipc', 'Not sent. Please try again'],
])('a message refused with %s says so and is in the composer again', async (error, tag) => {
  page.bridge.submit = async () => ({ ok: false, error });
  // Must survive the refusal: the branch has not been made yet, so the next attempt still has to
  // ask for it.
  cInst('claude-1').justStopped = true;
  const quotes = [{ text: 'said' }];
  cInst('claude-1').quotes = quotes;
  page.type('hello');
  await answered();
  expect([page.tags(), rows()[0]?.dataset.queued, cInst('claude-1').justStopped]).toEqual([
    [tag],
    undefined,
    true,
  ]);
  expect([page.input.value, cInst('claude-1').quotes]).toEqual(['hello', quotes]);

  // The field is empty again right after the send, and new words are written before the refusal
  // arrives. The returning text goes below them after a blank line instead of replacing them.
  page.type('one more');
  page.input.value = 'written meanwhile';
  await answered();
  // Its bubble lasts only as long as the page.
  expect(page.input.value).toBe('written meanwhile\n\none more');
});

test('a queue that sends nothing in this run says so once, and again in a window that was drawn anew', async () => {
  page.bridge.submit = async () => ({ ok: true, qid: 'q1', damaged: true });
  page.bridge.attach = async () => ({ ok: true, rev: 0, records: [], turnLive: false, damaged: true });
  page.type('hello');
  await answered();
  const { outboxAttachChat } = await import('./queue-events.ts');
  // In the first pass the note from the send still stands, so attaching adds none. In the second
  // the note is gone, as in a freshly drawn window, and has to come back although this queue was
  // reported before.
  for (const drawnAnew of [false, true]) {
    if (drawnAnew) document.querySelector('.sys-note')?.remove();
    await outboxAttachChat('claude', 'claude-1');
    expect(page.notes()).toEqual([expect.stringContaining('only after VARNOLT is restarted')]);
  }
});

test('an event that overtakes the answer finds the bubble', async () => {
  page.bridge.submit = async () => {
    // The event is fired before `submit` returns, when the row has no `qid` yet. Only the `crid`,
    // set on the row before the hand-over, links the two; without it a second bubble would appear.
    page.event({ kind: 'state', rec: queued({ qid: 'q1', crid: page.bridge.submitted[0]?.crid ?? '' }) });
    return { ok: true, qid: 'q1' };
  };
  page.type('hello');
  await answered();
  expect(rows().map((row) => row.dataset.qid)).toEqual(['q1']);
});

/**
 * Each case lists the fields that differ from the fixture's record and the tags expected for it. A
 * tag reads as its text followed by its buttons, parted by “ | ”; an empty list means that the
 * bubble carries no tag. A reason without a text of its own, such as “Install it first.”, is shown
 * word for word.
 */
const cases: [Partial<QueuedMessage>, string[]][] = [
  [{}, []],
  [{ state: 'sent' }, []],
  [{ state: 'completed' }, []],
  [{ state: 'canceled' }, ['Not sent']],
  [{ state: 'failed', reason: 'turnFailed' }, ['The answer broke off. Send again? | Send | Remove']],
  [
    { state: 'queued', reason: 'tooManyChats' },
    [expect.stringMatching(/^Not sent: .* Delete some old ones first \| Send/)],
  ],
  [{ state: 'failed', reason: 'noAnswer' }, ['No answer came. Send again? | Send | Remove']],
  [{ state: 'failed', reason: 'attachment:cat.png' }, [expect.stringContaining('“cat.png”')]],
  [{ state: 'failed', reason: 'attachment' }, [expect.stringContaining('attach the file again')]],
  [
    { state: 'failed', reason: 'attNoSpace' },
    ['Not sent: no disk space for the attachments | Send | Remove'],
  ],
  [
    { state: 'needs_decision', reason: 'restart' },
    ['A restart cut the work off. Continue? | Continue | Remove'],
  ],
  [{ restart: true }, ['Not sent: VARNOLT was restarted | Send | Remove']],
  [{ hold: 'mode' }, ['The agent’s rights have changed. Send? | Send | Remove']],
  [{ hold: 'acct' }, ['Waiting for the account it was written from | Remove']],
  [{ reason: 'missed' }, []],
  [{ reason: 'notReady' }, ['Not sent: the agent is still starting | Send | Remove']],
  [{ reason: 'Install it first.' }, ['Install it first. | Send | Remove']],
  [{ reason: 'refused' }, ['Not sent: the agent did not start | Send | Remove']],
  [
    { reason: 'taskHostUnavailable' },
    [expect.stringContaining('free some space, or restart the computer | Send')],
  ],
  [{ reason: 'notInstalled' }, [expect.stringMatching(/ \| Open Connections \| Send \| Remove$/)]],
  [
    { state: 'accepted', hold: 'save' },
    ['Not saved yet: the disk may be full. Free some space, and it saves itself'],
  ],
];
test.each(cases)('the bubble of %o shows %o', (fields, tags) => {
  // Draws the bubble first, since a finished message without one draws none. Its hold also puts up
  // a tag, so each case proves that the old tag is replaced or taken away.
  page.event({ kind: 'state', rec: queued({ hold: 'mode' }) });
  page.event({ kind: 'state', rec: queued(fields) });
  expect([rows().length, page.tags()]).toEqual([1, tags]);
});

test('work that was cut off twice is offered at the end of the second half answer', () => {
  page.event({ kind: 'state', rec: queued() });
  // Two answer rows below the question, as after a turn that was cut off, continued and cut off
  // again. The offer belongs to the last one; the first must stay exactly as it was.
  const halves = ['first', 'second'].map((text) => {
    const row = Object.assign(document.createElement('div'), {
      className: 'bubble-row bot',
      textContent: text,
    });
    page.feed.append(row);
    return row;
  });
  page.event({ kind: 'state', rec: queued({ state: 'needs_decision', reason: 'restart' }) });
  expect(halves.map(({ textContent }) => textContent)).toEqual([
    'first',
    expect.stringMatching(/^second.*Continue\?/),
  ]);
  // The record is back in its plain state, so the offer has to leave the answer row as well.
  page.event({ kind: 'state', rec: queued() });
  expect(page.tags()).toEqual([]);
});

test('messages of one turn that was cut off before its first word ask once, and one “Remove” settles them', async () => {
  const cut = { state: 'needs_decision', reason: 'restart' } as const;
  // q1 was alone in its turn, q2 and q3 shared one. Of those two only the lower asks, and q2 is
  // marked as asked for below.
  const turns = { q1: 't1', q2: 't2', q3: 't2' };
  for (const [qid, cutTurn] of Object.entries(turns))
    page.event({ kind: 'state', rec: queued({ ...cut, qid, cutTurn }) });
  expect(rows().map((row) => row.hasAttribute('data-asked-below'))).toEqual([false, true, false]);
  // The last button of the last tag is the “Remove” of q3. It also discards q2, which has no
  // buttons of its own to press.
  [...page.feed.querySelectorAll<HTMLElement>('.queue-tag .btn')].at(-1)?.click();
  await answered();
  expect(page.bridge.told).toEqual([
    ['claude', 'q3', 'discard'],
    ['claude', 'q2', 'discard'],
  ]);
  page.event({ kind: 'state', rec: queued({ qid: 'q3', state: 'canceled' }) });
  // With q3 settled nobody asks on behalf of q2 any more, so a mark left on it would hide a
  // question that is still open.
  expect(rows()[1]?.hasAttribute('data-asked-below')).toBe(false);
});

test('a message that a crash cut off before its first word is “Not sent” once it was removed', () => {
  const question = { role: 'user', cid: 'q1', text: 'hello' };
  const ofChat = { agent: 'claude', chatId: 'c1', qid: 'q1' } as const;
  page.event({ kind: 'state', rec: queued({ state: 'needs_decision', reason: 'restart' }) });
  // From here the chat holds the question, and a cancel reads “Stopped”. The `dropped` event below
  // takes it out again, and the same bubble has to change to “Not sent” without a new state event.
  page.event({ kind: 'saved', ...ofChat, msg: question });
  page.event({ kind: 'state', rec: queued({ state: 'accepted' }) });
  page.event({ kind: 'state', rec: queued({ state: 'canceled', reason: 'user' }) });
  const before = page.tags();
  page.event({ kind: 'dropped', ...ofChat });
  expect([before, page.tags()]).toEqual([['Stopped'], ['Not sent']]);
});

test('a refused message that is sent again leaves no second bubble', async () => {
  page.bridge.submit = async () => ({ ok: false, error: 'disk' });
  // The second “hello” takes the place of the failed one, while a different text leaves the
  // earlier failure standing: three sends, two bubbles.
  for (const text of ['hello', 'hello', 'something else']) {
    page.type(text);
    await answered();
  }
  expect(rows().map((row) => row.querySelector('.bubble-text')?.textContent)).toEqual([
    'hello',
    'something else',
  ]);
});

test('one “Remove” settles work that was cut off together with what was said into it', async () => {
  const tell = (qid: string) =>
    page.event({ kind: 'state', rec: queued({ qid, state: 'needs_decision', reason: 'restart' }) });
  tell('q1');
  const { bubble } = addBotBubble(page.feed);
  tell('q2');
  // Moves q2 into the answer, where a message said into a running turn stands. q1 is then reported
  // again, so that its question is placed with the answer and q2 already there.
  bubble.append(rows()[1] as HTMLElement);
  tell('q1');
  const remove = [...page.feed.querySelectorAll<HTMLElement>('.queue-tag .btn')].at(-1);
  remove?.click();
  await answered();
  // The message that began the turn is discarded first, then the one said into it.
  expect(page.bridge.told).toEqual([
    ['claude', 'q1', 'discard'],
    ['claude', 'q2', 'discard'],
  ]);
});

test('what is settled is not asked again by an older snapshot, nor from the answer that its message has moved into', async () => {
  const { attach } = page.bridge;
  const asking = queued({ state: 'needs_decision', reason: 'restart' });
  page.event({ kind: 'state', rec: asking });
  const { bubble } = addBotBubble(page.feed);
  page.event({ kind: 'state', rec: asking });
  bubble.append(rows()[0] as HTMLElement);
  const old = await attach();
  // The snapshot still holds the record that asks, as if it had been taken before the decision.
  page.bridge.attach = async () => ({ ...old, records: [asking] });
  const { outboxAttachChat } = await import('./queue-events.ts');
  // Not awaited on purpose: the cancel below arrives while the snapshot is under way, and the
  // older record must not win when it lands.
  const attached = outboxAttachChat('claude', 'claude-1');
  page.event({ kind: 'state', rec: queued({ state: 'canceled', reason: 'discarded' }) });
  await attached;
  expect(page.tags().join()).not.toContain('Continue?');
});

test('a message waits until its turn begins, however long the agent takes to start', () => {
  // Counts the waiting marks after each step. Being dispatched still counts as waiting; only
  // `sent` ends it.
  const waits = (['queued', 'dispatching', 'sent'] as const).map((state) => {
    page.event({ kind: 'state', rec: queued({ state }) });
    return page.feed.querySelectorAll('[data-queued]').length;
  });
  expect(waits).toEqual([1, 1, 0]);
});

test('a message that was with the agent was stopped, not kept back; its turn says it alone', () => {
  // Runs the same three states each time, so that the tag can differ only by what happened between
  // the runs: nothing, then the question saved, then an answer bubble drawn.
  const stop = () => {
    for (const state of ['queued', 'sent', 'canceled'] as const)
      page.event({ kind: 'state', rec: queued({ state }) });
  };
  stop();
  // The agent had yet to hear it.
  expect(page.tags()).toEqual(['Not sent']);
  const msg = { role: 'user', cid: 'q1', text: 'hello' } as const;
  page.event({ kind: 'saved', agent: 'claude', chatId: 'c1', qid: 'q1', msg });
  stop();
  expect(page.tags()).toEqual(['Stopped']);
  // Now there is an answer that can say it was stopped, so a tag on the question would tell it
  // twice.
  addBotBubble(page.feed);
  stop();
  expect(page.tags()).toEqual([]);
});

test.each([
  ['stopped', 'half a word\n\nhello'],
  ['user', 'half a word'],
])(
  'the words of a message that waited are in the composer again after a Stop (%s)',
  async (reason, words) => {
    page.type('hello');
    await answered();
    page.input.value = 'half a word';
    const crid = page.bridge.submitted[0]?.crid ?? '';
    // The same cancel arrives twice, as it may from an event and a snapshot. The words may come
    // back only once, below what was written since.
    for (let twice = 0; twice < 2; twice++)
      page.event({ kind: 'state', rec: queued({ crid, state: 'canceled', reason }) });
    expect([page.tags(), page.input.value]).toEqual([['Not sent'], words]);
  },
);

test('words that come back stand once in the field where they were written, also when two windows show the chat', async () => {
  // Both windows now show the same chat and draw the same message, but only the one it was typed
  // in may get the words back.
  cInst('claude-2').chat = page.chats[0];
  page.type('hello', {}, page.second);
  await answered();
  const crid = page.bridge.submitted[0]?.crid ?? '';
  // The first event draws the bubbles, the second cancels the message.
  for (const more of [{}, { state: 'canceled', reason: 'stopped' }] as const)
    page.event({ kind: 'state', rec: queued({ crid, ...more }) });
  const fields = [...document.querySelectorAll<HTMLTextAreaElement>('.composer .input')];
  expect(fields.map(({ value }) => value)).toEqual(['', 'hello\n']);
});

test('a scheduled task from before a reload leaves no words in the field at a Stop: nobody typed them', () => {
  // Only the `crid` sets this record apart from others whose words do come back after a Stop.
  for (const more of [{}, { state: 'canceled', reason: 'stopped' }] as const)
    page.event({ kind: 'state', rec: queued({ crid: 'timed-1', ...more }) });
  expect([page.tags(), page.input.value]).toEqual([['Not sent'], '']);
});

test('who opens the studio after a failure and sends again has the agent told of it', async () => {
  const told = vi.fn(() => ({ quotes: Promise.resolve([{ text: 'rules' }]), onRefused: () => {} }));
  // Tells which quotes came from the studio. A message that carries one already has its news, so
  // the studio is asked for q1 only.
  const studioQuoteLabel = (text: string) => (text === 'rules' ? 'Studio' : undefined);
  playCalls({ studioSendQuotes: told, studioQuoteLabel });
  for (const [qid, quotes] of [
    ['q1', []],
    ['q2', ['rules']],
  ] as const) {
    page.event({ kind: 'state', rec: queued({ qid, quotes, state: 'failed', reason: 'noAnswer' }) });
    // The last button is “Remove”, the one before it sends again.
    [...page.feed.querySelectorAll<HTMLElement>('.queue-tag .btn')].at(-2)?.click();
    await answered();
  }
  playCalls({ studioSendQuotes: () => undefined });
  expect(told).toHaveBeenCalledTimes(1);
  // The fourth argument is left out here, because only q1 has to carry the news checked below.
  expect(page.bridge.told.map((each) => each.slice(0, 3))).toEqual([
    ['claude', 'q1', 'resend'],
    ['claude', 'q2', 'resend'],
  ]);
  expect(page.bridge.told[0]?.[3]).toMatchObject({ news: ['rules'] });
});

test('a message that would stand under the open drawer puts it away', () => {
  document.body.insertAdjacentHTML('beforeend', '<div id="right-drawer"></div>');
  const drawer = document.getElementById('right-drawer') as HTMLElement;
  // Without layout both boxes are set by hand. The drawer covers 700 to 956: a feed that ends at
  // 700 only touches it and leaves it open, one that ends at 900 lies 200 under it and closes it.
  drawer.getBoundingClientRect = () => new DOMRect(700, 0, 256, 500);
  const modes = [700, 900].map((right) => {
    page.feed.getBoundingClientRect = () => new DOMRect(0, 0, right, 500);
    setRightDrawer('folders');
    page.type('hello');
    return rightDrawerMode();
  });
  expect(modes).toEqual(['folders', '']);
});

test('a remark that the queue refuses stands in the composer with its place, since its own field is gone', async () => {
  page.bridge.submit = async () => ({ ok: false, error: 'disk' });
  const quotes = [{ text: 'Second paragraph' }];
  // Sent directly, not through the composer, so the field was empty before. The text and its quote
  // land there only because the refusal brings them back.
  await performSend(page.input.closest('.agent-col') as HTMLElement, { text: 'Shorter', atts: [], quotes });
  expect([page.input.value, cInst('claude-1').quotes]).toEqual(['Shorter', quotes]);
});

test('a message from before a restart gives its words back, too, without what the workspace quoted', () => {
  const quotes = ['said before', 'rules'];
  playCalls({ studioQuoteLabel: (text) => (text === 'rules' ? 'Studio' : undefined) });
  // Draws the bubble from the record alone; no send in this page has left a way back for it. The
  // words must come from the record, and the labelled quote is left out because the person never
  // chose it.
  page.event({ kind: 'state', rec: queued({ quotes, restart: true }) });
  page.event({ kind: 'state', rec: queued({ quotes, state: 'canceled', reason: 'stopped' }) });
  expect([page.input.value, cInst('claude-1').quotes]).toEqual(['hello\n', [{ text: 'said before' }]]);
});

test('a message behind one that waits for a decision says so, until that is made', () => {
  const next = queued({ qid: 'q2', crid: 'r2' });
  const tell = (more: Partial<QueuedMessage>) => page.event({ kind: 'state', rec: queued(more) });
  tell({ hold: 'restart' });
  page.event({ kind: 'state', rec: next });
  expect(page.tags().at(-1)).toBe(t('queue.behindHeld'));
  // Only the first message is reported, yet the tag of the one behind it has to go as well.
  tell({ hold: null });
  expect(page.tags()).toEqual([]);
});

test('a finished message without a bubble draws none', () => {
  // No event came before this one, so there is no bubble that a tag could be put on.
  page.event({ kind: 'state', rec: queued({ state: 'canceled' }) });
  expect(rows()).toEqual([]);
});

test('a decision goes to the queue once, with the model chosen by now; one that was not saved can be pressed again', async () => {
  // The model is named after the text it is asked for, which shows that the choice is made at the
  // press and for this very message.
  offer({ claudeSendChoice: (_window, text) => ({ model: `for ${text}` }) });
  page.event({ kind: 'state', rec: queued({ state: 'failed' }) });
  page.bridge.decide = async () => ({ ok: false });
  const [resend] = page.feed.querySelectorAll<HTMLButtonElement>('.queue-tag .btn');
  resend?.click();
  // Pressed again before the answer to the first press is there: this must not reach the queue as
  // a second decision.
  resend?.click();
  await answered();
  const told = ['claude', 'q1', 'resend', { model: `for ${queued().text}` }];
  expect(page.bridge.told).toEqual([told]);
  expect(page.notes()).toEqual(['Your decision was not saved. Please press again']);
  // The same button element as before. After the failed save it has to work again without being
  // redrawn.
  resend?.click();
  await answered();
  expect(page.bridge.told).toEqual([told, told]);
});

test('a window that misses an event asks for its queue again', async () => {
  // The second window shows another chat, yet it has to attach again too.
  cInst('claude-2').chat = page.chats[1];
  const { attach } = page.bridge;
  page.bridge.attach = async () => ({ ...(await attach()), records: [queued()] });
  const rec = queued({ state: 'completed' });
  // Steps of 0 and 1 leave no gap, so a repeated event is no reason to ask. The step of 2 below
  // means that one was missed.
  for (const step of [1, 1, 0, 1]) page.event({ kind: 'state', rec }, step);
  expect(page.bridge.attached).toEqual([]);
  page.event({ kind: 'state', rec }, 2);
  await answered();
  expect(page.bridge.attached).toEqual(['claude-1', 'claude-2']);
  // The record from the snapshot finds the bubble that the events have drawn.
  expect(rows()).toHaveLength(1);
});

test('after a login the queue looks again at messages that wait for their account', () => {
  const { bridge, first } = page;
  first.before(drawAgentWindow('codex', 'codex-1'));
  // Only this chat is woken: the Claude windows on the page have nothing that waits for a Codex
  // account.
  xInst('codex-1').chat = newChat('x1');
  bridge.loggedIn();
  expect(bridge.told).toEqual([['codex', 'x1']]);
});

test('a queue that does not answer is noted once and asked once more', async () => {
  // Has to be on before the call, so that its retry lands on the fake clock. Only `setTimeout` is
  // replaced; promises run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const { outboxAttachChat } = await import('./queue-events.ts');
  page.bridge.attach = async () => ({ ok: false, error: 'args' });
  expect(await outboxAttachChat('claude', 'claude-1')).toEqual({ ok: false, reason: 'attach-failed' });
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  // Two attempts and a single note: the retry fails as well, but stays silent and starts no third
  // attempt within the five seconds.
  expect([page.bridge.attached.length, page.notes().length]).toEqual([2, 1]);
  expect(await outboxAttachChat('claude', 'claude-2')).toEqual({ ok: false, reason: 'no-chat' });
  page.first.classList.add('is-closed');
  expect(await outboxAttachChat('claude', 'claude-1')).toEqual({ ok: false, reason: 'column-hidden' });
});

test('a message that its window has no place for goes back into its field', async () => {
  const { type, input, bridge, first } = openPage();
  // Without a feed the send ends before anything is drawn or handed over: the text returns to the
  // field, and a toast tells the person, as there is no bubble to carry a tag.
  feedOf(first)?.remove();
  type('hello');
  await answered();
  expect([input.value, bridge.submitted, document.querySelector('.toast')?.textContent]).toEqual([
    'hello',
    [],
    expect.stringMatching(/./),
  ]);
});
