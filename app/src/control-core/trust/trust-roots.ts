// The entry through which the admission steps reach the catalog and the attestation.
export { TrustRootError } from '../records/control-core-error.ts';
export {
  assertHashProfileBinding,
  CATALOG_REVISION,
  getTrustRoot,
  listTrustRoots,
} from './gate-contract-roots.ts';
export {
  assertPinnedBytes,
  assertPinnedIdentity,
  inspectPinnedBytes,
  isPinnedIdentityReceipt,
} from './pinned-bytes.ts';
