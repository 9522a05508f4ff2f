// @vitest-environment happy-dom
import '../state/testing/quiet-rooms.ts';
import { expect, test, vi } from 'vitest';
import { startComposer } from '../composer/start.ts';
import { startWindows } from '../windows/start.ts';
import { openFirstSetup } from './setup.ts';

test('a double Enter goes on by one step, and the next Enter by another', () => {
  // Step 2 asks for the storage place as soon as it is built, so the bridge needs an answer here,
  // even a failed one.
  const bridge = { storageGet: async () => ({ ok: false }), setUiLang: async () => {} };
  Object.assign(window, { sundrel: bridge });
  localStorage.setItem('setup:step', '0');
  openFirstSetup({});
  // `timeStamp` is an offset from now, so presses can lie seconds apart without any waiting. The
  // result is the stored step after the press.
  const stepAfter = (timeStamp: number, key = 'Enter') => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    // An event's own time is read-only, so a property on this one event covers it.
    Object.defineProperty(event, 'timeStamp', { value: performance.now() + timeStamp });
    const focused = document.activeElement as HTMLElement;
    // The browser makes a press of a key that a button has got.
    if (focused.dispatchEvent(event) && key === 'Enter' && focused.matches('button')) focused.click();
    return localStorage.getItem('setup:step');
  };
  // From step 0 the first Enter leads to 1, the one 100 ms later is passed over, and the one 9.9
  // seconds after that leads to 2.
  expect([10_000, 10_100, 20_000].map((at) => stepAfter(at))).toEqual(['1', '1', '2']);
  // Tab leads to "Back", and whoever has pressed it means the next Enter.
  stepAfter(20_100, 'Tab');
  // This Enter comes just 200 ms after the last one, but with a Tab between them it counts, and
  // "Back" leads from 2 to 1.
  expect(stepAfter(20_200)).toBe('1');
});

test('a key that was pasted and not saved is saved by Next, and its window waits after the first setup', async () => {
  localStorage.setItem('ui:lang', 'en');
  const no = { ok: false, detail: '' };
  // Shared by the two key calls below: a provider has a key only once `saveProviderKey` has been
  // called for it.
  const keys: Record<string, string> = {};
  Object.assign(window, {
    sundrel: {
      setUiLang: async () => {},
      connectionsStatus: async () => ({ claude: no, codex: no, gpt: no }),
      providerKeyStatus: async (id: string) => ({ ok: id in keys }),
      saveProviderKey: async (id: string, key: string) => {
        keys[id] = key;
        return { ok: true };
      },
      ollamaStatus: async () => no,
      onConnectionsChanged() {},
      onClaudeLoginError() {},
      turnsOrphans: async () => {},
    },
  });
  const toggles = ['claude', 'gemini'].map(
    (id) => `<button class="agent-toggle" data-agent="${id}"></button>`,
  );
  // The windows and their toggles have to stand in the page before `startComposer` and
  // `startWindows` run.
  document.body.innerHTML = `<div id="app">${toggles.join('')}<main class="agents" id="agents">
    <section class="group"><div class="gbar"></div><div class="gbody"></div></section></main></div>`;
  startComposer();
  startWindows();
  localStorage.setItem('setup:step', '3');
  openFirstSetup({});
  const inFront = () => document.querySelector('.tab.active')?.textContent;
  expect(inFront()).toContain('Claude');
  const next = document.querySelector<HTMLElement>('.setup .modal-foot .primary');
  const field = document.querySelector<HTMLInputElement>('[data-conn="gemini"] input');
  Object.assign(field ?? {}, { value: 'AIza-pasted' });
  // A look at the step before leaves it there.
  document.querySelector<HTMLElement>('.setup .modal-foot .quiet')?.click();
  // The first press returns from the step before, the second finds the pasted key and sends it
  // instead of going on.
  next?.click();
  next?.click();
  // The emptied field matters as much as the saved key, since Next stays on the step while
  // something is typed there.
  await vi.waitFor(() => expect([keys, field?.value]).toEqual([{ gemini: 'AIza-pasted' }, '']));
  expect(inFront()).toContain('Claude');
  next?.click();
  // Claude, Codex and DeepSeek all answer no, so the choice falls to Gemini.
  await vi.waitFor(() => expect(inFront()).toContain('Gemini'));
});
