// How many characters a turn may still hand to its model.
import { recordOf } from '../../../../shared/values.ts';
import { agent } from '../../../core/i18n.ts';

/** While the window's fill is unknown: that never counts as an empty window. */
export const TOOL_CHARS_PER_TURN = 60_000;
export const TOOL_CHARS_HARD_MAX = 600_000;
/** Tokens kept free for the answer: this many, or this share of the window. */
const TOOL_CONTEXT_RESERVE_MIN = 1024;
const TOOL_CONTEXT_RESERVE_PART = 0.1;
const TOOL_CHARS_PER_AVAILABLE_TOKEN = 2;
const DENSE_WEIGHT = 1.4;

/** `ceiling` is the share of the window above which nothing more is handed out. */
export function contextToolCharBudget(usage: unknown, contextWindow?: number, ceiling = 0): number {
  const counts = recordOf(usage);
  const reported = counts.prompt_tokens ?? counts.input_tokens ?? counts.used ?? '';
  const used = reported === '' ? Number.NaN : Number(reported);
  const window = contextWindow || Number(counts.window);
  if (!(window > 0 && used >= 0 && Number.isFinite(used))) return TOOL_CHARS_PER_TURN;
  const reserve = Math.max(TOOL_CONTEXT_RESERVE_MIN, Math.ceil(window * TOOL_CONTEXT_RESERVE_PART));
  const top = Math.min(window - reserve, ceiling > 0 && ceiling < 1 ? Math.floor(window * ceiling) : window);
  return Math.min(TOOL_CHARS_HARD_MAX, Math.floor(Math.max(0, top - used) * TOOL_CHARS_PER_AVAILABLE_TOKEN));
}

export function createToolBudget(contextWindow: number, ceiling = 0) {
  let maxChars = TOOL_CHARS_PER_TURN;
  /** The same without the ceiling. */
  let maxCharsWindow = TOOL_CHARS_PER_TURN;
  let measured: unknown;
  /** A measurement includes all that was handed out before it. */
  let spentSince = 0;
  let wasToldToWait = false;
  const remaining = () => Math.max(0, maxChars - spentSince);
  return {
    remaining,
    spend(chars: number): void {
      spentSince += chars;
    },
    /** A new measurement is known by being another record. Answers what remains. */
    setContextUsage(usage: unknown, window = contextWindow): number {
      if (usage !== measured) spentSince = 0;
      measured = usage;
      maxChars = contextToolCharBudget(usage, window, ceiling);
      maxCharsWindow = contextToolCharBudget(usage, window);
      if (remaining() > 0) wasToldToWait = false;
      return remaining();
    },
    /** Waiting for a compaction is advised once: a second refusal without new room says that the window is full. */
    spentWord(): string {
      const mayWait = maxChars < maxCharsWindow && maxCharsWindow > spentSince && !wasToldToWait;
      wasToldToWait ||= mayWait;
      return agent(mayWait ? 'main.prov.readBudgetUntilCompact' : 'main.prov.readBudgetExhausted');
    },
  };
}

/** How much of a text's start has this weight. What is not ASCII takes more tokens, so it weighs more. */
export function lengthOfWeight(text: string, maxWeight: number): number {
  let end = 0;
  let weight = 0;
  for (const sign of text) {
    weight += sign.length * (sign > '\x7f' ? DENSE_WEIGHT : 1);
    if (weight > maxWeight) break;
    end += sign.length;
  }
  return end;
}
