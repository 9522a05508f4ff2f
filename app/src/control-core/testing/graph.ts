import {
  admitControlGraph,
  type ControlGraphState,
  consumeControlGraphState,
} from '../graph/control-graph-admission.ts';
import { admitShippedFiles } from '../graph/shipped-files.ts';
import type { SchemaCapability } from '../trust/schema-capability-state.ts';

let graph: ControlGraphState | undefined;

/** The shipped rules, admitted once for a test file. If that is refused, run `npm run pin`. */
export function testGraph(): ControlGraphState {
  graph ??= consumeControlGraphState(admitControlGraph(...admitShippedFiles()));
  return graph;
}

/** Validates a record against its pinned schema: `assertIntentReport(testCapability(), report)`. */
export const testCapability = (): SchemaCapability => testGraph().schemaCapability;
