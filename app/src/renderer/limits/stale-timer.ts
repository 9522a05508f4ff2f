/** A longer delay would overflow the timer and fire at once. */
const LONGEST_MS = 2 ** 31 - 1;

/** Replaces the timer that runs when a limit's period ends; none for a period without an end, or one that is over. */
export function scheduleLimitStaleTimer(
  previous: number | undefined,
  resetsAtSec: number | undefined,
  onFire: () => void,
): number | undefined {
  window.clearTimeout(previous);
  const wait = (resetsAtSec ?? 0) * 1000 - Date.now();
  return wait > 0 ? window.setTimeout(onFire, Math.min(wait + 1000, LONGEST_MS)) : undefined;
}
