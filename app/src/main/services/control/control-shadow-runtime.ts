// After a road has ended, its hook tells this bridge the route and how it ended. The bridge only looks: each
// door returns at once, and nothing that goes wrong later reaches the caller. It keeps words and counts in
// memory, never a payload.
import { observeShadowRouteDispatch } from '../../../control-core/graph/shadow-observer.ts';
import { leasedRuleRefs, type SnapshotLease } from '../../../control-core/graph/snapshot-loader.ts';
import { monotonicNs } from '../../../control-core/records/monotonic-clock.ts';
import {
  getRouteBinding,
  routeForCodexAgent,
  routeForFalMode,
  routeForProviderPhase,
} from '../../../control-core/routes/route-catalog.ts';
import {
  currentLease,
  dropLease,
  errorCode,
  readControlGraphLeaseSummary,
  resetControlGraphLease,
  STALE_LEASE_CODES,
} from './control-graph-lease.ts';

const RECORD_LIMIT = 500;
const CORE_FAILURE_KIND = 'SHADOW_OBSERVATION_FAILURE';
const BRIDGE_FAILURE_KIND = 'SHADOW_BRIDGE_FAILURE';

/** Every end of a road is reported, so that the records aren't biased towards deliveries. */
const DELIVERY_OUTCOMES = Object.freeze(['DELIVERED', 'ERROR', 'STOPPED'] as const);
export type DeliveryOutcome = (typeof DELIVERY_OUTCOMES)[number];

/** What one observation found. */
interface Finding {
  readonly kind: string;
  readonly observationStatus?: string;
  readonly errorCode?: string;
  readonly diagnosticRef?: string;
  readonly leaseRevision?: number;
  readonly ruleRefs?: readonly string[] | null;
}

const recordOf = (routeBindingId: string | null, deliveryOutcome: DeliveryOutcome | null, finding: Finding) =>
  Object.freeze({
    routeBindingId,
    kind: finding.kind,
    observationStatus: finding.observationStatus ?? 'UNKNOWN',
    errorCode: finding.errorCode ?? null,
    diagnosticRef: finding.diagnosticRef ?? null,
    leaseRevision: finding.leaseRevision ?? null,
    deliveryOutcome,
    ruleRefs: finding.ruleRefs ?? null,
    recordedMonotonicNs: String(monotonicNs()),
  });
type BridgeRecord = ReturnType<typeof recordOf>;

/** The records roll over; the counters count every record since the start. */
function createLedger() {
  const records: BridgeRecord[] = [];
  const counts = {
    kind: new Map<string, number>(),
    route: new Map<string, number>(),
    outcome: new Map<string, number>(),
  };
  let droppedRecords = 0;
  const count = (counter: Map<string, number>, key: string) => counter.set(key, (counter.get(key) ?? 0) + 1);
  const copy = (counter: Map<string, number>) => Object.freeze(Object.fromEntries(counter));
  return {
    remember(record: BridgeRecord): void {
      if (records.push(record) > RECORD_LIMIT) {
        records.shift();
        droppedRecords++;
      }
      count(counts.kind, record.kind);
      count(counts.route, record.routeBindingId || 'ROUTE-UNRESOLVED');
      count(counts.outcome, record.deliveryOutcome ?? 'OUTCOME-UNRESOLVED');
    },
    read: () => ({
      recordLimit: RECORD_LIMIT,
      recordCount: records.length,
      droppedRecords,
      kindCounts: copy(counts.kind),
      routeCounts: copy(counts.route),
      outcomeCounts: copy(counts.outcome),
      records: Object.freeze([...records]),
    }),
  };
}

const BRIDGE = { ledger: createLedger() };

function rulesBehind(lease: SnapshotLease, routeBindingId: string): readonly string[] | null {
  try {
    return leasedRuleRefs(lease, getRouteBinding(routeBindingId));
  } catch {
    return null;
  }
}

/** A spent lease costs one drop and one more attempt, never a loop. */
function attemptObservation(routeBindingId: string, mayRecover: boolean): Finding {
  const lease = currentLease();
  const seen = observeShadowRouteDispatch(lease, routeBindingId);
  if (seen.kind === CORE_FAILURE_KIND && mayRecover && STALE_LEASE_CODES.includes(seen.errorCode)) {
    dropLease();
    return attemptObservation(routeBindingId, false);
  }
  const leaseRevision = seen.kind === CORE_FAILURE_KIND ? {} : { leaseRevision: seen.diagnosticRevision };
  return { ...seen, ...leaseRevision, ruleRefs: rulesBehind(lease, routeBindingId) };
}

function runObservation(resolveRoute: () => string, given: DeliveryOutcome): void {
  const outcome = DELIVERY_OUTCOMES.includes(given) ? given : null;
  let route: string | null = null;
  let finding: Finding;
  try {
    route = resolveRoute();
    finding = outcome
      ? attemptObservation(route, true)
      : { kind: BRIDGE_FAILURE_KIND, errorCode: 'DELIVERY_OUTCOME_UNKNOWN' };
  } catch (cause) {
    finding = { kind: BRIDGE_FAILURE_KIND, errorCode: errorCode(cause) };
  }
  BRIDGE.ledger.remember(recordOf(typeof route === 'string' ? route : null, outcome, finding));
}

/** On a later turn of the event loop, so that the shared lease is never dropped inside another caller's step. */
function observeLater(resolveRoute: () => string, outcome: DeliveryOutcome): void {
  setImmediate(runObservation, resolveRoute, outcome);
}

export const observeControlShadowRoute = (routeBindingId: string, outcome: DeliveryOutcome): void =>
  observeLater(() => routeBindingId, outcome);

export const observeControlShadowCodexRoute = (agent: string, outcome: DeliveryOutcome): void =>
  observeLater(() => routeForCodexAgent(agent).routeBindingId, outcome);

export const observeControlShadowFalRoute = (mode: string, outcome: DeliveryOutcome): void =>
  observeLater(() => routeForFalMode(mode).routeBindingId, outcome);

/** `isLoopbackDefault` matters for the local model server only. */
export const observeControlShadowProviderRoute = (
  providerId: string,
  phase: string,
  isLoopbackDefault: boolean | null | undefined,
  outcome: DeliveryOutcome,
): void =>
  observeLater(() => routeForProviderPhase(providerId, phase, isLoopbackDefault).routeBindingId, outcome);

// Only tests ask for the last two: no channel, window or file shows the records.
export const readControlShadowSummary = () =>
  Object.freeze({
    kind: 'CONTROL_SHADOW_RUNTIME_SUMMARY',
    ...readControlGraphLeaseSummary(),
    ...BRIDGE.ledger.read(),
    commitDisposition: 'COMMIT_DENIED',
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  });

export function resetControlShadowRuntime(): void {
  resetControlGraphLease();
  BRIDGE.ledger = createLedger();
}
