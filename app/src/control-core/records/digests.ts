import { createHash, timingSafeEqual } from 'node:crypto';

/** What a record's own hash member holds while the record is hashed. */
export const ZERO_DIGEST = '0'.repeat(64);

export const isDigest = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);

/** SHA-256 of bytes, or of a text's UTF-8, in lower-case hexadecimal. */
export const sha256Hex = (content: string | Uint8Array): string =>
  createHash('sha256').update(content).digest('hex');

/** Compares in constant time. What is no digest equals nothing. */
export const sameDigest = (one: unknown, other: unknown): boolean =>
  isDigest(one) && isDigest(other) && timingSafeEqual(Buffer.from(one, 'hex'), Buffer.from(other, 'hex'));
