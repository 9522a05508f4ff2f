// Prepares a whole snapshot first and publishes it by one swap of a pointer: nothing partial is ever visible,
// and a failure leaves the earlier snapshot as it was.
import { refuseAdmission } from '../records/control-core-error.ts';
import { hashSnapshotManifest } from '../records/control-hash-recipes.ts';
import { deepFreezeExactJson, frozenNullRecordOf } from '../records/inert-record.ts';
import { assertShadowProtocol } from '../trust/schema-capability-state.ts';
import { createG11ContextManager } from '../truthfulness/g11-context.ts';
import { createMaterialAssembler } from '../truthfulness/g11-material-assembler.ts';
import { createTrustedResolver } from '../truthfulness/trusted-check-resolver.ts';
import { compileRuleBundle, consumeCompiledRuleBundle } from './compiled-rule-bundle.ts';
import {
  admitControlGraph,
  type ControlGraphState,
  consumeControlGraphState,
} from './control-graph-admission.ts';
import { createSnapshotState, type SnapshotPointer } from './snapshot-state.ts';

const manifestOf = ({ admissionPin: pin, admissionPinHash }: ControlGraphState, epoch: number) =>
  deepFreezeExactJson({
    schemaVersion: '1',
    kind: 'CONTROL_SNAPSHOT_MANIFEST',
    lifecycle: 'ADMITTED_SHADOW',
    snapshotManifestRef: `CONTROL-SNAPSHOT-MANIFEST-EPOCH-${epoch}`,
    snapshotManifestVersion: epoch,
    admissionPinRef: pin.admissionPinRef,
    admissionPinVersion: pin.admissionPinVersion,
    admissionPinHash,
    catalogRevision: pin.catalogRevision,
    semanticSourcePin: pin.semanticSourcePin,
    publicationEpoch: epoch,
    controlGraph: Object.fromEntries(
      Object.values(pin.targetPins).map(({ rootId, instanceRef, instanceRevision, wholeHash }) => [
        rootId,
        { instanceRef, instanceRevision, wholeHash },
      ]),
    ),
    publicationPolicy: 'ATOMIC_MANIFEST_POINTER',
    readPolicy: 'LEASED_MANIFEST_ONLY',
    commitDisposition: 'COMMIT_DENIED',
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  });

function prepare(graphState: ControlGraphState, epoch: number) {
  const bundleState = consumeCompiledRuleBundle(compileRuleBundle(graphState));
  const manifest = manifestOf(graphState, epoch);
  assertShadowProtocol(graphState.schemaCapability, manifest);
  const resolverAuthority = createTrustedResolver(bundleState, epoch);
  const assembler = createMaterialAssembler(bundleState, epoch);
  return frozenNullRecordOf({
    admissionPin: graphState.admissionPin,
    admissionPinHash: graphState.admissionPinHash,
    bundleState,
    contextManager: createG11ContextManager(bundleState, epoch, assembler, resolverAuthority),
    graphState,
    manifest,
    manifestHash: hashSnapshotManifest(manifest),
    resolverAuthority,
  });
}

type PreparedSnapshot = ReturnType<typeof prepare>;
export type Publication = SnapshotPointer<PreparedSnapshot>;

export interface GraphToken {
  readonly tokenKind: 'SHADOW_GRAPH_TOKEN';
  readonly publicationEpoch: number;
  readonly snapshotManifestRef: string;
  readonly snapshotManifestVersion: number;
  readonly snapshotManifestHash: string;
  readonly admissionPinHash: string;
  readonly authorityScope: 'NO_ACTION_AUTHORITY';
}

const SNAPSHOT = createSnapshotState<PreparedSnapshot>();
const TOKENS = new WeakMap<GraphToken, Publication>();

/** Every earlier token is stale afterwards; leases that were already issued live out their term. */
export function publishShadowGraph(...inputs: Parameters<typeof admitControlGraph>): GraphToken {
  const graphState = consumeControlGraphState(admitControlGraph(...inputs));
  const epoch = SNAPSHOT.nextEpoch();
  const prepared = prepare(graphState, epoch);
  const pointer = SNAPSHOT.publish(prepared);
  if (pointer.publicationEpoch !== epoch)
    refuseAdmission('SNAPSHOT_PUBLICATION_RACE', 'Atomic snapshot publication epoch changed unexpectedly.');
  const token = frozenNullRecordOf({
    tokenKind: 'SHADOW_GRAPH_TOKEN',
    publicationEpoch: epoch,
    snapshotManifestRef: prepared.manifest.snapshotManifestRef,
    snapshotManifestVersion: prepared.manifest.snapshotManifestVersion,
    snapshotManifestHash: prepared.manifestHash,
    admissionPinHash: prepared.admissionPinHash,
    authorityScope: 'NO_ACTION_AUTHORITY',
  });
  TOKENS.set(token, pointer);
  return token;
}

export function assertCurrentGraphToken(token: GraphToken): Publication {
  const pointer =
    TOKENS.get(token) ?? refuseAdmission('SNAPSHOT_GRAPH_TOKEN_INVALID', 'Graph token is forged or unknown.');
  if (pointer !== SNAPSHOT.read())
    refuseAdmission('SNAPSHOT_GRAPH_TOKEN_STALE', 'Only the current whole snapshot may issue a new lease.');
  return pointer;
}
