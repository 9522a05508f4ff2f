/*
 * Compares digests with texts spelled out by hand and hashed directly through Node's createHash,
 * so the expected values don't come from the code under test. The first table fixes the exact
 * layout of the hashed text, and the next ones fix which code each malformed input is refused
 * with. The rest covers the checks made while a catalog is built and the identity helpers of
 * control-hash-recipes.ts.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { refusalOf, refusedCode } from '../testing/refusal.ts';
import {
  conditionToReason,
  hashManifest,
  versionedCheckRef,
  versionedGuardRef,
} from './control-hash-recipes.ts';
import { buildCatalog } from './hash-profile-catalog.ts';
import {
  getHashProfile,
  HASH_PROFILES,
  hashWithProfile,
  HASH_PROFILE_IDS as IDS,
  verifyHashWithProfile,
} from './hash-profiles.ts';

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');
/**
 * Well formed but matching none of the inputs here, so a false answer or a refusal can't be blamed
 * on its form. It consists of letters so that toUpperCase really changes it.
 */
const DIGEST = 'a'.repeat(64);

// `\x00` stands where a digit follows, because `\0` before a digit would be an octal escape, which
// template literals and strict mode reject. The second row keeps the nested reportHash while the
// outer one is dropped.
test.each<[string, unknown[], unknown, string]>([
  [
    IDS.INTENT_REPORT,
    ['R', 12],
    { b: 1, reportHash: 'any', a: 'é' },
    'VARNOLT:INTENT_REPORT:1\0R\x0012\0{"a":"é","b":1}',
  ],
  [
    IDS.INTENT_REPORT,
    ['R', 1],
    { reportHash: '', s: { reportHash: 1 } },
    'VARNOLT:INTENT_REPORT:1\0R\x001\0{"s":{"reportHash":1}}',
  ],
  [IDS.RESPONSE_CONTENT, [], 'say "да"\n', 'VARNOLT:RESPONSE_CONTENT:1\0say "да"\n'],
  [IDS.RESPONSE_DECLARED_SINKS, [], ['A', 'B'], 'VARNOLT:RESPONSE_DECLARED_SINKS:1\0["A","B"]'],
  [IDS.RULE_REGISTRY, ['ID', 1], {}, 'VARNOLT:RULE_REGISTRY:2\0ID\x001\0{}'],
])('%s hashes its domain, its segments and its payload', (profileId, segments, payload, hashed) => {
  expect(hashWithProfile(profileId, segments, payload)).toBe(sha256(hashed));
  expect(verifyHashWithProfile(profileId, segments, payload, sha256(hashed))).toBe(true);
  expect(verifyHashWithProfile(profileId, segments, payload, DIGEST)).toBe(false);
});

// The NaN sits in reportHash, a field that is left out of the hash, and is refused all the same.
test.each<[string, string, unknown, unknown]>([
  ['UNKNOWN', 'toString', [], {}],
  ['INVALID_JSON', IDS.INTENT_REPORT, undefined, {}],
  ['INVALID_JSON', IDS.INTENT_REPORT, ['R', 1], { reportHash: Number.NaN }],
  ['INVALID_JSON', IDS.RESPONSE_CONTENT, [], '\ud800'],
  ['SEGMENT_MISMATCH', IDS.INTENT_REPORT, ['R'], {}],
  ['INVALID_SEGMENT', IDS.INTENT_REPORT, ['R', '1'], {}],
  ['INVALID_SEGMENT', IDS.INTENT_REPORT, ['R\x001', 1], {}],
  ['INVALID_PAYLOAD', IDS.INTENT_REPORT, ['R', 1], []],
  ['INVALID_PAYLOAD', IDS.RESPONSE_CONTENT, [], 1],
  ['INVALID_COLLECTION', IDS.RESPONSE_DECLARED_SINKS, [], ['A', 1]],
  ['NON_CANONICAL_COLLECTION', IDS.RESPONSE_DECLARED_SINKS, [], ['A', 'A']],
])('malformed input is refused as %s, never answered with false', (code, profileId, segments, payload) => {
  const refusal = refusalOf(() => verifyHashWithProfile(profileId, segments as never, payload, DIGEST));
  expect(refusal).toMatchObject({ name: 'HashProfileError', code: `HASH_PROFILE_${code}`, profileId });
});

test('an expected digest is tested before anything else', () => {
  // The profile ID is unknown as well, so this code shows that the digest is tested before the
  // lookup.
  expect(refusedCode(() => verifyHashWithProfile('none', [], {}, DIGEST.toUpperCase()))).toBe(
    'HASH_PROFILE_INVALID_DIGEST',
  );
});

test('no two of the 66 profiles may be confused', () => {
  const one = getHashProfile(IDS.INTENT_REPORT);
  // The first entry repeats both ID and domain, and the ID is reported because it is tested first.
  // The second repeats only the domain.
  const others = [one, { ...one, id: 'X' }, { ...one, id: 'X', domain: 'A\0B' }];
  expect(others.map((other) => refusedCode(() => buildCatalog([one, other])))).toEqual([
    'HASH_PROFILE_DUPLICATE_ID',
    'HASH_PROFILE_DUPLICATE_DOMAIN',
    'HASH_PROFILE_INVALID_DOMAIN',
  ]);
  expect(Object.keys(HASH_PROFILES)).toHaveLength(66);
});

// `DIGEST.slice(1)` is one character short, at 63. RULE_REGISTRY is in the catalog, yet
// hashManifest refuses it with a code of its own.
test.each<[string, () => unknown]>([
  ['CONTROL_CHECK_IDENTITY_INVALID', () => versionedCheckRef('CHECK-G01-', 1, 'no digest')],
  ['CONTROL_CHECK_IDENTITY_INVALID', () => versionedCheckRef('CHECK-G01', 0, DIGEST)],
  ['CONTROL_GUARD_IDENTITY_INVALID', () => versionedGuardRef('G13_MORE', 1, DIGEST)],
  ['CONTROL_HASH_IDENTITY_INVALID', () => versionedGuardRef('G12_VALUE_SCOPE', 1, DIGEST.slice(1))],
  ['CONTROL_REASON_IDENTITY_INVALID', () => conditionToReason('REASON-G01-X')],
  ['CONTROL_MANIFEST_PROFILE_INVALID', () => hashManifest(IDS.RULE_REGISTRY, {})],
])('a malformed identity is refused as %s', (code, work) => {
  expect(refusedCode(work)).toBe(code);
});
