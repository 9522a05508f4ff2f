/** A short sum of a text, to tell whether it is still the same. No safeguard against forgery. */
export function textSum(text: string): number {
  let sum = 0;
  for (const sign of text) sum = (31 * sum + sign.charCodeAt(0)) | 0;
  return sum;
}
