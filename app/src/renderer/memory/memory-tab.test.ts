// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { buildMemorySection } from './memory-tab.ts';

const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

/**
 * The language and the bridge must be in place before the tab is built, since building it reads
 * texts and starts loading at once. `bridge` is spread last, so a test can also replace
 * `brainCatalog`.
 */
function openTab(bridge: object): void {
  localStorage.setItem('ui:lang', 'en');
  const brainCatalog = async () => ({ ok: true, agents: [{ id: 'claude', name: 'Claude' }] });
  Object.assign(window, { sundrel: { brainCatalog, ...bridge } });
  document.body.replaceChildren(buildMemorySection());
}

test('facts are shown as plain text with their source, and go one by one or all after a question', async () => {
  // One fact from a known agent, one from an agent the catalog lacks and one with no agent, aged
  // 0, 1 and 2 hours.
  let facts = ['claude', 'other', ''].map((sourceAgent, n) => ({
    id: `${n}`,
    text: `<i>${n}</i>`,
    sourceAgent,
    ts: Date.now() - n * 3_600_000,
  }));
  const memorySetEnabled = vi.fn().mockRejectedValue(new Error('disk full'));
  // Stands in for the store: it replaces `facts`, and the next `memoryList` returns what is left.
  const keep = (kept: typeof facts) => {
    facts = kept;
    return { ok: true };
  };
  openTab({
    memorySetEnabled,
    memoryList: async () => ({ enabled: true, facts }),
    memoryForget: async (id: string) => keep(facts.filter((fact) => fact.id !== id)),
    memoryClear: async () => keep([]),
  });
  // The known agent appears by name, the unknown one by its id, and the empty one leaves no "from"
  // part.
  await expect
    .poll(() => texts('.memory-fact .set-sub'))
    .toEqual(['just now · from Claude', '1 hour ago · from other', '2 hours ago']);
  press('.memory-fact button');
  await expect.poll(() => texts('.memory-fact .set-name')).toEqual(['<i>1</i>', '<i>2</i>']);
  // The rest of a double click falls on the fact that has come up.
  const rest = new MouseEvent('click', { bubbles: true, detail: 2 });
  document.querySelector('.memory-fact button')?.dispatchEvent(rest);
  // A click that was taken would have disabled its button at once, so finding none disabled shows
  // that it was ignored.
  expect(document.querySelector('.memory-fact button:disabled')).toBeNull();

  press('.switch input');
  // Checked without waiting: the text already says Off while the refused call is still to be
  // answered.
  expect([texts('.set-section .set-sub')[0], memorySetEnabled.mock.calls]).toEqual([
    expect.stringMatching(/^Off/),
    [[false]],
  ]);
  await expect.poll(() => texts('.field-error')[0]).toContain('not saved');
  // Nothing has changed, and that is what the switch shows.
  const isOn = document.querySelector<HTMLInputElement>('.switch input')?.checked;
  expect([isOn, texts('.set-section .set-sub')[0]]).toEqual([true, expect.stringMatching(/^On/)]);

  press('.memory-head button');
  // The press has only opened the question, so both facts are still there.
  expect([texts('.memory-head h2'), facts.length]).toEqual([['What is remembered · 2'], 2]);
  press('.confirm .danger');
  // The selector catches the heading and a disabled button together: the count is gone, and there
  // is nothing left to clear.
  await expect
    .poll(() => texts('.memory-head :is(h2, :disabled)'))
    .toEqual(['What is remembered', 'Forget everything']);
});

test('a memory that cannot be read says so', async () => {
  openTab({ memoryList: () => Promise.reject(new Error('no')) });
  await expect.poll(() => document.body.textContent).toContain('could not be read');
});
