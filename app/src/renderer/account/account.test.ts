// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AccountAnswer } from '../../shared/channels/account.ts';
import { el } from '../base/el.ts';
import { saveTypedKeys } from '../settings/connections/typed-keys.ts';
import { buildReleasesPane, releaseDate } from './admin-releases.ts';
import { buildAgentTokensBlock, refreshAgentTokens } from './cabinet-tokens.ts';
import { buildSettingsFeedbackTab } from './feedback-tab.ts';
import { serviceKeyBlocks } from './service-keys.ts';
import { buildVarnoltAdminPane } from './varnolt-admin.ts';
import { noteAccountChange } from './varnolt-ask.ts';
import { buildVarnoltCabinet } from './varnolt-cabinet.ts';
import { varnoltEnter } from './varnolt-gate.ts';

/**
 * Each call replaces the whole set of methods, so a test has to list every method that its own
 * code will ask for.
 */
const bridge = (methods: object) => Object.assign(window, { sundrel: methods });
const buttons = () => [...document.querySelectorAll('button')];
/**
 * An `aria-label` goes before the text, so buttons that show only an icon can be pressed by name
 * too. A label that matches no button presses nothing and throws nothing: the expectations that
 * follow have to notice it.
 */
const press = (label: string) =>
  buttons()
    .find((each) => (each.getAttribute('aria-label') ?? each.textContent) === label)
    ?.click();
const text = () => document.body.textContent;
/**
 * Moving the fake clock by zero milliseconds lets pending promises run their course without
 * bringing a later timer forward. It needs the fake timers that `beforeEach` installs.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

// The tests find buttons and messages by their English texts, so the language has to be set before
// anything is drawn.
beforeEach(() => {
  localStorage.setItem('ui:lang', 'en');
  vi.useFakeTimers();
});
// Only the clock and the page are put back. Listeners on `window` and the state of the imported
// modules live on into the next test.
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

// The expected list reads: one `state` for both simultaneous entries, one for Retry, then
// `browser`, then one `state` within the two seconds of waiting. The ten seconds after Close must
// add nothing.
test('the card comes once, retries, asks only while it waits, and continues at a press', async () => {
  let answer: AccountAnswer = { state: 'offline' };
  const asked: string[] = [];
  // `push` returns the new length, which is at least 1, so the `&&` records the question and still
  // gives the answer.
  bridge({ varnoltAccount: async (op: string) => asked.push(op) && answer });
  const [open, told] = [vi.fn(), vi.fn()];
  window.addEventListener('varnolt-account', told);
  await Promise.all([varnoltEnter(open), varnoltEnter(open)]);
  answer = { state: 'out' };
  press('Retry');
  await settle();
  press('Sign in with the browser');
  await vi.advanceTimersByTimeAsync(2000);
  press('Close');
  await vi.advanceTimersByTimeAsync(10_000);
  expect([asked, told.mock.calls.length, text()]).toEqual([['state', 'state', 'browser', 'state'], 1, '']);

  // The second round ends signed in. The card stays with the address on it and `open` is not
  // called until Continue is pressed.
  await varnoltEnter(open);
  press('Sign in with the browser');
  answer = { state: 'in', me: { email: '<b>anna</b>' } };
  await vi.advanceTimersByTimeAsync(2000);
  // `textContent` holds the tags only if the address was put in as text. Had it been parsed as
  // markup, just "anna" would be found.
  expect([text(), open.mock.calls]).toEqual([expect.stringContaining('<b>anna</b>'), []]);
  press('Continue');
  // Somebody who is already signed in goes straight on: `open` gets its second call, and no card
  // is left on the page.
  await varnoltEnter(open);
  expect([open.mock.calls, told.mock.calls.length, text()]).toEqual([[[answer.me], [answer.me]], 2, '']);
});

// The `onClose` given here only collects the listeners, so the test decides itself when the
// settings close.
test('the account page follows a sign-in made elsewhere, until the settings close', async () => {
  let answer: AccountAnswer = { error: 'out', state: 'out' };
  const varnoltAccount = vi.fn(async (_op: string) => answer);
  bridge({ varnoltAccount });
  const stops: (() => void)[] = [];
  document.body.append(buildVarnoltCabinet({ onClose: (stop) => void stops.push(stop) }));
  await settle();
  expect(text()).toContain('You are not signed in');
  answer = { email: 'anna@glina.example', profile: {} };
  noteAccountChange();
  await settle();
  expect(text()).toContain('anna@glina.example');
  for (const stop of stops) stop();
  // Forgets the questions asked so far, so that the last expectation counts only what happens
  // after the close.
  varnoltAccount.mockClear();
  noteAccountChange();
  expect(varnoltAccount).not.toHaveBeenCalled();
});

// The first publishing fails with `adhoc` and the second succeeds. In the second round "Publish
// 2.0" can be found again only because the failure gave the button its first label back.
test('publishing takes two presses, and a failure disarms the button', async () => {
  const outcomes = [
    { ok: false, error: 'adhoc' },
    { ok: true, version: '2.0' },
  ];
  const releases = {
    ok: true,
    version: '2.0',
    served: '1.0',
    build: null,
    list: [{ version: '2.0', date: 'soon' }],
  };
  // Called without an operation it lists the releases; with one it uses up the next outcome.
  bridge({ adminReleases: async (op?: string) => (op ? outcomes.shift() : releases) });
  document.body.append((await buildReleasesPane()) ?? '');
  for (const ending of ['without a certificate', 'Version 2.0 is published']) {
    // The number of outcomes left shows whether anything was sent: the first press must leave it
    // as it was, and only the confirming press may take one.
    const before = outcomes.length;
    press('Publish 2.0');
    expect(outcomes).toHaveLength(before);
    press('Yes, publish 2.0 to everybody');
    await settle();
    expect(text()).toContain(ending);
  }
  // Version 2.0 is now the served one, so its button stays disabled.
  expect([buttons()[0]?.disabled, releaseDate('2026-03-01')]).toEqual([true, 'March 1, 2026']);
  // "soon" is not a date, and is shown as it came.
  expect(text()).toContain('Version 2.0 · soon');
});

// Building the block starts one paint and the refresh a second, so two questions about claude
// wait, although it has two windows. The closed codex window must not appear at all.
test('the weight is asked once for each agent, and an older paint never wins', async () => {
  const answers: ((prompt: string) => void)[] = [];
  bridge({
    brainAgents: () => [{ id: 'claude' }],
    brainAssemble: () => new Promise((resolve) => answers.push(resolve)),
  });
  for (const instanceId of ['claude-1', 'fal-1', 'claude-2', 'codex-1']) {
    const col = document.body.appendChild(
      el('div', instanceId === 'codex-1' ? 'agent-col is-closed' : 'agent-col'),
    );
    Object.assign(col.dataset, { instanceId, agent: instanceId.split('-')[0] });
  }
  document.body.append(buildAgentTokensBlock());
  refreshAgentTokens();
  await settle();
  // `pop` answers the newer question first: its 40 characters become "~10 tok.". The older paint
  // then gets its answer too late and must change nothing.
  for (const prompt of ['x'.repeat(40), 'the older one']) {
    answers.pop()?.(prompt);
    await settle();
  }
  const lines = [...document.querySelectorAll('.set-sub')].map((line) => line.textContent);
  // The empty `answers` proves that there were no more than two questions. Both Claude windows
  // stand together although fal was opened between them, and fal, which `brainAgents` doesn't
  // list, gets a dash.
  expect([lines, answers]).toEqual([['Claude 1 · ~10 tok.', 'Claude 2 · ~10 tok.', 'fal 1 · —'], []]);
});

test('words that are typed and not sent outlive a reload, and are forgotten when the settings close', () => {
  const stops: (() => void)[] = [];
  const place = { overlay: document.body, onClose: (stop: () => void) => void stops.push(stop) };
  // A newly built form in an emptied page plays the part of the page after a reload.
  const open = () => {
    document.body.replaceChildren(buildSettingsFeedbackTab(place));
    return document.querySelector('textarea') as HTMLTextAreaElement;
  };
  const leave = () => window.dispatchEvent(new Event('pagehide'));
  open().value = 'Half a thought';
  leave();
  expect(open().value).toBe('Half a thought');
  for (const stop of stops) stop();
  // The old field still holds its words, so leaving the page after the settings have closed must
  // not store them once more.
  leave();
  expect(open().value).toBe('');
});

test('a picture pasted anywhere in the settings is attached, while the form is shown', async () => {
  const shot = { id: 'a', name: 'clipboard.png', dataUrl: '' };
  bridge({ feedbackPasteShot: async () => ({ ok: true, shot }) });
  const overlay = document.body.appendChild(el('div', '', el('button', '')));
  // The form sits in a section of its own, beside the button, so the paste event bubbles from the
  // button to the overlay without passing through the form.
  const section = overlay.appendChild(el('section', '', buildSettingsFeedbackTab({ overlay, onClose() {} })));
  const items = [{ kind: 'file', type: 'image/png' }];
  const pasted = async () => {
    // A plain `Event` has no `clipboardData`, so it is added by hand. `bubbles` is needed for the
    // overlay to hear it.
    const event = Object.assign(new Event('paste', { bubbles: true }), { clipboardData: { items } });
    overlay.querySelector('button')?.dispatchEvent(event);
    await settle();
    return document.querySelectorAll('.fb-shot').length;
  };
  section.hidden = true;
  expect(await pasted()).toBe(0);
  section.hidden = false;
  expect(await pasted()).toBe(1);
});

// The order of `removed` tells the story: `b` goes at the press of its cross, `a` and `c` when the
// settings close, and `b` is not given back twice.
test('the form sends once, keeps everything after a failure, and gives its pictures back at the end', async () => {
  const submitFeedback = vi.fn(async (_form: object) => ({ ok: false, error: 'The disk is full' }));
  const [removed, stops]: [string[], (() => void)[]] = [[], []];
  const shots = ['a', 'b', 'c'].map((id) => ({ id, name: id, dataUrl: '' }));
  bridge({
    submitFeedback,
    feedbackPickShots: async () => ({ shots }),
    feedbackRemoveShot: (id: string) => removed.push(id),
  });
  const place = { overlay: document.body, onClose: (stop: () => void) => void stops.push(stop) };
  document.body.append(buildSettingsFeedbackTab(place));
  // Nothing is written yet, so this press must send nothing. The single call expected below covers
  // that too.
  press('Send');
  press('Attach a screenshot');
  await settle();
  document.querySelectorAll<HTMLElement>('.fb-shot button')[1]?.click();
  const field = Object.assign(document.querySelector('textarea') ?? {}, { value: ' Words ' });
  // The second Send comes while the first is still under way, and must not lead to a second call.
  for (const label of ['Idea', 'Send', 'Send']) press(label);
  await settle();
  expect(submitFeedback.mock.calls).toEqual([[{ kind: 'idea', text: 'Words', shots: ['a', 'c'] }]]);
  // The form sends trimmed words, but after a failure the field keeps exactly what was typed,
  // spaces included.
  expect([field.value, text()]).toEqual([' Words ', expect.stringContaining('The disk is full')]);
  for (const stop of stops) stop();
  expect(removed).toEqual(['b', 'a', 'c']);
});

// Only `bot` is already held. On closing, the two new keys go to `act` without their spaces, while
// the typed `bot` is refused and answers false.
test("the owner's typed service keys are saved when the settings close, but replace none", async () => {
  const act = vi.fn(async () => true);
  document.body.append(...serviceKeyBlocks({ bot: { set: true, tail: '1234' } }, act));
  for (const name of ['googleId', 'googleSecret', 'bot']) {
    const input = document.querySelector(`[data-conn="service-${name}"] input`) as HTMLInputElement;
    // Setting `value` from a script fires no event, so the `input` event of real typing is sent
    // after it.
    Object.assign(input, { value: ` ${name} ` }).dispatchEvent(new Event('input'));
  }
  expect(await Promise.all(saveTypedKeys(document.body))).toEqual([true, true, false]);
  expect(act.mock.calls).toEqual(
    ['googleId', 'googleSecret'].map((name) => ['key', { name, value: name }, expect.anything()]),
  );
  expect(text()).toContain('The key was not saved');
});

test('a typed service key is still there, and saved at the end, when the owner has looked at the prices', async () => {
  const saved: unknown[] = [];
  bridge({
    // The service reports no held keys, so the typed `bot` replaces nothing and may be saved on
    // closing. `push` gives a length above zero, which serves as a truthy `ok`.
    varnoltAccount: async (_op: string, { do: what, body }: { do: string; body: unknown }) =>
      what === 'key' ? { ok: saved.push(body) } : { keys: {} },
    mediaPrices: async () => ({ ok: true, markup: {}, muls: [], table: { photo: [], video: [], sound: [] } }),
  });
  const pane = await buildVarnoltAdminPane({ onClose() {} });
  document.body.append(pane ?? '');
  await settle();
  const field = () => document.querySelector<HTMLInputElement>('[data-conn="service-bot"] input');
  Object.assign(field() ?? {}, { value: '42' });
  field()?.dispatchEvent(new Event('input'));
  press('Prices');
  press('Keys');
  expect(field()?.value).toBe('42');
  // The settings close while the prices are shown, so the key has to be saved from a field that is
  // out of sight.
  press('Prices');
  await Promise.all(saveTypedKeys(document.body));
  expect(saved).toEqual([{ name: 'bot', value: '42' }]);
  // A refusal would stand beside the field.
  expect(field()?.closest('[hidden]')).toBeNull();
});
