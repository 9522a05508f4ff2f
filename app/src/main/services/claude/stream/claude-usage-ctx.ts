import type { TurnUsage } from '../../../../shared/turn-events.ts';
import { countOf, isRecord, recordOf } from '../../../../shared/values.ts';
import { CLAUDE_MODELS } from '../claude-models.ts';

type Frame = Readonly<Record<string, unknown>>;

const CLAUDE_AUTO_COMPACT_RESERVE = 33_000;
const DEFAULT_WINDOW = 200_000;

/** Windows as the program last reported them; they win over the catalogue until the workspace quits. */
const claudeCtxWindowByModel = new Map<string, number>();

/** How full the model's memory is: the input of the last request with both caches, without the output. */
export function claudeCtxTokens(usage: Frame | undefined): number {
  const { input_tokens, cache_creation_input_tokens, cache_read_input_tokens } = usage ?? {};
  return countOf(input_tokens) + countOf(cache_creation_input_tokens) + countOf(cache_read_input_tokens);
}

/** The model's id without its date suffix. */
const claudeModelKey = (model: unknown): string => String(model ?? '').replace(/-\d{8}$/, '');

export function claudeCtxWindow(modelUsage: unknown, model?: string): number {
  const rows = Object.entries(recordOf(modelUsage));
  const row = model
    ? rows.find(([id]) => claudeModelKey(id) === claudeModelKey(model))
    : rows.length === 1
      ? rows[0]
      : undefined;
  return countOf(recordOf(row?.[1]).contextWindow);
}

function claudeModelWindow(model: unknown): number {
  const key = claudeModelKey(model);
  return (
    claudeCtxWindowByModel.get(key) ??
    CLAUDE_MODELS.find(({ id }) => id === key)?.contextWindow ??
    DEFAULT_WINDOW
  );
}

/** The program takes its own reserve off, so that it compacts at exactly half of the window. */
export const claudeAutoCompactWindow = (model: unknown): number =>
  Math.floor(claudeModelWindow(model) / 2) + CLAUDE_AUTO_COMPACT_RESERVE;

export type Spent = Pick<TurnUsage, 'cost' | 'inputTokens' | 'outputTokens' | 'cacheRead' | 'cacheCreation'>;

const NOTHING: Spent = { cost: 0, inputTokens: 0, outputTokens: 0, cacheRead: 0, cacheCreation: 0 };

/** What a turn has used, with one more of its answers. */
export function spentWith(result: Frame, before: Spent = NOTHING): Spent {
  const answer = recordOf(result.usage);
  const amount = (name: string) => Number(answer[name]) || 0;
  const byModel = result.model_usage_since_last_result;
  const costs = isRecord(byModel) && Object.values(byModel).map((row) => Number(recordOf(row).costUSD) || 0);
  return {
    // The program's total counts all earlier turns of a resumed session again.
    cost: costs ? costs.reduce((sum, cost) => sum + cost, before.cost) : Number(result.total_cost_usd) || 0,
    inputTokens: before.inputTokens + amount('input_tokens'),
    outputTokens: before.outputTokens + amount('output_tokens'),
    cacheRead: before.cacheRead + amount('cache_read_input_tokens'),
    cacheCreation: before.cacheCreation + amount('cache_creation_input_tokens'),
  };
}

export function extractUsage(
  result: Frame,
  lastMsgUsage: Frame | undefined,
  lastMsgModel?: string,
  spent: Spent = spentWith(result),
): TurnUsage {
  const model = claudeModelKey(lastMsgModel);
  const reported = claudeCtxWindow(result.modelUsage, lastMsgModel);
  if (reported > 0 && model) claudeCtxWindowByModel.set(model, reported);
  return {
    used: claudeCtxTokens(lastMsgUsage),
    window: reported || (claudeCtxWindowByModel.get(model) ?? 0),
    model,
    estimate: !lastMsgUsage,
    ...spent,
  };
}
