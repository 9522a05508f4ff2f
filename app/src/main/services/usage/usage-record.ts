/*
 * Turns whatever was sent into a usage record with every field filled, so that pricing and the log
 * need no checks of their own. Input that isn't a record should end as a chat with empty texts and
 * unreported token counts.
 */
import { isRecord, listOf, recordOf } from '../../../shared/values.ts';

/** What one answer or media result used. A token count that nobody reported is null, never 0. */
export interface UsageRecord {
  readonly engine: string;
  readonly model: string;
  readonly type: 'chat' | 'image' | 'video' | 'audio';
  readonly input: number | null;
  readonly output: number | null;
  readonly cacheRead: number;
  readonly cacheCreation: number;
  readonly mediaUnits: number;
  /**
   * The part of the counts above that came from long-context requests, not an addition to them.
   */
  readonly long: { readonly input: number; readonly output: number; readonly cacheRead: number } | null;
  readonly searches: number;
  readonly unit: string;
  /**
   * Taken as sent, and not compared with the number of ids below.
   */
  readonly specialistsOn: number;
  readonly specialistIds: readonly string[];
  readonly route: string;
  /** What the Claude program itself says the turn cost. */
  readonly cliCost: number | null;
}

/**
 * Text that isn't a number, NaN and undefined all become 0.
 */
const asNumber = (value: unknown): number => Number(value) || 0;
const asText = (value: unknown): string => String(value ?? '');
/**
 * Only null and undefined count as unreported. An empty string would become 0, which is why the
 * cost from the Claude program is tested for one first.
 */
const reported = (value: unknown): number | null => (value == null ? null : asNumber(value));

export function normalizeUsage(sent?: unknown): UsageRecord {
  const row = recordOf(sent);
  const usage = recordOf(row.usage);
  const { long } = usage;
  return {
    engine: asText(row.engine),
    model: asText(row.model),
    type: row.type === 'image' || row.type === 'video' || row.type === 'audio' ? row.type : 'chat',
    input: reported(usage.inputTokens ?? usage.used),
    output: reported(usage.outputTokens ?? usage.output),
    cacheRead: asNumber(usage.cacheRead),
    cacheCreation: asNumber(usage.cacheCreation),
    mediaUnits: asNumber(row.mediaUnits),
    long: isRecord(long)
      ? { input: asNumber(long.input), output: asNumber(long.output), cacheRead: asNumber(long.cacheRead) }
      : null,
    searches: asNumber(usage.searches),
    unit: asText(row.unit),
    specialistsOn: asNumber(row.specialistsOn),
    specialistIds: listOf(row.specialistIds).map(asText).filter(Boolean),
    route: asText(row.route),
    cliCost: row.claudeCliCost === '' ? null : reported(row.claudeCliCost),
  };
}
