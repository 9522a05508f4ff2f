/*
 * Drives the guard settings through the registered channel handler, as a window would, and then
 * asks the exported readers what is in force. The readers take no folder and answer for the latest
 * registration, so registering again on the same folder plays a restart. The dialog refuses unless
 * a test says otherwise, which shows which changes depend on the person's consent.
 */
import { mkdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { GuardsAnswer } from '../../../shared/channels/guards.ts';
import type { ConfirmDangerous } from '../access/native-confirm.ts';
import { tellProjectMove } from '../files/index.ts';
import { isProjectZonePath, readDisabledGuardIds, readMeaningJudge, register } from './control-guards.ts';

const G07 = 'G07_SECURITY_PROTECTED';

function start(folder = tempFolder()) {
  const confirm = vi.fn<ConfirmDangerous>(async () => false);
  const handle = vi.fn();
  register(
    { handle, on() {}, validateSender: () => true },
    { getUserDataDir: () => folder, confirmDangerous: confirm },
  );
  const call = (...args: unknown[]): Promise<GuardsAnswer> =>
    handle.mock.calls[0]?.[1]({ sender: {} }, ...args);
  return { folder, confirm, call, file: join(folder, 'control-guards.json') };
}

test('only the protection guard needs the dialog, and every setting survives a restart', async () => {
  const { folder, confirm, call } = start();
  // Anything but a real true switches a guard off: "yes" is accepted as a call, and G04 turns up
  // among the disabled ones below.
  expect(await call('set', { guardId: 'G04_REPOSITORY_DUPLICATE', on: 'yes' })).toEqual({ ok: true });
  expect(await call('set', { guardId: 'G13' })).toEqual({ ok: false, reason: 'UNKNOWN_GUARD' });
  expect(await call('set', { guardId: G07 })).toEqual({ ok: false, reason: 'NOT_CONFIRMED' });
  confirm.mockResolvedValue(true);
  await call('set', { guardId: G07 });
  await call('set', { guardId: G07 });
  // One dialog was refused and one confirmed. The third call found the guard already off and asked
  // nothing.
  expect(confirm).toHaveBeenCalledTimes(2);
  await call('judge', { model: 'small:3b', serverUrl: 'http://127.0.0.1:11434/' });

  const again = start(folder);
  expect(readDisabledGuardIds()).toEqual(['G04_REPOSITORY_DUPLICATE', G07]);
  expect(readMeaningJudge()).toEqual({ model: 'small:3b', serverUrl: 'http://127.0.0.1:11434' });
  expect((await again.call('list')).guards?.filter(({ enabled }) => enabled)).toHaveLength(10);
  // A model name that isn't accepted clears the stored judge instead of leaving the former one in
  // force.
  await again.call('judge', { model: '../x' });
  expect(readFileSync(again.file, 'utf8')).not.toContain('meaningJudge');
});

test('a zone is added at once, holds through links, and goes only after the dialog', async () => {
  const { confirm, call } = start();
  const project = tempFolder();
  const [prices, texts] = [join(project, 'prices'), join(project, 'texts')];
  mkdirSync(prices);
  symlinkSync(prices, join(project, 'link'));
  const zones = [prices, texts];
  // Five entries become two zones: the trailing slash and the leading space go, the repeated
  // folder counts once, and the relative path and the one with a null character are dropped.
  expect(await call('zones', { zones: [`${prices}/`, 'relative', prices, '/a\0', ` ${texts}`] })).toEqual({
    ok: true,
    zones,
  });
  // `..data` is an ordinary name inside the zone, not a way out of it. The linked file doesn't
  // exist yet, so the link must be resolved from its parent folder. `prices-old` shares only the
  // beginning of the name.
  const inside = ['prices', 'prices/..data', 'link/new.md', 'prices-old/a.md'].map((name) =>
    isProjectZonePath(join(project, name)),
  );
  expect(inside).toEqual([true, true, true, false]);
  expect(await call('zones', { zones: [prices] })).toEqual({ ok: false, reason: 'NOT_CONFIRMED', zones });
  // The question names only the zone that would go, and after the refusal both zones remain.
  expect(
    confirm.mock.calls.map(([{ message }]) => [message.includes(texts), message.includes(prices)]),
  ).toEqual([[true, false]]);
});

// The second text is valid JSON, but its version isn't accepted, so its list of disabled guards
// doesn't count.
test.each(['{', JSON.stringify({ version: 2, disabled: [G07] })])(
  'a damaged store switches nobody off (%#)',
  (text) => {
    writeFileSync(start().file, text);
    expect(readDisabledGuardIds()).toEqual([]);
  },
);

test('what did not reach the disk is not in force', async () => {
  const { call } = start(join(tempFolder(), 'missing'));
  expect(await call('set', { guardId: 'G02_REQUIREMENTS' })).toEqual({
    ok: false,
    reason: 'STORE_WRITE_FAILED',
  });
  // The failed write must leave no trace in memory, or the guard would be off until the next
  // restart.
  expect(readDisabledGuardIds()).toEqual([]);
  expect(await call('journal')).toEqual({ ok: false, reason: 'JOURNAL_UNAVAILABLE' });
});

test('a zone still holds where the person has found its renamed project', async () => {
  const { call } = start();
  const project = tempFolder();
  mkdirSync(join(project, 'prices'));
  await call('zones', { zones: [join(project, 'prices')] });
  const renamed = `${project} of 2026`;
  renameSync(project, renamed);
  // The zone was saved under the old path, and this message is what links that path to the new
  // one.
  tellProjectMove(project, renamed);
  const isZone = ['prices/bread.md', 'texts/a.md'].map((name) => isProjectZonePath(join(renamed, name)));
  expect(isZone).toEqual([true, false]);
});
