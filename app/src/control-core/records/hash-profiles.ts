/*
 * Turns a profile ID, identity segments and a payload into a SHA-256 digest, and verifies a digest
 * by computing it again. The profile decides how many segments there are, what each may hold and
 * how the payload is written. Segments are encoded before the payload, and either step throws on
 * input it can't accept, so nothing is hashed until all of it has passed.
 */
import { type ErrorDetails, HashProfileError } from './control-core-error.ts';
import { isDigest, sameDigest, sha256Hex } from './digests.ts';
import { CanonicalJsonWriter } from './exact-json-canonical.ts';
import { HASH_PROFILE_IDS, HASH_PROFILES, type HashProfile } from './hash-profile-catalog.ts';
import { isRecord } from './inert-record.ts';

export { HASH_PROFILE_IDS, HASH_PROFILES, HashProfileError };

function refuse(profileId: unknown, code: string, message: string, details?: ErrorDetails): never {
  throw new HashProfileError(code, message, { profileId, ...details });
}

export function getHashProfile(profileId: unknown): HashProfile {
  const profile = typeof profileId === 'string' ? HASH_PROFILES[profileId] : undefined;
  return profile ?? refuse(profileId, 'HASH_PROFILE_UNKNOWN', 'Unknown code-owned hash profile.');
}

function canonical(profile: HashProfile, value: unknown, omitted?: readonly string[]): string {
  const { maxBytes, maxDepth } = profile.canonicalLimits;
  try {
    // Any failure of the writer, a breached limit included, leaves here as
    // HASH_PROFILE_INVALID_JSON with the first error kept as its cause.
    return new CanonicalJsonWriter(maxBytes, maxDepth).render(value, omitted);
  } catch (cause) {
    const message = 'Hash profile input is not exact RFC 8785 / I-JSON data.';
    refuse(profile.id, 'HASH_PROFILE_INVALID_JSON', message, { cause });
  }
}

function encodeSegments(profile: HashProfile, segments: unknown): string[] {
  // Called only for its check; the rendered text is dropped. It runs first, so `undefined` in
  // place of the list is refused as invalid JSON and not as a wrong count.
  canonical(profile, segments);
  const expected = profile.segments.length;
  if (!Array.isArray(segments) || segments.length !== expected) {
    const message = 'Hash profile received the wrong number of identity segments.';
    refuse(profile.id, 'HASH_PROFILE_SEGMENT_MISMATCH', message, { expected });
  }
  return profile.segments.map(({ name, type }, index) => {
    const value: unknown = segments[index];
    // A NUL inside a segment would blur the borders: `A\0B` followed by `C` joins to the same text
    // as `A` followed by `B\0C`.
    if (type === 'TEXT' && typeof value === 'string' && value !== '' && !value.includes('\0')) return value;
    if (type === 'POSITIVE_INTEGER' && Number.isSafeInteger(value) && Number(value) >= 1)
      return String(value);
    const message =
      type === 'TEXT'
        ? 'Hash profile text segments must be non-empty strings without NUL.'
        : 'Hash profile revision segments must be positive safe integers.';
    return refuse(profile.id, 'HASH_PROFILE_INVALID_SEGMENT', message, { segment: name });
  });
}

function assertSortedSet({ id }: HashProfile, payload: unknown): void {
  const noSet = 'This hash profile requires an array of sorted unique strings.';
  if (!Array.isArray(payload)) refuse(id, 'HASH_PROFILE_INVALID_COLLECTION', noSet);
  payload.forEach((entry: unknown, index) => {
    if (typeof entry !== 'string') refuse(id, 'HASH_PROFILE_INVALID_COLLECTION', noSet, { index });
    // Strings compare by UTF-16 code units here, and `<=` catches a duplicate as well as a wrong
    // order. An empty list passes.
    if (index > 0 && entry <= payload[index - 1]) {
      const message = 'Hash profile string sets must already be unique and sorted by UTF-16 code units.';
      refuse(id, 'HASH_PROFILE_NON_CANONICAL_COLLECTION', message, { index });
    }
  });
}

function encodePayload(profile: HashProfile, payload: unknown): string {
  if (profile.payloadKind === 'UTF8_TEXT') {
    if (typeof payload !== 'string')
      refuse(
        profile.id,
        'HASH_PROFILE_INVALID_PAYLOAD',
        'This hash profile requires an exact UTF-8 text payload.',
      );
    // Checks the text's Unicode and size. The raw text is what gets hashed, without quotes or
    // escapes.
    canonical(profile, payload);
    return payload;
  }
  const text = canonical(profile, payload, profile.omitFields);
  if (profile.collectionPolicy === 'SORTED_UNIQUE_UTF16_STRINGS') assertSortedSet(profile, payload);
  // Names can only be left out of an object, so a list such as `[]` is refused under these
  // profiles.
  if (profile.omitFields.length > 0 && !isRecord(payload)) {
    const message = 'A profile with omitted hash fields requires a JSON object payload.';
    refuse(profile.id, 'HASH_PROFILE_INVALID_PAYLOAD', message);
  }
  return text;
}

/** SHA-256 of the profile's domain, each identity segment and the payload, with a NUL between them. */
export function hashWithProfile(profileId: string, segments: readonly unknown[], payload: unknown): string {
  const profile = getHashProfile(profileId);
  // The profile fixes the number of segments, and neither they nor the domain can hold a NUL. The
  // payload comes last, so its start is certain even if a text payload contains NULs.
  const identity = [profile.domain, ...encodeSegments(profile, segments)].join('\0');
  return sha256Hex(`${identity}\0${encodePayload(profile, payload)}`);
}

/** False only for a digest that differs: malformed input is refused. */
export function verifyHashWithProfile(
  profileId: string,
  segments: readonly unknown[],
  payload: unknown,
  expectedHash: unknown,
): boolean {
  if (!isDigest(expectedHash))
    refuse(
      profileId,
      'HASH_PROFILE_INVALID_DIGEST',
      'Expected SHA-256 must be 64 lowercase hexadecimal characters.',
    );
  return sameDigest(hashWithProfile(profileId, segments, payload), expectedHash);
}
