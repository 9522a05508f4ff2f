/*
 * Checks how the guards' rules are admitted and leased, and how the shadow bridge records what it
 * observes with that lease. The first group builds its own lease homes with an injected publisher,
 * reporter and clock, so each test starts from PENDING. The second group works on the module's one
 * shared home, so its state is reset before each test. Warming and observing only queue their
 * work, and a test has to let the event loop turn once before it reads the outcome.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { leasedEvidenceLinks, releaseShadowLease } from '../../../control-core/graph/snapshot-loader.ts';
import { publishAgain } from '../../../control-core/testing/lease.ts';
import { refusalOf, refusedCode } from '../../../control-core/testing/refusal.ts';
import { assertPinnedBytes } from '../../../control-core/trust/trust-roots.ts';
import { createLeaseHome, currentLease, errorCode, latchAdmissionFailure } from './control-graph-lease.ts';
import * as shadow from './control-shadow-runtime.ts';

const SECOND = 1_000_000_000n;

afterEach(() => vi.restoreAllMocks());

describe('the lease home', () => {
  // The clock stands still until a test moves it, and each elapsed time counts from the start, not
  // from the previous call. The reporter throws, so an admission failure can't pass unnoticed.
  function homeWithClock() {
    const start = process.hrtime.bigint();
    const clock = vi.spyOn(process.hrtime, 'bigint').mockReturnValue(start);
    const home = createLeaseHome(publishAgain, () => expect.unreachable());
    const leaseAt = (elapsed: bigint) => {
      clock.mockReturnValue(start + elapsed);
      return home.currentLease();
    };
    return { home, leaseAt };
  }

  test('admits once and renews its one lease a second before the deadline, or long after it', async () => {
    const { home, leaseAt } = homeWithClock();
    home.warmControlGraphSoon();
    expect(home.readControlGraphLeaseSummary().graphState).toBe('PENDING');
    await nextTurn();
    // Admission alone takes no lease, hence the null revision.
    expect(home.readControlGraphLeaseSummary()).toMatchObject({ graphState: 'READY', leaseRevision: null });
    const first = leaseAt(0n);
    // The lease runs for 300 seconds and is renewed one second early. At 299 seconds less a
    // nanosecond, now plus the margin is still below the deadline, so the same object comes back.
    // At exactly 299 seconds the two are equal and a new lease is taken.
    expect(leaseAt(299n * SECOND - 1n)).toBe(first);
    expect(leaseAt(299n * SECOND).snapshotLeaseRevision).toBe(first.snapshotLeaseRevision + 1);
    expect(refusedCode(() => leasedEvidenceLinks(first))).toBe('SNAPSHOT_LEASE_RELEASED');
    // By now the second lease has long expired. Dropping it must not throw, and the graph needs no
    // second admission: three leases, one admission.
    expect(leasedEvidenceLinks(leaseAt(9000n * SECOND))).toHaveLength(28);
    expect(home.readControlGraphLeaseSummary()).toMatchObject({ admissionCount: 1, leaseCount: 3 });
  });

  test('admits again only when a renewal finds that another publication has replaced its own', () => {
    const { home, leaseAt } = homeWithClock();
    const first = leaseAt(0n);
    const other = publishAgain();
    // A lease in hand is served without looking at the newer publication. Only the renewal at 300
    // seconds meets the stale token, which sets the graph back to PENDING and publishes once more,
    // one epoch after the other publication.
    expect(leaseAt(SECOND)).toBe(first);
    expect(leaseAt(300n * SECOND).publicationEpoch).toBe(other.publicationEpoch + 1);
    expect(home.readControlGraphLeaseSummary().admissionCount).toBe(2);
  });

  test('keeps a failure, and logs it once with its code and its file', () => {
    // A single byte fails the real length check of the pinned file, so the publisher throws and
    // never returns a token.
    const publish = vi.fn(() => assertPinnedBytes('TRUST-TARGET-GUARD-REGISTRY', Buffer.from('{')) as never);
    const report = vi.fn();
    const home = createLeaseHome(publish, report);
    expect([home.warmControlGraph(), home.warmControlGraph()]).toEqual([false, false]);
    expect(refusalOf(home.currentLease)).toMatchObject({
      code: 'TRUST_ROOT_LENGTH_MISMATCH',
      message: 'The control graph could not be admitted.',
    });
    // The failure is latched: two warmings and one request for a lease make one attempt and one
    // log line.
    expect(publish).toHaveBeenCalledOnce();
    expect(report.mock.calls).toEqual([
      [expect.stringContaining('TRUST_ROOT_LENGTH_MISMATCH in data/control/guards.json')],
    ]);
  });

  test('reads a code off anything that was thrown', () => {
    // Reading this code throws by itself, and errorCode has to survive that too.
    const throwing = Object.defineProperty({}, 'code', { get: () => expect.unreachable() });
    for (const cause of ['text', null, { code: 7 }, throwing])
      expect(errorCode(cause)).toBe('UNEXPECTED_ERROR');
  });
});

describe('the shadow bridge', () => {
  const ROUTE = 'ROUTE-BINDING-CLAUDE-CLI-ANSWER-V1';
  const summary = () => nextTurn().then(shadow.readControlShadowSummary);
  const failed = (errorCode: string) => ({ kind: 'SHADOW_BRIDGE_FAILURE', errorCode });

  beforeEach(shadow.resetControlShadowRuntime);

  test('returns at once, and records each road and each fault later', async () => {
    shadow.observeControlShadowRoute(ROUTE, 'STOPPED');
    shadow.observeControlShadowProviderRoute('claude', 'STEP_REQUEST', null, 'DELIVERED');
    shadow.observeControlShadowFalRoute('image', 'ERROR');
    shadow.observeControlShadowCodexRoute('claude', 'ERROR');
    // An unknown outcome is kept as a failure with its route, while the next call has a valid
    // outcome and an unknown route.
    shadow.observeControlShadowRoute(ROUTE, 'DONE' as never);
    shadow.observeControlShadowRoute('NONE', 'ERROR');
    expect(shadow.readControlShadowSummary()).toMatchObject({ graphState: 'PENDING', recordCount: 0 });
    // The records keep the order of the six calls. The route counts twice, for STOPPED and for the
    // unknown outcome. ERROR counts three times, for the image call, the unknown agent and the
    // unknown route.
    expect(await summary()).toMatchObject({
      records: [
        {
          routeBindingId: ROUTE,
          observationStatus: 'OBSERVED',
          ruleRefs: expect.arrayContaining([expect.stringMatching(/^CORE-/)]),
        },
        { kind: 'SHADOW_OBSERVER_DIAGNOSTIC', errorCode: null, ruleRefs: [] },
        { kind: 'SHADOW_OBSERVER_DIAGNOSTIC' },
        { ...failed('ROUTE_BINDING_UNKNOWN_CODEX_AGENT'), routeBindingId: null, deliveryOutcome: 'ERROR' },
        { ...failed('DELIVERY_OUTCOME_UNKNOWN'), routeBindingId: ROUTE, deliveryOutcome: null },
        { kind: 'SHADOW_OBSERVATION_FAILURE', errorCode: 'ROUTE_BINDING_UNKNOWN', ruleRefs: null },
      ],
      routeCounts: { [ROUTE]: 2, 'ROUTE-UNRESOLVED': 1 },
      outcomeCounts: { STOPPED: 1, DELIVERED: 1, ERROR: 3, 'OUTCOME-UNRESOLVED': 1 },
    });
  });

  test('replaces a lease that somebody else has released', async () => {
    const spent = currentLease();
    // The home isn't told of this release and would go on handing out the spent lease until its
    // deadline. The bridge has to notice, take a fresh one and still record the call without an
    // error.
    releaseShadowLease(spent);
    shadow.observeControlShadowCodexRoute('gpt', 'ERROR');
    expect((await summary()).records).toMatchObject([
      { errorCode: null, leaseRevision: spent.snapshotLeaseRevision + 1 },
    ]);
  });

  test('keeps the last 500 records and counts them all, also while no graph is admitted', async () => {
    latchAdmissionFailure('ENOENT');
    // The loop makes 501 calls, 0 to 500. The oldest record is dropped, so the list begins with
    // ROUTE-1, while the count by kind still includes it.
    for (let call = 0; call <= 500; call++) shadow.observeControlShadowRoute(`ROUTE-${call}`, 'ERROR');
    const { records, ...counts } = await summary();
    expect(counts).toMatchObject({
      recordCount: 500,
      droppedRecords: 1,
      kindCounts: { SHADOW_BRIDGE_FAILURE: 501 },
    });
    expect(records[0]).toMatchObject({ ...failed('ENOENT'), routeBindingId: 'ROUTE-1' });
  });
});
