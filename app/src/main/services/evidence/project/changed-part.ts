/** The length of the beginning that two texts share. */
export function commonStart(one: string, other: string): number {
  let length = 0;
  while (length < one.length && one.charCodeAt(length) === other.charCodeAt(length)) length += 1;
  return length;
}

/** Where two texts differ: from `head` to `beforeEnd` in the first, to `afterEnd` in the second. */
export function changedPart(
  before: string,
  after: string,
): { head: number; beforeEnd: number; afterEnd: number } {
  const head = commonStart(before, after);
  let [beforeEnd, afterEnd] = [before.length, after.length];
  while (beforeEnd > head && afterEnd > head && before[beforeEnd - 1] === after[afterEnd - 1]) {
    beforeEnd -= 1;
    afterEnd -= 1;
  }
  return { head, beforeEnd, afterEnd };
}
