import type { CodexBill, CodexUsage } from '../../../../shared/turn-events.ts';
import { countOf, recordOf } from '../../../../shared/values.ts';
import type { Frame } from '../server/codex-frames.ts';
import type { CodexTurn } from '../turn/codex-turn.ts';
import { turnBill } from '../turn/codex-turn-bill.ts';

/** The thread's size now: the last request's; `total` adds up all requests of the thread. */
export const ctxFromTokenUsage = ({ last }: Frame): number => countOf(recordOf(last).totalTokens);

/** The model's context window as the server measured it. */
export const windowOf = ({ modelContextWindow }: Frame): number => countOf(modelContextWindow);

/** Nothing for an empty count: it would reset the window's ring. */
export function usageOf(turn: CodexTurn, tokenUsage: Frame, before?: CodexBill): CodexUsage | undefined {
  const bill = turnBill(turn, tokenUsage, before);
  const size = ctxFromTokenUsage(tokenUsage);
  if (!size) return undefined;
  const last = recordOf(tokenUsage.last);
  const window = windowOf(tokenUsage);
  return {
    model: turn.model,
    context_tokens: size,
    input_tokens: countOf(last.inputTokens),
    output_tokens: countOf(last.outputTokens),
    cached_input_tokens: countOf(last.cachedInputTokens),
    ...(bill && { bill }),
    ...(window && { window }),
  };
}
