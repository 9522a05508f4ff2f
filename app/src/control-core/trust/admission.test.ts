/*
 * Checks that the trust chain admits the shipped files and refuses departures from them. Most
 * cases take a shipped file, change one thing with `altered` and expect a given code or message,
 * so a failure points at a single rule. The foundation comes first: its receipt is traded for a
 * state, whose token then extends the schema set. Receipts and that token are spent by success, so
 * the order of calls inside those tests matters. The rest covers the limits on validated values,
 * the runtime version and the semantic block.
 */
import { describe, expect, test } from 'vitest';
import { trustRootEntries } from '../graph/shipped-files.ts';
import { parseExactJson } from '../records/exact-json.ts';
import { deepFreezeExactJson } from '../records/inert-record.ts';
import { testCapability } from '../testing/graph.ts';
import { altered, refusalOf, refusedCode } from '../testing/refusal.ts';
import { admitTrustFoundation } from './admission.ts';
import { readApplicationFile } from './application-folder.ts';
import { buildCoreSourceIndex } from './core-source-index.ts';
import { consumeFoundationState } from './foundation-state.ts';
import { rootsOfClass } from './gate-contract-roots.ts';
import { mintM25bSchemaCapability } from './pinned-schema-compiler.ts';
import { assertIntentReport, assertRuntimeAbi } from './schema-capability-state.ts';
import { admitSemanticSource, consumeSemanticSource } from './semantic-source.ts';
import { assertSemanticSource } from './semantic-source-structure.ts';

type Changes = Record<string, unknown>;
/**
 * Parsed and frozen, because the code under test refuses open values; building the Core index, for
 * one, starts with a walk that demands a sealed tree.
 */
const shipped = (relativePath: string) =>
  deepFreezeExactJson(parseExactJson(readApplicationFile(relativePath)));

describe('the foundation', () => {
  const entries = trustRootEntries('FOUNDATION');

  test('is admitted in any order and handed over once', () => {
    const receipt = admitTrustFoundation(entries.toReversed());
    expect(receipt).toMatchObject({
      pinnedRootCount: 24,
      pinnedSchemaCount: 23,
      coreRuleCount: 13,
      coreAliasCount: 13,
    });
    // A copy has the same fields but is not the object that the state is filed under. It is tried
    // first, to show that a refused copy leaves the real receipt usable.
    expect(refusedCode(() => consumeFoundationState({ ...receipt }))).toBe(
      'ADMISSION_FOUNDATION_RECEIPT_INVALID',
    );
    expect(consumeFoundationState(receipt).coreIndex.aliasOwnerByRef['CORE-LEGACY:scope']).toBe(
      'CORE-SCOPE-AND-ACCEPTANCE',
    );
    expect(refusedCode(() => consumeFoundationState(receipt))).toBe('ADMISSION_FOUNDATION_RECEIPT_INVALID');
  });

  test('is refused for one changed byte in any of its files', () => {
    for (const [index, { rootId, raw }] of entries.entries()) {
      // `with` returns new arrays, so `entries` stays intact for the next round. The last byte
      // becomes a space, which is a change only as long as no file ends in one. The expected
      // `rootId` shows that the refusal names the changed file.
      const changed = entries.with(index, { rootId, raw: raw.with(raw.length - 1, 0x20) });
      expect(refusalOf(() => admitTrustFoundation(changed))).toMatchObject({
        code: 'TRUST_ROOT_DIGEST_MISMATCH',
        rootId,
      });
    }
  });

  test.each<[string, unknown[], string]>([
    ['one too few', [], 'FOUNDATION_SET_MISMATCH'],
    ['one twice', [entries[1]], 'FOUNDATION_SET_MISMATCH'],
    ['a root of another class', trustRootEntries('SEMANTIC_SOURCE'), 'FOUNDATION_SET_MISMATCH'],
    ['a third field', [{ ...entries[0], path: 'x' }], 'INVALID_INPUT'],
  ])('refuses entries with %s', (_name, first, code) => {
    // `first` takes the place of entry 0. An empty list leaves 23 entries and fails on the count;
    // `entries[1]` brings it back to 24, so only the comparison of ids can catch the repeat.
    expect(refusedCode(() => admitTrustFoundation([...first, ...entries.slice(1)] as never))).toBe(
      `ADMISSION_${code}`,
    );
  });
});

describe('the Core index', () => {
  const core = shipped('data/brain/core.json');

  // `items.length` cuts the array itself to 12 rows. In the last case both Cyrillic ids are well
  // formed, but they raise the total from 13 aliases to 14, which breaks the rule of one alias per
  // row. The duplicates are found at the later row that already held the id or alias.
  test.each<[Changes, string]>([
    [{ schemaVersion: 2 }, 'INVALID'],
    [{ 'items.length': 12 }, 'INVALID'],
    [{ 'items.0.id': 'core-x' }, 'INVALID'],
    [{ 'items.0.id': 'CORE-NO-SECRETS' }, 'DUPLICATE_ID'],
    [{ 'items.0.metadata.version': '1.0' }, 'INVALID'],
    [{ 'items.0.legacyIds': ['scope'] }, 'DUPLICATE_ALIAS'],
    [{ 'items.0.legacyIds': ['-x'] }, 'INVALID'],
    [{ 'items.0.legacyIds': ['один', 'два'] }, 'INVALID'],
  ])('refuses %j', (changes, code) => {
    expect(refusedCode(() => buildCoreSourceIndex(altered(core, changes)))).toBe(`ADMISSION_CORE_${code}`);
  });

  test("a rule's hash covers also the fields that the index doesn't read", () => {
    const hashes = (value: unknown) =>
      Object.values(buildCoreSourceIndex(value).byRuleId).map((rule) => rule.sourceRuleHash);
    const [before, after] = [hashes(core), hashes(altered(core, { 'items.3.body': 'Anything goes.' }))];
    // Keeps the positions whose hash changed; `[3]` means the edit reached its own rule and no
    // other.
    expect(after.flatMap((hash, index) => (hash === before[index] ? [] : index))).toEqual([3]);
  });
});

test('a schema outside the policy is refused, and only a successful extension spends the token', () => {
  const token = consumeFoundationState(
    admitTrustFoundation(trustRootEntries('FOUNDATION')),
  ).schemaCompilationToken;
  const roots = [...rootsOfClass('M2_5B_SCHEMA'), ...rootsOfClass('M2_6_SCHEMA')];
  // Returns a function, so that the call can be made inside `refusalOf`. The changes go to the
  // first schema only; the others are plain sealed copies.
  const extend = (changes: Changes) => () =>
    mintM25bSchemaCapability(
      token,
      roots.map((root, index) => ({
        root,
        value: altered(shipped(root.relativePath), index === 0 ? changes : {}),
      })),
    );
  const cases: [Changes, string][] = [
    [{ $schema: 'http://json-schema.org/draft-07/schema' }, 'identity does not match'],
    [{ 'x-hashProfiles.algorithm': 'SHA-1' }, 'wrong algorithm policy'],
    [{ 'x-hashProfiles.materialHash': undefined }, 'differ from code-owned bindings'],
    [
      { 'x-hashProfiles.materialHash': 'VARNOLT:G11_MATERIAL:1 + NUL + materialRef + NUL + it' },
      'its recipe',
    ],
    [{ properties: { format: {} } }, 'outside the pinned policy'],
    [{ properties: { a: { $ref: 'other.schema.json#/a' } } }, 'local fragment references only'],
    [{ type: 'thing' }, 'failed local Draft-07 validation'],
    [{ properties: { a: { $ref: '#/nowhere' } } }, 'failed synchronous local compilation'],
    [{ properties: { a: { maxLenght: 1 } } }, 'failed synchronous local compilation'],
  ];
  // All nine failures use the same token. If one of them spent it, the later cases would fail with
  // a token error instead of their own words, and the successful call below could not work.
  for (const [changes, words] of cases) expect(refusalOf(extend(changes)).message).toContain(words);
  // Equal fields are not enough for a root: a spread copy is refused, so callers must pass the
  // catalog's own objects.
  const copies = roots.map((root) => ({ root: { ...root }, value: shipped(root.relativePath) }));
  expect(refusedCode(() => mintM25bSchemaCapability(token, copies))).toBe(
    'ADMISSION_FOUNDATION_SET_MISMATCH',
  );
  expect(extend({})().schemaCount).toBe(29);
  expect(refusedCode(extend({}))).toBe('ADMISSION_SCHEMA_TOKEN_INVALID');
});

describe('the capability', () => {
  const nested = (depth: number) => JSON.parse(`${'['.repeat(depth)}1${']'.repeat(depth)}`);
  const shared = Object.freeze({});

  // `SCHEMA_INVALID` means that the value got past the limits and was then judged by its schema,
  // so each pair marks both sides of a limit. The long string is one character short of 8 MiB
  // (8,388,608); its two JSON quotes take it to 8,388,609. The getter fails the test if it is ever
  // run, so accessors must be found without reading them.
  test.each<[string, unknown, string]>([
    ['100,000 nodes', deepFreezeExactJson({ a: new Array(99_997).fill(0) }), 'SCHEMA_INVALID'],
    ['one node more', deepFreezeExactJson({ a: new Array(99_998).fill(0) }), 'LIMIT_EXCEEDED'],
    ['128 levels', deepFreezeExactJson(nested(128)), 'SCHEMA_INVALID'],
    ['one level more', deepFreezeExactJson(nested(129)), 'LIMIT_EXCEEDED'],
    ['more than 8 MiB', 'x'.repeat(8_388_607), 'LIMIT_EXCEEDED'],
    ['an open record', Object.freeze({ a: {} }), 'NOT_EXACT'],
    ['a shared record', Object.freeze([shared, shared]), 'NOT_EXACT'],
    [
      'a getter',
      Object.freeze(Object.defineProperty({}, 'a', { enumerable: true, get: () => expect.unreachable() })),
      'NOT_EXACT',
    ],
  ])('bounds a value before its schema sees it: %s', (_name, value, code) => {
    expect(refusedCode(() => assertIntentReport(testCapability(), value))).toBe(`ADMISSION_VALUE_${code}`);
  });

  test("can't be copied", () => {
    expect(refusedCode(() => assertIntentReport({ ...testCapability() }, shared))).toBe(
      'ADMISSION_SCHEMA_TOKEN_INVALID',
    );
  });
});

test('the runtime floor reads only a plain major version', () => {
  // `020.1` counts as 20, and what follows the first dot doesn't matter. The number 24 is refused
  // below because only strings are read.
  for (const version of ['20', '020.1', '31.2.0']) assertRuntimeAbi(version);
  for (const version of ['19.9.0', 'v22.1.0', '24a', '', 24])
    expect(refusedCode(() => assertRuntimeAbi(version))).toBe('ADMISSION_RUNTIME_ABI_UNSUPPORTED');
});

describe('the semantic block', () => {
  const file = 'data/control/semantic-block.json';
  // These become dotted paths that `altered` splits at each dot, so an id used here must not
  // contain one.
  const check = 'checkSemantics.CHECK-G08-TASK-COMPLETION';
  const guard = 'guardSemantics.G11_COMMUNICATION';
  const rule = 'coreRouting.CORE-NO-SECRETS';

  test('is admitted from its bytes only, and handed over once', () => {
    const receipt = admitSemanticSource(readApplicationFile(file));
    expect(consumeSemanticSource(receipt).source).toEqual(shipped(file));
    expect(refusedCode(() => consumeSemanticSource(receipt))).toBe(
      'ADMISSION_SEMANTIC_SOURCE_RECEIPT_INVALID',
    );
    expect(refusedCode(() => admitSemanticSource(file as never))).toBe('ADMISSION_SEMANTIC_BLOCK_INVALID');
  });

  // Each case must get past the earlier checks to reach its own. The overlap case therefore sets
  // both lists to the same well-prefixed condition: an empty list would stop at `cardinality`, and
  // a `G07` prefix under this G08 check at `prefixed`.
  test.each<[Changes, stage: string, words: string]>([
    [{ more: 1 }, 'SOURCE', 'missing or extra fields'],
    [{ unknownPolicy: 'GREEN' }, 'SOURCE', 'policy or identity'],
    [{ 'm2_2Baseline.rawByteLength': 1 }, 'BASELINE', 'reviewed registry'],
    [{ 'm2_2Baseline.guards.G02_REQUIREMENTS.requirementRefs': ['R-V2-26'] }, 'BASELINE', 'parity'],
    [{ [`${check}.checkVersion`]: 1 }, 'CHECK', 'determinism policy'],
    [{ [`${check}.inputSlots.TASK_COMPLETION_REPORT.maxBytes`]: 1 }, 'CHECK', 'exact schema contract'],
    [{ [`${check}.redConditionRefs`]: [] }, 'CHECK', 'cardinality'],
    [{ [`${check}.redConditionRefs`]: ['CONDITION-G07-X'] }, 'CHECK', 'prefixed'],
    [
      {
        [`${check}.redConditionRefs`]: ['CONDITION-G08-X'],
        [`${check}.greenConditionRefs`]: ['CONDITION-G08-X'],
      },
      'CHECK',
      'overlap',
    ],
    [{ [`${check}.resultPolicy.unknownDecision`]: 'GREEN' }, 'CHECK', 'fail closed'],
    [{ [`${check}.executionPolicy.enforcement`]: 'ADVISORY_ONLY' }, 'CHECK', 'fixed role'],
    [{ [`${guard}.actionTypes`]: ['SING'] }, 'GUARD', 'unknown identity'],
    [{ [`${guard}.waiverPolicy`]: 'ALWAYS' }, 'GUARD', 'waiver'],
    [{ [`${guard}.requiredCheckIds`]: ['CHECK-G11-FACTUAL-INTEGRITY'] }, 'GUARD', 'code-owned table'],
    [{ [`${rule}.primaryGuardId`]: 'G13_MORE' }, 'CORE', 'primary guard is unknown'],
    [
      { [`${rule}.primaryGuardId`]: 'G12_VALUE_SCOPE', [`${rule}.secondaryGuardIds`]: ['G12_VALUE_SCOPE'] },
      'CORE',
      'repeat',
    ],
  ])("can't depart from the code's tables by %j", (changes, stage, words) => {
    // The changed value goes straight to the structure check, without passing through the
    // admission from bytes, so the refusal comes from the tables.
    expect(refusalOf(() => assertSemanticSource(altered(shipped(file), changes)))).toMatchObject({
      code: `ADMISSION_SEMANTIC_${stage}_INVALID`,
      message: expect.stringContaining(words),
    });
  });
});
