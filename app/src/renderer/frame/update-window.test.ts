// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { UpdateInstall, UpdateProgress } from '../../shared/channels/updates.ts';
import { openUpdateCheck, showUpdateButton, tellUpdateFailed } from './update-window.ts';

/**
 * The note carries markup so that the install test can prove it is shown as plain text.
 */
const OFFER = {
  ok: true,
  current: '0.1.0',
  available: { version: '0.2.0', notes: ['<b>Faster</b>'], size: 1 },
};
const text = () => document.querySelector('.modal')?.textContent;
const buttons = () => [...document.querySelectorAll<HTMLElement>('.update-actions button')];
const pressEscape = () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));

beforeEach(() => {
  // Closes a dialog left open by the test before, while its elements are still in the body.
  pressEscape();
  // showUpdateButton puts its button before this one and does nothing when it is absent.
  document.body.innerHTML = '<header><button id="toggle-agents"></button></header>';
});

test.each([
  [{ ok: false, error: 'disabled' }, 'run git pull'],
  [{ ok: false, error: 'untrusted' }, 'could not be reached'],
  [{ ok: true, current: '0.1.0', available: null }, 'latest version, 0.1.0'],
])('the check answers %o', async (answer, expected) => {
  Object.assign(window, { sundrel: { updateCheck: async () => answer } });
  await openUpdateCheck();
  expect(text()).toContain(expected);
});

test('an install shows its progress and cannot be closed; with an agent at work it may wait', async () => {
  const modes: unknown[] = [];
  // The fake bridge hands its progress listener and its pending promise out through these two, so
  // the test decides when each stage comes.
  let tell = (_progress: UpdateProgress) => {};
  let end = (_answer: UpdateInstall) => {};
  const sundrel = {
    updateCheck: async () => OFFER,
    onUpdateProgress(listener: typeof tell) {
      tell = listener;
      return () => {};
    },
    updateInstall(mode: unknown) {
      modes.push(mode);
      return new Promise((resolve) => {
        end = resolve;
      });
    },
  };
  Object.assign(window, { sundrel });
  // The second call finds the first button and only renames it, so one button with 0.2.0 remains.
  for (const version of ['0.1.5', '0.2.0']) showUpdateButton(version);
  expect([...document.querySelectorAll<HTMLElement>('.update-btn')].map(({ title }) => title)).toEqual([
    expect.stringContaining('0.2.0'),
  ]);
  await openUpdateCheck();
  buttons().at(-1)?.click();
  tell({ stage: 'download', pct: 40 });
  // The install has disabled the close button, so mayClose refuses and the text below must still
  // be there.
  pressEscape();
  expect(text()).toMatch(/<b>Faster<\/b>Downloading: 40%/);
  end({ ok: false, error: 'agentsBusy' });
  await expect.poll(text).toContain('Update now');
  // The last button is now the one for waiting, which sends 'idle'.
  buttons().at(-1)?.click();
  end({ ok: true, queued: true });
  await expect.poll(buttons).toEqual([]);
  pressEscape();
  // The first press sent no mode. The missing text shows that Escape closes the window again once
  // the install is queued.
  expect([modes, text()]).toEqual([[undefined, 'idle'], undefined]);
  tellUpdateFailed('noWrite');
  expect(document.querySelector('.toast')?.textContent).toMatch(/^VARNOLT update: .*administrator/);
});
