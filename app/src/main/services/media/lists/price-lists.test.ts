/*
 * Checks the guide, the price table, the owner's list and the spending through a studio, with a
 * double in place of the providers. Within a test the steps build on each other: a new sign-in, a
 * saved markup or a saved key changes what the later lines expect. The prices are written out as
 * numbers, so a change in the catalogues shows here, too.
 */
import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { DOUBLE_KEY, startProviderService } from '../../../../../test/doubles/provider-service.ts';
import { saveProviderKey } from '../../providers/provider-keys.ts';
import { sellCatalog } from '../media-prices.ts';
import { jsonAt, okOf, openStudio, useMediaService } from '../testing/studio.ts';
import { addSpend, spendOf } from './ai-money.ts';

const service = useMediaService();

test("the guide follows the owner's markup, and an own key pays the official price", async () => {
  const studio = openStudio(service);
  // The save writes into this same object, so the next guide reads the new markup. The zero for
  // sound is there to be passed over.
  const settings = { photo: 1.7, sound: 0 };
  studio.signIn(settings, { saveMediaMarkup: async (markup) => Object.assign(settings, markup) });
  const lineOf = async (id: string) =>
    Object.values((await studio.mediaGuide()) ?? {})
      .flat()
      .find((line) => String(line).startsWith(`${id} `));
  // The official price is 0.03, so the markup in force is 2 and not the stored 0.
  expect(await lineOf('minimax-02')).toContain('$0.06 per song');
  // The 9 for photos is not accepted and the earlier 1.7 stays, video has its default of 2, and
  // the 3 for sound is taken over.
  expect((await okOf(studio.mediaPrices({ photo: 9, sound: 3 }))).markup).toEqual({
    photo: 1.7,
    video: 2,
    sound: 3,
  });
  // Now 0.03 times 3 gives 0.09, and the photo prices are 0.10 and 0.15 times 1.7.
  expect([await lineOf('minimax-02'), await lineOf('midjourney')]).toEqual([
    expect.stringContaining('$0.09 per song'),
    expect.stringContaining('midjourney (Midjourney v8.1) — $0.17 1k, $0.255 2k, text only — the most'),
  ]);
  // The multiplier reaches prices in nested records and lists, but `min` is no price and must stay
  // as it is.
  expect(sellCatalog('sound', { own: { perK: 1, min: 1 }, talk: { perSec: { std: [1] }, min: 3 } })).toEqual({
    own: { perK: 3, min: 3 },
    talk: { perSec: { std: [3] }, min: 3 },
  });
  // From here on the person pays the provider directly: no markup, and no credits.
  saveProviderKey('apimart', DOUBLE_KEY);
  expect([await lineOf('minimax-02'), (await studio.mediaGuide())?.credits]).toEqual([
    expect.stringContaining('$0.03 per song'),
    false,
  ]);
});

test('the price table names the provider that serves each price', async () => {
  const studio = openStudio(service);
  async function rowsOf(who: string) {
    const rows = Object.values((await okOf(studio.mediaPrices())).table).flat();
    return rows
      .filter(({ model, act }) => (model?.id ?? act) === who)
      .map(({ cond, unit, ws, am, via }) => [cond, unit, ws, am, via]);
  }
  // With sound the rounded prices are equal, but the choice is made on the exact ones, so the test
  // leaves that provider open.
  expect(await rowsOf('kling-3')).toEqual([
    [{ res: '1080p', sound: false }, 'sec', 0.084, 0.0672, 'apimart'],
    [{ res: '1080p', sound: true }, 'sec', 0.126, 0.126, expect.any(String)],
  ]);
  // Sound can be switched here without a change in price, so one row stands for both.
  expect(await rowsOf('ltx-2-fast')).toEqual([
    [{ res: '1080p', sound: null }, 'sec', 0.04, null, 'wavespeed'],
  ]);
  expect(await rowsOf('suno-5')).toEqual([[{}, 'song', null, 0.15, 'apimart']]);
  // At an equal price wavespeed is named.
  expect((await rowsOf('seedream'))[0]).toEqual([{ res: '1k' }, 'img', 0.045, 0.045, 'wavespeed']);
  // The price stays in the table when its only provider is off, but nobody serves it.
  studio.signIn({ providers: { wavespeed: false } });
  expect((await rowsOf('mvideo.act.upscale'))[0]).toEqual([{ res: '1080p' }, 'sec', 0.0072, null, '']);
});

test('only the owner sees the providers, switches them and sets limits', async () => {
  const studio = openStudio(service, 'wavespeed');
  // Nobody is signed in yet, so there is no list of served providers to judge by.
  expect(await studio.mediaProviders()).toMatchObject({ error: 'unknown', rows: { 0: { served: null } } });
  // Refuses each save, which must not keep the rows from coming.
  const saveProviders = vi.fn(async () => 'offline');
  studio.signIn({ served: ['apimart'] }, { saveProviders, ownerProviders: async () => ({ apimart: 40 }) });
  expect(await studio.mediaProviders({ wavespeed: false, fal: 'no' as never })).toMatchObject({
    error: 'offline',
    rows: [
      { id: 'wavespeed', on: true, served: false, own: true, balance: 12.5, ours: null },
      { id: 'apimart', served: true, own: false, models: 7, balance: null, ours: 40 },
      { id: 'fal', models: null },
      { id: 'kie', models: null },
    ],
  });

  // The same mock is handed over again, so its list of calls below would also show a patch that
  // got past the owner check. The one call it holds is the owner's, without the `fal` that was no
  // boolean.
  studio.signIn({}, { saveProviders, isOwner: () => false });
  const answers = [
    await studio.mediaPrices({ photo: 1 }),
    await studio.mediaProviders({ fal: false }),
    await studio.mediaLimits({ daily: 900 }),
  ];
  expect(answers).toEqual([{ ok: false }, { ok: false }, { owner: false, credits: false }]);
  expect([saveProviders.mock.calls, existsSync(join(studio.data, 'media-limits.json'))]).toEqual([
    [[{ wavespeed: false }]],
    false,
  ]);
});

test("a keyed model's spending is summed by UTC day and month, and DeepSeek tells its balance", async () => {
  const { data, aiBalance } = openStudio(service);
  const file = join(data, 'ai-spend.json');
  const row = { engine: 'gpt', model: 'gpt-5.5', type: 'chat', usage: { used: 1000, output: 1000 } };
  expect([addSpend({ ...row, engine: 'unknown' }), existsSync(file)]).toEqual([0, false]);
  // Days beyond 31 run on into the next months: day 70 is 11 March. Half past eleven at night in
  // UTC is already the next day further east, so counting by local date would show there.
  const dayOf = (n: number) => Date.UTC(2026, 0, n, 23, 30);
  const [usd = 0] = Array.from({ length: 70 }, (_, n) => addSpend(row, dayOf(n + 1)));
  expect(usd).toBeGreaterThan(0);
  // March has had 11 days of spending by then. Adding fractions is not exact, hence the closeness.
  // The start stays at the first day, though its numbers have been cleared.
  expect(spendOf('gpt', dayOf(70))).toEqual({
    ok: true,
    today: usd,
    month: expect.closeTo(11 * usd, 9),
    since: '2026-01-01',
  });
  // Of the 70 days written the oldest 8 are gone, and only the user may read the file.
  expect([Object.keys(jsonAt(file).days).length, statSync(file).mode & 0o777]).toEqual([62, 0o600]);

  const chats = await startProviderService();
  onTestFinished(chats.close);
  chats.pointAt(data);
  // Gemini is turned away before any key is looked up, while DeepSeek gets as far as the missing
  // key.
  expect([await aiBalance('gemini'), await aiBalance('deepseek')]).toMatchObject([
    { reason: 'site' },
    { reason: 'noKey' },
  ]);
  // A key that is refused must be told apart from a network failure, so the status comes through.
  saveProviderKey('deepseek', 'a wrong key');
  expect(await aiBalance('deepseek')).toEqual({ ok: false, reason: 'http', status: 401 });
});
