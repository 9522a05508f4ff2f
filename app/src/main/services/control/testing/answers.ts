import { randomUUID } from 'node:crypto';
import type { RecordedStep } from '../../../../control-core/reports/trace-shapes.ts';
import { recordedTurn } from '../../../../control-core/truthfulness/testing/answers.ts';
import { readControlDeliverySummary } from '../control-delivery-runtime.ts';

/** An answer of a new turn that made these steps. */
export const answerAfter = (text: string, ...steps: RecordedStep[]) => ({
  requestId: randomUUID(),
  text,
  executionTrace: recordedTurn(steps),
});

/** What the journal holds of one turn, as "REASON HANDOFF". */
export const journalOf = ({ requestId }: { requestId: string }): string[] =>
  readControlDeliverySummary()
    .records.filter((record) => record.requestId === requestId)
    .map(({ journalReason, handoff }) => `${journalReason} ${handoff}`);
