// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { el } from '../base/el.ts';
import { setUiLang } from '../base/i18n.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { xInst } from '../state/windows.ts';
import { rearmAutoCompact } from './auto-compact.ts';
import { setCodexBusy } from './busy.ts';

test('a half-full chat is compacted after an answer, and no more after two failures', async () => {
  Object.assign(window, { sundrel: { setUiLang: async () => {} } });
  setUiLang('en');
  const col = el('div', 'agent-col', el('div', 'agent-history'));
  Object.assign(col.dataset, { agent: 'grok', instanceId: 'grok-1' });
  document.body.append(col);
  // One result for each compaction in order. The last stays unused: a call too many would show in
  // the count.
  const results = [true, false, false, true];
  const compacted: boolean[] = [];
  playCalls({
    async compactChatContext() {
      compacted.push(results.shift() as boolean);
      return compacted.at(-1) as boolean;
    },
  });
  const inst = xInst('grok-1');
  const turn = async (frac: number, reason?: 'answer') => {
    inst.lastCtxFrac = frac;
    // What the context ring does at every new measurement.
    inst.autoCompactArmed = rearmAutoCompact(frac, inst.autoCompactArmed ?? true);
    // Only the change from busy to free can start a compaction, so each turn has to be busy first.
    setCodexBusy('grok-1', true);
    setCodexBusy('grok-1', false, reason);
    // Lets the result be written to the instance before the next turn reads whether it is armed.
    await new Promise((resolve) => setTimeout(resolve));
    return compacted.length;
  };
  // Even at 0.9 nothing happens while the chat has nothing to compact, and the instance stays
  // armed.
  expect([await turn(0.9, 'answer'), inst.contextSummary]).toEqual([0, undefined]);
  inst.contextSummary = 'The beginning';
  // 0.49 is under the threshold of 0.5, the second turn ends without an answer, and only the third
  // compacts.
  expect([await turn(0.49, 'answer'), await turn(0.6), await turn(0.6, 'answer')]).toEqual([0, 0, 1]);
  // 0.45 isn't below 0.4, so the success before it leaves the chat disarmed and 0.6 does nothing.
  expect([await turn(0.45, 'answer'), await turn(0.6, 'answer')]).toEqual([1, 1]);
  await turn(0.3, 'answer');
  // 0.3 has armed it again. The first failure arms it once more, the second doesn't, so the third
  // turn adds no call.
  expect([await turn(0.6, 'answer'), await turn(0.6, 'answer'), await turn(0.6, 'answer')]).toEqual([
    2, 3, 3,
  ]);
  expect(col.querySelector('.sys-note')?.textContent).toContain('60% full');
});
