// A turn with tools: rounds of one request and its calls, until an answer asks for none and passes the door.
import { randomUUID } from 'node:crypto';
import { messageOf } from '../../../../shared/errors.ts';
import type { ProviderUsage } from '../../../../shared/turn-events.ts';
import { countOf, parseRecord, recordOf } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { longFromOf } from '../../usage/pricing.ts';
import { contentWith, estimateUsedTokens, type Message, messageChars, toolCallOf } from '../chat-messages.ts';
import { afterToolRound, type Compaction } from '../deepseek/deepseek-compact.ts';
import {
  deepseekProtocolKey,
  restoreDeepseekProtocol,
  saveDeepseekProtocol,
  withVisible,
} from '../deepseek/provider-deepseek-protocol.ts';
import { ollamaContextLength } from '../ollama-service.ts';
import { addRoundUsage, type ToolCallSlot } from '../provider-net.ts';
import type { ProviderPorts } from '../provider-ports.ts';
import { type Reply, requestReply } from './chat-request.ts';
import { masked, type ProviderTurn, usageOf } from './provider-turn.ts';
import { type Hands, openHands } from './turn-hands.ts';

/** A little above the fill at which DeepSeek's history is compacted, so that reading stops only once that is due. */
const DEEPSEEK_READ_CEILING = 0.6;
const PICTURES_NOTE = 'The pictures that the tool calls above returned, in their order:';

export async function providerToolTurn(
  ports: ProviderPorts,
  turn: ProviderTurn,
): Promise<ProviderUsage | undefined> {
  const { messages } = turn;
  const isDeepseek = turn.providerId === 'deepseek';
  const protocolKey = deepseekProtocolKey(turn.providerId, turn.chatId);
  const visible = messages.slice(1, -1);
  const earlier = restoreDeepseekProtocol(protocolKey, visible);
  if (earlier) messages.splice(1, visible.length, ...withVisible(earlier, visible));
  const question = messages.at(-1);
  /**
   * A held answer and the door's word: the person saw neither, so the next turn doesn't get them. Nor does it get again what the
   * window will send.
   */
  const unseen = new Set<Message>(earlier ? visible : []);
  const compaction: Compaction = { isArmed: true };
  const hands = await openHands(ports, turn, isDeepseek ? DEEPSEEK_READ_CEILING : 0);
  try {
    for (;;) {
      const sentChars = messageChars(messages);
      const reply = await requestRound(turn, hands);
      // DeepSeek refuses a later request that lacks the reasoning of a step.
      const step = {
        role: 'assistant',
        content: reply.text,
        ...(isDeepseek && { reasoning_content: reply.reasoning }),
      } as const;
      const calls = callsOf(reply);
      if (calls.length > 0) {
        await runRound(turn, hands, step, calls);
        const sentTokens = countOf(recordOf(reply.usage).prompt_tokens);
        if (sentTokens > 0) compaction.charsPerToken = sentChars / sentTokens;
        if (isDeepseek) await compactIfDue(turn, hands, compaction, reply);
        continue;
      }
      const shown = hands.deliver('TOOL_FINAL', reply.text, (word) => {
        for (const message of [step, { role: 'user', content: word } as const]) {
          messages.push(message);
          unseen.add(message);
        }
      });
      if (shown === undefined) continue;
      if (reply.cutNote) turn.send({ type: 'note', text: reply.cutNote });
      // Question and answer as the window has them: the next turn's history is compared with these.
      const seen = messages
        .filter((message) => !unseen.has(message))
        .map((message) => (message === question ? { ...message, content: turn.prompt } : message));
      saveDeepseekProtocol(protocolKey, [...seen, { ...step, content: shown }]);
      return usageOf(turn);
    }
  } finally {
    hands.close();
  }
}

async function requestRound(turn: ProviderTurn, hands: Hands): Promise<Reply> {
  hands.beginRound();
  // At this address OpenAI takes function tools only without reasoning, and nobody else knows the field.
  const effort = turn.providerId === 'openai' && { reasoning_effort: 'none' };
  const reply = await requestReply(turn, { tools: hands.specs(), ...effort });
  addRoundUsage(turn.bill, reply.usage, longFromOf(turn.model));
  if (turn.cfg.local && turn.capabilities.confidence === 'estimate') {
    // Ollama tells a model's window only once it has loaded the model.
    const contextWindow = await ollamaContextLength(fetch, new URL(turn.apiUrl).origin, turn.model);
    if (contextWindow > 0) turn.capabilities = { ...turn.capabilities, contextWindow, confidence: 'exact' };
  }
  hands.runner.setContextUsage(
    reply.usage ?? { used: estimateUsedTokens(turn.messages) },
    turn.capabilities.contextWindow,
  );
  return reply;
}

/** Each result is paired with its call by an id, so every call gets one of its own. */
function callsOf({ calls }: Reply): ToolCallSlot[] {
  const ids = new Set(['']);
  return calls.map((call) => {
    const id = ids.has(call.id) ? `call_${randomUUID().slice(0, 8)}` : call.id;
    ids.add(id);
    return { ...call, id, args: call.args.trim() || '{}' };
  });
}

async function runRound(
  { messages }: ProviderTurn,
  hands: Hands,
  step: Message & { content: string },
  calls: ToolCallSlot[],
) {
  // Arguments that are no JSON are not sent back: the provider would refuse the whole request.
  const sendable = calls.map((call) => toolCallOf(parseRecord(call.args) ? call : { ...call, args: '{}' }));
  const { results, images } = await hands.runCalls(step.content, calls);
  messages.push(
    { ...step, tool_calls: sendable },
    ...results.map(({ id, text }): Message => ({ role: 'tool', tool_call_id: id, content: text })),
  );
  // A tool's message can't carry a picture.
  if (images.length > 0) messages.push({ role: 'user', content: contentWith(PICTURES_NOTE, images) });
}

/** A summary that fails costs the turn nothing but room: it goes on with its whole history. */
async function compactIfDue(turn: ProviderTurn, { runner }: Hands, compaction: Compaction, { usage }: Reply) {
  try {
    if (!(await afterToolRound(turn, compaction, usage))) return;
    runner.readMap.forget();
    runner.setContextUsage({ used: estimateUsedTokens(turn.messages, compaction.charsPerToken) });
  } catch (error) {
    turn.signal.throwIfAborted();
    warn('[providers] compaction failed:', masked(messageOf(error), turn.key));
  }
}
