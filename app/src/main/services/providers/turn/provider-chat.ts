// One chat turn from its request to its `done`. Whichever road it takes and however that ends, it ends here, once.
import type { AnswerPhase } from '../../../../control-core/routes/answer-routes.ts';
import type { ProviderAsk } from '../../../../shared/channels/providers.ts';
import { codeOf, messageOf } from '../../../../shared/errors.ts';
import { providerAgent } from '../../../../shared/provider-agent.ts';
import type { ProviderUsage } from '../../../../shared/turn-events.ts';
import { t } from '../../../core/i18n.ts';
import { warmControlGraphSoon } from '../../control/control-graph-lease.ts';
import {
  type DeliveryOutcome,
  observeControlShadowProviderRoute,
} from '../../control/control-shadow-runtime.ts';
import { type ProviderRecord, providerOf } from '../contract.ts';
import { ollamaDownError } from '../ollama-service.ts';
import { isQuestionRefused } from '../provider-net.ts';
import type { PageEvent, ProviderPorts, SealedAsk } from '../provider-ports.ts';
import { providerSearchTurn, resolveSearchMode } from '../search/provider-search-turn.ts';
import { askIid, type StreamRegistry } from '../stream-registry.ts';
import { perplexityAgentTurn } from './agent-turn.ts';
import { createIdleWatch } from './idle-watch.ts';
import { prepareTurn, requireKey } from './prepare-turn.ts';
import {
  KeyFailure,
  type ProviderTurn,
  refuseTurn,
  STOP_MARK,
  STREAM_CHANNEL,
  senderOf,
  TurnFailure,
  usageOf,
} from './provider-turn.ts';
import { streamedChat } from './streamed-chat.ts';
import { buildSystem } from './system-text.ts';
import { providerToolTurn } from './tool-rounds.ts';

/** Long enough for a model that reasons without a sign of life, and for a local one that is still loading. */
const IDLE_MS = 240_000;
/** How Perplexity may answer at its chat address, whose end it has announced. */
const RETIRED_STATUSES = [403, 404, 410];

export async function runProviderChat(
  ports: ProviderPorts,
  streams: StreamRegistry,
  event: PageEvent,
  request: ProviderAsk,
): Promise<void> {
  const { id, providerId } = request;
  const page = event.sender;
  const cfg = providerOf(providerId);
  if (cfg?.shape !== 'openai-chat') return refuseTurn(page, id, t('main.prov.unknownProvider'));
  let key = '';
  const send = senderOf(page, id, () => key);
  const agent = providerAgent(providerId);
  const ask = ports.seal(agent, event, { ...request, opts: { ...request.opts } }, STREAM_CHANNEL);
  if (!ask) return;
  warmControlGraphSoon();

  // Before anything is awaited: a Stop pressed while Ollama lists its models must not be lost.
  const controller = new AbortController();
  streams.holdAbort(streams.gptAbort, id, controller, page, askIid(ask), agent);
  const idle = createIdleWatch(ports.idleMs ?? IDLE_MS, () => controller.abort());
  const road: Road = { phase: 'CHAT_STREAM' };
  let turn: ProviderTurn | undefined;
  let usage: ProviderUsage | undefined;
  let outcome: DeliveryOutcome = 'DELIVERED';
  try {
    key = requireKey(providerId, cfg);
    turn = await prepareTurn(ports, ask, { cfg, key, page, signal: controller.signal, idle, send });
    usage = await takeRoad(ports, ask, turn, road);
  } catch (error) {
    // What was paid before the end is still counted.
    usage = turn && usageOf(turn);
    outcome = controller.signal.aborted && !idle.hasFired() ? 'STOPPED' : 'ERROR';
    const refused = error instanceof TurnFailure && isQuestionRefused(error.status, error.body);
    if (outcome === 'ERROR')
      send({
        type: 'error',
        text: failureText(cfg, error, idle.hasFired()),
        ...(usage && { usage }),
        ...(refused && { refused }),
        ...(error instanceof KeyFailure && { connect: true }),
      });
  }
  idle.end();
  streams.releaseAbort(streams.gptAbort, id, controller);
  // A turn of rounds has shown no text that the mark could follow: its window draws one itself.
  const interrupted = outcome === 'STOPPED' && (road.phase === 'TOOL_FINAL' || road.phase === 'AGENT_FINAL');
  if (outcome === 'STOPPED' && ports.isQuitting()) {
    // The page hears of no end, as in a crash: else it would send what waits, and the work would count as over.
    if (usage) send({ type: 'billing', usage });
  } else {
    if (outcome === 'STOPPED' && !interrupted) send({ type: 'answer', text: STOP_MARK });
    send({ type: 'done', ...(usage && { usage }), ...(interrupted && { interrupted }) });
  }
  if (turn) observeControlShadowProviderRoute(providerId, road.phase, turn.loopbackDefault, outcome);
}

/** Which road the turn is on now: a refused request may send it down another. */
interface Road {
  phase: AnswerPhase;
}

async function takeRoad(ports: ProviderPorts, ask: SealedAsk, turn: ProviderTurn, road: Road) {
  const { cfg, mode, messages } = turn;
  const take = (phase: AnswerPhase, run: () => Promise<ProviderUsage | undefined>) => {
    road.phase = phase;
    return run();
  };
  const stream = () => take('CHAT_STREAM', () => streamedChat(turn));
  const asAgent = () => take('AGENT_FINAL', () => perplexityAgentTurn(ports, turn));
  const forgetFiles = () => {
    messages[0] = { role: 'system', content: buildSystem(ports, turn, ask.opts, 'none') };
  };
  const hasTools = mode === 'read' || mode === 'write';

  const searchMode = resolveSearchMode(cfg, ask.opts.webSearch);
  if (searchMode) {
    // A search request carries no function tools, so the model must not be told of any.
    if (hasTools) forgetFiles();
    return take('SEARCH_FINAL', () => providerSearchTurn(turn, searchMode));
  }
  if (hasTools && cfg.tools === 'agent') return asAgent();
  try {
    return await (hasTools ? take('TOOL_FINAL', () => providerToolTurn(ports, turn)) : stream());
  } catch (error) {
    if (!(error instanceof TurnFailure)) throw error;
    if (cfg.tools === 'agent' && RETIRED_STATUSES.includes(error.status)) return asAgent();
    if (!hasTools || cfg.tools !== 'dynamic' || !/does not support tools/i.test(error.body)) throw error;
    turn.send({ type: 'note', text: t('main.prov.noToolsNote', { model: turn.model }) });
    forgetFiles();
    return stream();
  }
}

function failureText({ name, local }: ProviderRecord, error: unknown, wasSilent: boolean): string {
  if (wasSilent) return t('main.prov.idleTimeout', { name });
  const detail = messageOf(error);
  if (error instanceof TurnFailure || codeOf(error) === 'BODY_TOO_BIG') return detail;
  // The platform's words for a connection that could not be made, and for one that broke. In a network that wants a login
  // first, its page answers in place of the service.
  if (detail === 'fetch failed' || error instanceof SyntaxError)
    return local ? ollamaDownError() : t('main.prov.unreachable', { name });
  if (detail === 'terminated') return local ? ollamaDownError() : t('main.prov.streamBroken', { name });
  return t('main.prov.failed', { name, detail: detail || t('main.prov.noReason') });
}
