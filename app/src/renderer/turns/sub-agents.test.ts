// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { setRightDrawer } from '../frame/side-drawers.ts';
import { pending } from '../state/turns.ts';
import { type Chat, cInst } from '../state/windows.ts';
import { agentsRefresh } from './agents-drawer.ts';
import { runTurn } from './fixture.ts';
import { modelProseRuns } from './self-talk.ts';

/**
 * Matches come in page order, whichever part of the selector they fit, so the expected lists below
 * also fix the order on the page.
 */
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);

test('each helper is judged by its own pulses, also after its turn, and the drawer shows its run with its own chat only', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { event } = runTurn();
  document.body.insertAdjacentHTML(
    'beforeend',
    '<p id="toggle-agents"><i class="toggle-count"></i></p><div id="agents-list"></div>',
  );
  setRightDrawer('agents');
  const helper = (agentId: string, status: 'running' | 'done', more = {}) =>
    event({ type: 'subagent', agentId, status, label: `Task ${agentId}`, instanceId: 'claude-1', ...more });
  helper('a', 'running');
  helper('b', 'running');
  event({ type: 'tool', agentId: 'a', toolId: 't', label: 'Reads <b>x', actKind: 'read', actName: 'x' });
  event({ type: 'tool_done', agentId: 'a', toolId: 't', outcome: 'FAILED', ok: false });
  event({ type: 'note', agentId: 'a', text: 'One link is dead.' });
  expect(texts('.work-note')).toEqual(['Task a:One link is dead.']);
  const row = document.querySelector<HTMLElement>('.agents-row-top');
  // Only a sends pulses. The check runs every 5 s and asks for more than 90 s of silence, so b
  // still passes at 90 s and is marked at 95 s.
  for (let second = 0; second < 95; second += 1) {
    vi.advanceTimersByTime(1000);
    helper('a', 'running', { heartbeat: true });
  }
  expect(texts('.stall, .subagent-summary')).toEqual(['2', '2 started · 1 working · 1 silent']);
  // The row taken before the pulses must still be on the page: they update it in place and don't
  // draw the list anew.
  expect([row?.isConnected, row?.lastChild?.textContent]).toEqual([true, '1 min 35 s']);
  row?.click();
  expect(texts('.agents-step.fail')).toEqual(['Reads <b>x']);
  // The turn is over from here on. The digits are then found by the turn's id in the window, and
  // the chat by what was remembered of the turn.
  pending.clear();
  helper('b', 'done');
  expect(texts('.subagent-summary, .toggle-count')).toEqual(['2 started · 1 working · 1 finished', '1']);
  const { chat } = cInst('claude-1');
  const show = (shown: Chat | null) => {
    cInst('claude-1').chat = shown;
    agentsRefresh();
  };
  show({ id: 'next', title: 'Next', messages: [], updatedAt: 0 });
  // This end arrives while the window shows another chat. It is recorded with the helper's own
  // chat, so the drawer of `Next` stays empty.
  helper('a', 'done');
  expect(texts('.agents-row, .toggle-count:not([hidden])')).toEqual([]);
  show(chat);
  expect(texts('.agents-row, .toggle-count:not([hidden])')).toHaveLength(2);
});

const TALK = 'Now let me look at the other file.';

// In the first case the blank line joins the self-talk around it, which makes three runs. Each
// later case misses one condition: the interface language, two distinct stop words, no shell
// marks, few Cyrillic letters, no table. The table also keeps the self-talk above it in the same
// run.
test.each([
  ['ru', `Смотрю файл.\n${TALK}\n\n${TALK}\nГотово.`, [false, true, false]],
  ['en', TALK, [false]],
  ['ru', 'the index the styles the script', [false]],
  ['ru', 'now run the tests && then the build', [false]],
  ['ru', 'Проверил now the file and the folder', [false]],
  ['ru', `${TALK}\n| a | b |`, [false]],
])('self-talk in %s: %j', (lang, text, service) => {
  localStorage.setItem('ui:lang', lang);
  expect(modelProseRuns(text).map((run) => run.service)).toEqual(service);
});
