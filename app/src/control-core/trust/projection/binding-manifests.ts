// What the checks run on: their code, their dependencies, the runtime and its limits. The digests of these four
// go into every binding, so one changed byte of a check or of a word list fails the next admission.
import { codeOf } from '../../../shared/errors.ts';
import { refuseAdmission } from '../../records/control-core-error.ts';
import { hashManifest } from '../../records/control-hash-recipes.ts';
import { sha256Hex } from '../../records/digests.ts';
import { HASH_PROFILE_IDS } from '../../records/hash-profiles.ts';
import { readApplicationFile } from '../application-folder.ts';
import { VALIDATOR_PACKAGE } from '../pinned-schema-compiler.ts';
import { RESOURCE_LIMITS, RUNTIME_ABI } from '../schema-capability-state.ts';
import { PINNED_CODE_CLOSURE } from '../trust-root-specs.ts';

/** Listed by `npm run pin`: the checks, what they read and all that they import. */
export const G11_CODE_FILES: readonly string[] = Object.freeze(Object.keys(PINNED_CODE_CLOSURE));

export function rawFileEntry(relativePath: string) {
  try {
    const bytes = readApplicationFile(relativePath);
    return { relativePath, byteLength: bytes.length, sha256: sha256Hex(bytes) };
  } catch (cause) {
    // The cause itself stays behind: it names the place of the application on disk.
    const details = { relativePath, causeCode: codeOf(cause) || 'UNKNOWN' };
    refuseAdmission(
      'ADMISSION_CODE_CLOSURE_UNREADABLE',
      `Locked G11 closure file cannot be read: ${relativePath}`,
      details,
    );
  }
}

/** The first measured file that differs from when it was pinned. It only gives a refusal its name. */
export const changedClosureFile = (): string | undefined =>
  G11_CODE_FILES.find(
    (relativePath) => rawFileEntry(relativePath).sha256 !== PINNED_CODE_CLOSURE[relativePath],
  );

const manifest = <Content>(kind: string, manifestRef: string, content: Content) => ({
  kind,
  manifestRef,
  manifestVersion: 1,
  ...content,
});

/** Reads the whole closure at each call, so an old measurement can never hide a change on disk. */
export function bindingManifests() {
  const hash = (value: object) => hashManifest(HASH_PROFILE_IDS.CHECK_BINDING_SOURCE_MANIFEST, value);
  const codeClosure = manifest('CODE_CLOSURE_MANIFEST', 'CODE-CLOSURE-G11', {
    files: G11_CODE_FILES.map(rawFileEntry),
  });
  const dependency = manifest('DEPENDENCY_MANIFEST', 'DEPENDENCIES-G11', {
    runtimeBuiltins: ['node:crypto', 'node:util'],
    packages: [VALIDATOR_PACKAGE],
  });
  const runtimeAbi = manifest('RUNTIME_ABI_MANIFEST', 'RUNTIME-ABI-NODE-ESM', RUNTIME_ABI);
  const resourceLimits = manifest('RESOURCE_LIMITS_MANIFEST', 'RESOURCE-LIMITS-G11', RESOURCE_LIMITS);
  return {
    codeClosure,
    codeClosureHash: hash(codeClosure),
    dependency,
    dependencyHash: hash(dependency),
    runtimeAbi,
    runtimeAbiHash: hash(runtimeAbi),
    resourceLimits,
    resourceLimitsHash: hash(resourceLimits),
  };
}
