/*
 * Checks the finished route catalogue through its exported lookups, so the tables of answers,
 * proposals and services are tested together as they were merged when the module loaded. The first
 * test fixes the count and shape of the routes, and the tables after it trace single lookups to an
 * exact id and a few telling fields. The rest covers refusals: unknown names, a missing address
 * flag and identities that are unfrozen, too wide or different from their route. The routes are
 * shared frozen objects, so several checks compare by reference with `toBe`.
 */
import { expect, test } from 'vitest';
import { AGENTS_WITH_HANDS, STEP_AGENTS } from './proposal-routes.ts';
import {
  assertRouteIdentity,
  getRouteBinding,
  listRouteBindings,
  routeForCodexAgent,
  routeForFalMode,
  routeForProviderPhase,
  routeForTerminalAgent,
} from './route-catalog.ts';

/**
 * Matches only the listed properties, so a test can leave out the message and the other details.
 * Details are expected directly on the error, as with `field` in the last test.
 */
const refusal = (code: string, details = {}) =>
  expect.objectContaining({ name: 'AdmissionError', code, ...details });

test('53 frozen routes of one shape; only media routes lack a text, and one lacks a hook', () => {
  const routes = listRouteBindings();
  // 3 terminal answers, 19 provider answers, 24 proposals and 7 service routes make 53. A new
  // engine or phase changes this number.
  expect(new Set(routes.map((route) => route.routeBindingId)).size).toBe(53);
  for (const route of routes) {
    expect(Object.isFrozen(route) && getRouteBinding(route.routeBindingId) === route).toBe(true);
    // The 24 keys are those that `buildRoute` lists by name, so a field added there must be
    // counted here.
    expect(Object.keys(route)).toHaveLength(24);
    // Comparing two booleans checks both directions: a route without text must be a media route,
    // and a media route must have no text.
    expect(route.contentKind === null).toBe(route.completeTextPolicy === 'NOT_APPLICABLE_MEDIA');
    expect(route.contentKind === null).toBe(route.actionType === 'UNKNOWN_ACTION');
  }
  // This is the route for spoken playback, which overrides the outcome of the other media routes.
  expect(routes.filter((route) => route.observerOutcome === 'NO_EXISTING_POST_DISPATCH_HOOK')).toHaveLength(
    1,
  );
});

// The flag matters only for ollama. The gemini row passes true and the perplexity row null to show
// that a needless flag is ignored rather than refused.
test.each([
  ['ollama', 'CHAT_STREAM', true, 'OLLAMA-DEFAULT-CHAT-STREAM', { transportBoundary: 'LOCAL_ONLY' }],
  ['ollama', 'TOOL_FINAL', false, 'OLLAMA-CUSTOM-TOOL-FINAL', { transportBoundary: 'UNKNOWN' }],
  ['deepseek', 'TOOL_FINAL', undefined, 'DEEPSEEK-TOOL-FINAL', { targetRef: 'TARGET-APPLICATION-RESPONSE' }],
  ['gemini', 'SEARCH_FINAL', true, 'GEMINI-GOOGLE-SEARCH-FINAL', { transportBoundary: 'CROSSES_EXTERNAL' }],
  ['perplexity', 'AGENT_FINAL', null, 'PERPLEXITY-AGENT-FINAL', { actionType: 'ANSWER_USER' }],
  [
    'openai',
    'STEP_REQUEST',
    undefined,
    'GPT-API-STEP-PROPOSAL',
    { adapterRef: 'ADAPTER-PROVIDER-TOOL-STEP-V1' },
  ],
  ['openai', 'EDIT_PROPOSAL', undefined, 'GPT-API-EDIT-PROPOSAL', { actionType: 'MODIFY', engineId: 'gpt' }],
  ['gpt', 'CREATE_PROPOSAL', undefined, 'GPT-SUBSCRIPTION-CREATE-PROPOSAL', { actionType: 'CREATE' }],
  [
    'claude',
    'STEP_REQUEST',
    undefined,
    'CLAUDE-CLI-STEP-PROPOSAL',
    { adapterRef: 'ADAPTER-CLAUDE-TERMINAL-V1' },
  ],
])('%s in %s (address flag %s) takes %s', (provider, phase, flag, name, fields) => {
  expect(routeForProviderPhase(provider, phase, flag)).toMatchObject({
    routeBindingId: `ROUTE-BINDING-${name}-V1`,
    ...fields,
  });
});

test('every engine with hands also passes the step door', () => {
  // `toEqual` checks the order too: terminal engines first, then keyed ones. The other list has
  // the opposite order, so the next check sorts both.
  expect(STEP_AGENTS).toEqual(['claude', 'codex', 'gpt', 'openai', 'deepseek', 'gemini', 'grok', 'varnolt']);
  expect(AGENTS_WITH_HANDS.toSorted()).toEqual(STEP_AGENTS.toSorted());
});

// Codex and gpt share transport and adapter and differ only in the engine id. The transport hash
// is therefore equal, while the producer's name keeps their producer hashes apart.
test('one adapter in front of two engines gives two bindings', () => {
  const [codex, gpt] = [routeForCodexAgent('codex'), routeForCodexAgent('gpt')];
  expect(gpt.producerBindingRef).toBe('BINDING-PRODUCER-ENGINE-GPT-VIA-CODEX-TERMINAL-V1');
  expect(gpt.transportHash).toBe(codex.transportHash);
  expect(gpt.producerHash).not.toBe(codex.producerHash);
});

// Lookups are wrapped in functions so that they throw inside `expect`. Ollama without a flag fails
// because undefined equals neither true nor false. 'toString' and 'constructor' exist on every
// plain object, so they show that inherited names find no route.
test.each([
  ['UNKNOWN_PROVIDER_PHASE', () => routeForProviderPhase('ollama', 'CHAT_STREAM')],
  ['UNKNOWN_PROVIDER_PHASE', () => routeForProviderPhase('ollama', 'STEP_REQUEST', true)],
  ['UNKNOWN_PROVIDER_PHASE', () => routeForProviderPhase('deepseek', 'SEARCH_FINAL')],
  ['UNKNOWN_PROVIDER_PHASE', () => routeForProviderPhase('toString', 'CHAT_STREAM')],
  ['UNKNOWN_CODEX_AGENT', () => routeForCodexAgent('claude')],
  ['UNKNOWN_TERMINAL_AGENT', () => routeForTerminalAgent('openai')],
  ['UNKNOWN_FAL_MODE', () => routeForFalMode('audio')],
  ['UNKNOWN', () => getRouteBinding('constructor')],
])('what is unknown never gets a neighbouring route: %s (%#)', (code, lookUp) => {
  expect(lookUp).toThrow(refusal(`ROUTE_BINDING_${code}`));
});

test('an identity must be frozen, exact and equal to its route', () => {
  const route = routeForTerminalAgent('claude');
  const { routeBindingId, producerKind, engineId, transportRef, adapterRef, operationRef } = route;
  const identity = { routeBindingId, producerKind, engineId, transportRef, adapterRef, operationRef };
  // Each call spreads the identity into a new frozen object, so the original stays unfrozen for
  // the check that refuses it.
  const asking = (more: object) => () => assertRouteIdentity(Object.freeze({ ...identity, ...more }));
  expect(asking({})()).toBe(route);
  expect(() => assertRouteIdentity(identity)).toThrow(refusal('ROUTE_BINDING_IDENTITY_INVALID'));
  expect(asking({ seventh: 1 })).toThrow(refusal('ROUTE_BINDING_IDENTITY_INVALID'));
  expect(asking({ adapterRef: 'ADAPTER-X' })).toThrow(
    refusal('ROUTE_BINDING_MISMATCH', { field: 'adapterRef' }),
  );
});
