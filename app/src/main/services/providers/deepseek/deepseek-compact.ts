// DeepSeek compacts nothing by itself. Between two rounds, the finished work of a long turn is replaced by a summary;
// the person's own messages and the last round stay as they are.
import { countOf, recordOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { type ContentPart, estimateUsedTokens, type Message, messageChars } from '../chat-messages.ts';
import { openaiUsageDone } from '../provider-net.ts';
import type { ProviderTurn } from '../turn/provider-turn.ts';
import { summarize } from './deepseek-summary.ts';
import { cleanProtocolValue } from './provider-deepseek-protocol.ts';

const DEEPSEEK_AUTO_COMPACT_AT = 0.5;
const DEEPSEEK_AUTO_COMPACT_REARM_BELOW = 0.4;
const IMAGE_NOTE: ContentPart = { type: 'text', text: '[Image retained in original user message]' };

/** What a turn remembers about its compactions. */
export interface Compaction {
  /** False from a summary until the fill has dropped, so that a useless summary isn't paid for at every round. */
  isArmed: boolean;
  /** What the turn's last request measured. */
  charsPerToken?: number;
}

const latestRound = (messages: readonly Message[]): number =>
  messages.findLastIndex(({ role, tool_calls }) => role === 'assistant' && Boolean(tool_calls?.length));

/** A measurement tells of the request: the model's answer and the results laid down since are added to it. */
function deepseekUsageFraction(
  usage: unknown,
  messages: readonly Message[],
  window: number,
  charsPerToken?: number,
) {
  const { context_tokens, prompt_tokens, input_tokens, completion_tokens } = recordOf(usage);
  const reported = Math.max(...[context_tokens, prompt_tokens, input_tokens].map(countOf));
  const round = latestRound(messages);
  const used =
    reported > 0
      ? reported +
        countOf(completion_tokens) +
        estimateUsedTokens(round > 0 ? messages.slice(round + 1) : [], charsPerToken)
      : estimateUsedTokens(messages, charsPerToken);
  return { used, fraction: used / Math.max(1, window) };
}

/** What stands before the last round, when that round is whole and some of it is the model's own work. */
export function compactableHistory(messages: readonly Message[]): Message[] | undefined {
  const round = latestRound(messages);
  if (messages[0]?.role !== 'system' || round < 2) return undefined;
  const ids = messages[round]?.tool_calls?.map(({ id }) => id) ?? [];
  const results = messages.slice(round + 1);
  const isWhole =
    new Set(ids).size === ids.length &&
    results.length === ids.length &&
    results.every(({ role, tool_call_id }, at) => role === 'tool' && tool_call_id === ids[at]);
  const previous = messages.slice(1, round);
  const asked = previous.filter(({ role }) => role === 'user').length;
  return isWhole && asked > 0 && asked < previous.length ? previous : undefined;
}

/** True when the history was compacted. A summary's failure is reported to the window and then thrown. */
export async function afterToolRound(
  turn: ProviderTurn,
  state: Compaction,
  lastUsage: unknown,
): Promise<boolean> {
  const fill = (usage?: unknown) =>
    deepseekUsageFraction(usage, turn.messages, turn.capabilities.contextWindow, state.charsPerToken)
      .fraction;
  const fraction = fill(lastUsage);
  state.isArmed ||= fraction < DEEPSEEK_AUTO_COMPACT_REARM_BELOW;
  const previous = state.isArmed && fraction >= DEEPSEEK_AUTO_COMPACT_AT && compactableHistory(turn.messages);
  if (!previous) return false;
  state.isArmed = false;
  let isCompacted = false;
  turn.send({ type: 'compaction', phase: 'start' });
  try {
    isCompacted = await replaceBySummary(turn, previous);
  } finally {
    turn.send({ type: 'compaction', phase: isCompacted ? 'done' : 'failed' });
  }
  state.isArmed = isCompacted && fill() < DEEPSEEK_AUTO_COMPACT_REARM_BELOW;
  return isCompacted;
}

const forSummary = ({ reasoning_content: _, content, ...message }: Message): Message =>
  cleanProtocolValue({
    ...message,
    content:
      typeof content === 'string'
        ? content
        : content.map((part) => (part.type === 'text' ? part : IMAGE_NOTE)),
  });

/** Only the turn's own loop changes its history, and that waits here. */
async function replaceBySummary(turn: ProviderTurn, previous: readonly Message[]): Promise<boolean> {
  const { model, key, signal } = turn;
  const summary = await summarize({
    ...{ model, key, signal },
    messages: previous.map(forSummary),
    resetIdle: turn.idle.reset,
    onUsage(reported) {
      const usage = openaiUsageDone(reported, turn.capabilities.contextWindow);
      turn.send({ type: 'billing', ...(usage && { usage }) });
    },
  });
  const replacement: Message[] = [
    { role: 'assistant', content: t('main.prov.dsCompact.summaryHeader') + summary },
    ...previous.filter(({ role }) => role === 'user'),
  ];
  if (messageChars(replacement) >= messageChars(previous)) return false;
  turn.messages.splice(1, previous.length, ...replacement);
  return true;
}
