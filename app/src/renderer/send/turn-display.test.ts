// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { TurnStarted } from '../../shared/outbox-events.ts';
import { el } from '../base/el.ts';
import { setUiLang } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { openClaudeChat } from '../chats/claude-chats.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { pending } from '../state/turns.ts';
import { cInst } from '../state/windows.ts';
import { isSendBusy } from './busy.ts';
import { answered, newChat, openPage, queued } from './fixture.ts';
import { putOrFillAnswer } from './saved-lines.ts';
import { stopColumn } from './stop.ts';

/**
 * Plays queue events into a page made by the fixture and checks what a person would see: the order
 * of bubbles, the busy mark, notes and words in the fields. A test usually types with `page.type`,
 * waits with `answered` until the message has gone through the bridge, and then plays `state`,
 * `saved` and `turnStarted` events through `page.event`. Their order matters, since a started turn
 * looks at the last saved message to place its question. Every test gets its own page, with
 * English texts because notes and titles are compared word for word.
 */
let page: ReturnType<typeof openPage>;
beforeEach(() => {
  page = openPage();
  setUiLang('en');
});

const ofChat = { agent: 'claude', chatId: 'c1' } as const;
/**
 * Unless a test says otherwise, the turn is `t1` for message `q1` of chat `c1` in window
 * `claude-1`. The given fields are spread last, so they win.
 */
const started = (fields: Partial<TurnStarted> = {}): TurnStarted => ({
  kind: 'turnStarted',
  ...ofChat,
  qid: 'q1',
  appTurnId: 't1',
  instanceId: 'claude-1',
  settings: { web: true, fork: false },
  text: 'hello',
  extraProfiles: [],
  ...fields,
});
const botRows = () => page.feed.querySelectorAll('.bubble-row.bot').length;
const send = () => page.first.querySelector('.send') as HTMLButtonElement;

test('a started turn has its bubble and makes the window busy; Stop frees it', async () => {
  const since: number[] = [];
  // Catches the start time that is handed to the thinking clock, to compare it below with the one
  // kept in `pending`.
  playCalls({ startThinking: (_line, _live, startedAt) => since.push(startedAt) });
  page.event({ kind: 'state', rec: queued({ restart: true }) });
  const anHourAgo = Date.now() - 3_600_000;
  // `startedAt` is wall-clock time, while the turn counts in `performance.now()`. `turnOf`
  // subtracts the 3,600,000 ms that have passed, so the start may well be negative on a young
  // page. The engine id differs from the window's id on purpose: Stop has to use it.
  page.event(started({ startedAt: anHourAgo, engineIid: 'claude-7', resumed: true }));
  expect([botRows(), page.tags(), isSendBusy(page.first), send().title]).toEqual([1, [], true, 'Stop']);
  // Its clock goes on where it was before the page was loaded anew.
  expect(Math.floor((performance.now() - (since[0] ?? 0)) / 3_600_000)).toBe(1);
  expect(pending.get('t1')).toMatchObject({ turnStartedAt: since[0], chat: page.chats[0] });

  page.input.value = 'and more';
  // Setting `value` from a script fires no event, so the button learns of the words only through
  // this one. With words in the field of a busy window it sends; with an empty field it stops.
  page.input.dispatchEvent(new Event('input'));
  expect(send().title).toBe('Send');
  page.input.value = '';
  page.input.dispatchEvent(new Event('input'));
  send().click();
  expect([isSendBusy(page.first), cInst('claude-1').justStopped, send().disabled]).toEqual([
    false,
    true,
    true,
  ]);
  await answered();
  // The stop goes to `claude-7`, which runs the turn, and not to the window's own `claude-1`. The
  // second call is for the whole chat and cancels what still waits there.
  expect(page.bridge.told).toEqual([[{ instanceId: 'claude-7' }], ['claude', 'c1', 'stopped']]);
  expect(page.notes()).toEqual([
    'Canceling the waiting messages is not on disk yet. They will not be sent in any case',
  ]);
});

test('an idle window that goes leaves alone what waits in another window of its chat', async () => {
  cInst('claude-2').chat = page.chats[0];
  page.event(started());
  // The second window shows the same chat but runs no turn, so only its own instance is told. The
  // chat-wide `stopped` must wait for the window that is busy.
  stopColumn(page.second);
  expect(page.bridge.told).toEqual([[{ instanceId: 'claude-2' }]]);
  stopColumn(page.first);
  expect(page.bridge.told.at(-1)).toEqual(['claude', 'c1', 'stopped']);
});

test.each([
  ['begins', false],
  ['comes back after a reload', true],
])('a turn that %s in a chat the person left is out of sight until that one is opened', (_, resumed) => {
  // Window `claude-1` shows `c1`, so a turn of `c2` is drawn in a detached element and the feed
  // has 0 answers. Only a resumed turn makes the idle window busy at once. Spreading `false` adds
  // nothing, so the first case has no `resumed` field at all.
  page.event(started({ chatId: 'c2', ...(resumed && { resumed }) }));
  expect([botRows(), isSendBusy(page.first)]).toEqual([0, resumed]);
  openClaudeChat('claude-1', page.chats[1]);
  expect([botRows(), isSendBusy(page.first), cInst('claude-1').currentId]).toEqual([1, true, 't1']);
});

test('a message sent into a running turn stands in its feed', async () => {
  page.event(started());
  page.type('and the folders');
  // Looked at before `answered`, so the row has to be inside the answer's timeline at once,
  // without waiting for the bridge.
  expect(page.feed.querySelector('.timeline .bubble-row.user')?.textContent).toBe('and the folders');
  await answered();
  expect(page.bridge.submitted).toHaveLength(1);
});

test('each message stands above its own answer, or where the running turn heard it', async () => {
  for (const text of ['one', 'two', 'three']) page.type(text);
  await answered();
  // Saving comes before starting: `startTurnDisplay` moves a row to the end only if its message is
  // the last saved one. An empty `appTurnId` leaves the start out, which is how a message looks
  // that the running turn has taken in.
  const begin = (qid: string, appTurnId: string) => {
    page.event({ kind: 'state', rec: queued({ qid, state: 'dispatching' }) });
    page.event({ kind: 'saved', ...ofChat, qid, msg: { role: 'user', cid: qid } });
    if (appTurnId) page.event(started({ qid, appTurnId }));
  };
  // Lists the feed from top to bottom. A question inside an answer's bubble gets `> ` in front.
  const feed = () =>
    [...page.feed.querySelectorAll('.bubble-row')].map((row) =>
      row.matches('.bot') ? 'answer' : `${row.closest('.bot') ? '> ' : ''}${row.textContent}`,
    );
  begin('q1', 't1');
  // The row of `one` goes to the end, its answer is added behind it, and then the rows still
  // waiting are appended again. Without that last step `two` and `three` would stand above the
  // answer.
  expect(feed()).toEqual(['one', 'answer', 'two', 'three']);
  begin('q2', '');
  page.type('four');
  await answered();
  // `two` was saved with no turn of its own, so it moves into the running answer. `four` is also
  // typed during that turn, but `three` still waits ahead of it, so it stays outside at the end.
  expect(feed()).toEqual(['one', 'answer', '> two', 'three', 'four']);

  // No event here ends the turn, so the window is freed by hand before the next one begins.
  cInst('claude-1').busy = false;
  begin('q3', 't3');
  expect(feed()).toEqual(['one', 'answer', '> two', 'three', 'answer', 'four']);

  // One that waited inside the answer comes out of it for its own.
  page.event({ kind: 'state', rec: queued({ qid: 'q4', state: 'completed' }) });
  await answered();
  page.type('five');
  await answered();
  expect(feed()).toContain('> five');
  cInst('claude-1').busy = false;
  // Now `five` has its own turn and is the last saved message, so its row leaves the older bubble
  // and stands right above the new answer.
  begin('q5', 't5');
  expect(feed().slice(-2)).toEqual(['five', 'answer']);
});

test.each([
  ['', 0],
  ['half an answer', 1],
])(
  'a message that is sent again leaves no reason for its first failure behind, but %j stays',
  async (said, left) => {
    page.type('one');
    await answered();
    page.event({ kind: 'state', rec: queued({ state: 'dispatching' }) });
    page.event({ kind: 'saved', ...ofChat, qid: 'q1', msg: { role: 'user', cid: 'q1' } });
    page.event(started());
    const [answer] = page.feed.querySelectorAll('.bot .answer');
    // Appending an empty string leaves the answer without words, and then the error goes with the
    // retry. With `half an answer` there is something to read, so the error that explains its end
    // stays.
    answer?.append(said);
    answer?.after(el('div', 'turn-error', 'Not signed in'));
    // The same `q1` starts again as `t2`. Its row is no longer last in the feed but is still the
    // last saved message, so it is moved down and its failure removed on the way.
    page.event(started({ appTurnId: 't2' }));
    expect(page.feed.querySelectorAll('.turn-error')).toHaveLength(left);
  },
);

test('nor does one that is sent again into the turn of another message', async () => {
  page.type('one');
  await answered();
  page.event(started());
  page.feed.querySelector('.bot .answer')?.after(el('div', 'turn-error', 'No connection'));
  cInst('claude-1').busy = false;
  page.type('two');
  await answered();
  page.event(started({ qid: 'q2', appTurnId: 't2' }));
  // No turn starts for `q1` this time. `startTurnDisplay` looks only at the row of its own `qid`,
  // here `q2`, so the old error has to go when `q1` is saved.
  page.event({ kind: 'saved', ...ofChat, qid: 'q1', msg: { role: 'user', cid: 'q1' } });
  expect(page.feed.querySelectorAll('.turn-error')).toHaveLength(0);
});

test('opened again, a chat shows what its running turn has taken in once, in the turn', () => {
  const save = (cid: string) =>
    page.event({ kind: 'saved', ...ofChat, qid: cid, msg: { role: 'user', cid, text: cid } });
  save('q1');
  page.event(started());
  save('q2');
  // Going to the other chat and back draws the feed anew from the saved messages and the running
  // turn. `q2` is known to both, so it could easily appear twice.
  for (const chat of [page.chats[1], page.chats[0]]) openClaudeChat('claude-1', chat);
  const rows = [...page.feed.querySelectorAll('.bubble-row.user')];
  expect(rows.map((row) => [row.textContent, Boolean(row.closest('.bot'))])).toEqual([
    ['q1', false],
    ['q2', true],
  ]);
});

test('a second window tells that the agent works, once and only as long as it does', async () => {
  const list = [{ agent: 'claude', chatId: 'c1' }];
  Object.assign(sundrel(), { turnsOrphans: async () => ({ ok: true, resumed: { ok: false }, list }) });
  // Opening the chat twice asks twice for running turns, yet one note may stand. The second window
  // had no `turnStarted`, so this list is its only source.
  for (let twice = 0; twice < 2; twice++) openClaudeChat('claude-2', page.chats[0]);
  await answered();
  expect(page.notes()).toEqual([expect.stringMatching('still working')]);
  page.event({ kind: 'state', rec: queued({ state: 'completed' }) });
  expect(page.notes()).toEqual([]);
});

test('words that were kept back while another chat was open are found in their own', () => {
  page.event({ kind: 'saved', ...ofChat, qid: 'q1', msg: { role: 'user', cid: 'q1', text: 'heard' } });
  openClaudeChat('claude-1', page.chats[1]);
  // `q1` is already saved in the chat, so its words do not come back to the field. `q2` is
  // canceled twice but returns once, as the single `hello` below shows.
  for (const qid of ['q1', 'q2', 'q2'])
    page.event({ kind: 'state', rec: queued({ qid, state: 'canceled', reason: 'stopped' }) });
  expect(page.input.value).toBe('');
  openClaudeChat('claude-1', page.chats[0]);
  expect([page.feed.textContent, page.input.value]).toEqual(['heard', 'hello\n']);
});

test('a message that never left its chat, which is closed by now, waits there with its picture', async () => {
  const attachments = [{ kind: 'image', name: 'cat.png', path: '/cat.png' }] as const;
  Object.assign(cInst('claude-1'), { attachments });
  page.type('What is this?');
  await answered();
  openClaudeChat('claude-1', page.chats[1]);
  const crid = page.bridge.submitted[0]?.crid ?? '';
  // The canceled record gets neither the words nor the picture. It is tied to the typed message by
  // the `crid` that was submitted with it, and both come from what the window had sent.
  page.event({ kind: 'state', rec: queued({ qid: 'q9', crid, state: 'canceled', reason: 'stopped' }) });
  openClaudeChat('claude-1', page.chats[0]);
  expect([page.input.value, cInst('claude-1').attachments]).toEqual(['What is this?\n', attachments]);
});

test('saved lines enter the loaded chat once, in any order', () => {
  const question = { role: 'user', cid: 'q1', text: 'Count the files' };
  const answer = { role: 'bot', cid: 'at1', text: 'three', sourceQids: ['q1'] };
  cInst('claude-2').chat = page.chats[0];
  for (let twice = 0; twice < 2; twice++) {
    // Copies are handed in, so that changes to the stored messages cannot reach the objects used
    // for comparison.
    page.event({ kind: 'saved', ...ofChat, qid: 'q1', msg: { ...question } });
    if (!twice) page.event(started());
    // The end of the live turn, usually heard of first.
    putOrFillAnswer(page.chats[0], { role: 'bot', cid: 'at1', text: 'three' });
    page.event({ kind: 'answerSaved', ...ofChat, appTurnId: 't1', cid: 'at1', msg: { ...answer } });
  }
  expect(page.chats[0]).toMatchObject({ title: 'Count the files', messages: [question, answer] });
  // The live bubble of the first window shows it already; the second gets the question with it.
  const rows = [...page.second.querySelectorAll('.bubble-text, .answer')].map(
    ({ textContent }) => textContent,
  );
  expect([page.feed.querySelectorAll('.bubble').length, rows]).toEqual([1, ['Count the files', 'three']]);

  // Dropping the question takes only that message out; the answer that names it in `sourceQids`
  // stays.
  page.event({ kind: 'dropped', ...ofChat, qid: 'q1' });
  expect(page.chats[0].messages).toEqual([answer]);
  page.event({ kind: 'turnEmpty', ...ofChat, appTurnId: 't1' });
  // `noteEmptyTurn` goes through all windows of the chat, so each of the two gets a note.
  expect(page.notes()).toHaveLength(2);
});

test('a message written in a second window of the chat doesn’t wait there for ever', async () => {
  cInst('claude-2').chat = page.chats[0];
  page.event(started());
  page.type('and the folders', {}, page.second);
  await answered();
  const outlined = () => page.second.querySelectorAll('.bubble-row[data-queued]').length;
  expect(outlined()).toBe(1);
  page.event({ kind: 'state', rec: queued({ qid: 'q1', state: 'accepted' }) });
  expect(outlined()).toBe(0);
  const joined = { role: 'user', cid: 'q1', text: 'and the folders' };
  page.event({ kind: 'saved', ...ofChat, qid: 'q1', msg: joined });
  // The saved answer carries the message among its work items, so the window shows it within the
  // answer. The child selector below counts only loose rows directly in the history, where a
  // second copy would be.
  const work = { items: [{ k: 'user', text: joined.text, qid: 'q1' }] };
  const answer = { role: 'bot', cid: 'at1', text: 'three', sourceQids: ['q1'], work };
  page.event({ kind: 'answerSaved', ...ofChat, appTurnId: 't1', cid: 'at1', msg: answer });
  expect(page.second.querySelectorAll(':scope .agent-history > .bubble-row.user')).toHaveLength(0);
});

test('a message that goes after the answer for which it waited stands below it in every window of the chat', async () => {
  cInst('claude-2').chat = page.chats[0];
  for (const text of ['first', 'second']) page.type(text, {}, page.second);
  await answered();
  const answer = { role: 'bot', cid: 'at1', text: 'answer' };
  page.event({ kind: 'answerSaved', ...ofChat, appTurnId: 't1', cid: 'at1', msg: answer });
  // No turn was started in this test, so the answer is drawn from its saved line alone. Saving
  // `first` puts it below that answer, while `second` still waits and remains under both.
  page.event({ kind: 'saved', ...ofChat, qid: 'q1', msg: { role: 'user', cid: 'q1' } });
  const rows = [...page.second.querySelectorAll('.bubble-text, .answer')];
  expect(rows.map(({ textContent }) => textContent)).toEqual(['answer', 'first', 'second']);
});

test('an answer told twice only gains what was missing', () => {
  const chat = newChat('c1');
  const first = putOrFillAnswer(chat, { role: 'bot', cid: 'a1', text: '', sourceQids: ['q1'] });
  const again = { role: 'bot', cid: 'a1', text: 'shown', cut: 'stopped', sourceQids: ['q2'] } as const;
  expect(putOrFillAnswer(chat, again)).toBe(first);
  putOrFillAnswer(chat, { role: 'bot', cid: 'a1', text: 'other' });
  // The empty text was filled with `shown` and `cut` was added, but `q1` was there already and
  // stays. The third call finds a text and changes nothing. A line without a `cid` cannot be
  // matched, hence `null` below.
  expect(chat.messages).toEqual([{ ...again, sourceQids: ['q1'] }]);
  expect(putOrFillAnswer(chat, { role: 'bot', text: 'nameless' })).toBeNull();
});
