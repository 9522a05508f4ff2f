// With the `u` flag a whole pair is one character, so only half of one matches.
const INEXACT_CHARACTERS = /[\p{Surrogate}\p{Noncharacter_Code_Point}]/gu;

/**
 * The text that the gate judges, and over which every span is measured: redacted, then made exact. Half a
 * character can't be hashed, and would cost the person the whole answer.
 */
export function preparedText(rawText: string, redact: (text: string) => string): string {
  const redacted = redact(rawText);
  return typeof redacted === 'string' ? redacted.replace(INEXACT_CHARACTERS, '\uFFFD') : '';
}
