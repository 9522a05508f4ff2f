// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { t } from '../base/i18n.ts';
import { buildOvrelBlock } from './ovrel-panel.ts';
import { codeLeftText } from './pairing-code.ts';

const FULL = { ok: false, reason: 'store-write-failed' };

// Each row gives the switch's first state, the answer to the click, the kind of message and its
// texts, joined by a blank. With `changed` true the switch did go off but wasn't stored, hence a
// warning; with false, turning it on failed.
test.each([
  [true, { ...FULL, changed: true }, 'warn', ['ovrel.offMsg', 'ovrel.notSaved']],
  [false, { ...FULL, changed: false }, 'bad', ['ovrel.err.disk']],
])(
  'on a full disk a switch that was %s ends off, and the panel says why',
  async (remoteEnabled, answer, kind, keys) => {
    const sundrel = {
      // The one device is revoked, so the list must still read as having no phones.
      ovrelDevices: async () => ({ ok: true, devices: [{ label: 'Old', revokedAt: 1 }], hasCode: false }),
      // Keeps reporting the first state, so in the first row the final "off" can't come from
      // reading it again.
      ovrelSwitches: async () => ({ ok: true, switches: { remoteEnabled } }),
      ovrelSwitchesSet: async () => answer,
      onOvrelChanged: () => () => undefined,
    };
    Object.assign(window, { sundrel });
    const block = document.body.appendChild(buildOvrelBlock(() => undefined));
    const input = block.querySelector('input') as HTMLInputElement;
    const phones = () => block.querySelector('.ovrel-phones')?.textContent;
    // The panel loads asynchronously; the click must wait until the first state is shown.
    await expect.poll(phones).toBe(t(remoteEnabled ? 'ovrel.none' : 'ovrel.noneOff'));
    input.click();
    await expect
      .poll(() => block.querySelector(`[data-kind=${kind}]`)?.textContent)
      .toBe(keys.map((key) => t(key)).join(' '));
    await expect.poll(() => [input.checked, phones()]).toEqual([false, t('ovrel.noneOff')]);
  },
);

test('a code that wrong guesses have ended shows as expired at once', async () => {
  let hasCode = true;
  let changed = () => {};
  const sundrel = {
    ovrelDevices: async () => ({ ok: true, devices: [], hasCode }),
    ovrelSwitches: async () => ({ ok: true, switches: { remoteEnabled: true } }),
    // 600,000 ms are ten minutes, the 10 matched after the code below.
    ovrelPairBegin: async () => ({ ok: true, code: 'AAAA-BBBB', expiresAt: Date.now() + 600_000 }),
    onOvrelChanged(listener: () => void) {
      changed = listener;
      return () => undefined;
    },
  };
  Object.assign(window, { sundrel });
  const block = document.body.appendChild(buildOvrelBlock(() => undefined));
  block.querySelector<HTMLElement>('.set-acts button')?.click();
  const code = () => block.querySelector('.ovrel-code')?.textContent;
  await expect.poll(code).toMatch(/AAAA-BBBB.*10/);
  // The expiry time still lies ahead, so the panel can learn of the end only from hasCode, read
  // again after the signal.
  hasCode = false;
  changed();
  await expect.poll(code).toContain(t('ovrel.codeExpired'));
});

test("a code's time is told in minutes, rounded up", () => {
  // 61,000 ms is just over one minute and gives 2; 59,000 ms has a text of its own.
  expect([0, 59_000, 61_000].map(codeLeftText)).toEqual([
    t('ovrel.codeExpired'),
    t('ovrel.codeLeftSoon'),
    expect.stringContaining(' 2 '),
  ]);
});
