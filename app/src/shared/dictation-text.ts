import { JOINING_WORDS } from './voice/sign-orders.ts';
import { holdsSpelt } from './voice/spelt-out.ts';

const SILENCE_PEAK_DBFS = -45;
const SILENCE_PEAK = 10 ** (SILENCE_PEAK_DBFS / 20);

/** The very same samples, or none when even the loudest is silence. */
export function dropIfSilent(samples: Float32Array): Float32Array {
  if (samples.length === 0) return samples;
  let peak = 0;
  for (const sample of samples) peak = Math.max(peak, Math.abs(sample));
  return peak < SILENCE_PEAK ? new Float32Array(0) : samples;
}

/**
 * "Ждали, ждали, ждали", "точка, точка, запятая": people say a word two or three times on purpose. A recogniser goes on,
 * and who stutters says a short one or begins a clause anew: "когда, когда".
 */
export const isEmphasis = (word: string, times: number): boolean =>
  (times === 2 || times === 3) &&
  /^\p{L}{4,}$/u.test(word.trim()) &&
  !new RegExp(`^(?:${JOINING_WORDS})$`, 'i').test(word.trim());

/** A recogniser sometimes loops on a phrase: three and more equal parts between commas become one. */
export function cleanRepeats<Text extends string | null | undefined>(text: Text): Text | string {
  if (!text) return text;
  // The comma in 4,5 or 10,000 belongs to the number.
  const parts = text.split(/(?<!\d),\s*|,(?!\d)\s*/);
  const kept: string[] = [];
  for (let at = 0, next = 0; at < parts.length; at = next) {
    const key = keyOf(parts[at]);
    next = at + 1;
    while (key && next < parts.length && keyOf(parts[next]) === key) next += 1;
    const isLoop = next - at >= 3 && !isEmphasis(key, next - at);
    kept.push(...parts.slice(at, isLoop ? at + 1 : next));
  }
  return kept.join(', ').replace(/\s+/g, ' ').trim();
}

const keyOf = (part = '') => (holdsSpelt(part) ? '' : part.trim().toLowerCase());

interface TermFix {
  readonly to: string;
  readonly from: readonly string[];
}

/** One term on each line: the right word, a colon, and what the recogniser makes of it, separated by commas. */
export function parseDict(text?: string | null): TermFix[] {
  return (text ?? '').split('\n').flatMap((line) => {
    const colon = line.indexOf(':');
    if (colon === -1) return [];
    const to = line.slice(0, colon).trim();
    const from = line
      .slice(colon + 1)
      .split(',')
      .map((variant) => variant.trim())
      .filter(Boolean);
    return to && from.length > 0 ? [{ to, from }] : [];
  });
}
