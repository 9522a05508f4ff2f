import { refuseAdmission } from '../records/control-core-error.ts';
import { isSealedRecord } from '../records/sealed-values.ts';

/** Where publication epochs and lease revisions stop. */
export const COUNTER_MAX = 2_147_483_647;

export interface SnapshotPointer<Prepared> {
  readonly publicationEpoch: number;
  readonly prepared: Prepared;
}

/** The one pointer to the current snapshot. A pointer never changes: a publication replaces it. */
export function createSnapshotState<Prepared extends object>() {
  let current: SnapshotPointer<Prepared> | undefined;

  function nextEpoch(): number {
    const epoch = current?.publicationEpoch ?? 0;
    if (epoch >= COUNTER_MAX)
      refuseAdmission('SNAPSHOT_EPOCH_EXHAUSTED', 'Snapshot publication epoch is exhausted.');
    return epoch + 1;
  }

  function publish(prepared: Prepared): SnapshotPointer<Prepared> {
    if (!isSealedRecord(prepared))
      refuseAdmission(
        'SNAPSHOT_PUBLICATION_INVALID',
        'Atomic publication requires one frozen prepared snapshot.',
      );
    current = Object.freeze({ publicationEpoch: nextEpoch(), prepared });
    return current;
  }

  const read = (): SnapshotPointer<Prepared> =>
    current ?? refuseAdmission('SNAPSHOT_NOT_PUBLISHED', 'No admitted SHADOW snapshot is published.');

  return Object.freeze({ publish, read, nextEpoch });
}
