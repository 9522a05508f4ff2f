// The routes of the two action doors: a proposed change of a project file, and a step before it runs.
import { type EngineRow, KEYED_ENGINES, PROVIDER_EDIT_ADAPTER, TERMINAL_ENGINES } from './engine-sources.ts';
import {
  COMPLETE_TEXT,
  NO_RISK_FLAGS,
  type RouteAction,
  type RouteFields,
  routeIdOf,
} from './route-types.ts';

const FILE_CHANGE = {
  targetRef: 'TARGET-ENABLED-PROJECT-FILE',
  targetKind: 'FILE',
  boundary: 'LOCAL_ONLY',
  contentKind: 'PROPOSAL_TEXT',
  riskFlags: NO_RISK_FLAGS,
} as const;

/**
 * `satisfies` checks each entry against `RouteAction` but keeps the three literal keys, from which
 * `ProposalKind` is made.
 */
const ACTIONS = {
  EDIT: { operationRef: 'OPERATION-PROPOSE-FILE-EDIT-V1', actionType: 'MODIFY', ...FILE_CHANGE },
  CREATE: { operationRef: 'OPERATION-PROPOSE-FILE-CREATE-V1', actionType: 'CREATE', ...FILE_CHANGE },
  STEP: {
    operationRef: 'OPERATION-REQUEST-AGENT-STEP-V1',
    actionType: 'EXECUTE',
    targetRef: 'TARGET-AGENT-SHELL',
    targetKind: 'SHELL',
    // What a command reaches for is exactly what its line doesn't show.
    boundary: 'UNKNOWN',
    contentKind: 'COMMAND_TEXT',
    riskFlags: NO_RISK_FLAGS,
  },
} as const satisfies Record<string, RouteAction>;
type ProposalKind = keyof typeof ACTIONS;

/**
 * Both tables hold the same eight engines, and only the key order differs; that order shows in the
 * exported lists. The keys don't overlap, so neither spread overwrites the other: 'openai' is the
 * keyed engine and 'gpt' the terminal one, although both have the engine id 'gpt'.
 */
const WITH_HANDS = { ...KEYED_ENGINES, ...TERMINAL_ENGINES };
const TAKING_STEPS = { ...TERMINAL_ENGINES, ...KEYED_ENGINES };

export const AGENTS_WITH_HANDS: readonly string[] = Object.freeze(Object.keys(WITH_HANDS));
/** The engines whose steps pass the step door. A provider outside this list reads unjudged. */
export const STEP_AGENTS: readonly string[] = Object.freeze(Object.keys(TAKING_STEPS));

const idOf = (engine: EngineRow, kind: ProposalKind) => routeIdOf(engine.routeName, `${kind}-PROPOSAL`);

function fieldsOf(engine: EngineRow, kind: ProposalKind): RouteFields {
  // The adapter is what marks a keyed engine here, since terminal engines replace it with their
  // own. A step of openai therefore gets 'ADAPTER-PROVIDER-TOOL-STEP-V1', while a step of claude
  // keeps 'ADAPTER-CLAUDE-TERMINAL-V1'. A keyed engine with another adapter would silently miss
  // the switch.
  const readsWithOurTools = kind === 'STEP' && engine.source.adapterRef === PROVIDER_EDIT_ADAPTER;
  // Spreading false adds nothing, so the source's adapter stays. The conditional spread must
  // follow `engine.source` to win over it.
  return Object.freeze({
    ...ACTIONS[kind],
    routeBindingId: idOf(engine, kind),
    ...engine.source,
    ...(readsWithOurTools && { adapterRef: 'ADAPTER-PROVIDER-TOOL-STEP-V1' }),
    ...COMPLETE_TEXT,
  });
}

/**
 * Eight engines give 16 routes for edits and creations and 8 for steps, 24 in all.
 */
export const PROPOSAL_ROUTE_FIELDS: readonly RouteFields[] = Object.freeze([
  ...Object.values(WITH_HANDS).flatMap((engine) => [fieldsOf(engine, 'EDIT'), fieldsOf(engine, 'CREATE')]),
  ...Object.values(TAKING_STEPS).map((engine) => fieldsOf(engine, 'STEP')),
]);

type ProposalPhase = 'EDIT_PROPOSAL' | 'CREATE_PROPOSAL' | 'STEP_REQUEST';

/**
 * The ids come from the same `idOf` as the route fields, so each one has a route in the catalogue.
 * 'STEP_REQUEST' also relies on both engine tables holding the same engines: one that is only in
 * `WITH_HANDS` would get a step id that the catalogue refuses.
 */
export const PROPOSAL_PROVIDER_PHASES: Readonly<Record<string, Readonly<Record<ProposalPhase, string>>>> =
  Object.freeze(
    Object.fromEntries(
      Object.entries(WITH_HANDS).map(([providerId, engine]) => [
        providerId,
        Object.freeze({
          EDIT_PROPOSAL: idOf(engine, 'EDIT'),
          CREATE_PROPOSAL: idOf(engine, 'CREATE'),
          STEP_REQUEST: idOf(engine, 'STEP'),
        }),
      ]),
    ),
  );
