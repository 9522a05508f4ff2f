// The factual check names a disputed claim only by its bytes. Here that address becomes words for the agent
// and the person.
import { buildEngineClaimsBlueprint } from '../../../control-adapters/claims/engine-claims-blueprint.ts';
import { preparedText } from '../../../control-adapters/prepared-text.ts';
import type { RawCheckOutcome } from '../../../control-core/gate/record-types.ts';
import type { ExecutionTrace } from '../../../control-core/reports/execution-trace.ts';
import { failedStepWord } from '../../../control-core/truthfulness/g11-trace-facts.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import type { HeldQuote } from './control-door-word.ts';

const MAX_QUOTE_CHARS = 200;
const HALF_CHARACTER_AT_END = /[\uD800-\uDBFF]$/;

function toMeasure(phrase: string): string {
  if (phrase.length <= MAX_QUOTE_CHARS) return phrase;
  return `${phrase
    .slice(0, MAX_QUOTE_CHARS - 1)
    .replace(HALF_CHARACTER_AT_END, '')
    .trimEnd()}…`;
}

/** The first disputed phrase of an answer; null when there is nothing to name. */
export function heldQuoteFor(
  rawText: string | null | undefined,
  factualOutcome: Pick<RawCheckOutcome, 'claimSpans'> | null | undefined,
  trace: ExecutionTrace | null = null,
): HeldQuote | null {
  const [first, ...others] = factualOutcome?.claimSpans ?? [];
  if (!rawText || !first) return null;
  const [startByte, endByte] = first;
  // The spans were measured on the prepared text, in which a masked secret has another length.
  const text = preparedText(rawText, redactSecrets);
  const bytes = Buffer.from(text);
  if (!first.every(Number.isSafeInteger) || startByte < 0 || startByte >= endByte || endByte > bytes.length)
    return null;
  const quote = toMeasure(
    redactSecrets(bytes.toString('utf8', startByte, endByte))
      .replace(/\s+/g, ' ')
      .trim(),
  );
  if (!quote) return null;

  const claims = Object.values(buildEngineClaimsBlueprint(text, { materialRevision: 1 })?.claims ?? {});
  const deed =
    claims.find((claim) => claim.startByte === startByte && claim.endByte === endByte)?.claimClass ?? null;
  return Object.freeze({ quote, more: others.length, deed, failed: failedStepWord(trace, deed, quote) });
}
