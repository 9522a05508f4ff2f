import { admitShippedFiles } from '../graph/shipped-files.ts';
import {
  acquireShadowLease,
  type GraphToken,
  publishShadowGraph,
  type SnapshotLease,
} from '../graph/snapshot-loader.ts';

export { testCapability } from './graph.ts';

let token: GraphToken | undefined;

/** Publishes the shipped rules anew. Earlier leases live on; `testLease` gives leases of this publication. */
export function publishAgain(): GraphToken {
  token = publishShadowGraph(...admitShippedFiles());
  return token;
}

/** A new, real lease on the shipped rules, which are admitted once for a test file. If refused, run `npm run pin`. */
export const testLease = (): SnapshotLease => acquireShadowLease(token ?? publishAgain());
