// Perplexity's agent address: the same rounds as a tool turn, in the Responses protocol and with its own web search.
import type { ProviderUsage } from '../../../../shared/turn-events.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { addRoundUsage, readJsonCapped, type ToolCallSlot } from '../provider-net.ts';
import type { ProviderPorts } from '../provider-ports.ts';
import {
  addPerplexityAgentSources,
  perplexityAgentInput,
  perplexityAgentTools,
  perplexityAgentUsage,
  safeSources,
} from '../search/provider-perplexity.ts';
import { outputParts, responsesText, type SourceItem } from '../search/sources.ts';
import { post, throwIfFailed } from './chat-request.ts';
import { cutNote } from './cut-note.ts';
import { deliverFinal } from './final-answer.ts';
import { type ProviderTurn, usageOf } from './provider-turn.ts';
import { openHands } from './turn-hands.ts';

/**
 * Repeats the request until a round brings no calls and its answer is delivered. Without `hands`
 * no calls are run, and the text of the answer goes straight to `deliverFinal`.
 */
export async function perplexityAgentTurn(
  ports: ProviderPorts,
  turn: ProviderTurn,
): Promise<ProviderUsage | undefined> {
  // This list grows with each round and is sent whole every time, so whatever the model should
  // still know must be pushed here.
  const input = perplexityAgentInput(turn.messages);
  const sources: SourceItem[] = [];
  // Without reading it comes here only because the chat address refused it.
  const hands = turn.mode === 'read' ? await openHands(ports, turn) : undefined;
  try {
    for (;;) {
      hands?.beginRound();
      const { output, cut } = await requestOutput(turn, input, perplexityAgentTools(hands?.specs() ?? []));
      // Must follow the request, which sets `lastUsage`, and precede `runCalls`, whose results
      // have to fit into what remains.
      hands?.runner.setContextUsage(turn.lastUsage);
      addPerplexityAgentSources(sources, sourcesIn(output));
      const text = responsesText(output);
      const calls = output.filter(({ type }) => type === 'function_call');
      // Pushed before the calls and also for a final text, so that a word added by `deliver`
      // follows the answer it refers to.
      if (text) input.push({ type: 'message', role: 'assistant', content: text });
      if (hands && calls.length > 0) {
        const { results } = await hands.runCalls(text, calls.map(slotOf));
        // Each call goes back without its `id` and `status`. Its `call_id` stays, because the
        // output below refers to it.
        input.push(
          ...calls.map(({ id: _id, status: _status, ...call }) => call),
          ...results.map(({ id, text }) => ({ type: 'function_call_output', call_id: id, output: text })),
        );
        continue;
      }
      if (sources.length > 0) turn.send({ type: 'sources', list: safeSources(sources, text) });
      const shown = hands
        ? hands.deliver('AGENT_FINAL', text, (word) =>
            input.push({ type: 'message', role: 'user', content: word }),
          )
        : deliverFinal(turn, text || t('main.prov.emptyAnswer'), { phase: 'AGENT_FINAL' });
      // Nothing was shown: the loop asks again, with the word that `deliver` may have added to the
      // input.
      if (shown === undefined) continue;
      if (cut) turn.send({ type: 'note', text: cut });
      return usageOf(turn);
    }
  } finally {
    // Runs on failure and abort as well, since a request or a call may throw in any round.
    hands?.close();
  }
}

type Item = Readonly<Record<string, unknown>>;

async function requestOutput(turn: ProviderTurn, input: readonly object[], tools: readonly object[]) {
  const { cfg, bill } = turn;
  const body = {
    model: cfg.agentModel,
    instructions: turn.messages[0]?.content,
    input,
    tools,
    stream: false,
  };
  const answer = recordOf(await readJsonCapped(await post(turn, textOf(cfg.agentApiUrl), body)));
  const output = listOf(answer.output).map(recordOf);
  const {
    used,
    output: written,
    cached,
  } = perplexityAgentUsage(answer.usage, turn.capabilities.contextWindow);
  // A new object for each round: the tool budget recognises a new measurement by its being another
  // record.
  turn.lastUsage = {
    prompt_tokens: used,
    completion_tokens: written,
    prompt_tokens_details: { cached_tokens: cached },
  };
  // This address names a model with its maker in front.
  turn.paidModel = textOf(cfg.agentModel).replace(/^.*\//, '');
  addRoundUsage(bill, turn.lastUsage);
  // Counts searches, not hits: two `search_results` items with ten results each add 2.
  bill.searches = (bill.searches ?? 0) + output.filter(({ type }) => type === 'search_results').length;
  // Comes after the billing, so the usage of an answer that reports a failure is still counted.
  throwIfFailed(turn, answer);
  // An incomplete answer without a stated reason is treated as cut off by length; with any other
  // status `reason` is false.
  const reason = answer.status === 'incomplete' && (recordOf(answer.incomplete_details).reason ?? 'length');
  return { output, cut: cutNote(cfg.name, reason) };
}

/**
 * The slot's id is the `call_id`, not the item's own `id`, so the results can be matched to their
 * calls. Missing arguments become an empty object that still parses.
 */
const slotOf = (call: Item): ToolCallSlot => ({
  id: textOf(call.call_id),
  name: textOf(call.name),
  args: textOf(call.arguments) || '{}',
  thoughtSignature: null,
});

/** The results of its searches come first: the answer's footnotes count them. */
const sourcesIn = (output: readonly Item[]): unknown[] => [
  ...output.flatMap(({ type, results }) => (type === 'search_results' ? listOf(results) : [])),
  ...outputParts(output).flatMap(({ annotations }) => listOf(annotations)),
];
