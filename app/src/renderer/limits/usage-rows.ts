/*
 * Turns what a turn was sent with, and what came back at its end, into usage rows.
 * `buildSendUsageMeta` fixes the kind, model and units before the turn leaves;
 * `recordUsageFromPending` later reads them from the pending turn as `usageMeta` and joins them
 * with the counts of the closing event. Finished rows go through `recordUsage`, which gives them
 * to the spend tally and, if measuring is switched on, to a log as well. The list of counted turn
 * ids lies in storage, so it outlives a reload of the page.
 */
import type { UsageCounts, UsageRow } from '../../shared/channels/usage.ts';
import { messageOf } from '../../shared/errors.ts';
import type { CodexStreamData, ProviderBill, ProviderUsage } from '../../shared/turn-events.ts';
import { readStored, readStoredList, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';
import { getEnabledProfiles } from '../brain/brain-selections.ts';
import { AGENT_PROVIDER } from '../state/agents.ts';
import { getProviderCaps } from '../state/provider-caps.ts';
import type { PendingClaude, UsageMeta } from '../state/turns.ts';

const COUNTED = 'vnt.countedTurns';
/**
 * When the list is full, the 101st id pushes out the oldest. A turn whose id has dropped out would
 * be counted again if its end were repeated.
 */
const COUNTED_MAX = 100;

/** False for a turn that was counted already: a reloaded page is told its end again. */
function countTurn(turnId: string): boolean {
  const counted = readStoredList(COUNTED);
  if (counted.includes(turnId)) return false;
  // The id is stored before the row is sent, so a failed send is not made up for by a repeated
  // end.
  writeStored(COUNTED, JSON.stringify([...counted, turnId].slice(-COUNTED_MAX)));
  return true;
}

/** The one way a row leaves the window. It never disturbs the turn. A row with a turn's id is counted once. */
export async function recordUsage(row: UsageRow, turnId?: string): Promise<void> {
  // Media and compaction rows come without an id and skip this check.
  if (turnId && !countTurn(turnId)) return;
  // Not awaited, and a rejection is swallowed: a failed tally must not hold up the measuring log
  // below.
  sundrel()
    ?.aiSpendAdd?.(row)
    .catch(() => undefined);
  if (readStored('usage:measure') !== '1') return;
  try {
    const answer = await sundrel().logUsage(row);
    // A refusal comes back as an answer and a failure as a rejection; both end as a warning in the
    // console.
    if (answer?.ok === false) warn(`[usage] замер не записан: ${answer.error || 'причина неизвестна'}`);
  } catch (error) {
    warn(`[usage] запись замера сорвалась: ${messageOf(error)}`);
  }
}

// biome-ignore lint/suspicious/noConsole: seen in the developer tools
const warn = (text: string): void => console.warn(text);

export const specialists = (): Pick<UsageRow, 'specialistsOn' | 'specialistIds'> => {
  const ids = getEnabledProfiles();
  return { specialistsOn: ids.length, specialistIds: ids };
};

interface SendOptions {
  readonly music?: boolean;
  readonly musicLengthMs?: number;
  readonly mode?: string;
  readonly durationSec?: number;
}

/** What the turn that is about to leave will be counted by. */
export async function buildSendUsageMeta(
  agent: string,
  options: SendOptions,
  text = '',
  chosenModel = '',
): Promise<UsageMeta> {
  if (agent === 'elevenlabs') {
    // Speech is measured by the length of the text, music by its seconds: 45 500 ms gives 46, and
    // a missing length counts as 30.
    if (!options.music) return { type: 'audio', model: '', unit: 'chars', units: text.length };
    const seconds = (options.musicLengthMs ?? 30_000) / 1000;
    return { type: 'audio', model: '', unit: 'sec', units: Math.round(seconds) };
  }
  if (agent === 'fal') {
    if (options.mode !== 'video') return { type: 'image', model: '', unit: 'pcs', units: 1 };
    // A missing duration becomes NaN, which falls through to 5, as does one that rounds to 0; 7.6
    // becomes 8.
    return { type: 'video', model: '', unit: 'sec', units: Math.round(Number(options.durationSec)) || 5 };
  }
  // The provider's capabilities are asked for only when no model was chosen. An agent without an
  // entry in `AGENT_PROVIDER` is looked up by its own id, and an unknown model ends as an empty
  // string.
  const caps = chosenModel ? {} : await getProviderCaps();
  return { type: 'chat', model: chosenModel || caps[AGENT_PROVIDER[agent] ?? agent]?.model || '' };
}

type TurnEvent = Extract<CodexStreamData, { type: 'done' | 'error' | 'billing' }>;

/** Completes the row of a turn of any agent but Claude, and sends it. */
export function recordUsageFromPending(
  turn: PendingClaude & { readonly audioMarker?: string },
  data: TurnEvent,
): void {
  const { usageMeta, agent = 'codex' } = turn;
  const { type, model = '', units, unit } = usageMeta;
  if (type !== 'chat') {
    if (!turn.audioMarker) return;
    const media = { mediaUnits: units, ...(unit && { unit }) };
    void recordUsage({ engine: agent, model, type, route: 'media', specialistsOn: 0, ...media });
    return;
  }
  const usage = countsOf(turn, data);
  const route = data.type === 'billing' ? 'compaction' : 'chat';
  // The model named in the provider's report wins over the one noted at sending.
  const paid = ('usage' in data && data.usage?.model) || model;
  // A compaction goes without the turn's id. With it, the id would be marked as counted and the
  // row of the turn's real end would be dropped.
  const turnId = route === 'chat' ? data.id : undefined;
  if (usage) void recordUsage({ engine: agent, model: paid, type, route, ...specialists(), usage }, turnId);
}

/**
 * The provider's own report comes first, then the last usage seen from the Codex engine. Without
 * either, an answered turn or a billing event still gets a row with empty counts, while undefined
 * means no row.
 */
function countsOf(turn: PendingClaude, data: TurnEvent): UsageCounts | undefined {
  const reported: ProviderUsage | undefined = 'usage' in data ? data.usage : undefined;
  if (reported?.used !== undefined) return providerCounts(reported);
  const { agent, viaCodexEngine, lastUsage, ctxOverflow, usageMeta } = turn;
  if ((agent === 'codex' || viaCodexEngine) && !ctxOverflow && lastUsage !== undefined) {
    const { bill, outTokens, cacheTokens } = usageMeta;
    return withoutCache(bill ?? { input: lastUsage, output: outTokens, cached: cacheTokens });
  }
  return turn.gotAnswer || data.type === 'billing' ? {} : undefined;
}

/** A turn of several rounds is counted by the sum of them all. */
function providerCounts({ bill, used, output, cached }: ProviderUsage): UsageCounts {
  const sum: ProviderBill = bill ?? {
    input: used,
    ...(output !== undefined && { output }),
    cached: cached ?? 0,
  };
  const { long, searches } = sum;
  // The long part has the same cache subtraction, but its `used` is stored under the name `input`.
  const dear = long && withoutCache(long);
  return {
    ...withoutCache(sum),
    ...(dear && { long: { input: dear.used, output: dear.output, cacheRead: dear.cacheRead } }),
    ...(searches && { searches }),
  };
}

/**
 * `input` includes the cached tokens, so they are taken out: 1000 with 800 cached gives 200 used
 * and 800 read from the cache. The floor of 0 covers a cache count above the input. A missing
 * output stays null, which keeps unknown apart from zero.
 */
function withoutCache(sum: { input: number; output?: number | undefined; cached?: number | undefined }) {
  const { input, output = null, cached = 0 } = sum;
  return { used: Math.max(0, input - cached), output, cacheRead: cached };
}
