// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { ProviderAsk } from '../../shared/channels/providers.ts';
import type { CodexStreamData } from '../../shared/turn-events.ts';
import { forgetStores } from '../chats/agent-store.ts';
import { deleteAgentChat } from '../chats/chat-actions.ts';
import { openProviderChat, startNewProviderChat } from '../chats/provider-chats.ts';
import { chatsCutByRestart } from '../chats/running-turns.ts';
import { startChats } from '../chats/start.ts';
import { startComposer } from '../composer/start.ts';
import { startFeed } from '../feed/start.ts';
import { chatsOf } from '../state/chats.ts';
import { setFileSwitch } from '../state/file-switches.ts';
import { forgetCalls, playCalls } from '../state/testing/play-calls.ts';
import { codexPending } from '../state/turns.ts';
import { codexInstances, xInst } from '../state/windows.ts';
import { startTurns } from '../turns/start.ts';
import { drawAgentWindow } from '../windows/agent-window.ts';
import { startSend } from './start.ts';
import { stopColumn } from './stop.ts';

const AGENT = 'deepseek';
const ID = 'deepseek-1';
/**
 * Both lists are filled by the bridge in `loadPage` and emptied before each test, but not by
 * `loadPage`: a test can compare what left before and after a reload.
 */
let asked: ProviderAsk[];
let stopped: unknown[];
let col: HTMLElement;
let listener: (data: CodexStreamData) => void;
/**
 * What `permGet` answers, read at each call; a test can change it without loading the page again.
 */
let permission = 'ask';

/** A page with one DeepSeek window; the test plays the main process. */
function loadPage(bridge: object = {}): void {
  // Everything drawn before is thrown away here. An element that a test took from the old page
  // must be looked up again afterwards.
  document.body.innerHTML =
    '<main class="agents"><section class="group"><div class="gbody"></div></section></main>';
  // Window and turn state goes, as in a real reload. The chats, `localStorage` and
  // `sessionStorage` stay on purpose: from them the page has to find its way back. `beforeEach`
  // clears those.
  codexInstances.clear();
  codexPending.clear();
  forgetStores();
  forgetCalls();
  // The test's own `bridge` is spread last, so its methods replace the ones given here or add to
  // them.
  Object.assign(window, {
    sundrel: {
      setUiLang: async () => {},
      accessLevels: async () => ({ ok: false }),
      permGet: async () => ({ ok: true, value: permission }),
      turnsOrphans: async () => ({ ok: false }),
      onChatsSpaceWarning: () => {},
      onWordsUnsaved: () => {},
      onClaudeStream: () => {},
      onOutboxEvent: () => {},
      onConnectionsChanged: () => {},
      onCodexStream(listen: typeof listener) {
        listener = listen;
      },
      providerCaps: async () => ({}),
      providerAsk: (request: ProviderAsk) => void asked.push(request),
      stopProvider: (id: string) => void stopped.push(id),
      stopProviderWin: (request: unknown) => void stopped.push(request),
      ...bridge,
    },
  });
  // The window is drawn after the starts, so that what they set up is there when it needs it.
  // `col` then points to the new window, and the helpers below work on that one.
  for (const start of [startFeed, startComposer, startTurns, startSend, startChats]) start();
  col = drawAgentWindow(AGENT, ID);
  document.querySelector('.gbody')?.append(col);
}

beforeEach(() => {
  // Before `loadPage`, so that timers set during the start are already under the test's control.
  vi.useFakeTimers();
  localStorage.clear();
  sessionStorage.clear();
  // The tests compare labels and notes in English.
  localStorage.setItem('ui:lang', 'en');
  chatsOf(AGENT).length = 0;
  asked = [];
  stopped = [];
  permission = 'ask';
  loadPage();
  return () => void vi.useRealTimers();
});

/**
 * Goes through the field and the Enter key, not through `performSend`, so drafts, quotes and
 * attachments of the window take part. The 0 ms let the promises of the preparation run, but no
 * real delay: a request that needs one is not there yet.
 */
async function say(text: string): Promise<void> {
  const input = col.querySelector('.input') as HTMLTextAreaElement;
  input.value = text;
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }));
  await vi.advanceTimersByTimeAsync(0);
}
/**
 * The conditional type is applied to each member of the union by itself. A plain `Omit` on the
 * whole union would keep just the keys that the events share.
 */
type Sent = CodexStreamData extends infer E ? (E extends { id: string } ? Omit<E, 'id'> : never) : never;
/**
 * The id is taken once, before the first event: all events of a call go to the turn asked last at
 * that time. During the 2000 ms a waiting message may start, and the next call then speaks to that
 * one.
 */
async function events(...list: Sent[]): Promise<void> {
  const id = asked.at(-1)?.id ?? '';
  for (const event of list) listener({ id, ...event } as CodexStreamData);
  await vi.advanceTimersByTimeAsync(2000);
}
const answer = (text: string): Promise<void> => events({ type: 'answer', text }, { type: 'done' });
/**
 * Includes rows that wait or were not sent, whose labels are part of the text. `lines` shows what
 * the chat has recorded, so comparing both tells the screen from the record.
 */
const rows = () => [...col.querySelectorAll('.bubble-row')].map(({ textContent }) => textContent?.trim());
const notes = () => [...col.querySelectorAll('.sys-note')].map(({ textContent }) => textContent);
/**
 * Reads the chat that stands first in the list. A message that was cut off is shown as a pair,
 * such as ['Half', 'stopped'], a complete one as its mere text.
 */
const lines = () => chatsOf(AGENT)[0]?.messages.map(({ text, cut }) => (cut ? [text, cut] : text));

// One request is out while two messages wait. Each `answer` ends a turn and lets the next one go,
// so the third request knows four entries, up to 'A2'. The chat keeps the name of the first
// message.
test('messages written during an answer go one by one, each above its own answer', async () => {
  await say('one');
  await say('two');
  await say('three');
  expect(asked.map(({ prompt }) => prompt)).toEqual(['one']);
  expect(document.querySelector('.t-title')?.textContent).toBe('one');
  await answer('A1');
  await answer('A2');
  await answer('A3');
  expect(rows()).toEqual(
    ['one', 'A1', 'two', 'A2', 'three', 'A3'].map((text) => expect.stringMatching(`^${text}`)),
  );
  expect(lines()).toEqual(['one', 'A1', 'two', 'A2', 'three', 'A3']);
  expect(asked[2]?.history.map(({ content }) => content)).toEqual(['one', 'A1', 'two', 'A2']);
  expect(chatsOf(AGENT)[0]?.title).toBe('one');
});

// The 1000 ms let the draft be stored, which the first expectation proves. After `say` no further
// time passes, so the draft must be removed by the sending itself and not by a later save.
test('a message that is in its chat stands in no field after a crash in the next moment', async () => {
  const input = col.querySelector('.input') as HTMLTextAreaElement;
  input.value = 'one';
  input.dispatchEvent(new Event('input', { bubbles: true }));
  await vi.advanceTimersByTimeAsync(1000);
  expect(localStorage.getItem('composer:unsent')).toContain('one');
  await say('one');
  expect([lines(), localStorage.getItem('composer:unsent')]).toEqual([['one'], null]);
});

// Taking back removes the row and the stored entry and puts the words above what was begun, with
// an empty line between. If the old job stayed in line, 'two, not this' would be sent after A1 as
// well.
test('a message that still waits is taken back into the field to be changed, and goes once', async () => {
  await say('one');
  await say('two, not this');
  const waiting = [...col.querySelectorAll('.bubble')].at(-1);
  const input = col.querySelector('.input') as HTMLTextAreaElement;
  input.value = 'begun';
  waiting?.dispatchEvent(new Event('pointerover'));
  waiting?.querySelector<HTMLElement>('[title="Edit and send as a new message"]')?.click();
  expect([input.value, rows().some((row) => row?.startsWith('two'))]).toEqual([
    'two, not this\n\nbegun',
    false,
  ]);
  await say('two');
  await answer('A1');
  await answer('A2');
  expect([lines(), localStorage.getItem('composer:waiting')]).toEqual([['one', 'A1', 'two', 'A2'], null]);
});

/** The page is loaded anew; after a restart of the workspace its session is another one, too. */
async function loadAgain(restarted: boolean): Promise<void> {
  // `LIFE` is a constant of a module, and `loadPage` does not load modules anew. Without another
  // mark in the stored entries `leftWaiting` would take them for messages that this page still
  // holds, and pass over them.
  const key = 'composer:waiting';
  // Another life of the page writes under another mark.
  localStorage.setItem(key, (localStorage.getItem(key) ?? '').replace(/"life":"[^"]+"/g, '"life":"before"'));
  // The mark of the run lives in the session storage. Without it `runMark` makes a new one, and
  // `goesOn` is false for what was stored before.
  if (restarted) sessionStorage.clear();
  const [chat] = chatsOf(AGENT);
  loadPage();
  openProviderChat(AGENT, ID, chat as never);
  await vi.advanceTimersByTimeAsync(800);
}
/**
 * Takes the first button with the label, so with several unsent messages it acts on the uppermost.
 * If there is none, nothing is clicked and the test's expectation has to fail.
 */
const press = async (label: string) => {
  const button = [...col.querySelectorAll<HTMLElement>('.queue-btns button')].find(
    ({ textContent }) => textContent === label,
  );
  button?.click();
  await vi.advanceTimersByTimeAsync(0);
};

// The reload stops the request for 'one', which leaves that question unanswered. 'two' then goes
// without a press and takes 'one' along in its prompt; the store is empty, so a further reload
// would not send it again.
test('what waited comes back after a reload, and goes by itself', async () => {
  await say('one');
  await say('two');
  await loadAgain(false);
  expect(stopped).toEqual([asked[0]?.id]);
  expect([asked.at(-1)?.prompt, notes(), localStorage.getItem('composer:waiting')]).toEqual([
    'one\n\ntwo',
    [],
    null,
  ]);
});

// After A1 the second request is out and 'three' alone still waits. It must survive two restarts
// without being sent: the count of requests stays at 2 and the buttons are offered each time.
test('after a restart what waited stands in its chat as not sent, until the person decides', async () => {
  await say('one');
  await say('two');
  await say('three');
  await answer('A1');
  expect(asked).toHaveLength(2);
  for (const time of ['first', 'second']) {
    await loadAgain(true);
    expect([time, rows().at(-1), asked.length]).toEqual([
      time,
      expect.stringMatching(/^threeNot sent.*SendRemove$/),
      2,
    ]);
  }
  // 'two' never got its answer, so it joins the prompt of 'three'. Sending empties the store.
  await press('Send');
  expect([asked.at(-1)?.prompt, localStorage.getItem('composer:waiting')]).toEqual(['two\n\nthree', null]);
  // 'four' waits behind the running turn, so it is stored when the restart comes. The restart
  // after Remove proves that it left the store and not just the screen.
  await say('four');
  await loadAgain(true);
  await press('Remove');
  await loadAgain(true);
  expect(rows().filter((row) => row?.startsWith('four'))).toEqual([]);
});

// Unlike a failed question, which joins the next prompt, a refused one must not be sent again: it
// would be refused each time. The chat still shows it to the person.
test('a question that the service refuses stays in the chat, and out of the memory of the model', async () => {
  await say('one');
  await answer('A1');
  await say('bad');
  await events({ type: 'error', text: 'Refused', refused: true }, { type: 'done' });
  expect(lines()).toEqual(['one', 'A1', 'bad']);
  await say('two');
  // History and prompt together, so that 'bad' would be found in either of them.
  const heard = () => [...(asked.at(-1)?.history.map(({ content }) => content) ?? []), asked.at(-1)?.prompt];
  expect(heard()).toEqual(['one', 'A1', 'two']);
  await answer('A2');
  await say('worse');
  await events({ type: 'error', text: 'Refused', refused: true }, { type: 'done' });
  // The mark of the refusal has to be stored with the chat: after the restart there is still no
  // offer to continue, and the next request leaves 'worse' out.
  await loadAgain(true);
  expect([notes(), rows().slice(-2)]).toEqual([[], ['worse', 'Refused']]);
  await say('three');
  expect(heard()).toEqual(['one', 'A1', 'two', 'A2', 'three']);
});

// The finished step gives the turn something to show, which otherwise brings the offer to
// continue. The refusal counts for more, before and after the restart.
test('a question that is refused after a step keeps the reason, and is not to go on', async () => {
  await say('one');
  await events(
    { type: 'tool', toolId: 't1', label: 'Edits cart.js', actKind: 'edit', actName: '' },
    { type: 'tool_done', toolId: 't1', ok: true },
    { type: 'error', text: 'Too long', refused: true },
    { type: 'done' },
  );
  expect(notes()).toEqual([]);
  await loadAgain(true);
  expect([notes(), rows().join()]).toEqual([[], expect.stringContaining('Too long')]);
});

// `isTooLong` adds the quotes to the words. In the second case 'Why?' alone is short, but 4 +
// 262,144 makes 262,148 characters.
test.each([
  ['by its words', 'x'.repeat(262_145), []],
  ['by its quotes', 'Why?', [{ text: 'x'.repeat(262_144) }]],
])('a message that is too long %s goes back into its field', async (_, words, quotes) => {
  // Put into the window as the person's own quoting would. The list is spread, so the last
  // expectation compares what came back with the untouched original.
  xInst(ID).quotes.push(...quotes);
  await say(words);
  expect([asked, rows()]).toEqual([[], [expect.stringMatching(/Not sent: the message is too long/)]]);
  expect(col.querySelector<HTMLTextAreaElement>('.input')?.value).toBe(words);
  expect(xInst(ID).quotes).toEqual(quotes);
});

// The note and the half answer are joined by an empty line and recorded as cut off. Opening the
// chat a second time must neither record them twice nor add a second offer.
test('what the person had read of an answer that a reload cut off stays, and the work can go on', async () => {
  await say('one');
  await events({ type: 'note', text: 'First the tests.', own: true }, { type: 'delta', text: 'Half an' });
  const [chat] = chatsOf(AGENT);
  // No `done` was sent: the page goes in the middle of the answer, so what was read can come only
  // from what was stored along the way.
  loadPage();
  for (const opened of ['once', 'again']) {
    openProviderChat(AGENT, ID, chat as never);
    expect([opened, lines()]).toEqual([opened, ['one', ['First the tests.\n\nHalf an', 'reloaded']]]);
    expect(notes()).toEqual([expect.stringMatching('Continue')]);
  }
  // The press sends a request to continue, while the half answer stands in the history. At the end
  // no stored words of the running answer may be left, or a later reload could bring them back.
  (col.querySelector('.sys-note button') as HTMLElement).click();
  await vi.advanceTimersByTimeAsync(0);
  expect(asked.at(-1)?.history.map(({ content }) => content)).toEqual(['one', 'First the tests.\n\nHalf an']);
  expect(asked.at(-1)?.prompt).toMatch('continue from where you stopped');
  await answer('answer.');
  expect(lines()?.at(-1)).toBe('answer.');
  expect(Object.keys(localStorage).filter((key) => key.includes('Words'))).toEqual([]);
});

// The chat is reported after each cleared session, and no longer once `loadPage` and the opening
// have run. Showing it does not settle the matter: without an action of the person the second
// start reports it again.
test('a cut-off chat opens after each start, until the person goes on with it or with something else', async () => {
  await say('one');
  const [chat] = chatsOf(AGENT);
  for (const start of ['first', 'second']) {
    sessionStorage.clear();
    expect([start, chatsCutByRestart()]).toEqual([start, [chat?.id]]);
    loadPage();
    openProviderChat(AGENT, ID, chat as never);
    // A mere reload has its windows.
    expect([start, notes().length, chatsCutByRestart()]).toEqual([start, 1, []]);
  }
  // An answered question in another chat ends the reminder too, although the first chat was never
  // continued.
  startNewProviderChat(AGENT, ID);
  await say('Something else');
  await answer('A');
  sessionStorage.clear();
  expect(chatsCutByRestart()).toEqual([]);
});

// `chatsLoad` hangs until `arrive` is called, which plays a slow store. `startProviderTurn` waits
// there before it builds the history; otherwise 'two' would be asked without 'one' and 'A1'.
test('what is sent while the chat is still being read waits for it, and keeps its place', async () => {
  const messages = ['one', 'A1'].map((text, n) => ({ role: n ? 'bot' : 'user', cid: text, text }));
  let arrive = () => {};
  loadPage({
    chatsList: async () => ({ ok: true, chats: [{ id: 'c', title: 'Chat' }] }),
    chatsLoad: () =>
      new Promise((resolve) => {
        arrive = () => resolve({ ok: true, messages });
      }),
    chatsAppend: async () => ({ ok: true }),
  });
  // Lets the list of chats arrive, since the next line takes its first entry.
  await vi.advanceTimersByTimeAsync(0);
  openProviderChat(AGENT, ID, chatsOf(AGENT)[0] as never);
  await say('two');
  await say('three');
  expect(asked).toEqual([]);
  arrive();
  await vi.advanceTimersByTimeAsync(0);
  expect(asked[0]?.history.map(({ content }) => content)).toEqual(['one', 'A1']);
  // The messages from the store are drawn after the row of 'two' was already there. The row has to
  // be put back above its own answer, and 'three' stays below that.
  expect(rows()).toEqual(['one', 'A1', 'two', expect.stringMatching('working'), 'three']);
});

// Stop has three effects here: the turn and the window's requests are stopped, the two waiting
// messages become unsent, and their words return to the field in order.
test('Stop ends the answer, what waits, and any going on by itself', async () => {
  await say('one');
  await say('two');
  await say('three');
  await events({ type: 'answer', text: 'Half' });
  stopColumn(col);
  // The main process still answers after the stop. Its mark must not get into the recorded words,
  // which stay 'Half'.
  await events({ type: 'answer', text: '\n\n⏹ Остановлено' }, { type: 'done' });
  expect(stopped).toEqual([asked[0]?.id, { instanceId: ID }]);
  expect(lines()).toEqual(['one', ['Half', 'stopped']]);
  expect(rows()).toEqual(['one', expect.stringMatching(/^HalfStopped/), 'twoNot sent', 'threeNot sent']);
  // The words are the person's: they can be sent again, also after a restart.
  expect(col.querySelector<HTMLTextAreaElement>('.input')?.value).toBe('two\n\nthree\n');
  // One request in all, and no stored sign of a running turn: a later start then has nothing to go
  // on with.
  expect([asked.length, localStorage.getItem('sundrel.providerTurns')]).toEqual([1, null]);
  // Then they stand in the chat once.
  await say('two\n\nthree');
  // The text matches the two unsent rows together, so they give way to one new row. Otherwise four
  // rows would stand after the first two.
  expect(rows().slice(2)).toEqual(['two\n\nthree', expect.stringMatching('working')]);
});

// Text put into a field moves its cursor to the end. The person was typing after 'Ten times ', so
// it has to stay at position 10, before the returned words.
test('words that come back after Stop leave the cursor in the line that is being written', async () => {
  await say('one');
  await say('two');
  const input = col.querySelector('.input') as HTMLTextAreaElement;
  input.value = 'Ten times ';
  stopColumn(col);
  await events({ type: 'done' });
  expect([input.value, input.selectionStart]).toEqual(['Ten times \n\ntwo', 'Ten times '.length]);
});

// The model had said a sentence and run one step, but given no final answer. Both ways of ending
// record the sentence with their own mark.
test.each([
  ['stopped', { type: 'done', interrupted: true }],
  ['failed', { type: 'error', text: 'No network' }],
] as const)('%s between its steps, a model leaves what it had said and done', async (cut, end) => {
  await say('one');
  await events(
    { type: 'note', text: 'First the tests.', own: true },
    { type: 'tool', toolId: 't1', label: 'Run the tests', actKind: 'command', actName: '' },
    { type: 'tool_done', toolId: 't1', ok: true },
    end,
  );
  expect(lines()).toEqual(['one', ['First the tests.', cut]]);
  const [chat] = chatsOf(AGENT);
  loadPage();
  openProviderChat(AGENT, ID, chat as never);
  // The steps stand above the words also when the chat is drawn from its record.
  expect(
    rows()
      .at(-1)
      ?.match(/First the tests|Run the tests/g),
  ).toEqual(['Run the tests', 'First the tests']);
  await say('two');
  // The next request tells the model its own sentence first, and then the finished step as a list.
  expect(asked.at(-1)?.history.map(({ content }) => content)).toEqual([
    'one',
    expect.stringMatching(/^First the tests\.\n.*\n- Run the tests$/s),
  ]);
});

// Without words there is just the step to keep. It has to come back with the reloaded chat, but a
// deliberate stop offers no continuing.
test('stopped before it has said a word, a model leaves what it had done, and is not asked to go on', async () => {
  await say('one');
  await events(
    { type: 'tool', toolId: 't1', label: 'Edits cart.js', actKind: 'edit', actName: '' },
    { type: 'tool_done', toolId: 't1', ok: true },
    { type: 'done', interrupted: true },
  );
  const [chat] = chatsOf(AGENT);
  loadPage();
  openProviderChat(AGENT, ID, chat as never);
  expect(rows()).toEqual(['one', expect.stringMatching(/Edits cart\.js.*Stopped/s)]);
  expect(col.querySelector('.cut-work')).toBeNull();
  await say('two');
});

test.each(['stopped', 'failed', 'killed'])(
  '%s after a change, a model hears what it had done, and does nothing twice',
  async (end) => {
    // The first edit gets its `tool_done`, the second does not. That difference has to reach the
    // model, as the change may or may not be on the disk.
    await say('one');
    const { id = '' } = asked.at(-1) ?? {};
    const edit = { id, type: 'tool', label: 'Edits cart.js', actKind: 'edit', actName: '' } as const;
    // Sent straight to the listener, so that no time passes before the end. What a killed page
    // leaves must have been stored by then.
    listener({ ...edit, toolId: 't1', rewrites: '1290 → 1340' });
    listener({ id, type: 'tool_done', toolId: 't1', ok: true });
    listener({ ...edit, toolId: 't2', rewrites: '980 → 1030' });
    if (end === 'stopped') await events({ type: 'done', interrupted: true });
    if (end === 'failed') await events({ type: 'error', text: 'Network' }, { type: 'done' });
    // No event tells the end here: the session is gone and the page starts anew.
    if (end === 'killed') {
      const [chat] = chatsOf(AGENT);
      sessionStorage.clear();
      loadPage();
      openProviderChat(AGENT, ID, chat as never);
    }
    expect(rows().at(-1)).toMatch(/Edits cart\.js/);
    await say('two');
    const [question, answer] = asked.at(-1)?.history ?? [];
    // The work stands as an answer between the questions, so 'one' counts as answered and is not
    // joined to the prompt of 'two'.
    expect([question?.content, answer?.role, asked.at(-1)?.prompt]).toEqual(['one', 'assistant', 'two']);
    expect(answer?.content).toMatch(/Do not redo finished steps/);
    expect(answer?.content.split('\n').slice(-2)).toEqual([
      '- Edits cart.js: 1290 → 1340',
      '- Edits cart.js: 980 → 1030 (without a known end: it may be done)',
    ]);
  },
);

// An answer without words or steps is still recorded as stopped. Without that record the restart
// would find an unanswered question and offer to go on with it.
test('stopped before its first word, an answer still says so after a restart, and is not asked to go on', async () => {
  await say('one');
  await events({ type: 'done', interrupted: true });
  await loadAgain(true);
  expect([rows(), notes()]).toEqual([['one', 'Stopped'], []]);
  expect(col.querySelector('.answer-foot')).toBeNull();
});

// `startProviderTurn` awaits these quotes after it has marked the window busy. Stop falls into
// that gap; when the quotes arrive, `cancelSendIfStale` has to end the sending before `askModel`.
test('stopped while it is still prepared, a message never leaves', async () => {
  let ready = () => {};
  const chatSendQuotes = () =>
    new Promise<[]>((resolve) => {
      ready = () => resolve([]);
    });
  playCalls({ chatSendQuotes });
  await say('one');
  await say('two');
  stopColumn(col);
  ready();
  await vi.advanceTimersByTimeAsync(0);
  // No request left, yet 'one' stands in the chat with its stopped answer, and 'two' was never
  // sent. The restart must show the same and offer nothing.
  expect([asked, rows()]).toEqual([[], ['one', 'Stopped', 'twoNot sent']]);
  await loadAgain(true);
  expect([rows(), notes()]).toEqual([['one', 'Stopped'], []]);
  playCalls({ chatSendQuotes: async () => [] });
});

test.each([
  ['reload', false, 'three\n'],
  ['restart', true, 'two\n'],
])('Stop gives back the words of a message that waits since before a %s', async (_, isRestart, words) => {
  // After a reload 'two' goes by itself, so 'three' is what waits when Stop comes. After a restart
  // 'four' is running and the press on the first Send puts 'two' in line; 'three' was not released
  // and so does not come back into the field.
  for (const text of ['one', 'two', 'three']) await say(text);
  await loadAgain(isRestart);
  if (isRestart) {
    await say('four');
    await press('Send');
  }
  stopColumn(col);
  expect(col.querySelector<HTMLTextAreaElement>('.input')?.value).toBe(words);
});

// The window has moved to another chat when A1 arrives. The answer goes by the chat kept in the
// turn, and the history of the shown chat stays empty. 'two' is not sent either, as it would land
// in the wrong chat.
test('an answer goes into the chat that was asked, whatever the window shows by then', async () => {
  await say('one');
  await say('two');
  const [chat] = chatsOf(AGENT);
  openProviderChat(AGENT, ID, { id: 'other', title: 'Other', messages: [], updatedAt: 0 });
  await answer('A1');
  expect([lines(), xInst(ID).history, asked.length]).toEqual([['one', 'A1'], [], 1]);
  openProviderChat(AGENT, ID, chat as never);
  expect(rows().at(-1)).toBe('twoNot sent: another chat is open');
});

// 'three' gives its chat a name already while it waits. When A2 ends the turn, the window shows
// the first chat, so the count of requests stays at 2 and the message is found unsent in its own
// chat.
test('a message for a new chat waits for that one, and goes into no other', async () => {
  await say('one');
  await answer('A1');
  const [first] = chatsOf(AGENT);
  await say('two');
  startNewProviderChat(AGENT, ID);
  await say('three');
  const [third] = chatsOf(AGENT);
  openProviderChat(AGENT, ID, first as never);
  await answer('A2');
  expect([third?.title, asked.length]).toEqual(['three', 2]);
  openProviderChat(AGENT, ID, third as never);
  expect(rows()).toEqual(['threeNot sent: another chat is open']);
});

// The waiting message belongs to the second chat. After the deletion its words must not be kept as
// unsent text, nor be asked in the first chat.
test('a message that waited in a chat that is deleted by then goes with it', async () => {
  await say('one');
  startNewProviderChat(AGENT, ID);
  await say('two');
  const [second] = chatsOf(AGENT);
  if (second) deleteAgentChat(AGENT, second);
  await answer('A1');
  expect([lines(), localStorage.getItem('composer:unsent')]).toEqual([['one', 'A1'], null]);
});

// The answer is given to the first window, while the second one merely shows the same chat. It has
// to draw each new message, or the person would go on there from an older state.
test('a chat in two windows is the same in both, also for the model', async () => {
  await say('one');
  const [chat] = chatsOf(AGENT);
  const other = drawAgentWindow(AGENT, 'deepseek-2');
  col.after(other);
  openProviderChat(AGENT, 'deepseek-2', chat as never);
  await answer('A1');
  await say('fails');
  await events({ type: 'error', text: 'No key' });
  const shown = [...other.querySelectorAll('.bubble-row')].map(({ textContent }) => textContent);
  expect(shown).toEqual(['one', expect.stringMatching(/^A1/), 'fails']);
  // `say` and `rows` work on `col`, so from here on the second window is used.
  col = other;
  await say('two');
  // What failed goes along with the next message.
  expect(asked.at(-1)?.history.map(({ content }) => content)).toEqual(['one', 'A1']);
  // The history ends with the failed question, which `askByKey` moves into the prompt.
  expect(asked.at(-1)?.prompt).toBe('fails\n\ntwo');
  expect(rows().at(-2)).toBe('two');
});

// The main process sends both an `error` and a `done` for one failure. The second must not add
// another notice, and the window has to be free again.
test('a failure is told once, and the next message takes the question along', async () => {
  await say('one');
  await events({ type: 'error', text: 'No key' }, { type: 'done' });
  expect([col.querySelector('.turn-error')?.textContent, xInst(ID).busy, notes()]).toEqual([
    'No key',
    false,
    [expect.stringContaining('Continue')],
  ]);
  await say('two');
  expect(asked.at(-1)?.prompt).toBe('one\n\ntwo');
});

// `messageSent` waits for the store, and the request comes after it. The main process checks the
// words against the stored chat, so a request that overtook the storing could be refused.
test('a question leaves only once it is stored, with the level and the file switches of its agent', async () => {
  let stored = () => {};
  loadPage({
    chatsList: async () => ({ ok: true, chats: [] }),
    chatsMigrate: async () => ({ ok: true }),
    // Each call replaces `stored`, so it releases the append that was begun last.
    chatsAppend: () =>
      new Promise((resolve) => {
        stored = () => resolve({ ok: true });
      }),
  });
  localStorage.setItem(`${AGENT}:level`, 'full');
  setFileSwitch(AGENT, 'write', false);
  await vi.advanceTimersByTimeAsync(0);
  await say('one');
  expect(asked).toEqual([]);
  stored();
  await vi.advanceTimersByTimeAsync(0);
  expect(asked[0]?.opts).toMatchObject({ level: 'full', readFs: true, writeFs: false });
});

// The last column counts the requests after the reload. A second one goes by itself just in the
// first case: cut off, level 'full' and permission 'auto' together; if one of them differs, the
// question waits for a press.
test.each([
  ['cut by a restart, with full rights', true, 'full', 'auto', 2],
  ['... with rights to ask for', true, 'full', 'edits', 1],
  ['... within its folders', true, 'folder', 'auto', 1],
  ['stopped or refused before', false, 'full', 'auto', 1],
])('an unanswered question: %s', async (_, cut, level, mode, requests) => {
  localStorage.setItem(`${AGENT}:level`, level);
  permission = mode;
  await say('one');
  const [chat] = chatsOf(AGENT);
  // With this the turn ended in a failure before the reload, so the reload cut nothing.
  if (!cut) await events({ type: 'error', text: 'No key' }, { type: 'done' });
  loadPage();
  openProviderChat(AGENT, ID, chat as never);
  await vi.advanceTimersByTimeAsync(100);
  expect(asked).toHaveLength(requests);
  // Opening the chat again must not ask a second time.
  openProviderChat(AGENT, ID, chat as never);
  await vi.advanceTimersByTimeAsync(100);
  expect(asked).toHaveLength(requests);
  // The repeated question was cut off as well. It is not repeated once more, or a question that
  // brings the workspace down would do so at each start.
  if (requests === 2) {
    // Cut off again, it may be what ends the workspace.
    sessionStorage.clear();
    loadPage();
    openProviderChat(AGENT, ID, chat as never);
    await vi.advanceTimersByTimeAsync(100);
    expect(asked).toHaveLength(2);
  }
  expect(notes()).toEqual([expect.stringMatching('no full answer. Continue')]);
  (col.querySelector('.sys-note button') as HTMLElement).click();
  await vi.advanceTimersByTimeAsync(0);
  // The press sends its own text as a new question, and the unanswered 'one' goes before it in the
  // same prompt.
  expect([notes(), asked.at(-1)?.prompt]).toEqual([[], expect.stringMatching(/^one\n\nNo answer arrived/)]);
  // The plan that the person has confirmed for it stands.
  expect(asked.at(-1)?.opts.userSource).toEqual(asked[0]?.opts.userSource);
});

// The first failure leaves one offer, and the next message takes it away. The second failure comes
// while the window shows another chat, where a press on an offer would go on with the wrong
// conversation.
test('an answer that failed goes on at a press, in the chat that it was asked in', async () => {
  const fail = async () => {
    await say('one');
    await events(
      { type: 'note', text: 'First the tests.', own: true },
      { type: 'error', text: 'Network' },
      { type: 'done' },
    );
  };
  await fail();
  expect(notes()).toHaveLength(1);
  await say('two');
  expect(notes()).toEqual([]);
  // Changes the window's chat directly, without opening it, while the turn still holds the chat it
  // was asked in.
  xInst(ID).chat = { id: 'other', title: '', messages: [] } as never;
  await events({ type: 'error', text: 'Network' }, { type: 'done' });
  expect(notes()).toEqual([]);
});

// Each picture counts 6 * 2 ** 20 = 6,291,456. The second request has its own picture and leaves
// the earlier one out of the history; the third brings none, so one of the two earlier ones fits.
// A picture that is left out does not take its message's words with it.
test('a message without pictures goes on where the earlier ones fill a request', async () => {
  loadPage({
    pictureSizes: async (paths: string[]) => Object.fromEntries(paths.map((path) => [path, 6 * 2 ** 20])),
  });
  for (const name of ['one', 'two']) {
    xInst(ID).attachments.push({ kind: 'image', name: `${name}.png`, path: `/${name}.png` });
    await say(name);
    await answer(`Saw ${name}`);
  }
  await say('three');
  // Counts the history entries that point to a message of the chat for its files.
  const withPicture = asked.map(({ history }) => history.filter(({ messageRef }) => messageRef).length);
  expect(withPicture).toEqual([0, 0, 1]);
  expect(asked[2]?.history.slice(2).map(({ content }) => content)).toEqual(['two', 'Saw two']);
});
