/** Keeps what came in last: sets and maps list their members in the order of arrival. */
export function dropOldest(kept: Set<string> | Map<string, unknown>, cap: number): void {
  for (const oldest of kept.keys()) {
    if (kept.size <= cap) return;
    kept.delete(oldest);
  }
}
