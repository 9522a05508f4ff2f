import { afterEach, describe, expect, test, vi } from 'vitest';
import { hashObserverDiagnostic } from '../records/control-hash-recipes.ts';
import { getRouteBinding, listRouteBindings } from '../routes/route-catalog.ts';
import { publishAgain, testLease } from '../testing/lease.ts';
import { refusedCode } from '../testing/refusal.ts';
import { runFixture } from './shadow-fixture.ts';
import { observeShadowRouteDispatch } from './shadow-observer.ts';
import { consumeShadowPipelineRun, runShadowRoute } from './shadow-runner.ts';
import { admitShippedFiles } from './shipped-files.ts';
import {
  acquireShadowLease,
  bindG11EvidenceSnapshot,
  getG11SchemaCapability,
  leasedEvidenceLinks,
  publishShadowGraph,
  releaseShadowLease,
  type SnapshotLease,
  supplyShadowEvidence,
} from './snapshot-loader.ts';

const ROUTE = 'ROUTE-BINDING-CLAUDE-CLI-ANSWER-V1';
const use = (lease: SnapshotLease) => () => leasedEvidenceLinks(lease);

afterEach(() => vi.restoreAllMocks());

describe('a lease', () => {
  test('outlives a newer publication, which makes the older token stale; a failed one changes nothing', () => {
    const token = publishAgain();
    const old = acquireShadowLease(token);
    const [foundation, source, extensions] = admitShippedFiles();
    expect(() => publishShadowGraph(foundation, source, extensions, [])).toThrow();
    acquireShadowLease(token);
    const newer = acquireShadowLease(publishAgain());
    expect([newer.publicationEpoch, newer.snapshotLeaseRevision]).toEqual([
      old.publicationEpoch + 1,
      old.snapshotLeaseRevision + 2,
    ]);
    expect(use(old)()).toHaveLength(28);
    expect(refusedCode(() => acquireShadowLease(token))).toBe('SNAPSHOT_GRAPH_TOKEN_STALE');
    expect(refusedCode(() => acquireShadowLease({ ...token }))).toBe('SNAPSHOT_GRAPH_TOKEN_INVALID');
    expect(refusedCode(use({ ...old }))).toBe('SNAPSHOT_LEASE_INVALID');
  });

  test('is active at its deadline and expired for good a nanosecond later', () => {
    const lease = testLease();
    const deadline = BigInt(lease.issuedMonotonicNs) + 300_000_000_000n;
    const clock = vi.spyOn(process.hrtime, 'bigint').mockReturnValue(deadline);
    use(lease)();
    clock.mockReturnValue(deadline + 1n);
    expect(refusedCode(use(lease))).toBe('SNAPSHOT_LEASE_EXPIRED');
    clock.mockRestore();
    expect(refusedCode(() => releaseShadowLease(lease))).toBe('SNAPSHOT_LEASE_EXPIRED');
  });

  test('takes its judging context with it when it is released', () => {
    const lease = testLease();
    const context = bindG11EvidenceSnapshot(lease, supplyShadowEvidence(lease, 'ACTION-ONE', 1, []));
    expect(getG11SchemaCapability(context).schemaCount).toBe(29);
    releaseShadowLease(lease);
    expect(refusedCode(use(lease))).toBe('SNAPSHOT_LEASE_RELEASED');
    expect(refusedCode(() => getG11SchemaCapability(context))).toBe('G11_CONTEXT_LEASE_INVALID');
  });
});

describe('the shadow', () => {
  test('seals a diagnostic of a route under its lease', () => {
    const lease = testLease();
    const seen = observeShadowRouteDispatch(lease, ROUTE);
    expect(seen).toMatchObject({
      observationStatus: 'OBSERVED',
      snapshotLeaseRef: lease.snapshotLeaseRef,
      subject: { pipelineRunRef: `SHADOW-PIPELINE-${ROUTE}` },
      diagnosticHash: hashObserverDiagnostic(seen),
    });
  });

  test('answers every refusal with a record, and tests the lease first', () => {
    const lease = testLease();
    const { routeBindingId, producerKind, transportRef, adapterRef, operationRef } = getRouteBinding(ROUTE);
    const otherEngine = Object.freeze({
      routeBindingId,
      producerKind,
      engineId: 'codex',
      transportRef,
      adapterRef,
      operationRef,
    });
    const failure = (errorCode: string) => ({
      kind: 'SHADOW_OBSERVATION_FAILURE',
      commitDisposition: 'COMMIT_DENIED',
      errorCode,
    });
    expect(observeShadowRouteDispatch(lease, 'NONE')).toMatchObject(failure('ROUTE_BINDING_UNKNOWN'));
    expect(observeShadowRouteDispatch(lease, otherEngine)).toMatchObject(failure('ROUTE_BINDING_MISMATCH'));
    releaseShadowLease(lease);
    expect(observeShadowRouteDispatch(lease, 'NONE')).toMatchObject(failure('SNAPSHOT_LEASE_RELEASED'));
  });

  test('hands a run over once, and only under its own lease', () => {
    const lease = testLease();
    const receipt = runShadowRoute(lease, ROUTE);
    expect(refusedCode(() => consumeShadowPipelineRun(testLease(), receipt))).toBe(
      'SHADOW_PIPELINE_RECEIPT_LEASE_MISMATCH',
    );
    expect(consumeShadowPipelineRun(lease, receipt).selection.applicability).toBe('G11_TEXT_ACTION');
    expect(refusedCode(() => consumeShadowPipelineRun(lease, receipt))).toBe(
      'SHADOW_PIPELINE_RECEIPT_CONSUMED',
    );
  });

  test('the fixture fails for a route that is lost or that is not observed', () => {
    const routes = listRouteBindings();
    expect(() => runFixture(routes.slice(1))).toThrow(
      'SHADOW fixture route or no-authority invariant failed.',
    );
    expect(() => runFixture([{ ...getRouteBinding(ROUTE), routeBindingId: 'NONE' }])).toThrow(
      'SHADOW fixture observation failed on: NONE (SHADOW_OBSERVATION_FAILURE/ROUTE_BINDING_UNKNOWN)',
    );
  });
});
