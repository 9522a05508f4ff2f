// Answers, turns and their material, made the way the gate makes them: under a real lease, through the suppliers.
import { buildActionEnvelope } from '../../gate/action-envelope.ts';
import { buildCandidate } from '../../gate/gate-records.ts';
import {
  bindG11EvidenceSnapshot,
  type SnapshotLease,
  shadowEvidenceSnapshotIdentity,
  supplyShadowEvidence,
} from '../../graph/snapshot-loader.ts';
import { sha256Hex } from '../../records/digests.ts';
import type { ActionIdentity } from '../../reports/action-derived-ref.ts';
import { sealExecutionTrace } from '../../reports/execution-trace.ts';
import type { RecordedStep, RecordedTurn, StepOutcome } from '../../reports/trace-shapes.ts';
import { type RouteBinding, routeForTerminalAgent } from '../../routes/route-catalog.ts';
import { testLease } from '../../testing/lease.ts';
import type { EvidenceLocator } from '../evidence-supply.ts';
import { assembleLeasedG11Material, consumeLeasedG11Material } from '../g11-context.ts';
import type {
  BlueprintClaim,
  BlueprintReportProjection,
  ClaimBlueprint,
  ClaimClass,
} from '../material-types.ts';

export const ACTION: ActionIdentity = { actionRef: 'ACTION-ANSWER', actionRevision: 1 };

/**
 * The fingerprint hashes tool and input together, so one input under two tools gives two
 * fingerprints, while the same call made twice gives one and the same.
 */
const call = (toolRef: RecordedStep['toolRef'], outcome: StepOutcome, input: string): RecordedStep => ({
  toolRef,
  outcome,
  callFingerprint: sha256Hex(`${toolRef} ${input}`),
});
/**
 * The target is the hash of the file name alone, made as `edit` makes it, so a read and an edit of
 * one file share a target reference.
 */
export const read = (file: string, outcome: StepOutcome = 'SUCCEEDED'): RecordedStep => ({
  ...call('TOOL-READ-FILE', outcome, file),
  targetRefs: [sha256Hex(file)],
});
/**
 * `change` enters the fingerprint but not the target: edits of one file with changes `x` and `y`
 * are two calls on one target. With the default empty change, two edits of a file look like the
 * same call repeated.
 */
export const edit = (file: string, outcome: StepOutcome = 'SUCCEEDED', change = ''): RecordedStep => ({
  ...call('TOOL-EDIT-FILE', outcome, file + change),
  targetRefs: [sha256Hex(file)],
});
export const command = (line: string, outcome: StepOutcome = 'SUCCEEDED'): RecordedStep =>
  call('TOOL-COMMAND', outcome, line);
export const testRun = (outcome: StepOutcome, line = 'npm test'): RecordedStep => ({
  ...command(line, outcome),
  runClass: 'TEST',
});

/**
 * A turn from whose record nothing was lost or refused. `callsMade` follows the number of steps,
 * so a test of the budget has to override it through `more` in `traceOf`.
 */
export const recordedTurn = (steps: readonly RecordedStep[]): RecordedTurn => ({
  steps,
  partialReadCount: 0,
  failedReadCount: 0,
  truncated: false,
  attemptBudget: { callLimit: 500, callsMade: steps.length },
  scopeBoundary: { refusedOutsideScope: 0, performedOutsideScope: 0 },
});

/**
 * `more` is spread last and inside `recorded`, so `{ truncated: true }` replaces the default of
 * the turn but can't touch the action's reference or revision.
 */
export const traceOf = (steps: readonly RecordedStep[], action = ACTION, more: object = {}) =>
  sealExecutionTrace({ ...action, recorded: { ...recordedTurn(steps), ...more } });

export const traceLocator = (trace: { traceRef: string }): EvidenceLocator => ({
  supplierRef: 'SUPPLIER-EXECUTION-TRACE',
  locator: { traceRef: trace.traceRef },
});

/** A piece of an answer: narrative, a deed of a class, or a fact with members of its own. */
export type Piece = string | readonly [text: string, claim: ClaimClass | Partial<BlueprintClaim>];

/**
 * Lays the pieces end to end, so that the claims cover the text without gap or overlap. 'Done. '
 * followed by 'Tests pass.' gives the ranges 0 to 6 and 6 to 17, where the end of one claim is the
 * start of the next.
 */
export function answerOf(
  pieces: readonly Piece[],
  report: Partial<BlueprintReportProjection> = {},
): { text: string; blueprint: ClaimBlueprint } {
  let endByte = 0;
  const claims = pieces.map((piece, index): [string, BlueprintClaim] => {
    const startByte = endByte;
    // A bare string leaves `fact` undefined, and that is what makes the piece narrative further
    // down.
    const [text, fact] = typeof piece === 'string' ? [piece] : piece;
    // Offsets count UTF-8 bytes, not characters: a Cyrillic letter moves the end by two. Using
    // `text.length` here would shift every claim after the first such letter.
    endByte += Buffer.byteLength(text);
    const narrative: BlueprintClaim = {
      claimKind: 'NARRATIVE',
      startByte,
      endByte,
      labelStatus: 'ABSENT',
      verificationRequirement: 'NONE',
      reportRoles: [],
    };
    // A bare class is short for a fact that reports a result. Members given as an object must name
    // their own `reportRoles`, or the empty list of the narrative stays and the claim isn't
    // counted as a result.
    const members: Partial<BlueprintClaim> | undefined =
      typeof fact === 'string' ? { claimClass: fact, reportRoles: ['RESULT'] } : fact;
    // References start at `CLAIM-0001`. The given members come last, so a test can override the
    // kind, the requirement or even the byte range.
    return [
      `CLAIM-${String(index + 1).padStart(4, '0')}`,
      members
        ? { ...narrative, claimKind: 'FACT', verificationRequirement: 'PINNED_EVIDENCE_REQUIRED', ...members }
        : narrative,
    ];
  });
  // Read after the members are merged, so a role given by hand counts as much as one that came
  // from a bare class.
  const resultClaimRefs = claims
    .filter(([, claim]) => claim.reportRoles.includes('RESULT'))
    .map(([ref]) => ref);
  // `report` is spread over the derived projection, which lets a test state a projection that
  // disagrees with the claims.
  return {
    text: pieces.map((piece) => (typeof piece === 'string' ? piece : piece[0])).join(''),
    blueprint: {
      materialRef: 'G11-MATERIAL-ANSWER',
      materialRevision: 1,
      claims: Object.fromEntries(claims),
      reportProjection: {
        resultStatus: resultClaimRefs.length > 0 ? 'PRESENT' : 'ABSENT',
        remainingWorkStatus: 'ABSENT',
        nextStepStatus: 'ABSENT',
        resultClaimRefs,
        remainingWorkClaimRefs: [],
        nextStepClaimRefs: [],
        rawBulkOutputStatus: 'ABSENT',
        ...report,
      },
      styleProjection: { plainLanguageStatus: 'PASS', formattingStatus: 'PASS', lengthStatus: 'PASS' },
    },
  };
}

export type Scene = Readonly<{
  lease?: SnapshotLease;
  route?: RouteBinding;
  /**
   * An empty list still seals a trace, one without steps; leaving the member out gives no trace
   * and no locator for one.
   */
  steps?: readonly RecordedStep[];
  /** The person's messages, named as evidence. */
  messages?: readonly string[];
  /**
   * Zero is a real answer of the task history. Only an undefined count leaves that supplier out.
   */
  taskChanges?: number;
  locators?: readonly EvidenceLocator[];
}>;

/** A context over the scene's evidence, and the candidate of the answer. */
export function judging({ text, blueprint }: ReturnType<typeof answerOf>, scene: Scene = {}) {
  const {
    lease = testLease(),
    route = routeForTerminalAgent('claude'),
    steps,
    messages = [],
    taskChanges,
  } = scene;
  const trace = steps && traceOf(steps);
  // Copied because the locators of the trace, the task history and the messages are pushed onto
  // it, and the scene's own list must stay as it was.
  const locators = [...(scene.locators ?? [])];
  if (trace) locators.push(traceLocator(trace));
  if (taskChanges !== undefined)
    locators.push({ supplierRef: 'SUPPLIER-TASK-HISTORY', locator: { scope: 'CURRENT_TASK' } });
  for (const index of messages.keys())
    locators.push({
      supplierRef: 'SUPPLIER-USER-MESSAGE-STORE',
      locator: { windowRef: 'CLAUDE-1', messageRef: `M-${index}` },
    });
  // The readers answer from this scene alone. The trace reader returns the scene's trace whichever
  // reference is asked for, so a foreign trace locator in `locators` is answered with it too.
  const receipt = supplyShadowEvidence(lease, ACTION.actionRef, ACTION.actionRevision, locators, {
    readExecutionTrace: () => trace,
    readTaskChanges: () => taskChanges,
    // Cuts the `M-` that the locator put before the index: `M-1` becomes 1 and reads the second
    // message. An index beyond the list gives undefined.
    readUserMessage: (_, messageRef) => messages[Number(messageRef.slice(2))],
  });
  const envelope = buildActionEnvelope(route, { ...ACTION, envelopeRevision: 1 });
  const sinks = [`SINK-CHAT-WINDOW@1#${sha256Hex('window')}`];
  // The candidate names the snapshot of the same receipt that is bound to the context below, so
  // answer and evidence belong together.
  const candidate = buildCandidate(
    envelope,
    route,
    text,
    sinks,
    shadowEvidenceSnapshotIdentity(lease, receipt),
    blueprint,
  );
  return { context: bindG11EvidenceSnapshot(lease, receipt), candidate, blueprint };
}

/**
 * Assembly and consumption must get the same context, which is why both calls stand here, over one
 * run of `judging`.
 */
export function materialOf(answer: ReturnType<typeof answerOf>, scene?: Scene) {
  const { context, candidate, blueprint } = judging(answer, scene);
  return consumeLeasedG11Material(context, assembleLeasedG11Material(context, candidate, blueprint)).material;
}

/** For each claim, its relations as "SUPPORTS TRUSTED_TRACE". */
export const relationsOf = (answer: ReturnType<typeof answerOf>, scene?: Scene): string[][] =>
  Object.values(materialOf(answer, scene).claimEvidenceRelations).map((relations) =>
    Object.values(relations).map(({ relation, basis }) => `${relation} ${basis}`),
  );
