/*
 * Builds a page for composer tests: a fake clock, emptied state, a faked bridge to the main
 * process and the real composer started on top. A test calls startBar first, then opens windows
 * and presses buttons through the helpers, each of which lets pending work finish before it
 * returns. The state lives in module-level registries shared by all tests of a file, so startBar
 * has to run before each of them.
 */
import { vi } from 'vitest';
import claudeModels from '../../../../data/claude-models.json' with { type: 'json' };
import codexModels from '../../../../data/codex-models.json' with { type: 'json' };
import { setUiLang } from '../../base/i18n.ts';
import { closePopup } from '../../base/popup.ts';
import { ctxRingBase } from '../../state/ctx-rings.ts';
import { forgetCalls } from '../../state/testing/play-calls.ts';
import { claudeInstances, codexInstances } from '../../state/windows.ts';
import { drawAgentWindow } from '../../windows/agent-window.ts';
import { startComposer } from '../start.ts';

const model = (id: string, more = {}) => ({ id, name: id, ru: '', lim: '', ...more });
/**
 * The agents differ on purpose: one has a sighted and a blind model, one a single model, and two
 * have no models listed, with vision absent or "dynamic".
 */
const CAPS = {
  deepseek: {
    ...{
      vision: true,
      write: true,
      tools: true,
      search: false,
      model: 'sighted',
      prices: { sighted: [0.5, 2] },
    },
    models: [model('sighted'), model('blind', { vision: false })],
  },
  gemini: {
    vision: true,
    write: true,
    search: 'google_search',
    model: 'one',
    prices: {},
    models: [model('one')],
  },
  perplexity: { vision: false, write: false, search: 'always', model: null, prices: {}, models: [] },
  ollama: { vision: 'dynamic', write: false, model: null, prices: {}, models: [] },
};
const level = (id: string) => ({ id, nameKey: `access.${id}.name`, subKey: `access.${id}.sub`, legacy: [] });
/**
 * One level is marked safest and another default, so that tests can tell the two roles apart.
 */
const LEVELS = [{ ...level('plan'), isSafest: true }, { ...level('folder'), isDefault: true }, level('full')];

/** An empty page with the composer started, on a clock of the test's own. `bridge` adds to the main process. */
export function startBar(bridge: object = {}): () => void {
  vi.useFakeTimers();
  closePopup();
  localStorage.clear();
  for (const registry of [claudeInstances, codexInstances, ctxRingBase]) registry.clear();
  // The test's own bridge is spread last, so its functions replace the defaults of the same name.
  const sundrel = {
    setUiLang: async () => {},
    accessLevels: async () => ({ ok: true, levels: LEVELS }),
    permGet: async () => ({ ok: true, value: 'ask' }),
    permSet: async () => ({ ok: true, value: 'ask' }),
    claudeModels: () => claudeModels,
    codexModels: () => codexModels,
    providerCaps: async () => CAPS,
    ollamaStatus: async () => ({ ok: false }),
    ...bridge,
  };
  Object.assign(window, { sundrel });
  setUiLang('en');
  document.body.replaceChildren();
  // Old calls are forgotten before the composer starts, because starting it registers the new
  // ones.
  forgetCalls();
  startComposer();
  return () => void vi.useRealTimers();
}

/**
 * Advancing by zero runs the timers already due and lets settled promises continue, without moving
 * the clock.
 */
export const settled = () => vi.advanceTimersByTimeAsync(0);

export async function open(agent: string, n = 1): Promise<HTMLElement> {
  const col = document.body.appendChild(drawAgentWindow(agent, `${agent}-${n}`));
  await settled();
  return col;
}

export const texts = (root: ParentNode, selector: string): string[] =>
  [...root.querySelectorAll(selector)].map(({ textContent }) => textContent ?? '');

/**
 * An exact text wins over one that merely contains it, so "Add" is not taken for "Add all". With
 * no text given, an element without text is preferred, else the first match is pressed. Finding
 * nothing throws, so a wrong selector cannot pass unnoticed.
 */
export async function press(root: ParentNode, selector: string, text = ''): Promise<void> {
  const all = [...root.querySelectorAll<HTMLElement>(selector)];
  const found =
    all.find((one) => one.textContent === text) ?? all.find((one) => one.textContent?.includes(text));
  if (!found) throw new Error(`Nothing to press: ${selector} ${text}`);
  found.click();
  await settled();
}
