// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PullEvent } from '../../shared/channels/providers.ts';
import { el } from '../base/el.ts';
import { openFirstSetup } from '../first-run/setup.ts';
import { addSettingsTab } from '../state/settings.ts';
import { buildAiTab } from './ai/ai-tab.ts';
import { customForm, customNameFromFile } from './ai/custom-form.ts';
import { buildConnectionsTab } from './connections/connections-tab.ts';
import { buildProviderKeyRow } from './connections/key-rows.ts';
import { bareKey } from './connections/typed-keys.ts';
import { buildSettingsCommonTab, versionText } from './general-tab.ts';
import { showSettings } from './settings-window.ts';

/** Whatever a test doesn't answer fails. */
let answers: Record<string, (...args: never[]) => unknown> = {};
/**
 * Callbacks the code under test registered through the bridge, by method name. Tests call them to
 * send news; a later registration replaces an earlier one.
 */
const listeners = new Map<string, (news?: unknown) => void>();
const asked: string[] = [];
/**
 * Stands in for `window.sundrel` with a function under every name. Names that begin with "on" file
 * their callback, and the others are noted in `asked` and answered from `answers`. The answer is
 * made inside an async function, so one that throws arrives as a rejection.
 */
const bridge = new Proxy(
  {},
  {
    get:
      (_, name: string) =>
      (...args: never[]) => {
        if (name.startsWith('on')) return listeners.set(name, args[0] as never);
        asked.push(name);
        return (async () => (answers[name] ?? (() => Promise.reject(new Error('gone'))))(...args))();
      },
  },
);

/**
 * Leaves out whatever lies within a hidden element, so the helpers below see just the tab in
 * front.
 */
const all = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].filter((node) => !node.closest('[hidden]'));
const text = (selector = '.settings-section') => all(selector)[0]?.textContent ?? '';
/**
 * The label must match the whole text of the button. Without a match nothing happens and nothing
 * fails, so a wrong label shows up only in a later expectation.
 */
const press = (label: string, within = 'body') =>
  all(`${within} button`)
    .find((one) => one.textContent === label)
    ?.click();
/**
 * Sets the value without an input event; `typeInto` also sends the event.
 */
const type = (selector: string, value: string) => Object.assign(all(selector)[0] ?? {}, { value });
const shows = (words: string, selector?: string) => expect.poll(() => text(selector)).toContain(words);

// The language is fixed because buttons are found by their English labels. Registering the three
// tabs again undoes a test that replaced one; `memory` and `voice` are registered by the tests
// that use them.
beforeEach(() => {
  answers = {};
  asked.length = 0;
  localStorage.clear();
  localStorage.setItem('ui:lang', 'en');
  Object.assign(window, { sundrel: bridge });
  addSettingsTab('common', () => el('p', '', 'general'));
  addSettingsTab('ai', buildAiTab);
  addSettingsTab('connections', buildConnectionsTab);
});
// The open window is remembered by its module, so one left open would be reused by the next test.
afterEach(() => press('Back to chats'));

test('one window, turned by each opening; a builder that fails or waits costs only its own place', async () => {
  const stop = vi.fn();
  // This builder never finishes, and the window must still turn to other tabs.
  addSettingsTab('memory', () => new Promise(() => {}));
  addSettingsTab('voice', ({ onClose }) => {
    // Registered before the throw: the cleanup of a builder that failed must run as well.
    onClose(stop);
    throw new Error('<b>no microphone</b>');
  });
  showSettings(null, { tab: 'nowhere' });
  // An unknown tab falls back to the general one. The single call shows that opening the window
  // asks for nothing but the level.
  expect([text(), asked]).toEqual(['general', ['adminLevel']]);
  for (const tab of ['memory', 'voice']) showSettings(null, { tab });
  // Three openings leave one window. Nobody answers `adminLevel` here, so the admin tab stays
  // hidden.
  expect([all('.settings-modal').length, all('.settings-tab-admin').length]).toEqual([1, 0]);
  // The tags can be found in the text only if the message was put in as text and not as markup.
  expect(text()).toContain('<b>no microphone</b>');
  press('Back to chats');
  // Cleanups run as microtasks after the closing, hence the poll.
  await expect.poll(() => stop.mock.calls.length).toBe(1);
});

test("the owner's tab goes when the owner signs out", async () => {
  answers.adminLevel = () => ({ level: 'owner' });
  showSettings(null, {});
  await shows('Admin', '.settings-tab-admin');
  press('Admin');
  await shows('Connect automatically');
  answers.adminLevel = () => ({ level: 'tester' });
  // Makes the open window ask for the level again. The admin section is in front at that moment,
  // so the window must also move to the first tab.
  window.dispatchEvent(new Event('varnolt-account'));
  await shows('general');
});

test('the AI tab keeps its agent, asks the programs once, and ends every failure in words', async () => {
  showSettings(null, { tab: 'ai', agent: 'claude' });
  await shows('Not connected');
  expect(asked.filter((name) => name === 'connectionsStatus')).toHaveLength(1);
  // The ellipsis marks texts that are still waiting. Nothing is answered in this test, so its
  // absence means that each failed call ended in words.
  await expect.poll(text).not.toContain('…');
  press('GPT');
  await shows('No limits came');
  expect(text()).not.toContain('Skill writing');
  localStorage.setItem('gpt:loginMode', 'key');
  // Leaving the tab and coming back is enough for the new login mode to count; the window stays
  // open.
  for (const tab of ['General', 'AI']) press(tab);
  expect(all('.account-links a')[0]?.getAttribute('href')).toBe('https://platform.openai.com/usage');
});

// The agent's name and the row's name can differ: `gpt` leads to the row `openai`.
test.each([
  ['perplexity', 'perplexity'],
  ['gpt', 'openai'],
])('whoever comes for the key of %s sees the row %s', async (agent, row) => {
  const shown: unknown[] = [];
  // A plain function and not an arrow, since `this` has to be the element that was scrolled to.
  vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: HTMLElement) {
    shown.push(this.dataset.conn);
  });
  showSettings(null, { tab: 'connections', agent });
  await expect.poll(() => shown).toEqual([row]);
});

// Each row is laid over a login that is ok. The new login is offered for a token that can be
// renewed and for an expired login, but not for a plain token or a working account. The address
// with tags must appear as plain text.
test.each([
  [{ method: 'token' }, 'has no limits to show', false],
  [{ method: 'token', canRenew: true }, "by the program's token", true],
  [{ method: 'oauth', email: '<i>a@b</i>' }, 'Account: <i>a@b</i>', false],
  [{ ok: false, needsRelogin: true, email: 'a@b' }, 'has expired · a@b', true],
])("Claude's page for the login %o", async (status, words, offersRelogin) => {
  answers.connectionsStatus = () => ({ claude: { ok: true, detail: '', ...status } });
  showSettings(null, { tab: 'ai' });
  await shows(words);
  expect(all('.relogin-hint').length > 0).toBe(offersRelogin);
});

test('a sign-out or a deletion that failed says so under its row', async () => {
  const on = { ok: true, detail: 'Connected' };
  // One refusal for both calls. The deletion shows the same reason, so it goes through
  // `saveProviderKey` too.
  const refused = () => ({ ok: false, error: 'disk is full' });
  answers = {
    connectionsStatus: () => ({ claude: on, codex: on, gpt: on }),
    providerKeyStatus: () => ({ ok: true }),
    logout: refused,
    saveProviderKey: refused,
  };
  showSettings(null, { tab: 'connections' });
  await shows('Disconnect', '[data-conn="codex"]');
  press('Disconnect', '[data-conn="codex"]');
  await shows('Could not disconnect: disk is full', '[data-conn="codex"]');
  press('Delete', '[data-conn="grok"]');
  // The dialog has a Delete button of its own, so the press is limited to it.
  press('Delete', '.confirm');
  await shows('not deleted: disk is full', '[data-conn="grok"]');
});

// Follows one login through three places: the open settings, the closed settings and the first
// setup. `loginDead` decides whether the code field stays, and where the person is decides whether
// the row or a notice tells of the error.
test('a Claude login that ends without a token takes its field away; after the settings closed a notice says it', async () => {
  const off = { ok: false, detail: 'Not connected' };
  answers = {
    connectionsStatus: () => ({ claude: off, codex: off, gpt: off }),
    login: () => ({ ok: true, needsCode: true }),
    keepStored: () => undefined,
  };
  const late = { text: 'Nobody came', loginDead: true };
  const signIn = async () => {
    showSettings(null, { tab: 'connections' });
    press('Sign in', '[data-conn="claude"]');
    await expect.poll(() => all('.claude-code-form')).toHaveLength(1);
  };
  await signIn();
  // The login is still alive, so the reason appears and the field stays for another try.
  listeners.get('onClaudeLoginError')?.({ text: '403', loginDead: false });
  expect([text('[data-conn="claude"]'), all('.claude-code-form').length]).toEqual([
    expect.stringContaining('403'),
    1,
  ]);
  // Now the login is dead: the field would lead nowhere and has to go.
  listeners.get('onClaudeLoginError')?.(late);
  expect([text('[data-conn="claude"]'), all('.claude-code-form').length]).toEqual([
    expect.stringContaining(late.text),
    0,
  ]);
  await signIn();
  press('Back to chats');
  // With the settings closed there is no row to write to, so the same news must come as a notice.
  listeners.get('onClaudeLoginError')?.(late);
  expect(text('.toast')).toContain(late.text);

  // Removes the notice, or the check for no notices further down would find this one.
  press('✕', '.toast');
  localStorage.setItem('setup:step', '3');
  openFirstSetup({});
  press('Sign in', '[data-conn="claude"]');
  await expect.poll(() => all('.claude-code-form')).toHaveLength(1);
  // Leaves the setup while its login is still waiting for a code.
  for (const name of ['Later', 'Done']) press(name);
  const early = { text: 'No code yet', loginDead: false };
  listeners.get('onClaudeLoginError')?.(early);
  expect(all('.toast')).toEqual([]);
  // Taken up again in the settings, it is told of wherever the person is.
  showSettings(null, { tab: 'connections' });
  // The field is back without another press on "Sign in": the settings took up the login that the
  // setup began.
  await expect.poll(() => all('[data-conn="claude"] .claude-code-form')).toHaveLength(1);
  press('Back to chats');
  listeners.get('onClaudeLoginError')?.(late);
  expect(text('.toast')).toContain(late.text);
});

test('the note of a replaced login goes once another row has signed the same account in', async () => {
  // Changed later in the test; the status answer reads it anew at each call.
  let chatGpt: object = { ok: false, detail: 'Not connected', signingIn: true };
  answers = {
    connectionsStatus: () => ({ claude: { ok: false, detail: '' }, codex: chatGpt, gpt: chatGpt }),
    login: () => ({ ok: true }),
  };
  showSettings(null, { tab: 'connections' });
  press('Sign in', '[data-conn="codex"]');
  await shows('Confirm the login in the browser', '[data-conn="codex"]');
  // Another row starts a login for the same account, which cancels the one that waits in the
  // `codex` row.
  press('Sign in to ChatGPT');
  await shows('This login was cancelled', '[data-conn="codex"]');
  chatGpt = { ok: true, detail: 'Connected' };
  // Sends the news that makes the rows ask for the status again. Both now count as connected, so
  // the note has nothing left to explain.
  listeners.get('onConnectionsChanged')?.();
  await shows('Disconnect', '[data-conn="codex"]');
  expect(text('[data-conn="codex"]')).not.toContain('cancelled');
});

test('a login that another one replaced says so at once, whatever the status says until that one has begun', async () => {
  const off = { ok: false, detail: 'Not connected' };
  let chatGpt: object = { ...off, signingIn: true };
  answers = {
    connectionsStatus: () => ({ claude: off, codex: chatGpt, gpt: chatGpt }),
    // The login for `claude` never settles, so the note must come from the press itself and not
    // from an answer.
    login: (agent: string) => (agent === 'codex' ? { ok: true } : new Promise(() => {})),
  };
  showSettings(null, { tab: 'connections' });
  press('Sign in', '[data-conn="codex"]');
  await shows('Confirm the login in the browser', '[data-conn="codex"]');
  press('Sign in', '[data-conn="claude"]');
  await shows('This login was cancelled', '[data-conn="codex"]');
  // The changed detail is a marker: once "Signed out" can be read, the new status has been drawn,
  // and only then does it mean something that the note still stands.
  chatGpt = { ...off, detail: 'Signed out' };
  listeners.get('onConnectionsChanged')?.();
  await shows('Signed out', '[data-conn="codex"]');
  expect(text('[data-conn="codex"]')).toContain('This login was cancelled');
});

// In the fourth case the quote goes first, then "bearer" in lower case with its space, and at the
// end the closing quote with the line break, which leaves `sk-a1`.
test.each([' sk-a1 ', '"sk-a1"', 'Bearer sk-a1', "'bearer sk-a1'\n", '`sk-a1`'])(
  'the key in %j is stored without what surrounded it',
  (pasted) => expect(bareKey(pasted)).toBe('sk-a1'),
);

/** Types as a person does, which the field hears. */
function typeInto(selector: string, value: string): void {
  // The event matters: a field counts as unsaved only after its input listener has run, so setting
  // the value alone would leave nothing to save at closing.
  type(selector, value);
  all(selector)[0]?.dispatchEvent(new Event('input'));
}
const pressEscape = () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
const isOpen = () => all('.settings-modal').length > 0;

test('closing sends a sign-in code that was pasted; a refused one keeps the settings open once, with the reason', async () => {
  const off = { ok: false, detail: 'Not connected' };
  const sent: string[] = [];
  answers = {
    connectionsStatus: () => ({ claude: off, codex: off, gpt: off }),
    login: () => ({ ok: true, needsCode: true }),
    // `push` returns the new length, so the first two codes are refused (1 and 2) and the third is
    // taken (3).
    submitClaudeCode: (code: string) => ({ ok: sent.push(code) > 2, error: 'No line' }),
  };
  showSettings(null, { tab: 'connections' });
  press('Sign in', '[data-conn="claude"]');
  await expect.poll(() => all('.claude-code-form')).toHaveLength(1);
  typeInto('.claude-code-form input', 'code#1');
  press('Done');
  // Comes while the save begun by "Done" is still running. It must join that save, which is why
  // `code#1` is found only once below.
  pressEscape();
  await shows('No line', '[data-conn="claude"]');
  expect([isOpen(), sent]).toEqual([true, ['code#1']]);
  // The refused code is no longer pending, so this closes without sending it again.
  pressEscape();
  expect(isOpen()).toBe(false);
  showSettings(null, { tab: 'connections' });
  // Typing makes the code pending again even though it is the same one, so each round sends it
  // once.
  for (const _ of ['refused', 'taken']) {
    typeInto('.claude-code-form input', 'code#2');
    pressEscape();
    // Waits until no button of the form is disabled, so that the next round doesn't type into a
    // save that is still running.
    await expect.poll(() => all('.claude-code-form button:disabled')).toEqual([]);
  }
  await expect.poll(isOpen).toBe(false);
  expect(sent).toEqual(['code#1', 'code#2', 'code#2']);
});

test('a change of language or of the way to GPT loses no typed key that can not be saved', async () => {
  // A key is stored already, and typing over it is not enough to replace it at closing. That makes
  // the typed key one that can't be saved without a press on Save.
  answers = { providerKeyStatus: () => ({ ok: true, mask: '…old' }), keepStored: () => undefined };
  localStorage.setItem('gpt:loginMode', 'key');
  addSettingsTab('common', buildSettingsCommonTab);
  showSettings(null, { tab: 'connections' });
  await shows('…old', '[data-conn="grok"]');
  typeInto('[data-conn="grok"] input', 'new');
  press('General');
  // Opens the list of languages; the next press chooses from it.
  press('English');
  press('Русский');
  await shows('The key was not saved', '[data-conn="grok"]');
  // The refusal comes before the switch, so the language is still the old one and the page was not
  // loaded anew.
  expect(localStorage.getItem('ui:lang')).toBe('en');
  typeInto('[data-conn="openai"] input', 'new');
  // Changing the way to GPT has to pass the same check, or the typed key would be lost with its
  // row.
  press('By subscription');
  await shows('The key was not saved', '[data-conn="openai"]');
});

test('closing saves a key that was typed; a refused one keeps the settings open once, with the reason', async () => {
  const saved: string[][] = [];
  // Read at the time of each call, so the test can turn the refusal into a success halfway.
  let answer: object = { ok: false, error: 'disk is full' };
  answers.saveProviderKey = (...key) => {
    saved.push(key);
    return answer;
  };
  const typeKey = (value: string) => {
    showSettings(null, { tab: 'connections' });
    typeInto('[data-conn="grok"] input', value);
    // Hides the tab with the typed key. The refusal can be read afterwards only if closing brings
    // that tab to the front again.
    press('General');
  };
  typeKey('xai-1');
  pressEscape();
  await shows('disk is full', '[data-conn="grok"]');
  expect(isOpen()).toBe(true);
  pressEscape();
  expect(isOpen()).toBe(false);
  answer = { ok: true };
  // Escape and the button must both save before they close.
  for (const close of [pressEscape, () => press('Back to chats')]) {
    typeKey('xai-2');
    close();
    await expect.poll(isOpen).toBe(false);
  }
  // `xai-1` is there once: the second Escape closed the window without another try. `xai-2` is
  // there once for each way of closing.
  expect(saved).toEqual([['grok', 'xai-1'], ...Array(2).fill(['grok', 'xai-2'])]);
});

test('closing replaces no stored key by what was typed over it, unless Save was pressed', async () => {
  const saved: string[] = [];
  answers.providerKeyStatus = () => ({ ok: true, mask: '…old' });
  answers.saveProviderKey = (_id, key) => {
    saved.push(key);
    return { ok: true };
  };
  // Built once and returned by the builder each time, so the same row, with its state, is used
  // again when the window reopens.
  const keyRow = buildProviderKeyRow('fal', 'fal', '');
  addSettingsTab('memory', () => keyRow);
  const typeKey = async (value: string) => {
    showSettings(null, { tab: 'memory' });
    await shows('…old', '[data-conn="fal"]');
    typeInto('[data-conn="fal"] input', value);
  };
  await typeKey('half');
  // The row is hidden when the window is closed, and must be in front again with its reason.
  press('General');
  pressEscape();
  await shows('The key was not saved', '[data-conn="fal"]');
  expect(isOpen()).toBe(true);
  pressEscape();
  // The second Escape closes, and `half` was never sent.
  expect([isOpen(), saved]).toEqual([false, []]);
  await typeKey('whole');
  press('Save', '[data-conn="fal"]');
  // Follows Save at once, while the key may still be on its way; the window has to wait for that
  // save.
  pressEscape();
  await expect.poll(isOpen).toBe(false);
  // Compared as a set because only the value matters here, not how many times it was sent.
  expect(new Set(saved)).toEqual(new Set(['whole']));
});

test("a model's download outlives the window, and only its own news count", async () => {
  const ollamaPull = vi.fn();
  answers = { ollamaPull, ollamaStatus: () => ({ ok: true, count: 0, models: [] }) };
  const open = () => showSettings(null, { tab: 'ai', agent: 'ollama' });
  // Takes the id from the pull that was started, unless the news brings its own, as the foreign
  // one below does.
  const tell = (news: Partial<PullEvent>) =>
    listeners.get('onOllamaPull')?.({ id: ollamaPull.mock.calls[0]?.[0], ...news });
  open();
  // Only the middle name may reach `ollamaPull`: the first is no valid model name, and the last
  // comes while a download is running.
  for (const name of ['a/../b', 'gemma3:4b', 'second']) {
    type('[aria-label="Add a model"]', name);
    press('Download');
  }
  expect(ollamaPull.mock.calls).toEqual([[expect.any(String), 'gemma3:4b', null]]);
  press('Back to chats');
  // Arrives while the window is closed. 2 ** 20 of 2 ** 22 bytes is the "1 of 4 MB" expected after
  // reopening.
  tell({ type: 'progress', total: 2 ** 22, completed: 2 ** 20 });
  // Has another id, so this failure must not end the download that is shown.
  tell({ id: 'other', type: 'done', ok: false });
  open();
  expect(text()).toContain('1 of 4 MB');
  answers.ollamaStatus = () => ({ ok: true, count: 1, models: ['the-new-one'] });
  tell({ type: 'done', ok: true });
  await shows('the-new-one');
});

// Spaces and underscores become hyphens, a run of them becomes one, and those at the ends go. The
// ending is recognised in capitals too. Cyrillic letters or a further dot give no name at all.
test.each([
  ['My  Weekly_Report.MD', 'my-weekly-report'],
  ['-a--b-.txt', 'a-b'],
  ['отчёт.md', undefined],
  ['a.b.md', undefined],
])('the name of a skill from the file %s', (file, name) => {
  expect(customNameFromFile(file)).toBe(name);
});

test('"Load from a file" opens the chooser, and the chosen file fills the form', async () => {
  const form = customForm('grok', 'skill', () => {});
  const picker = form.querySelector('[type=file]') as HTMLInputElement;
  // Plays the person in the file chooser: the click on the hidden picker is answered with a file.
  // `files` can't simply be assigned a plain array, so the property is defined anew.
  picker.addEventListener('click', () => {
    Object.defineProperty(picker, 'files', { value: [new File(['Be brief.\n'], 'My Report.md')] });
    picker.dispatchEvent(new Event('change'));
  });
  form.querySelector('button')?.click();
  // The file is read asynchronously, hence the wait. The line break at its end is not carried into
  // the field.
  await vi.waitFor(() => expect(form.querySelector('textarea')?.value).toBe('Be brief.'));
  expect(form.querySelector<HTMLInputElement>('.field input')?.value).toBe('my-report');
});

test('the version names its build to the second', () => {
  // Made from local parts and then turned into ISO, so the expected local time holds in whatever
  // time zone the test runs.
  const builtAt = new Date(2026, 0, 5, 9, 3, 7).toISOString();
  expect(versionText({ ok: true, version: '1.2', builtAt, hash: 'abc' })).toBe(
    '1.2 · built 05.01 09:03:07 · abc',
  );
  // Without a build time and a hash nothing but the version is left, with no separator after it.
  expect(versionText({ ok: true, version: '1.2' })).toBe('1.2');
});
