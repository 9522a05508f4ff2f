// The one-use hand-over from the admission of the foundation to that of the control graph.
import { refuseAdmission } from '../records/control-core-error.ts';
import { createHandOver, isSealedRecord } from '../records/sealed-values.ts';
import type { CoreSourceIndex } from './core-source-index.ts';
import type { PinnedArtifact } from './pinned-artifact.ts';
import type { SchemaCompilationToken } from './pinned-schema-compiler.ts';

/**
 * Plain facts about the admission. They don't open the state by themselves: the receipt object
 * does, so a copy with equal fields is worthless.
 */
export interface FoundationReceipt {
  readonly receiptKind: 'TRUST_FOUNDATION_RECEIPT';
  readonly catalogRevision: number;
  readonly pinnedRootCount: number;
  readonly pinnedSchemaCount: number;
  readonly coreRuleCount: number;
  readonly coreAliasCount: number;
  readonly authorityScope: string;
}

export interface FoundationState {
  readonly artifactsByRootId: Readonly<Record<string, PinnedArtifact>>;
  readonly coreIndex: CoreSourceIndex;
  readonly schemaCompilationToken: SchemaCompilationToken;
}

const INVALID = 'ADMISSION_FOUNDATION_RECEIPT_INVALID';
const STATES = createHandOver<FoundationState>(
  INVALID,
  'Foundation receipt is unknown, stale, or already consumed.',
);

export function storeFoundationState(receipt: FoundationReceipt, state: FoundationState): void {
  // Both must be sealed, so neither can change between storing and taking. The `has` test keeps a
  // second call from replacing the state already filed under a receipt.
  if (!isSealedRecord(receipt) || !isSealedRecord(state) || STATES.has(receipt))
    refuseAdmission(INVALID, 'Foundation state requires a fresh frozen code-owned receipt.');
  STATES.put(receipt, state);
}

/**
 * Taking also spends the receipt: a second call with it is refused with `INVALID`, so a caller
 * must keep the state it gets.
 */
export const consumeFoundationState = (receipt: FoundationReceipt): FoundationState => STATES.take(receipt);
