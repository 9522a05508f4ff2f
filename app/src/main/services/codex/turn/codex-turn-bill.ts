import type { CodexBill } from '../../../../shared/turn-events.ts';
import { countOf, isRecord, recordOf } from '../../../../shared/values.ts';
import type { Frame } from '../server/codex-frames.ts';

const KEYS = {
  input: 'inputTokens',
  cached: 'cachedInputTokens',
  output: 'outputTokens',
  reasoning: 'reasoningOutputTokens',
} as const;

const bases = new WeakMap<object, CodexBill>();

const each = (count: (key: string, name: keyof CodexBill) => number): CodexBill => ({
  input: count(KEYS.input, 'input'),
  cached: count(KEYS.cached, 'cached'),
  output: count(KEYS.output, 'output'),
  reasoning: count(KEYS.reasoning, 'reasoning'),
});

export const threadTotal = ({ total }: Frame): CodexBill | undefined =>
  isRecord(total) ? each((key) => countOf(total[key])) : undefined;

/**
 * What the turn spent so far: the thread's total has grown by all of its requests, the last one is only one of them.
 * `before` is the total that was reported last until the turn began.
 */
export function turnBill(
  turn: object | undefined,
  tokenUsage: Frame,
  before?: CodexBill,
): CodexBill | undefined {
  if (!turn || !isRecord(tokenUsage.total)) return undefined;
  const { total } = tokenUsage;
  const last = recordOf(tokenUsage.last);
  // The first report of a thread already counts the turn's first request.
  const base =
    bases.get(turn) ?? before ?? each((key) => Math.max(0, countOf(total[key]) - countOf(last[key])));
  bases.set(turn, base);
  return each((key, name) => Math.max(0, countOf(total[key]) - base[name]));
}
