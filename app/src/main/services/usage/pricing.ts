import table from '../../../../data/prices.json' with { type: 'json' };

interface TokenRates {
  readonly inUsdPerM?: number;
  readonly outUsdPerM?: number;
  readonly cacheReadUsdPerM?: number;
  readonly cacheWriteUsdPerM?: number;
}

interface PriceRow extends TokenRates {
  readonly perSearchUsd?: number;
  /** Multiplies the row's own token rates in peak hours. */
  readonly peakMultiplier?: number;
  /** A request of this many prompt tokens or more is priced by `long`, whole. */
  readonly longFrom?: number;
  readonly long?: TokenRates;
  readonly perImageUsd?: number;
  readonly perSecondUsd?: number;
  readonly perKCharsUsd?: number;
  /** No published price was at hand. */
  readonly guessed?: boolean;
}

interface TokenCounts {
  readonly input?: number | null;
  readonly output?: number | null;
  readonly cacheRead?: number;
  readonly cacheCreation?: number;
}

interface Priced extends TokenCounts {
  readonly engine?: string;
  readonly model?: string;
  readonly type?: string;
  readonly unit?: string;
  readonly mediaUnits?: number;
  /** The counts of those requests that reached the long-context threshold. */
  readonly long?: TokenCounts | null;
  readonly searches?: number;
}

type Moment = string | number | Date;

/** Dollars, by "engine/model"; "engine/*" prices whatever of that engine has no row of its own. */
export const PRICING: Readonly<Record<string, PriceRow>> = table.rows;

/** From the first hour up to the second, Monday to Friday. */
const DEEPSEEK_PEAK_UTC = [
  [1, 4],
  [6, 10],
] as const;

/** A moment that can't be read counts as peak: better priced high than low. */
export function isPeakUtc(at: Moment = Date.now()): boolean {
  const moment = new Date(at);
  if (Number.isNaN(moment.getTime())) return true;
  const hour = moment.getUTCHours();
  return moment.getUTCDay() % 6 !== 0 && DEEPSEEK_PEAK_UTC.some(([from, to]) => hour >= from && hour < to);
}

const n = (value: unknown): number => Number(value) || 0;

/** What one usage record costs, unrounded; 0 without a row, for no price is invented. */
export function costOf(record?: Priced | null, at?: Moment): number {
  const engine = record?.engine ?? '';
  const row = PRICING[`${engine}/${record?.model ?? ''}`] ?? PRICING[`${engine}/*`];
  if (!record || !row) return 0;
  const units = n(record.mediaUnits);
  if (record.type === 'image') return units * n(row.perImageUsd);
  if (record.type === 'video' || (record.type === 'audio' && record.unit === 'sec'))
    return units * n(row.perSecondUsd);
  if (record.type === 'audio') return (units / 1000) * n(row.perKCharsUsd);
  return tokensCost(record, row, at) + n(record.searches) * n(row.perSearchUsd);
}

function tokensCost(record: Priced, row: PriceRow, at?: Moment): number {
  const peak = row.peakMultiplier && isPeakUtc(at) ? row.peakMultiplier : 1;
  if (!row.long) return costUnder(record, row, peak);
  if (record.long) {
    const { input, output, cacheRead } = record.long;
    const long = { input: n(input), output: n(output), cacheRead: n(cacheRead) };
    const rest = {
      input: Math.max(0, n(record.input) - long.input),
      output: Math.max(0, n(record.output) - long.output),
      cacheRead: Math.max(0, n(record.cacheRead) - long.cacheRead),
      cacheCreation: n(record.cacheCreation),
    };
    return costUnder(rest, row, peak) + costUnder(long, row.long);
  }
  const prompt = n(record.input) + n(record.cacheRead) + n(record.cacheCreation);
  return row.longFrom && prompt >= row.longFrom ? costUnder(record, row.long) : costUnder(record, row, peak);
}

function costUnder(counts: TokenCounts, rates: TokenRates, factor = 1): number {
  const part = (count: unknown, rate: unknown) => (n(count) / 1_000_000) * (n(rate) * factor);
  return (
    part(counts.input, rates.inUsdPerM) +
    part(counts.output, rates.outUsdPerM) +
    part(counts.cacheRead, rates.cacheReadUsdPerM) +
    part(counts.cacheCreation, rates.cacheWriteUsdPerM)
  );
}

/** The off-peak input and output price of those models that have a row of their own. */
export function modelPrices(
  engine: string,
  ids: readonly string[],
): Record<string, readonly [number, number]> {
  return Object.fromEntries(
    ids.flatMap((id) => {
      const row = PRICING[`${engine}/${id}`];
      return row?.inUsdPerM === undefined ? [] : [[id, [row.inUsdPerM, n(row.outUsdPerM)] as const]];
    }),
  );
}

/** The prompt size from which a model costs more; 0 when it has none. */
export const longFromOf = (model: string): number =>
  Object.entries(PRICING).find(([key, row]) => row.longFrom && key.endsWith(`/${model}`))?.[1].longFrom ?? 0;
