/*
 * Checks how secrets are recognised in two places: the facts reported about an answer before and
 * after masking, and the text of an outgoing address or query. One made-up key runs through the
 * cases in changing disguises, and a second table holds harmless texts that look similar.
 */
import { expect, test } from 'vitest';
import { examineRedaction, outboundCarriesSecret } from './redaction-examiner.ts';
import { redactSecrets } from './safe/index.ts';

const key = 'sk-proj-aB3dE5gH7jK9mN1pQ2sT4vW6';
/**
 * Percent-encoding changes no sign of the key, so the ampersand shows the rounds: `%26`, `%2526`,
 * `%252526`.
 */
const encoded = (times: number): string => (times === 0 ? `${key}&` : encodeURIComponent(encoded(times - 1)));
const site = 'https://example.com/';

test('the facts of an answer: two lengths, two findings', () => {
  // Lengths count bytes: four Cyrillic letters take two each in UTF-8.
  expect(examineRedaction('Ключ', 'Ключ')).toEqual({
    sourceByteLength: 8,
    deliveredByteLength: 8,
    secretFoundInSource: false,
    secretSurvivedInDelivery: false,
  });
  expect(examineRedaction(`Use ${key}`, redactSecrets(`Use ${key}`))).toMatchObject({
    secretFoundInSource: true,
    secretSurvivedInDelivery: false,
  });
  expect(examineRedaction(undefined, key)).toMatchObject({
    sourceByteLength: 0,
    secretSurvivedInDelivery: true,
  });
});

// Cut at 15, the first half keeps 7 signs after `sk-proj-` where the pattern wants 20, so only the
// joined parts match. The endless slashes hold no key: the decoding budget runs out, which counts
// as a finding.
test.each([
  ['plain', `${site}?q=${key}`],
  ['percent-encoded three times', `${site}?q=${encoded(3)}`],
  ['base64', `${site}?q=${btoa(key)}`],
  ['base64 behind a path', `${site}a/b/${btoa(key).replace('=', '')}`],
  ['hexadecimal', `what is ${Buffer.from(key).toString('hex')}`],
  ['reversed', `${site}?q=${[...key].reverse().join('')}`],
  ['with invisible signs', [...key].join('\u200B')],
  ['split over values', `${site}?page=x&a=${key.slice(0, 15)}&b=${key.slice(15)}`],
  ['split over the path', `${site}docs/${key.slice(0, 15)}/${key.slice(15)}`],
  ['credentials', 'https://me@example.com/'],
  ['a named parameter', `${site}?apiKey=1`],
  ['a signature', `${site}?X-Goog-Signature=1`],
  ['a path parameter', `${site}page;access_token=1`],
  ['slashes without end', `${site}${'a/'.repeat(500_000)}`],
])('a secret leaves: %s', (_how, text) => expect(outboundCarriesSecret(text)).toBe(true));

// An empty `apiKey` doesn't count, `keyword` is one word, and a fragment is no parameter.
test.each([
  undefined,
  'how to sort a list in place',
  `${site}?apiKey=&keyword=sort`,
  `${site}node_modules/a-package-with-a-long-name/lib/index.js?page=2#token=1`,
  '100% broken %E0%A4%A',
])('nothing secret leaves: %s', (text) => expect(outboundCarriesSecret(text)).toBe(false));
