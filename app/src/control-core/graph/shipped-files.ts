// Reads the shipped control files. The only paths are those of the trust roots.
import { codeOf } from '../../shared/errors.ts';
import { ControlCoreError, refuseAdmission } from '../records/control-core-error.ts';
import { admitTrustFoundation } from '../trust/admission.ts';
import { readApplicationFile } from '../trust/application-folder.ts';
import { getTrustRoot, listTrustRoots, rootsOfClass } from '../trust/gate-contract-roots.ts';
import type { RootEntry } from '../trust/pinned-artifact.ts';
import { admitSemanticSource } from '../trust/semantic-source.ts';
import { SEMANTIC_BLOCK_ROOT_ID } from '../trust/trust-root-identities.ts';
import type { RootClass, TrustRoot } from '../trust/trust-root-record.ts';

function readRoot({ relativePath }: TrustRoot): Buffer {
  try {
    return readApplicationFile(relativePath);
  } catch (cause) {
    // The refusal keeps the file system's own code.
    refuseAdmission(codeOf(cause) || 'UNEXPECTED_ERROR', 'A pinned control file cannot be read.', {
      relativePath,
    });
  }
}

export const trustRootEntries = (...classes: RootClass[]): RootEntry[] =>
  classes.flatMap(rootsOfClass).map((root) => ({ rootId: root.rootId, raw: readRoot(root) }));

/** Admits the foundation and the semantic block and reads the rest: the four things a publication takes. */
export const admitShippedFiles = () =>
  [
    admitTrustFoundation(trustRootEntries('FOUNDATION')),
    admitSemanticSource(readRoot(getTrustRoot(SEMANTIC_BLOCK_ROOT_ID))),
    trustRootEntries('M2_5B_SCHEMA', 'M2_6_SCHEMA'),
    trustRootEntries('CONTROL_GRAPH'),
  ] as const;

/** A failed admission in one line: its code, its message, and the file to blame where one is known. */
export function describeRefusal(cause: unknown): string {
  if (!(cause instanceof ControlCoreError)) return String(cause);
  const file =
    cause.relativePath ?? listTrustRoots().find(({ rootId }) => rootId === cause.rootId)?.relativePath;
  return `${cause.code}${file ? ` in ${file}` : ''}: ${cause.message}`;
}
