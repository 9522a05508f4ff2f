import type { EvidenceKind } from '../contract/task-records.ts';

export const EVIDENCE_OUTCOMES = ['PASS', 'FAIL', 'UNKNOWN'] as const;
export type EvidenceOutcome = (typeof EVIDENCE_OUTCOMES)[number];

/** How the action that ran a verifier ends, by what it saw. */
export const ACTION_OUTCOME_OF = { PASS: 'SUCCEEDED', FAIL: 'FAILED', UNKNOWN: 'UNKNOWN' } as const;

/** What one run of a verifier saw; never the file's content. */
export interface Observation {
  readonly checkRef: string;
  readonly definitionHash: string;
  /** The digest of the file's bytes; null exactly when the outcome is unknown. */
  readonly targetRevision: string | null;
  readonly outcome: EvidenceOutcome;
}

export interface EvidenceQuery {
  readonly taskId: string;
  readonly contractHash: string;
  readonly requirementId: string;
  readonly kind: EvidenceKind;
  readonly checkRef: string | null;
}

export interface EvidencePointer {
  readonly evidenceRef: string;
  /** The sequence number of the journal line that recorded it. */
  readonly attempt: number;
}

/** Made by the workspace alone: from a verifier's run, or from the person's answer on a card. */
export interface EvidenceReceipt extends EvidenceQuery, EvidencePointer {
  readonly resultRef: string;
  readonly outcome: EvidenceOutcome;
}

export interface VerificationRecord {
  readonly observation: Observation;
  readonly receipts: readonly EvidenceReceipt[];
}

interface EvidenceContext {
  readonly taskId: string;
  readonly contractHash: string | null;
}

/** Both answer nothing for what is missing, stale or revoked. An outside pair may answer with promises. */
export interface EvidenceReaders {
  readonly readEvidence?: ((evidenceRef: string, context: EvidenceContext) => unknown) | undefined;
  readonly readLatestEvidence?: ((query: EvidenceQuery) => unknown) | undefined;
}

export interface SyncEvidenceReaders {
  readEvidence(evidenceRef: string, context: EvidenceContext): EvidenceReceipt | undefined;
  readLatestEvidence(query: EvidenceQuery): EvidencePointer | undefined;
}

export interface CoverageRow {
  readonly requirementId: string;
  readonly missingChecks: readonly string[];
  readonly acceptanceMissing: boolean;
  readonly status: 'EVIDENCED' | 'OPEN' | 'BLOCKED';
  readonly blockReason?: string;
}

export interface RequirementCoverage {
  readonly taskId: string;
  readonly contractHash: string | null;
  readonly status: 'EVIDENCED' | 'OPEN' | 'PLAN_UNCONFIRMED';
  readonly requirements: readonly CoverageRow[];
}
