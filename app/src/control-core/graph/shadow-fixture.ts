// Admits the shipped rules as the workspace does and runs every route once through the shadow pipeline.
import { deepFreezeExactJson } from '../records/inert-record.ts';
import { listRouteBindings, type RouteBinding } from '../routes/route-catalog.ts';
import { observeShadowRouteDispatch } from './shadow-observer.ts';
import { admitShippedFiles } from './shipped-files.ts';
import {
  acquireShadowLease,
  publishShadowGraph,
  releaseShadowLease,
  type SnapshotLease,
} from './snapshot-loader.ts';

/** A lock on the route catalog: a route that is added or lost must be counted here too. */
const EXPECTED = { routes: 53, engines: 9, withoutHook: 1 };

/**
 * Goes through all routes before throwing, so that one error names every failing route with its
 * code. On success there is one diagnostic per route, in route order.
 */
function observeAll(lease: SnapshotLease, routes: readonly RouteBinding[]) {
  const failed: string[] = [];
  const diagnostics = routes.flatMap(({ routeBindingId }) => {
    const seen = observeShadowRouteDispatch(lease, routeBindingId);
    if (seen.kind === 'SHADOW_OBSERVER_DIAGNOSTIC') return [seen];
    failed.push(`${routeBindingId} (${seen.kind}/${seen.errorCode})`);
    return [];
  });
  if (failed.length > 0) throw new Error(`SHADOW fixture observation failed on: ${failed.join(', ')}`);
  return diagnostics;
}

function summarize(lease: SnapshotLease, routes: readonly RouteBinding[]) {
  const diagnostics = observeAll(lease, routes);
  // A null engine id becomes an empty array, which `flatMap` drops, so routes without an engine do
  // not count as one. Sorting keeps the summary independent of catalog order.
  const engineIds = [...new Set(routes.flatMap(({ engineId }) => engineId || []))].sort();
  const withStatus = (status: string) =>
    diagnostics.filter((seen) => seen.observationStatus === status).length;
  // With 53 routes and one without a hook, 52 must be OBSERVED and 1 UNKNOWN. These add up to the
  // total, which leaves no room for another status.
  const holds =
    routes.length === EXPECTED.routes &&
    engineIds.length === EXPECTED.engines &&
    withStatus('OBSERVED') === EXPECTED.routes - EXPECTED.withoutHook &&
    withStatus('UNKNOWN') === EXPECTED.withoutHook &&
    diagnostics.every(
      (seen) =>
        seen.commitDisposition === 'COMMIT_DENIED' &&
        seen.authorityPolicy === 'NO_ACTION_AUTHORITY' &&
        seen.reportPolicy === 'NOT_AN_EVALUATION_REPORT',
    );
  if (!holds) throw new Error('SHADOW fixture route or no-authority invariant failed.');
  const textActionRouteCount = routes.filter(({ actionType }) => actionType === 'ANSWER_USER').length;
  const withoutHook = routes.find(
    ({ observerOutcome }) => observerOutcome === 'NO_EXISTING_POST_DISPATCH_HOOK',
  );
  // The media count is whatever remains after the `ANSWER_USER` routes, so a mutation route would
  // be counted there as well.
  return deepFreezeExactJson({
    schemaVersion: '1',
    kind: 'CONTROL_SHADOW_FIXTURE_SUMMARY',
    lifecycle: 'STAGING',
    publicationEpoch: lease.publicationEpoch,
    routeCount: routes.length,
    engineCount: engineIds.length,
    engineIds,
    textActionRouteCount,
    mediaBoundaryRouteCount: routes.length - textActionRouteCount,
    observedRouteCount: withStatus('OBSERVED'),
    unknownRouteCount: withStatus('UNKNOWN'),
    diagnosticKindCounts: { SHADOW_OBSERVER_DIAGNOSTIC: diagnostics.length },
    unknownRouteBindingId: withoutHook?.routeBindingId ?? null,
    commitDisposition: 'COMMIT_DENIED',
    authorityPolicy: 'NO_ACTION_AUTHORITY',
    enforcementPolicy: 'NOT_G11_ENFORCEMENT',
  });
}

export function runFixture(routes = listRouteBindings()) {
  // Acquired outside the `try`, because a failed admission or publication leaves no lease to
  // release. Passing a shorter route list still acquires one, but then fails the fixed counts.
  const lease = acquireShadowLease(publishShadowGraph(...admitShippedFiles()));
  try {
    return summarize(lease, routes);
  } finally {
    // Runs after the summary has been built, since the observations need an active lease.
    // Releasing needs one too, so a run that outlasts the lease term is refused here.
    releaseShadowLease(lease);
  }
}
