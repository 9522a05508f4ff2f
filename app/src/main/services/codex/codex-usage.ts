import type { CodexUsage } from '../../../shared/codex-stream.ts';
import { type Frame, frameOf } from './codex-frames.ts';
import type { CodexTurn } from './codex-turn.ts';
import { turnBill } from './codex-turn-bill.ts';

const whole = (value: unknown): number =>
  Number.isSafeInteger(value) && Number(value) > 0 ? Number(value) : 0;

/** The thread's size now: the last request's; `total` adds up all requests of the thread. */
export const ctxFromTokenUsage = ({ last }: Frame): number => whole(frameOf(last).totalTokens);

/** The model's context window as the server measured it. */
export const windowOf = ({ modelContextWindow }: Frame): number => whole(modelContextWindow);

/** Nothing for an empty count: it would reset the window's ring. */
export function usageOf(turn: CodexTurn, tokenUsage: Frame): CodexUsage | undefined {
  const bill = turnBill(turn, tokenUsage);
  const size = ctxFromTokenUsage(tokenUsage);
  if (!size) return undefined;
  const last = frameOf(tokenUsage.last);
  const window = windowOf(tokenUsage);
  return {
    model: turn.model,
    context_tokens: size,
    input_tokens: whole(last.inputTokens),
    output_tokens: whole(last.outputTokens),
    cached_input_tokens: whole(last.cachedInputTokens),
    ...(bill && { bill }),
    ...(window && { window }),
  };
}
