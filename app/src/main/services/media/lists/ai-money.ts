// What the models by key have cost, by UTC day and engine, and what is left on a key. Only numbers are kept.
import { join } from 'node:path';
import { type AiBalance, type AiSpend, aiMoneyBridge } from '../../../../shared/channels/ai-money.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { fetchWithTimeout, readJsonCapped } from '../../../core/net.ts';
import { outsideAddress } from '../../../core/outside-services.ts';
import { type Registry, serve } from '../../../core/serve.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { recordFile } from '../../files/index.ts';
import { loadProviderKey } from '../../providers/provider-keys.ts';
import { costOf } from '../../usage/pricing.ts';
import { normalizeUsage } from '../../usage/usage-record.ts';
import { num } from '../media-util.ts';

const KEEP_DAYS = 62;
const BALANCE_TIMEOUT_MS = 8000;

const spendFile = recordFile(() => join(userDataDir(), 'ai-spend.json'), {
  damaged: 'setAside',
  mode: 0o600,
});
const utcDay = (now: number): string => new Date(now).toISOString().slice(0, 10);
const dollarsOf = (day: unknown, engine: string): number => num(recordOf(day)[engine]);

/**
 * A stored value without a usable `days` starts a new count today. One that has days but no
 * `since` keeps them.
 */
const countFrom = ({ since, days }: Readonly<Record<string, unknown>>, today: string) =>
  isRecord(days)
    ? { since: textOf(since) || today, days }
    : { since: today, days: {} as Record<string, unknown> };

/** Answers the dollars added. Throws when they could not be written. */
export function addSpend(row: unknown, now = Date.now()): number {
  const record = normalizeUsage(row);
  const usd = costOf(record, now);
  // Zero, negative, endless and uncountable costs add nothing, and neither does a row without an
  // engine. The file isn't touched then, or even created.
  if (!record.engine || !(usd > 0 && Number.isFinite(usd))) return 0;
  const today = utcDay(now);
  // The old sum is read inside the change, so the new cost is added to what is stored at that
  // moment.
  spendFile.change((stored) => {
    const { since, days } = countFrom(stored, today);
    days[today] = { ...recordOf(days[today]), [record.engine]: dollarsOf(days[today], record.engine) + usd };
    // Days written as year, month and day sort by date as plain text. With 70 days the slice takes
    // the oldest 8; with 62 or fewer it is empty. `since` stays, so it may name a day whose
    // numbers are gone.
    for (const day of Object.keys(days).sort().slice(0, -KEEP_DAYS)) delete days[day];
    return { since, days };
  });
  return usd;
}

export function spendOf(engine: string, now = Date.now()): AiSpend {
  const today = utcDay(now);
  const { since, days } = countFrom(spendFile.read(), today);
  // A day belongs to the month when its first seven characters match, as in `2026-03`. The 62 days
  // kept are more than any month has, so clearing old days doesn't lower this sum.
  const month = Object.keys(days)
    .filter((day) => day.startsWith(today.slice(0, 7)))
    .reduce((sum, day) => sum + dollarsOf(days[day], engine), 0);
  return { ok: true, today: dollarsOf(days[today], engine), month, since };
}

/** Only DeepSeek tells an ordinary key its balance. */
async function balanceOf(providerId: string): Promise<AiBalance> {
  if (providerId !== 'deepseek') return { ok: false, reason: 'site' };
  const key = loadProviderKey(providerId);
  if (!key) return { ok: false, reason: 'noKey' };
  try {
    // A redirect is not followed, so the key goes to no other address. Such an answer is not `ok`
    // and is told as `http` with its status.
    const request = { headers: { Authorization: `Bearer ${key}` }, redirect: 'manual' } as const;
    const response = await fetchWithTimeout(
      outsideAddress('deepseekHost', '/user/balance'),
      request,
      BALANCE_TIMEOUT_MS,
    );
    if (!response.ok) return { ok: false, reason: 'http', status: response.status };
    const balances = listOf(recordOf(await readJsonCapped(response)).balance_infos).map(recordOf);
    return {
      ok: true,
      items: balances.map((item) => ({ currency: textOf(item.currency), total: num(item.total_balance) })),
    };
  } catch {
    // A timeout, a broken connection and an answer that can't be read all end here.
    return { ok: false, reason: 'net' };
  }
}

export function registerAiMoney<Event>(registry: Registry<Event>): void {
  serve(registry, aiMoneyBridge, {
    aiSpendAdd: (_event, row) => ({ ok: true, usd: addSpend(row) }),
    aiSpend: (_event, engine) => spendOf(textOf(engine)),
    aiBalance: (_event, providerId) => balanceOf(providerId),
  });
}
