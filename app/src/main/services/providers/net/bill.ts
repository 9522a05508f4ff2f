import type { ProviderUsage } from '../../../../shared/turn-events.ts';
import { countOf, isRecord, recordOf } from '../../../../shared/values.ts';

/** The running sum of one turn's paid requests. */
export interface Bill {
  input: number;
  output: number;
  cached: number;
  reasoning: number;
  rounds: number;
  /** Those requests that reached the model's long-context threshold. */
  long?: { input: number; output: number; cached: number };
  searches?: number;
}

export const newBill = (): Bill => ({ input: 0, output: 0, cached: 0, reasoning: 0, rounds: 0 });

/** DeepSeek has a field of its own for the cached part of a prompt. */
export function usageCached(usage: unknown): number {
  const { prompt_cache_hit_tokens, prompt_tokens_details } = recordOf(usage);
  return countOf(prompt_cache_hit_tokens) || countOf(recordOf(prompt_tokens_details).cached_tokens);
}

/** Gemini and Grok charge their thinking as output, but count it only in the total. */
function countsOf(usage: unknown) {
  const { prompt_tokens, completion_tokens, total_tokens } = recordOf(usage);
  const input = countOf(prompt_tokens);
  const output = Math.max(countOf(completion_tokens), input > 0 ? countOf(total_tokens) - input : 0);
  return { input, output, cached: usageCached(usage) };
}

export function addRoundUsage(bill: Bill | undefined, usage: unknown, longFrom = 0): void {
  if (!bill || !isRecord(usage)) return;
  const { input, output, cached } = countsOf(usage);
  bill.reasoning += countOf(recordOf(usage.completion_tokens_details).reasoning_tokens);
  bill.rounds += 1;
  if (longFrom > 0) bill.long ??= { input: 0, output: 0, cached: 0 };
  for (const sum of bill.long && longFrom > 0 && input >= longFrom ? [bill, bill.long] : [bill]) {
    sum.input += input;
    sum.output += output;
    sum.cached += cached;
  }
}

/** `used` is the size of the last request, which fills the context; the bill is the money of all of them. */
export function openaiUsageDone(usage: unknown, window: number, bill?: Bill): ProviderUsage | undefined {
  const paid = bill && bill.rounds > 0 && { bill: structuredClone(bill) };
  if (!isRecord(usage) && !paid) return undefined;
  const { input, output, cached } = countsOf(usage);
  return { used: input, output, cached, window, ...paid };
}
