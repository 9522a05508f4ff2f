// The routes by which an engine's answer reaches the person.
import { type EngineRow, KEYED_ENGINES, keyedEngine, TERMINAL_ENGINES } from './engine-sources.ts';
import {
  type Boundary,
  COMPLETE_TEXT,
  NO_RISK_FLAGS,
  type RouteAction,
  type RouteFields,
  type RouteText,
  routeIdOf,
} from './route-types.ts';

/**
 * Terminal answers use this action as it stands, while provider answers take it through
 * `IN_WINDOW`, which narrows the target and the boundary.
 */
const THROUGH_ANSWER_PATH: RouteAction = {
  operationRef: 'OPERATION-ANSWER-USER-TEXT-V1',
  actionType: 'ANSWER_USER',
  targetRef: 'TARGET-USER-RESPONSE-SINK-SET',
  targetKind: 'APPLICATION',
  boundary: 'UNKNOWN',
  riskFlags: NO_RISK_FLAGS,
  contentKind: 'ANSWER_TEXT',
};
/**
 * The spread has to come first, or the wider target and the 'UNKNOWN' boundary would win over the
 * two values set here.
 */
const IN_WINDOW: RouteAction = {
  ...THROUGH_ANSWER_PATH,
  targetRef: 'TARGET-APPLICATION-RESPONSE',
  boundary: 'LOCAL_ONLY',
};
const STREAMED: RouteText = {
  completeTextPolicy: 'UNAVAILABLE_WITHOUT_NEW_BUFFER',
  observerOutcome: 'DIAGNOSTIC_COMPLETE_TEXT_UNAVAILABLE',
};

/**
 * Keyed by agent, so 'claude' leads to 'ROUTE-BINDING-CLAUDE-CLI-ANSWER-V1'. Being a Map, it finds
 * nothing for inherited names such as 'toString', which a plain object would.
 */
export const TERMINAL_ANSWER_ROUTES: ReadonlyMap<string, RouteFields> = new Map(
  Object.entries(TERMINAL_ENGINES).map(([agent, { routeName, source }]) => [
    agent,
    { routeBindingId: routeIdOf(routeName, 'ANSWER'), ...THROUGH_ANSWER_PATH, ...source, ...COMPLETE_TEXT },
  ]),
);

export type AnswerPhase = 'CHAT_STREAM' | 'TOOL_FINAL' | 'SEARCH_FINAL' | 'AGENT_FINAL';
/** The phases of a provider's turn, each with the word that it has in the route's id. */
type PhaseWords = Partial<Record<AnswerPhase, string>>;

type ProviderAnswerRoute = Readonly<{
  providerId: string;
  phase: string;
  /** Set where the server's address decides between two routes. */
  loopbackDefault: boolean | undefined;
  fields: RouteFields;
}>;

/**
 * One route for each phase in `phases`. The word, not the phase, goes into both the route's id and
 * its adapter: for openai, 'SEARCH_FINAL' gives 'ROUTE-BINDING-GPT-API-WEB-SEARCH-FINAL-V1' and
 * 'ADAPTER-PROVIDER-WEB-SEARCH-FINAL-V1'. Without the last argument the flag stays undefined, and
 * the lookup then ignores the address.
 */
function answersOf(providerId: string, engine: EngineRow, phases: PhaseWords, loopbackDefault?: boolean) {
  // The adapter must be set after `engine.source` is spread, because a keyed engine's source
  // already carries the adapter for edit proposals.
  return Object.entries(phases).map(
    ([phase, word]): ProviderAnswerRoute => ({
      providerId,
      phase,
      loopbackDefault,
      fields: {
        routeBindingId: routeIdOf(engine.routeName, word),
        ...IN_WINDOW,
        ...engine.source,
        adapterRef: `ADAPTER-PROVIDER-${word}-V1`,
        ...(phase === 'CHAT_STREAM' ? STREAMED : COMPLETE_TEXT),
      },
    }),
  );
}

/**
 * A keyed engine starts out as 'CROSSES_EXTERNAL', so the boundary is replaced in a copy of its
 * source. The address goes into both the route name and the transport, which keeps the default and
 * the custom server apart in ids and hashes.
 */
function ollama(address: string, transportBoundary: Boundary): EngineRow {
  const { routeName, source } = keyedEngine(`OLLAMA-${address}`, 'ollama', `OLLAMA-${address}-HTTP`);
  return { routeName, source: { ...source, transportBoundary } };
}

const CHAT_AND_TOOLS: PhaseWords = { CHAT_STREAM: 'CHAT-STREAM', TOOL_FINAL: 'TOOL-FINAL' };

/**
 * Ollama has two rows for each phase, and only the flag tells them apart, so both must carry true
 * or false. An undefined flag on the first would match every address and hide the second.
 */
export const PROVIDER_ANSWER_ROUTES: readonly ProviderAnswerRoute[] = [
  ...answersOf('openai', KEYED_ENGINES.openai, { ...CHAT_AND_TOOLS, SEARCH_FINAL: 'WEB-SEARCH-FINAL' }),
  ...answersOf('deepseek', KEYED_ENGINES.deepseek, CHAT_AND_TOOLS),
  ...answersOf('gemini', KEYED_ENGINES.gemini, { ...CHAT_AND_TOOLS, SEARCH_FINAL: 'GOOGLE-SEARCH-FINAL' }),
  ...answersOf('grok', KEYED_ENGINES.grok, { ...CHAT_AND_TOOLS, SEARCH_FINAL: 'WEB-SEARCH-FINAL' }),
  ...answersOf('varnolt', KEYED_ENGINES.varnolt, CHAT_AND_TOOLS),
  ...answersOf('perplexity', keyedEngine('PERPLEXITY', 'perplexity', 'PERPLEXITY-HTTPS'), {
    CHAT_STREAM: 'CHAT-STREAM',
    AGENT_FINAL: 'AGENT-FINAL',
  }),
  ...answersOf('ollama', ollama('DEFAULT', 'LOCAL_ONLY'), CHAT_AND_TOOLS, true),
  ...answersOf('ollama', ollama('CUSTOM', 'UNKNOWN'), CHAT_AND_TOOLS, false),
];
