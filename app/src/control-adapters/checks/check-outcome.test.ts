/*
 * Pins down the common answer of the checks: reasons are sorted and unique, the result is frozen,
 * unsound claim spans are dropped, and an unknown error is reduced to one fixed code.
 */
import { expect, it } from 'vitest';
import { AdmissionError, HashProfileError } from '../../control-core/records/control-core-error.ts';
import { diagnosticErrorCode, outcomeFactory } from './check-outcome.ts';

const outcome = outcomeFactory('KIND');
const spansOf = (spans: unknown) => outcome('CHECK', 'RED', [], 'COMPLETE', null, spans).claimSpans;

it('sorts the reasons, names each once, and cannot be changed', () => {
  const row = outcome('CHECK', 'YELLOW', ['B', 'A', 'B']);
  expect(row.reasonCodes).toEqual(['A', 'B']);
  expect([row, row.reasonCodes, row.claimSpans].every(Object.isFrozen)).toBe(true);
});

it('keeps the first eight sound spans in their order', () => {
  // Only the first and last entries are sound. The others are empty, negative, reversed,
  // fractional, not an array, or three numbers long.
  const mixed = JSON.parse('[[5,9], [9,9], [-1,3], [2,1], [1.5,4], "text", [1,2,3], [0,2]]');
  expect(JSON.stringify(spansOf(mixed))).toBe('[[5,9],[0,2]]');
  const many = Array.from({ length: 12 }, (_, at) => [at, at + 1]);
  expect(spansOf(many)).toEqual(many.slice(0, 8));
});

it('lets only the code of an admission error out', () => {
  const { proxy, revoke } = Proxy.revocable({}, {});
  // Even instanceof throws on a revoked proxy, so this cause reaches the catch branch of
  // diagnosticErrorCode.
  revoke();
  expect(diagnosticErrorCode(new AdmissionError('REFUSED', 'A secret message.'))).toBe('REFUSED');
  for (const cause of [
    new HashProfileError('OTHER', ''),
    new Error('plain'),
    { code: 'FORGED' },
    null,
    proxy,
  ]) {
    expect(diagnosticErrorCode(cause)).toBe('UNEXPECTED_ERROR');
  }
});
