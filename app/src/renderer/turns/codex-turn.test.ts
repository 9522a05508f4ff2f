// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { CodexStreamData } from '../../shared/turn-events.ts';
import { setUiLang } from '../base/i18n.ts';
import { startFeed } from '../feed/start.ts';
import { setRightDrawer } from '../frame/side-drawers.ts';
import { onPermClosed, onPermRequest } from '../permissions/permission-center.ts';
import { isSendBusy } from '../send/busy.ts';
import { stopColumn } from '../send/stop.ts';
import { startTurnDisplay } from '../send/turn-display.ts';
import { ctxRingUpdaters } from '../state/ctx-rings.ts';
import { forgetCalls } from '../state/testing/play-calls.ts';
import { codexPending } from '../state/turns.ts';
import { codexInstances, xInst } from '../state/windows.ts';
import { drawAgentWindow } from '../windows/agent-window.ts';
import { receiveTurnEvent } from './receiver.ts';
import { startTurns } from './start.ts';

let col: HTMLElement;
/**
 * The stop requests sent to the main process, as pairs of name and argument in the order of the
 * calls.
 */
let told: unknown[];

beforeEach(() => {
  vi.useFakeTimers();
  // Storage and these maps outlive a single test, so turns and windows of the one before must go
  // first.
  localStorage.clear();
  codexInstances.clear();
  codexPending.clear();
  told = [];
  const tell = (name: string) => (request: unknown) => void told.push([name, request]);
  Object.assign(window, {
    sundrel: {
      setUiLang: async () => {},
      onClaudeStream: () => {},
      onCodexStream: () => {},
      onOutboxEvent: () => {},
      onConnectionsChanged: () => {},
      stopCodex: tell('stop'),
      stopCodexWin: tell('stopWin'),
      outboxCancelChat: async () => ({ ok: true }),
    },
  });
  setUiLang('en');
  forgetCalls();
  startFeed();
  startTurns();
  // The order matters: the window is drawn and given its chat before the turn starts, for the turn
  // is shown in the window that `instanceId` names.
  col = drawAgentWindow('codex', 'codex-1');
  document.body.replaceChildren(col);
  xInst('codex-1').chat = { id: 'c', title: 'Chat', messages: [], updatedAt: 0 };
  startTurnDisplay({
    kind: 'turnStarted',
    agent: 'codex',
    chatId: 'c',
    qid: 'q',
    appTurnId: 't',
    instanceId: 'codex-1',
    settings: { web: true, fork: false },
    text: 'hello',
    extraProfiles: [],
  });
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => void vi.useRealTimers();
});

/**
 * The conditional type goes through the union member by member. A plain `Omit` on the whole union
 * would keep only the keys that its members share.
 */
type Sent = CodexStreamData extends infer E ? (E extends { id: string } ? Omit<E, 'id'> : never) : never;
/**
 * Each event gets the id of the turn started above, so that it finds its way into that bubble.
 */
const event = (data: Sent) => receiveTurnEvent({ id: 't', ...data } as CodexStreamData);
const live = () => col.querySelector('.live-step')?.textContent;
const notes = () => [...col.querySelectorAll('.sys-note')].map(({ textContent }) => textContent);
const done = { type: 'done', threadId: 'th', acct: 'me' } as const;

test('the live line names the thought, and a lost connection until something comes again', () => {
  event({ type: 'think', text: 'Reading the menu' });
  expect(live()).toBe('Reading the menu');
  // Sets the reconnecting flag. The `delta` that follows proves the connection, so the flag is
  // cleared before the live line moves on to writing.
  event({ type: 'phase', phase: 'reconnecting' });
  expect(live()).toMatch(/connect/i);
  event({ type: 'delta', text: 'Hello' });
  expect(live()).toBe('Writing the answer');
});

test('the chat goes on in the thread of the turn, and the ring gets exact figures', () => {
  const ring = vi.fn();
  ctxRingUpdaters.set('codex-1', ring);
  event({ type: 'thread', threadId: 'th', acct: 'me' });
  const tokens = { input_tokens: 5, output_tokens: 1, cached_input_tokens: 0 };
  event({ type: 'usage', usage: { model: 'm', context_tokens: 900, window: 1000, ...tokens } });
  event({ type: 'delta', text: 'Hello' });
  event(done);
  vi.advanceTimersByTime(1000);
  const { chat, threadId, busy } = xInst('codex-1');
  // The ring is called once, by the `usage` event, because this `done` carries no figures of its
  // own. As 900 does not exceed 1000, no overflow is reported.
  expect([chat, threadId, busy, ring.mock.calls]).toMatchObject([
    { threadId: 'th', acct: 'me', messages: [{ cid: 'at', text: 'Hello' }] },
    'th',
    false,
    [[{ used: 900, window: 1000, model: 'm' }]],
  ]);
});

// At 1100 of 1000 the turn counts as overflowing and its usage is written as an empty object. At
// 900 the three token figures go through as they came.
test.each([
  [900, { used: 5, output: 1, cacheRead: 0 }],
  [1100, {}],
])('with %i of 1000 tokens in its memory a turn is counted as %j', (size, usage) => {
  const aiSpendAdd = vi.fn(async () => {});
  Object.assign(window.sundrel, { aiSpendAdd });
  const tokens = { input_tokens: 5, output_tokens: 1, cached_input_tokens: 0 };
  event({ type: 'usage', usage: { model: 'm', context_tokens: size, window: 1000, ...tokens } });
  event({ type: 'delta', text: 'Hello' });
  event(done);
  expect(aiSpendAdd).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ usage }));
});

test('a helper goes by the model that its window works with', () => {
  document.body.insertAdjacentHTML('beforeend', '<div id="agents-list"></div>');
  setRightDrawer('agents');
  // The choice of model is automatic here, so the row must name `working`, the model last chosen
  // that way, and not `picked`.
  xInst('codex-1').cfg = { model: 'picked', autoModel: true, lastAutoModel: 'working' };
  event({ type: 'subagent', agentId: 'a', status: 'running', label: 'Look', instanceId: 'codex-1' });
  expect(document.querySelector('.agents-row-top')?.textContent).toMatch(/Look.*working/);
});

test('between a stop and the end of its turn nothing new starts; only a long wait is told', () => {
  event({ type: 'delta', text: 'Half' });
  stopColumn(col);
  expect(told).toEqual([
    ['stop', { id: 't' }],
    ['stopWin', { instanceId: 'codex-1' }],
  ]);
  // The column stops looking busy at once, but sending stays blocked until the turn really ends.
  // No note is shown yet, so a quick stop passes without a word.
  expect([col.classList.contains('is-busy'), isSendBusy(col), notes()]).toEqual([false, true, []]);
  vi.advanceTimersByTime(1500);
  expect(notes()).toEqual([expect.stringMatching(/^Stopping/)]);
  // The end takes away the "Stopping" note and leaves one that says the stop was not confirmed. It
  // also unblocks sending.
  event({ ...done, interrupted: true, stopUnconfirmed: true });
  vi.advanceTimersByTime(1000);
  expect([isSendBusy(col), notes()]).toEqual([false, [expect.stringMatching('did not confirm')]]);
  expect(xInst('codex-1').chat?.messages).toMatchObject([{ text: 'Half', cut: 'stopped' }]);
});

test('a turn of several messages keeps the last as its answer, the others in its feed', () => {
  for (const text of ['First I look around.', '\n\nThree files.']) {
    // For Codex each `writing` phase moves the text so far into the feed and starts the answer
    // anew. So the second message alone is left as the answer.
    event({ type: 'phase', phase: 'writing' });
    event({ type: 'delta', text });
  }
  event(done);
  vi.advanceTimersByTime(1000);
  const [answer] = xInst('codex-1').chat?.messages ?? [];
  expect(answer).toMatchObject({ text: 'Three files.', work: { items: [{ text: 'First I look around.' }] } });
  // The saved text holds nothing but the last message, so there is no earlier part for `from` to
  // mark off.
  expect(answer?.work).not.toHaveProperty('from');
  expect(col.querySelector('.answer')?.textContent?.trim()).toBe('Three files.');
});

test('an answer that a second message follows stays in sight beside the next one', () => {
  event({ type: 'phase', phase: 'writing' });
  event({ type: 'delta', text: 'There are 26 libraries.' });
  // This phase is the difference from the test before: the first message counts as an answer, and
  // its note is saved with `l: 1` to stay in sight.
  event({ type: 'phase', phase: 'answered' });
  event({ type: 'phase', phase: 'writing' });
  event({ type: 'delta', text: 'There are 3 apps.' });
  event(done);
  vi.advanceTimersByTime(1000);
  expect(xInst('codex-1').chat?.messages).toMatchObject([
    { text: 'There are 3 apps.', work: { items: [{ text: 'There are 26 libraries.', l: 1 }] } },
  ]);
});

test('of a stopped turn the last words stand last, also when steps came after them', () => {
  const say = (text: string) => {
    event({ type: 'phase', phase: 'writing' });
    event({ type: 'delta', text });
  };
  const step = (toolId: string) =>
    event({ type: 'tool', toolId, label: 'Runs the tests', actKind: 'run', actName: '' });
  say('Yes, I go on.');
  // Makes the first words a finished answer, which is why they stay in sight although more steps
  // and words follow.
  event({ type: 'phase', phase: 'answered' });
  step('a');
  say('Once more.');
  step('b');
  say('All `14` pass.');
  step('c');
  event({ ...done, interrupted: true });
  vi.advanceTimersByTime(1000);
  const inSight = [...col.querySelectorAll('.work-note.lifted')].map(({ textContent }) =>
    textContent?.trim(),
  );
  // "Once more." stays in the fold: it was neither marked as an answer nor the last thing said.
  // "All 14 pass." is lifted because the stop left no words after it.
  expect(inSight).toEqual(['Yes, I go on.', 'All 14 pass.']);
  const { work } = xInst('codex-1').chat?.messages.at(-1) ?? {};
  expect(work).toMatchObject({
    items: expect.arrayContaining([{ k: 'note', text: 'All `14` pass.', l: 1 }]),
  });
});

test('an answer that a message of the person cut in two is saved whole, with the place of the cut', () => {
  const above = 'Three files. '.repeat(200);
  event({ type: 'phase', phase: 'writing' });
  event({ type: 'delta', text: `${above}One` });
  // `late` counts the characters that came after the person's message. Here it is 3, so "One"
  // belongs below the cut and the words before it above.
  event({ type: 'joined', qid: 'q2', late: 'One'.length });
  event({ type: 'delta', text: ' folder.' });
  event(done);
  vi.advanceTimersByTime(1000);
  // The sentence has 13 characters with its space, 200 times over, so `from` is 2600. The note is
  // trimmed, while the saved text keeps each character, so the two halves join up again.
  expect(xInst('codex-1').chat?.messages).toMatchObject([
    { text: `${above}One folder.`, work: { items: [{ text: above.trim(), l: 1 }], from: above.length } },
  ]);
});

test('a question is left unanswered only when the person wrote nothing after it', () => {
  // The id doubles as the text of the question, which lets the closings below name it in plain
  // words.
  const ask = (permId: string) =>
    onPermRequest({ permId, instanceId: 'codex-1', kind: 'question', label: '', detail: permId });
  const hear = () => event({ type: 'joined', qid: 'q2', late: 0 });
  ask('Which?');
  ask('How many?');
  // The message comes after two questions and before the third, so it can only count as the reply
  // to the first two.
  hear();
  ask('When?');
  onPermClosed({ permId: 'How many?', instanceId: 'codex-1', reason: 'timeout' });
  for (const permId of ['Which?', 'When?'])
    onPermClosed({ permId, instanceId: 'codex-1', reason: 'turn-end' });
  const texts = (selector: string) =>
    [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
  // The reason for closing does not decide the label: "How many?" ran into a timeout and still
  // shows that the person wrote.
  expect(texts('.perm-asked button')).toEqual([
    'You wrote a message',
    'You wrote a message',
    'Left unanswered',
  ]);
  expect(texts('.work-note:not(.perm-asked)')).toEqual([]);
  expect(texts('.toast')).toEqual(['Closed without an answer: The agent’s question']);
});

test('a message that was held back says why in its window, where no turn stands', () => {
  const text = 'Foreign settings in rules/a.rules';
  receiveTurnEvent({ id: 'never-started', type: 'error', text, instanceId: 'codex-1' });
  // This one names neither a known turn nor a window, so it has no place to be shown and is
  // dropped.
  receiveTurnEvent({ id: 'long-over', type: 'error', text: 'late' });
  expect(notes()).toEqual([text]);
});

test('what the agent asks in mid-turn stays in sight, during the turn and after it', () => {
  event({ type: 'delta', text: 'I look around.' });
  // With `toPerson` the note is lifted at once, while the turn is still running. Its list is drawn
  // as a list, so the dashes are gone from the shown text but stay in the saved one.
  event({ type: 'note', text: 'Which colour?\n- Red\n- Blue', toPerson: true });
  const question = () => col.querySelector('.work-note.lifted');
  expect(question()?.textContent).toMatch(/Which colour\?\s*Red\s*Blue/);
  event({ type: 'tool', toolId: 'a', label: 'Lists files', actKind: 'search', actName: '' });
  event({ type: 'tool_done', toolId: 'a', ok: true });
  event({ type: 'phase', phase: 'writing' });
  event({ type: 'delta', text: 'Done.' });
  event({ type: 'done', threadId: 'thread', acct: '' });
  vi.advanceTimersByTime(2000);
  // Being outside `.works`, the question is not hidden when the steps fold at the end.
  expect([question()?.closest('.works'), col.querySelector('.answer')?.textContent]).toEqual([null, 'Done.']);
  expect(xInst('codex-1').chat?.messages.at(-1)).toMatchObject({
    text: 'Done.',
    work: { items: expect.arrayContaining([{ k: 'note', text: 'Which colour?\n- Red\n- Blue', l: 1 }]) },
  });
});
