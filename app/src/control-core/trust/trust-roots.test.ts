/*
 * Tests the catalog of trust roots and the attestation of pinned bytes, with the refusal code that
 * each fault gives. Catalog cases rebuild the real tables with one altered row, so that a fault
 * stands among otherwise unchanged data. Attestation cases use the core registry file and follow
 * one order of calls: assertPinnedBytes yields a receipt, inspectPinnedBytes lends the bytes to a
 * callback, and the callback returns what assertPinnedIdentity gave it.
 */
import { describe, expect, test } from 'vitest';
import { HASH_PROFILE_IDS as IDS } from '../records/hash-profiles.ts';
import { refusalOf, refusedCode } from '../testing/refusal.ts';
import { readApplicationFile } from './application-folder.ts';
import { buildGateRoots, listSchemaAnnotations, ROOT_CLASSES, rootsOfClass } from './gate-contract-roots.ts';
import type { PinnedBytesReceipt } from './pinned-bytes.ts';
import { buildCatalog } from './trust-root-catalog.ts';
import { CORE_IDENTITY, CORE_ROOT_ID } from './trust-root-identities.ts';
import { type SchemaSpec, schemaSpec, type WrittenSchemaSpec } from './trust-root-record.ts';
import { SCHEMA_SPECS, SCHEMA_SPECS_M26 } from './trust-root-specs.ts';
import {
  assertHashProfileBinding,
  assertPinnedBytes,
  assertPinnedIdentity,
  getTrustRoot,
  inspectPinnedBytes,
  isPinnedIdentityReceipt,
} from './trust-roots.ts';

describe('the catalog', () => {
  // Rewrites the last row and leaves the others as the same objects. The change is spread last, so
  // a case may bring its own documentedAnnotations over the emptied list.
  const lastChanged = (specs: readonly SchemaSpec[], change: Partial<WrittenSchemaSpec>) =>
    specs.map((spec) =>
      spec === specs.at(-1) ? schemaSpec({ ...spec, documentedAnnotations: [], ...change }) : spec,
    );
  // The path of another row in SCHEMA_SPECS. It clashes in the gate build too, although none of
  // the four gate rows has it.
  const intentFile = 'data/control/schemas/intent-report.schema.json';

  test('holds 36 roots in five classes, and no name that every record inherits', () => {
    // The sum of 36 is 25 rows of SCHEMA_SPECS, 4 of SCHEMA_SPECS_M26, 5 generated registries, the
    // core registry and the semantic source. A new row must change a number here.
    expect(Object.values(ROOT_CLASSES).map((rootClass) => rootsOfClass(rootClass).length)).toEqual([
      24, 2, 1, 5, 4,
    ]);
    // A plain object lookup would find toString on Object.prototype and hand back a function.
    expect(refusedCode(() => getTrustRoot('toString'))).toBe('TRUST_ROOT_UNKNOWN');
    expect(refusedCode(() => listSchemaAnnotations(CORE_ROOT_ID))).toBe('TRUST_ROOT_INVALID_PROFILE_BINDING');
  });

  // The third entry stands where buildGateRoots answers with another code than buildCatalog: a
  // path outside the schema folder is INVALID_IDENTITY in the one and INVALID_PATH in the other.
  test.each<[Partial<WrittenSchemaSpec>, base: string, gate?: string]>([
    [{ rootId: 'trust-x' }, 'DUPLICATE_ID'],
    [{ rootId: 'TRUST-SCHEMA-INTENT-REPORT-V1' }, 'DUPLICATE_ID'],
    [{ relativePath: 'data/control/schemas/../x.schema.json' }, 'INVALID_PATH'],
    [{ relativePath: 'c:x' }, 'INVALID_PATH'],
    [{ relativePath: 'data/control/x.schema.json' }, 'INVALID_IDENTITY', 'INVALID_PATH'],
    [{ relativePath: intentFile }, 'DUPLICATE_PATH'],
    [{ artifactKind: 'INTENT_REPORT_SCHEMA' }, 'DUPLICATE_ARTIFACT_KIND', 'INVALID_DISCRIMINATOR'],
    [{ artifactKind: 'OTHER_SCHEMA' }, 'INVALID_DISCRIMINATOR'],
    [{ rootClass: 'CONTROL_GRAPH' }, 'INVALID_CLASS', 'INVALID_DISCRIMINATOR'],
    [{ byteLength: 0 }, 'INVALID_RAW_PIN'],
    [{ controlSchemaId: 'SCHEMA-CONTROL-INTENT-REPORT' }, 'DUPLICATE_SCHEMA_IDENTITY'],
    [{ bindings: [['a-b', 'none']] }, 'INVALID_PROFILE_BINDING'],
    [{ bindings: [['a', 'none']] }, 'UNKNOWN_PROFILE'],
    [
      {
        bindings: [
          ['a', IDS.CHECK_INPUT],
          ['b', IDS.CHECK_INPUT],
        ],
      },
      'DUPLICATE_PROFILE',
    ],
    [
      { bindings: [['a', IDS.CHECK_INPUT]], documentedAnnotations: [['a', IDS.CHECK_RESULT]] },
      'INVALID_PROFILE_BINDING',
    ],
  ])('is not built from a row with %j', (change, base, gate = base) => {
    expect(refusedCode(() => buildCatalog(lastChanged(SCHEMA_SPECS, change)))).toBe(`TRUST_ROOT_${base}`);
    expect(refusedCode(() => buildGateRoots(lastChanged(SCHEMA_SPECS_M26, change)))).toBe(
      `TRUST_ROOT_${gate}`,
    );
  });

  test('confirms a profile only for the key that binds it', () => {
    const [rules, packet] = ['TRUST-SCHEMA-RULE-REGISTRY-V2', 'TRUST-SCHEMA-DECISION-PACKET-V1'];
    expect(assertHashProfileBinding(packet, 'packetHash', IDS.DECISION_PACKET).id).toBe(IDS.DECISION_PACKET);
    // In turn: a key that is documented but not bound, a profile that a neighbouring key binds, a
    // profile that does not exist, and a key and profile of another schema.
    for (const wrong of [
      [rules, 'ruleRegistryHash', IDS.RULE_REGISTRY],
      [rules, 'ruleSemanticHash', IDS.RULE_SOURCE_MANIFESTS],
      [rules, 'ruleSemanticHash', 'none'],
      [packet, 'envelopeHash', IDS.ACTION_ENVELOPE],
    ] as [string, string, string][])
      expect(refusedCode(() => assertHashProfileBinding(...wrong))).toBe(
        'TRUST_ROOT_PROFILE_BINDING_MISMATCH',
      );
  });
});

describe('pinned bytes', () => {
  const coreBytes = () => readApplicationFile('data/brain/core.json');
  const attest = (receipt: PinnedBytesReceipt) => assertPinnedIdentity(receipt, CORE_IDENTITY);

  test('are inspected once, on a copy of just the viewed range', () => {
    // Two foreign bytes in front make the argument a view at offset 2, so a copy of the whole
    // underlying buffer would be noticed.
    const store = Buffer.concat([Buffer.from('xx'), coreBytes()]);
    const receipt = assertPinnedBytes(CORE_ROOT_ID, store.subarray(2));
    // The view shares its memory with store; wiping it shows that the receipt holds bytes of its
    // own.
    store.fill(0);
    const identity = inspectPinnedBytes(receipt, (bytes) => {
      expect(coreBytes().equals(bytes)).toBe(true);
      // Inside the callback the identity is still pending. It counts once inspectPinnedBytes has
      // returned it.
      const pending = attest(receipt);
      expect(isPinnedIdentityReceipt(pending)).toBe(false);
      return pending;
    });
    // An identity is known by its object and not by its content, so a spread copy does not pass.
    expect([identity, { ...identity }, receipt].map(isPinnedIdentityReceipt)).toEqual([true, false, false]);
    expect(refusedCode(() => inspectPinnedBytes(receipt, () => identity))).toBe(
      'TRUST_ROOT_RECEIPT_CONSUMED',
    );
    expect(refusedCode(() => inspectPinnedBytes({ ...receipt }, () => identity))).toBe(
      'TRUST_ROOT_INVALID_RECEIPT',
    );
  });

  // The last case overwrites the first byte and keeps the length, so it gets past the length check
  // and fails on the digest.
  test.each([
    ['INVALID_BYTES', coreBytes().toString()],
    ['LENGTH_MISMATCH', coreBytes().subarray(1)],
    ['DIGEST_MISMATCH', coreBytes().fill(' ', 0, 1)],
  ])('are refused as %s', (code, raw) => {
    expect(refusedCode(() => assertPinnedBytes(CORE_ROOT_ID, raw))).toBe(`TRUST_ROOT_${code}`);
  });

  // In the first case fill returns the array, which is truthy, so a correct attestation follows
  // and the changed bytes are still refused. In the tainted case the second refusal is caught and
  // the first identity returned: swallowing a refusal does not rescue the inspection.
  test.each<[string, (receipt: PinnedBytesReceipt, bytes: Uint8Array) => unknown]>([
    ['BYTES_MUTATED', (receipt, bytes) => bytes.fill(0) && attest(receipt)],
    ['REENTRANT_INSPECTION', (receipt) => inspectPinnedBytes(receipt, () => attest(receipt))],
    ['DUPLICATE_IDENTITY_ASSERTION', (receipt) => attest(receipt) && attest(receipt)],
    ['INSPECTION_TAINTED', (receipt) => [attest(receipt), refusalOf(() => attest(receipt))][0]],
    ['ASYNC_INSPECTION', async (receipt) => attest(receipt)],
    ['IDENTITY_REQUIRED', () => undefined],
    ['INVALID_INSPECTION_RESULT', (receipt) => ({ ...attest(receipt) })],
    ['IDENTITY_MISMATCH', (receipt) => assertPinnedIdentity(receipt, { ...CORE_IDENTITY, schemaVersion: 2 })],
    ['INVALID_IDENTITY', (receipt) => assertPinnedIdentity(receipt, { itemCount: Number.NaN })],
  ])('an inspection that ends in %s spends the receipt', (code, inspector) => {
    const receipt = assertPinnedBytes(CORE_ROOT_ID, coreBytes());
    expect(refusedCode(() => inspectPinnedBytes(receipt, (bytes) => inspector(receipt, bytes)))).toBe(
      `TRUST_ROOT_${code}`,
    );
    // The failed inspection is over, so there is none for this attestation to belong to. A new
    // inspection is refused as well, with another code than after a success.
    expect(refusedCode(() => attest(receipt))).toBe('TRUST_ROOT_INSPECTION_REQUIRED');
    expect(refusedCode(() => inspectPinnedBytes(receipt, () => attest(receipt)))).toBe(
      'TRUST_ROOT_RECEIPT_FAILED',
    );
  });
});
