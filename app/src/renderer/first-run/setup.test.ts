// @vitest-environment happy-dom
import '../state/testing/quiet-rooms.ts';
import { expect, test, vi } from 'vitest';
import { startComposer } from '../composer/start.ts';
import { startWindows } from '../windows/start.ts';
import { openFirstSetup } from './setup.ts';

test('whoever connected only a model by key finds its window after the first setup', async () => {
  localStorage.setItem('ui:lang', 'en');
  const no = { ok: false, detail: '' };
  Object.assign(window, {
    sundrel: {
      setUiLang: async () => {},
      connectionsStatus: async () => ({ claude: no, codex: no, gpt: no }),
      providerKeyStatus: async (id: string) => ({ ok: id === 'gemini' }),
      ollamaStatus: async () => no,
      onConnectionsChanged() {},
      onClaudeLoginError() {},
      turnsOrphans: async () => {},
    },
  });
  const toggles = ['claude', 'gemini'].map(
    (id) => `<button class="agent-toggle" data-agent="${id}"></button>`,
  );
  document.body.innerHTML = `<div id="app">${toggles.join('')}<main class="agents" id="agents">
    <section class="group"><div class="gbar"></div><div class="gbody"></div></section></main></div>`;
  startComposer();
  startWindows();
  localStorage.setItem('setup:step', '3');
  openFirstSetup({});
  const inFront = () => document.querySelector('.tab.active')?.textContent;
  expect(inFront()).toContain('Claude');
  document.querySelector<HTMLElement>('.setup .modal-foot .primary')?.click();
  await vi.waitFor(() => expect(inFront()).toContain('Gemini'));
});
