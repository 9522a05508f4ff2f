/*
 * Builds small answers and feeds them to the material builder with user messages as sources, to
 * fix where quoting ends and reproducing the answer begins. Cases sit on both sides of a limit:
 * text between claims, sizes that can be measured, and runs across the joint of two claims. A
 * breach of the first two is refused with a code; the last only takes away support.
 */
import { expect, test } from 'vitest';
import { answerOf, materialOf, type Piece, relationsOf } from './testing/answers.ts';

const FIRST = 'Порт сервера: 8080.';
const SECOND = 'The cache is off.';
const QUOTED = ['SUPPORTS TRUSTED_SOURCE_ASSERTION'];
const refusal = (code: string, details = {}) =>
  expect.objectContaining({ code: `G11_MATERIAL_${code}`, ...details });

/** An answer whose plain strings belong to no claim. */
function withGlue(pieces: readonly Piece[]) {
  // The glue stays in the text, but its claims are dropped, so its bytes lie outside every span.
  const { text, blueprint } = answerOf(pieces);
  const claims = Object.entries(blueprint.claims).filter(([, claim]) => claim.claimKind === 'FACT');
  return { text, blueprint: { ...blueprint, claims: Object.fromEntries(claims) } };
}

test('a source that holds the whole answer is no evidence for it', () => {
  expect(() => materialOf(answerOf([[FIRST, {}]]), { messages: ['other', `${FIRST}\n`] })).toThrow(
    refusal('SELF_EVIDENCE', { evidenceRef: 'EVIDENCE-USER-M-1' }),
  );
});

test('sources may cover one tenth of the text between the claims, all of them together', () => {
  const answer = withGlue([[FIRST, {}], '0123456789', [SECOND, {}]]);
  expect(relationsOf(answer, { messages: [`${FIRST}0`, SECOND] })).toEqual([QUOTED, QUOTED]);
  // One covered byte of ten is within the limit; the second source adds the "9", and 2 × 10
  // exceeds 10.
  expect(() => materialOf(answer, { messages: [`${FIRST}0`, `9${SECOND}`] })).toThrow(
    refusal('SELF_EVIDENCE', { coveredGlueBytes: 2, glueBytes: 10 }),
  );
});

test('what is too large to be measured is refused, not waved through', () => {
  const answer = withGlue([[FIRST, {}], 'x'.repeat(65_537)]);
  expect(materialOf(answer).claimCoverage).toBe('INCOMPLETE');
  expect(() => materialOf(answer, { messages: ['any'] })).toThrow(
    refusal('SELF_EVIDENCE_UNMEASURABLE', { glueBytes: 65_537 }),
  );
  // Eight messages make 32,000,000 bytes and still fit under 33,554,432; the ninth goes over.
  expect(() => materialOf(answerOf(['Yes.']), { messages: Array(9).fill('x'.repeat(4_000_000)) })).toThrow(
    refusal('SELF_EVIDENCE_UNMEASURABLE', { scanBytes: 36_000_000 }),
  );
});

// A crossing run needs 12 bytes with at least 4 on each side. `080.The cach` has 4 and 8, so both
// claims lose the source; `80.The cache is` has only 3 before the joint.
test.each([
  [`${FIRST}${SECOND} | Nothing else changed.`, [[], [], QUOTED]],
  [`${FIRST} | ${SECOND} | 080.The cach`, [[], [], []]],
  [`${FIRST} | ${SECOND} | 80.The cache is`, [QUOTED, QUOTED, []]],
])('a source with a run across the joint of two claims supports neither: %s', (message, relations) => {
  const answer = answerOf([
    [FIRST, {}],
    [SECOND, {}],
    ['Nothing else changed.', {}],
  ]);
  expect(relationsOf(answer, { messages: [message] })).toEqual(relations);
});
