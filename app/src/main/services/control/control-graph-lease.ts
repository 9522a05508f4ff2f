// The one place of the main process that admits the guards' rules and holds the lease on them, so that no two
// readers can disagree about whether they are up. Admission runs once; its failure stays until a restart.
import { admitShippedFiles, describeRefusal } from '../../../control-core/graph/shipped-files.ts';
import {
  acquireShadowLease,
  type GraphToken,
  publishShadowGraph,
  releaseShadowLease,
  type SnapshotLease,
} from '../../../control-core/graph/snapshot-loader.ts';
import { AdmissionError } from '../../../control-core/records/control-core-error.ts';
import { monotonicNs } from '../../../control-core/records/monotonic-clock.ts';
import { codeOf } from '../../../shared/errors.ts';
import { warn } from '../../core/log.ts';

/** Renewed this long before its deadline, a lease can't expire inside the synchronous step that took it. */
const LEASE_SAFETY_NS = 1_000_000_000n;
const ADMISSION_FAILED_CODE = 'CONTROL_GRAPH_ADMISSION_FAILED';

/** Another publication has replaced the snapshot: admitting again is the whole repair. */
const STALE_GRAPH_CODE = 'SNAPSHOT_GRAPH_TOKEN_STALE';
/** The lease is spent, the core is sound: a fresh lease helps. */
export const STALE_LEASE_CODES: readonly string[] = Object.freeze([
  'SNAPSHOT_LEASE_EXPIRED',
  'SNAPSHOT_LEASE_RELEASED',
  'SNAPSHOT_LEASE_FAILED',
  'SNAPSHOT_LEASE_INVALID',
]);

export function errorCode(cause: unknown): string {
  try {
    return codeOf(cause) || 'UNEXPECTED_ERROR';
  } catch {
    return 'UNEXPECTED_ERROR';
  }
}

type Graph =
  | { readonly state: 'PENDING' }
  | { readonly state: 'READY'; readonly token: GraphToken }
  | { readonly state: 'FAILED'; readonly code: string };

export function createLeaseHome(publish: () => GraphToken, report: (line: string) => void) {
  let graph: Graph = { state: 'PENDING' };
  let lease: SnapshotLease | undefined;
  let admissionCount = 0;
  let leaseCount = 0;

  function admitOnce(): Exclude<Graph, { state: 'PENDING' }> {
    if (graph.state !== 'PENDING') return graph;
    try {
      graph = { state: 'READY', token: publish() };
      admissionCount++;
    } catch (cause) {
      graph = { state: 'FAILED', code: errorCode(cause) };
      report(
        `the guards' rules were not admitted, so every step of an agent is held. ${describeRefusal(cause)}`,
      );
    }
    return graph;
  }

  function dropLease(): void {
    const dropped = lease;
    lease = undefined;
    try {
      if (dropped) releaseShadowLease(dropped);
    } catch {
      // It had expired or was released already; whoever abandons it doesn't care.
    }
  }

  function ensureLease(): SnapshotLease {
    const admitted = admitOnce();
    if (admitted.state === 'FAILED')
      throw new AdmissionError(admitted.code, 'The control graph could not be admitted.');
    if (lease && monotonicNs() + LEASE_SAFETY_NS < BigInt(lease.deadlineMonotonicNs)) return lease;
    dropLease();
    lease = acquireShadowLease(admitted.token);
    leaseCount++;
    return lease;
  }

  /** Take it and judge with it in one synchronous step. */
  function currentLease(): SnapshotLease {
    try {
      return ensureLease();
    } catch (cause) {
      if (graph.state !== 'READY' || errorCode(cause) !== STALE_GRAPH_CODE) throw cause;
      graph = { state: 'PENDING' };
      return ensureLease();
    }
  }

  const warmControlGraph = (): boolean => admitOnce().state === 'READY';

  return {
    currentLease,
    dropLease,
    warmControlGraph,
    /** For the start of a turn: the admission then runs while the model's answer is on its way. */
    warmControlGraphSoon(): void {
      if (graph.state === 'PENDING') setImmediate(warmControlGraph);
    },
    readControlGraphLeaseSummary: () =>
      Object.freeze({
        graphState: graph.state,
        graphErrorCode: graph.state === 'FAILED' ? graph.code : null,
        admissionCount,
        leaseCount,
        leaseRevision: lease?.snapshotLeaseRevision ?? null,
      }),
    // The last two are for tests: the workspace never clears or sets the latch.
    resetControlGraphLease(): void {
      dropLease();
      graph = { state: 'PENDING' };
      admissionCount = 0;
      leaseCount = 0;
    },
    latchAdmissionFailure(code: string = ADMISSION_FAILED_CODE): void {
      dropLease();
      graph = { state: 'FAILED', code };
    },
  };
}

export const {
  currentLease,
  dropLease,
  warmControlGraph,
  warmControlGraphSoon,
  readControlGraphLeaseSummary,
  resetControlGraphLease,
  latchAdmissionFailure,
} = createLeaseHome(
  () => publishShadowGraph(...admitShippedFiles()),
  (line) => warn(`[control] ${line}`),
);
