import { ctxRingBase } from '../../state/ctx-rings.ts';
import type { ClaudeInst, ContextUsage } from '../../state/windows.ts';
import { workingModelId } from '../models.ts';
import { knownCtxWindow, rememberCtxWindow, rememberThreadUsage } from './ctx-memory.ts';

/** What an agent's memory holds before any word of the chat: its rules and its tools. */
export const CTX_BASE_TOKENS: Readonly<Record<string, number>> = { claude: 20_000, codex: 10_000 };

/** English prose has 4 signs a token, Russian and code have under 3. */
const CHARS_PER_TOKEN = 3.2;

export const estimateTokensFromChars = (chars: number): number => Math.ceil(chars / CHARS_PER_TOKEN);

type Texts = readonly { readonly text?: string | undefined }[];

const chatCharsOf = (messages: Texts): number =>
  messages.reduce((sum, { text }) => sum + (text?.length ?? 0), 0);

/** The fill of a chat from its text. The rings of the engines name the window themselves, by the model. */
export function estimateChatUsage(agent: string, messages: Texts, window = 0): ContextUsage {
  const byModel = ['claude', 'codex', 'gpt'].includes(agent);
  return {
    used: (CTX_BASE_TOKENS[agent] ?? 0) + estimateTokensFromChars(chatCharsOf(messages)),
    window: window || (byModel ? 0 : knownCtxWindow(agent)),
    estimate: true,
  };
}

/** A report of Claude on the scale of its model. All but a live tick becomes the window's base. */
export function updateClaudeRingUsage(
  instanceId: string,
  { cfg, session }: Pick<ClaudeInst, 'cfg' | 'session'>,
  report: ContextUsage,
  catalogue: readonly { readonly id: string; readonly contextWindow: number }[],
): ContextUsage {
  const model = report.model || workingModelId(cfg ?? {});
  const modelKey = `full:${model}`;
  const exact = report.window > 0 ? report.window : knownCtxWindow('claude', modelKey);
  const usage = {
    used: Math.max(0, report.used || 0),
    window: exact || (catalogue.find(({ id }) => id === model)?.contextWindow ?? 0),
    model,
    estimate: Boolean(report.estimate) || !exact,
  };
  if (!report.estimate) rememberCtxWindow('claude', report.window, modelKey);
  if (!report.live && usage.window > 0) {
    ctxRingBase.set(instanceId, usage);
    if (session) rememberThreadUsage(`claude:${session}`, usage);
  }
  return usage;
}

/** The fill after a compaction. A missing count doesn't prove an empty memory: the earlier one stays, as a guess. */
export function compactRingUsage(
  agent: string,
  { ok, postTokens = -1 }: { readonly ok: boolean; readonly postTokens?: number },
  report: ContextUsage | undefined,
  prior: ContextUsage | undefined,
): ContextUsage | undefined {
  const base = prior ?? report;
  const scale = { window: base?.window ?? 0, model: base?.model ?? '', estimate: true };
  if (ok && Number.isSafeInteger(postTokens) && postTokens >= 0)
    return { used: (CTX_BASE_TOKENS[agent] ?? 0) + postTokens, ...scale };
  return base && { used: base.used, ...scale };
}
