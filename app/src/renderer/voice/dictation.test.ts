// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TranscribeResult } from '../../shared/channels/voice.ts';
import type { OnSegment } from '../../shared/voice/chunk-cutter.ts';
import { t } from '../base/i18n.ts';
import { clickThroughCopy } from '../base/popup.ts';
import { isAtWork } from '../chats/open-chat.ts';
import { openFileViewer } from '../files/viewer/file-viewer.ts';
import { answerOpenQuestion, onPermClosed, onPermRequest } from '../permissions/permission-center.ts';
import { bringUnsentBack, putUnsentAway, writeUnsent } from '../send/unsent-text.ts';
import { calls, offer } from '../state/calls/index.ts';
import { newChatObject } from '../state/chat-record.ts';
import { forgetCalls } from '../state/testing/play-calls.ts';
import { cInst } from '../state/windows.ts';
import { drawAgentWindow } from '../windows/agent-window.ts';
import { renderTabs, setActiveTab } from '../windows/tabs.ts';
import { createDictation } from './dictation.ts';
import { openFixFromMenu } from './fix-word.ts';
import { clearMicNote, micNote } from './mic-note.ts';
import { waveMotion } from './mic-wave.ts';

// This page has no sound: the test hands the chunks over itself.
const capture = vi.hoisted(() => ({
  hand: undefined as OnSegment | undefined,
  convert: vi.fn(async (samples: Float32Array) => samples),
}));
// Vitest moves this call above the imports, so the factory can only use names made by vi.hoisted,
// such as capture. Each start overwrites capture.hand: once a second window records, speak()
// reaches that one and no longer the first. finish() hands over nothing, so the chunks come from
// the tests alone.
vi.mock('./live-capture.ts', () => ({
  async startLiveCapture(_stream: unknown, onSegment: OnSegment) {
    capture.hand = onSegment;
    return { async finish() {} };
  },
  liveTo16k: capture.convert,
}));
vi.spyOn(console, 'info').mockImplementation(() => undefined);
vi.spyOn(console, 'warn').mockImplementation(() => undefined);

/**
 * Put on window as the bridge that the renderer calls. Without a prepared answer micAccess gives
 * undefined, and the dictation goes on as if it were allowed.
 */
const sundrel = {
  micAccess: vi.fn(),
  sendPermReply: vi.fn(),
  transcribe: vi.fn<(samples: Float32Array, lang: string) => Promise<TranscribeResult>>(),
};
const getUserMedia = vi.fn();
const sent = vi.fn();
/**
 * A real EventTarget, so that a test can dispatch "ended" on it. It is made anew before each test:
 * listeners of an earlier dictation would otherwise still hang on it, and the count of stops would
 * go on.
 */
let track = Object.assign(new EventTarget(), { stop: vi.fn() });
/**
 * With 0 the clock stands still, but promise callbacks that are due get to run. That is enough for
 * a start or for an engine that answers at once, not for the wait after the end of a dictation.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  document.body.replaceChildren();
  track = Object.assign(new EventTarget(), { stop: vi.fn() });
  // All streams within one test share the one track, so stops of two windows add up in the same
  // mock.
  getUserMedia.mockReset().mockResolvedValue({ getTracks: () => [track] });
  sundrel.transcribe.mockReset().mockResolvedValue({ ok: true, text: 'hello comma world' });
  Object.assign(window, { sundrel });
  // Has to be configurable: the next test defines the property again with a new object, which
  // would throw a TypeError otherwise.
  Object.defineProperty(navigator, 'mediaDevices', { value: { getUserMedia }, configurable: true });
  forgetCalls();
  // The dictation is the real one, with sending replaced by a mock. mockReset returns the mock
  // itself, and also drops an implementation that a test gave it.
  offer({ ...createDictation(), maybeSuggestThenSend: sent.mockReset() });
});
afterEach(() => vi.useRealTimers());

function openWindow(id = 'claude-1') {
  // The window has to stand in the document, as an element outside of it can't take the focus, and
  // events from it would not bubble up to the document.
  const col = document.body.appendChild(drawAgentWindow('claude', id));
  const find = (selector: string) => col.querySelector<HTMLElement>(selector);
  const input = find('.input') as HTMLTextAreaElement;
  /** As a mouse does: the button takes the cursor away from the field. */
  const press = (selector: string) => {
    // A click made by script does not move the focus, so this does it first. Without it the tests
    // could not notice a cursor that fails to return to the field.
    find(selector)?.focus();
    find(selector)?.click();
    return pass();
  };
  const key = (name: string) =>
    input.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true }));
  // Reads only the first child, the words of the note: a retry chip is appended behind them and
  // its label would otherwise be part of the text. Without a note it is undefined.
  return { col, input, find, press, key, note: () => find('.mic-note')?.firstChild?.textContent };
}

/**
 * By default four samples at 16 kHz, which need no conversion of the rate. The last dictation that
 * started gets them, whichever window that is.
 */
const speak = (level = 0.5, heard = true, length = 4) =>
  capture.hand?.(new Float32Array(length).fill(level), 16_000, heard);

test('Send ends the dictation of its own window, and sends the text once it is in the field', async () => {
  const own = openWindow();
  const other = openWindow('claude-2');
  localStorage.setItem('voice:micId', 'usb');
  await own.press('.mic');
  expect(getUserMedia.mock.lastCall?.[0].audio).toMatchObject({
    noiseSuppression: false,
    deviceId: { exact: 'usb' },
  });
  // The setting changes while the dictation runs. The spoken "comma" must still become a sign
  // below, as in the language it was begun with.
  localStorage.setItem('voice:lang', 'ru');
  speak();
  other.key('Enter');
  await pass(1000);
  // A second is plenty for the engine here, yet the field is still empty: recognised words wait
  // for the end of the dictation. The Enter in the other window sent that one and left this
  // recording alone.
  expect([own.input.value, own.input.placeholder, sent.mock.calls]).toEqual([
    '',
    t('voice.recording'),
    [[other.col]],
  ]);
  // Two spaces at the end, to show that the joint is made anew: one space stands between the typed
  // and the spoken text afterwards.
  own.input.value = 'Typed.  ';
  await own.press('.send');
  await pass(600);
  expect([own.input.value, sent.mock.lastCall, track.stop.mock.calls.length]).toEqual([
    'Typed. hello, world',
    [own.col],
    1,
  ]);
  expect(own.input.placeholder).toBe(other.input.placeholder);
});

// The rows take different ways through insert. Plain words only extend the field, so its value is
// set directly; a spoken correction can change what stood before, and the text then goes through
// takeBack, where replacing the draft must not cost the other element its focus.
test.each([
  ['hello', '.mic', 'iframe'],
  ['No, scratch that. Bread', '.mic', 'input'],
  ['and sent', '.send', 'textarea'],
])(
  'by the time that "%s" is recognised, after %s, whoever writes in another %s goes on there undisturbed',
  async (text, end, kind) => {
    const own = openWindow();
    const other = document.body.appendChild(document.createElement(kind));
    const left = vi.fn();
    other.addEventListener('blur', left);
    own.input.value = 'Milk.';
    sundrel.transcribe.mockResolvedValue({ ok: true, text });
    await own.press('.mic');
    speak();
    await own.press(end);
    other.focus();
    await pass(1000);
    expect(own.input.value).not.toBe('Milk.');
    // The count of blur events matters as well: a focus that was taken away for a moment and given
    // back would pass a check of activeElement alone.
    expect([document.activeElement, left.mock.calls.length]).toEqual([other, 0]);
  },
);

// In the first row "Thank Lydia." loses its full stop, because the rest, " for the benches.", goes
// on with a small letter; the cursor lands at 11. In the third the rest begins with a letter right
// away, so a space is put in, behind the cursor. In the fourth a capital follows, and in the last
// nothing does, so the stop stays.
test.each([
  ['Thank |Peter| for the benches.', 'Lydia.', 'Thank Lydia| for the benches.'],
  ['|Tomorrow| call her.', 'Today.', 'Today| call her.'],
  ['Thank Peter ||for the benches.', 'and Lydia', 'Thank Peter and Lydia| for the benches.'],
  ['Buy bread.|| Call Anna.', 'And milk.', 'Buy bread. And milk.| Call Anna.'],
  ['Buy |bread|', 'milk.', 'Buy milk.|'],
])('dictated at the bars in "%s", "%s" makes "%s"', async (before, text, after) => {
  const { input, press } = openWindow();
  const [start = '', selected = '', rest = ''] = before.split('|');
  input.value = start + selected + rest;
  // With two bars side by side start and end are equal, which is a bare cursor.
  input.setSelectionRange(start.length, start.length + selected.length);
  sundrel.transcribe.mockResolvedValue({ ok: true, text });
  await press('.mic');
  speak();
  await press('.mic');
  await pass(600);
  const at = input.selectionStart;
  // The part between selectionStart and selectionEnd is left out here, so a selection that
  // remained would make the comparison fail, too.
  expect(`${input.value.slice(0, at)}|${input.value.slice(input.selectionEnd)}`).toBe(after);
});

test('a dictation in a separate window leaves the cursor in the field there, so that Enter sends', async () => {
  const own = openWindow();
  // cloneNode copies no listeners added by script. A press on the copy does nothing by itself and
  // has to be handed on to the original button by clickThroughCopy.
  const copy = own.find('.composer-row')?.cloneNode(true) as HTMLElement;
  document.body.append(copy);
  const pressCopy = (selector: string) => {
    const pressed = copy.querySelector<HTMLElement>(selector);
    pressed?.focus();
    clickThroughCopy(own.find(selector) as HTMLElement, pressed as HTMLElement);
  };
  pressCopy('.mic');
  // Checked before any waiting: the focus has to return to the copied field within the press
  // itself, not after the microphone has opened.
  expect(document.activeElement).toBe(copy.querySelector('.input'));
  await pass();
  own.key('Escape');
});

test('what was said so far is kept for the case that the workspace ends, until Escape', async () => {
  const own = openWindow();
  // Writes first and then reads the storage, so it shows what a workspace that ended at this
  // moment would leave behind.
  const kept = () => {
    writeUnsent();
    return JSON.parse(localStorage.getItem('composer:unsent') ?? '{}').claude?.[0].text;
  };
  own.input.value = 'Typed.';
  await own.press('.mic');
  speak();
  await pass();
  expect([own.input.value, kept()]).toEqual(['Typed.', 'Typed. hello, world']);
  own.key('Escape');
  expect(kept()).toBe('Typed.');
});

// "closes" names the one thing that must be gone after a single Escape; the other has to be there
// still.
test.each([
  { file: 'that was opened before', closes: 'file' },
  { file: 'that was opened meanwhile', closes: 'file' },
  { file: 'beside the chat', closes: 'dictation' },
  { file: 'in another window', closes: 'dictation' },
])('with a file $file, Escape ends only the $closes', async ({ file, closes }) => {
  const readFile = async () => ({ ok: true, kind: 'text', name: 'plan.md', content: 'plan', mtimeMs: 1 });
  Object.assign(window, { sundrel: { ...sundrel, readFile } });
  const own = openWindow();
  const open = () => openFileViewer({ path: '/p/plan.md', name: 'plan.md', dir: false });
  if (!file.endsWith('meanwhile')) await open();
  if (file === 'beside the chat')
    [...document.querySelectorAll('button')].find((each) => each.textContent === t('files.dock'))?.click();
  await own.press('.mic');
  if (file.endsWith('meanwhile')) await open();
  // Only the document of this window is needed. The event carries it as its view, which is how a
  // key from elsewhere can be told apart although it is dispatched in this page.
  const separate = { document: document.implementation.createHTMLDocument() } as typeof window;
  const view = file === 'in another window' ? separate : window;
  // Cancelable, as preventDefault has no effect on an event that is not, and a later listener
  // could not see that the key was already used.
  const press = new KeyboardEvent('keydown', { view, key: 'Escape', bubbles: true, cancelable: true });
  document.activeElement?.dispatchEvent(press);
  await pass();
  const left = { file: document.querySelector('.file-viewer'), dictation: own.find('.rec') };
  // Collects the names whose element is missing. Comparing with a list of one proves both halves
  // at once: this one closed, and the other did not.
  expect(Object.entries(left).flatMap(([name, shown]) => (shown ? [] : [name]))).toEqual([closes]);
});

test('a question that comes while the person speaks waits with its hint until they are done', async () => {
  const { input, press } = openWindow();
  await press('.mic');
  onPermRequest({ permId: 'p1', instanceId: 'claude-1', kind: 'question', label: 'Which?', detail: '' });
  const hints = [input.placeholder];
  await press('.mic');
  await pass(600);
  hints.push(input.placeholder);
  onPermClosed({ permId: 'p1', instanceId: 'claude-1', reason: 'stop' });
  expect([...hints, input.placeholder]).toEqual([
    t('voice.recording'),
    t('perm.card.question.above'),
    t('windows.write', { agent: 'Claude' }),
  ]);
});

test('an answer that a card did not understand makes way for the next dictated one', async () => {
  const { col, input, press } = openWindow();
  onPermRequest({ permId: 'p1', instanceId: 'claude-1', kind: 'command', label: '', detail: 'make' });
  const words = 'Yes, whatever that is';
  // The card can make nothing of these words, so they stay in the field. The dictation then has to
  // replace them; appended to them, the next answer would be as unclear as the first.
  input.value = words;
  answerOpenQuestion(col, words, input);
  await press('.mic');
  speak();
  await press('.mic');
  await pass(600);
  expect(input.value).toBe('hello, world');
  // Only what is sent a second time goes to the agent, and takes the card away.
  const isOpen = [1, 2].map(() => answerOpenQuestion(col, words, input) && !!col.querySelector('.perm-card'));
  // True needs both an answer that the card took up and a card that is still there. The try before
  // the dictation does not count: the same words are questioned once more, and only the second
  // press lets them through.
  expect(isOpen).toEqual([true, false]);
  onPermClosed({ permId: 'p1', instanceId: 'claude-1', reason: 'stop' });
});

test('a phrase whose sound the browser fails to convert arrives all the same', async () => {
  const own = openWindow();
  capture.convert.mockRejectedValueOnce(new Error('no memory'));
  await own.press('.mic');
  // From 48 kHz to 16 kHz one sample in three remains when the conversion fails. Of these six that
  // is the first and the fourth, 0.1 and 0.4.
  capture.hand?.(Float32Array.of(0.1, 0.2, 0.3, 0.4, 0.5, 0.6), 48_000, true);
  await own.press('.mic');
  await pass(600);
  expect([own.input.value, sundrel.transcribe.mock.lastCall?.[0]]).toEqual([
    'hello, world',
    Float32Array.of(0.1, 0.4),
  ]);
});

type Window = ReturnType<typeof openWindow>;

// The times count from Enter: 399 ms is still within the tail that is recorded after it, 0 is at
// once, and at 600 the tail is over while the engine, which needs 2000, is still busy.
test.each<[string, number, (own: Window) => unknown]>([
  ['Escape in the tail', 399, (own) => own.key('Escape')],
  ['a closing window', 0, (own) => calls.endDictation(own.col)],
  ['a window that closes while the engine works', 600, (own) => calls.endDictation(own.col)],
])('%s cancels all', async (_name, after, cancel) => {
  const own = openWindow();
  sundrel.transcribe.mockReturnValue(
    new Promise((late) => setTimeout(late, 2000, { ok: true, text: 'late' })),
  );
  await own.press('.mic');
  speak();
  speak();
  own.key('Enter');
  await pass(after);
  cancel(own);
  // Longer than the engine takes, so that an answer which comes after the cancelling has its
  // chance to do damage.
  await pass(3000);
  expect([own.input.value, own.note(), own.find('.mic')?.className]).toEqual(['', undefined, 'cbtn mic']);
  // Two phrases were spoken but the engine was called once: the second waits for the answer to the
  // first, and the cancelling removes it from the queue.
  expect([sent, sundrel.transcribe, track.stop].map(({ mock }) => mock.calls.length)).toEqual([0, 1, 1]);
});

test('after Escape one press brings back all that was said, also what no engine had heard yet', async () => {
  const own = openWindow();
  own.input.value = 'Typed.';
  // These answers are used up in the order of the calls, two seconds each. A fourth call falls
  // back to the "hello comma world" of beforeEach.
  for (const text of ['one', 'two', 'three'])
    sundrel.transcribe.mockImplementationOnce(
      () => new Promise((late) => setTimeout(late, 2000, { ok: true, text })),
    );
  await own.press('.mic');
  for (const _phrase of ['heard', 'at the engine', 'waiting']) speak();
  // After 3000 ms the first phrase is back, the second has been at the engine for one second, and
  // the third has not been handed over.
  await pass(3000);
  own.key('Escape');
  // Whoever doesn't see it at once and speaks on finds it still there.
  await own.press('.mic');
  await pass(3000);
  // The call for the second phrase was left to finish, but the third was not started after Escape,
  // so the count stays at 2.
  expect([own.input.value, sundrel.transcribe.mock.calls.length]).toEqual(['Typed.', 2]);
  speak();
  await own.press('.mic');
  await pass(3000);
  expect(own.input.value).toBe('Typed. three');
  await own.press('.said-chip');
  await pass(2000);
  // The chip inserts "one two" at once and sends the third phrase through a retry. That is the
  // fourth call, hence "hello, world" at the end.
  expect([own.input.value, own.find('.said-chip')]).toEqual(['Typed. three one two hello, world', null]);

  // Nothing was said.
  await own.press('.mic');
  // Neither words nor failed sound come out of this, and offerSaid then returns without a chip.
  speak(0, false);
  own.key('Escape');
  await pass();
  expect(own.find('.said-chip')).toBeNull();
});

test.each<[string, (own: Window) => unknown]>([
  ['a closing window', (own) => calls.endDictation(own.col)],
  ['Escape', (own) => own.key('Escape')],
])('%s leaves a microphone free that is still opening', async (_name, cancel) => {
  const own = openWindow();
  // Not press(), which would wait until the microphone is open. The cancelling has to come while
  // getUserMedia is still pending; the stream that arrives afterwards must be stopped.
  own.find('.mic')?.click();
  cancel(own);
  await pass();
  expect([track.stop.mock.calls.length, own.find('.rec')]).toEqual([1, null]);
});

test('Enter ends the dictation and sends it, also once the tile that was pressed meanwhile is gone', async () => {
  const own = openWindow();
  await own.press('.mic');
  speak();
  const tile = document.body.appendChild(document.createElement('button'));
  tile.focus();
  // The key goes to the focused tile, where Enter means a press of that button, so the dictation
  // has to leave it alone.
  pressKey('Enter');
  await pass(1000);
  expect([own.input.value, sent.mock.calls.length]).toEqual(['', 0]);
  // Removing the focused element lets the focus fall back to the body. Enter then belongs to
  // nothing else and may end the dictation.
  tile.remove();
  pressKey('Enter');
  await pass(1000);
  expect([own.input.value, sent.mock.calls]).toEqual(['hello, world', [[own.col]]]);
});

/** An engine that takes two seconds. */
const recognizeSlowly = () =>
  sundrel.transcribe.mockImplementation(
    () => new Promise((late) => setTimeout(late, 2000, { ok: true, text: 'late' })),
  );

/**
 * Goes to whatever has the focus, as a keyboard does, while key() of a window always reaches its
 * field.
 */
const pressKey = (key: string) =>
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));

test.each<[string, (own: Window) => unknown]>([
  ['Enter', () => pressKey('Enter')],
  ['Send', (own) => own.press('.send')],
])('%s after the microphone was stopped sends the words once they are there', async (_name, send) => {
  const own = openWindow();
  const seen: string[] = [];
  // Notes the field at the moment of sending. That proves the order: the words are there first,
  // then it is sent.
  sent.mockImplementation(() => seen.push(own.input.value));
  recognizeSlowly();
  await own.press('.mic');
  speak();
  await own.press('.mic');
  await pass(1000);
  await send(own);
  expect(seen).toEqual([]);
  await pass(2000);
  expect(seen).toEqual(['late']);

  // The second try of a failed one is no different.
  own.input.value = '';
  // Fails just once, so the retry below gets the slow engine again.
  sundrel.transcribe.mockRejectedValueOnce(new Error('gone'));
  await own.press('.mic');
  speak();
  await send(own);
  await pass(600);
  await own.press('.retry-chip');
  await pass(1000);
  // Needed again although sending was asked for before the failure: retry resets isToBeSent, so an
  // earlier wish does not carry over to the second try.
  await send(own);
  await pass(1000);
  expect(seen).toEqual(['late', 'late']);
});

test.each<[string, (own: Window) => unknown]>([
  ['Escape', () => pressKey('Escape')],
  ['a word that is typed', (own) => own.input.dispatchEvent(new InputEvent('beforeinput'))],
  [
    'a card that comes',
    () => onPermRequest({ permId: 'p1', instanceId: 'claude-1', kind: 'command', label: '', detail: 'make' }),
  ],
])('%s after Enter keeps the words in the field until Enter is pressed again', async (_name, holdBack) => {
  const own = openWindow();
  recognizeSlowly();
  await own.press('.mic');
  speak();
  await own.press('.mic');
  pressKey('Enter');
  await pass(1000);
  // The card is the case that sendIfAsked checks by itself: its permId differs from the one in
  // sight when Enter was pressed, so the send button is not clicked.
  holdBack(own);
  await pass(2000);
  expect([own.input.value, sent.mock.calls.length]).toEqual(['late', 0]);
  pressKey('Enter');
  expect(sent).toHaveBeenCalledOnce();
  onPermClosed({ permId: 'p1', instanceId: 'claude-1', reason: 'stop' });
});

test('from Enter until its words are sent a window is at work, so that another chat opens beside it', async () => {
  const own = openWindow();
  recognizeSlowly();
  await own.press('.mic');
  speak();
  const atWork = [isAtWork(own.col)];
  own.key('Enter');
  await pass(1000);
  atWork.push(isAtWork(own.col));
  await pass(2000);
  expect([...atWork, isAtWork(own.col), sent.mock.calls.length]).toEqual([false, true, false, 1]);
});

test('while the words of one chat are recognised, another in the same window is sent as usual', async () => {
  const own = openWindow();
  recognizeSlowly();
  await own.press('.mic');
  speak();
  await own.press('.mic');
  // The draft is put away while the window still shows the old chat, and only then is the chat
  // exchanged. The tests below switch in the same order.
  putUnsentAway(own.col);
  cInst('claude-1').chat = newChatObject('claude', 1);
  const looks = [own.find('.send')?.dataset.look];
  own.key('Enter');
  await pass(1000);
  looks.push(own.find('.send')?.dataset.look);
  own.key('Enter');
  expect([looks, sent.mock.calls.length]).toEqual([['off', 'off'], 2]);
  await pass(2000);
  cInst('claude-1').chat = null;
  bringUnsentBack(own.col);
  // The field belonged to another chat when the words came, so insert wrote them to the text that
  // was put away. They appear with it, and nothing more is sent.
  expect([own.input.value, sent.mock.calls.length]).toEqual(['late', 2]);
});

test('what was meant for one chat is not sent into another that the window shows by then', async () => {
  const own = openWindow();
  await own.press('.mic');
  speak();
  own.key('Enter');
  putUnsentAway(own.col);
  cInst('claude-1').chat = newChatObject('claude', 1);
  await pass(600);
  // Both are needed: the words must not show up in the other chat, and the pending wish to send
  // must not press its button.
  expect([own.input.value, sent.mock.calls]).toEqual(['', []]);
  cInst('claude-1').chat = null;
  bringUnsentBack(own.col);
  expect(own.input.value).toBe('hello, world');
});

test('who looks at another chat while the words are recognised finds them sent', async () => {
  const own = openWindow();
  recognizeSlowly();
  await own.press('.mic');
  speak();
  own.key('Enter');
  putUnsentAway(own.col);
  cInst('claude-1').chat = newChatObject('claude', 1);
  await pass(1000);
  putUnsentAway(own.col);
  cInst('claude-1').chat = null;
  bringUnsentBack(own.col);
  // Back in its chat, but the engine is only halfway. Returning alone sends nothing; the wish is
  // kept until the words arrive.
  expect(sent).not.toHaveBeenCalled();
  await pass(2000);
  expect([own.input.value, sent.mock.calls.length]).toEqual(['late', 1]);
});

test('what was said for a new chat does not send what stands half typed in another new one', async () => {
  const [own, other] = [openWindow(), openWindow('claude-2')];
  // This window has a new chat, too, so it could be mistaken for the one that was left if the
  // search went only by the chat.
  other.input.value = 'half typed';
  recognizeSlowly();
  await own.press('.mic');
  speak();
  own.key('Enter');
  putUnsentAway(own.col);
  cInst('claude-1').chat = newChatObject('claude', 1);
  own.input.value = 'for this chat';
  await pass(3000);
  expect([other.input.value, sent.mock.calls]).toEqual(['half typed', []]);
  putUnsentAway(own.col);
  cInst('claude-1').chat = null;
  bringUnsentBack(own.col);
  expect(own.input.value).toBe('late');
});

test('a tab says that the microphone is on, also while another one is in front', async () => {
  const screen = document.body.appendChild(document.createElement('section'));
  screen.className = 'group';
  const { col, press } = openWindow();
  // append moves both windows out of the body into the group, where the tabs are drawn from.
  screen.append(col, openWindow('claude-2').col);
  renderTabs(screen);
  const tab = screen.querySelector('.tab[data-instance-id="claude-1"]') as HTMLElement;
  const hears = () => [tab.classList.contains('hears'), tab.title.includes('The microphone is on')];
  await press('.mic');
  setActiveTab(screen, 'claude-2');
  expect(hears()).toEqual([true, true]);
  await press('.mic');
  await pass(600);
  expect(hears()).toEqual([false, false]);
});

test("another window's button ends the dictation, whose words stay there, and begins its own at once", async () => {
  const own = openWindow();
  const other = openWindow('claude-2');
  await own.press('.mic');
  speak();
  await other.press('.mic');
  // The start of the second dictation has replaced capture.hand, so this phrase belongs to the
  // other window, although the first one is not finished.
  speak();
  expect(other.find('.rec')).not.toBeNull();
  await pass(600);
  expect([own.input.value, own.find('.rec')]).toEqual(['hello, world', null]);
  await other.press('.mic');
  await pass(600);
  expect([other.input.value, document.querySelector('.rec')]).toEqual(['hello, world', null]);
});

test('a press on the first button, while its last words are still on their way, ends the second dictation, too', async () => {
  const own = openWindow();
  const other = openWindow('claude-2');
  await own.press('.mic');
  speak();
  await other.press('.mic');
  speak();
  await own.press('.mic');
  await pass(600);
  expect([own.input.value, other.input.value]).toEqual(['hello, world', 'hello, world']);
  // Two microphones opened and two stops: the third press closed the running dictation and did not
  // begin another.
  expect([getUserMedia, track.stop].map(({ mock }) => mock.calls.length)).toEqual([2, 2]);
});

test.each<[string, (other: Window) => unknown, string?]>([
  ['an unplugged microphone', () => track.dispatchEvent(new Event('ended')), 'voice.micLost'],
  ['the ceiling', () => pass(1_200_000), 'voice.maxLen'],
])('%s ends the dictation, and what was said stays', async (_name, end, toast) => {
  const own = openWindow();
  const other = openWindow('claude-2');
  await own.press('.mic');
  speak();
  await end(other);
  await pass(600);
  expect(document.querySelector('.toast')?.textContent).toBe(toast && t(toast, { min: 20 }));
  expect([own.input.value, document.querySelector('.rec'), sent.mock.calls]).toEqual([
    'hello, world',
    null,
    [],
  ]);
});

test('a language without an engine ends the dictation at its first pause', async () => {
  const own = openWindow();
  sundrel.transcribe.mockResolvedValue({ ok: false, error: 'English only', noEngine: true });
  await own.press('.mic');
  speak();
  await pass(600);
  // Nobody pressed the button a second time: the answer of the engine alone stopped the track.
  expect([track.stop.mock.calls.length, own.find('.rec'), own.note()]).toEqual([
    1,
    null,
    t('voice.noEngine'),
  ]);
});

test('what was not heard is tried again louder, a minute of it at most, and outlives other notes', async () => {
  const own = openWindow();
  await own.press('.mic');
  speak(0.001);
  speak(0.05, false);
  // 60 seconds at 16,000 samples each. Together with the eight samples before it this passes a
  // minute, so it is left out of the second try.
  speak(0.05, false, 16_000 * 60);
  own.key('Enter');
  await pass(60_000);
  // Not even the first chunk reached the engine, though it was marked as heard: at 0.001 it is too
  // quiet.
  expect([own.note(), sundrel.transcribe.mock.calls]).toEqual([t('voice.notHeard'), []]);
  micNote(own.col, 'Improving…');
  clearMicNote(own.col);
  // The first retry already gets the louder sound. As it ends with a failure, the next chip hands
  // the same samples on without making them louder again.
  sundrel.transcribe.mockRejectedValueOnce(new Error('gone'));
  await own.press('.retry-chip');
  expect(own.note()).toBe(t('voice.recognizeFail'));
  await own.press('.retry-chip');
  const samples = sundrel.transcribe.mock.lastCall?.[0];
  // Four samples from each of the two short chunks make 8, and the last went from 0.05 to 0.4,
  // eight times as loud. Raised twice it would be more.
  expect([samples?.length, samples?.at(-1)]).toEqual([8, expect.closeTo(0.4)]);
  expect([own.input.value, own.find('.retry-chip'), own.find('.send:disabled'), sent.mock.calls]).toEqual([
    'hello, world',
    null,
    null,
    [],
  ]);
});

// Each obstacle is prepared for one call only, so the second press meets a working microphone.
test.each([
  ['voice.micDenied', () => sundrel.micAccess.mockResolvedValueOnce('denied')],
  ['voice.micNoAccess', () => getUserMedia.mockRejectedValueOnce(new Error('NotFoundError'))],
])('without a microphone: %s, and the next press works', async (note, prepare) => {
  const own = openWindow();
  prepare();
  await own.press('.mic');
  expect([own.note(), own.find('.mic')?.className]).toEqual([t(note), 'cbtn mic']);
  await own.press('.mic');
  expect([own.note(), own.find('.mic')?.className]).toEqual([undefined, 'cbtn mic rec']);
  own.key('Escape');
});

test('a short sound between two steps of the wave is kept, and a late frame keeps the rhythm', () => {
  const move = waveMotion();
  move(0, 1);
  // The loud moment lies at 0 and the next frame comes 150 ms later in silence. Of the 29 levels
  // slice(26) leaves the last three: the sound is kept as 0.45 and then fades to 0.396, which is
  // 0.88 of it.
  const { levels, shift } = move(150, 0);
  expect([levels.length, ...levels.slice(26), shift]).toEqual([
    29,
    0,
    0.45,
    expect.closeTo(0.396),
    expect.closeTo(5 / 7),
  ]);
});

// From 2 to 11 the selection is " раз два " with a space at each end: the spaces stay in the text
// but are not remembered. A change of capitals alone is made without being remembered. The last
// row selects four words, and there nothing happens at all.
test.each([
  [[2, 11], '', 'Word', 'до Word после него', 'Word: раз два'],
  [[0, 0], 'после', 'ПОСЛЕ', 'до раз два ПОСЛЕ него', null],
  [[0, 16], 'до раз два после', 'Word', 'до раз два после него', null],
])(
  'the selection %j, or else «%s», is fixed as «%s»',
  ([start = 0, end = 0], text, right, fixed, remembered) => {
    const other = openWindow();
    const { input } = openWindow('claude-2');
    other.input.value = 'старое';
    // Where the row has a selection, the whole word here is selected as well, six letters. This
    // field does not have the focus, so its selection must not be the one that is used.
    other.input.setSelectionRange(0, end && 6);
    input.value = 'до раз два после него';
    input.focus();
    input.setSelectionRange(start, end);
    openFixFromMenu({ text });
    // Opened twice on purpose. If a second box stayed beside the first, the loop below would
    // confirm both and the correction would be made twice.
    openFixFromMenu({ text });
    for (const field of document.querySelectorAll<HTMLInputElement>('.fix-word .fix-correct')) {
      field.value = right;
      field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    }
    expect([input.value, localStorage.getItem('voice:mywords')]).toEqual([fixed, remembered]);
  },
);
