import { allMatches } from './all-matches.ts';
import { PROVIDER_KEYS } from './key-forms.ts';
import { cutKeyEnd, privateKeyBlocks } from './private-keys.ts';
import { spacedSecrets } from './spaced-secrets.ts';

const MIN_KNOWN_SECRET = 8;

interface Hit {
  readonly start: number;
  readonly end: number;
  readonly mask: string;
}

/**
 * The text with every secret masked; the very same text when there is none. Masking a masked text changes nothing.
 * Mask first, then cut: a cut key is too short to be known. Untrusted text gets a coarse cap before.
 */
export function redactSecrets(text: string): string {
  const hits = [...privateKeys(text), ...spacedHits(text), ...providerKeys(text)];
  if (hits.length === 0) return text;
  hits.sort((a, b) => a.start - b.start);
  const kept: string[] = [];
  let from = 0;
  for (const { start, end, mask } of hits) {
    // Hits may overlap: together they are one, under the first one's mask.
    if (start >= from) kept.push(text.slice(from, start), mask);
    from = Math.max(from, end);
  }
  return kept.join('') + text.slice(from);
}

const privateKeys = (text: string): Hit[] =>
  privateKeyBlocks(text).flatMap(({ start, body, end = cutKeyEnd(text, body) }) =>
    end > body ? [{ start, end, mask: '[private-key]***' }] : [],
  );

const spacedHits = (text: string): Hit[] =>
  spacedSecrets(text).map((span) => ({ ...span, mask: '[token]***' }));

const providerKeys = (text: string): Hit[] =>
  Array.from(allMatches(text, PROVIDER_KEYS), ({ 0: key, index }) => ({
    start: index,
    end: index + key.length,
    mask: '[key]***',
  }));

/** Masks a secret that the caller holds in its hands, whatever its form. */
export function redactKnownSecret<T>(text: T, secret: unknown, mask?: string): T | string {
  if (text === undefined || text === null) return text;
  if (typeof secret !== 'string' || secret.length < MIN_KNOWN_SECRET) return String(text);
  return String(text).replaceAll(secret, () => mask || '[key]***');
}
