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

/**
 * The lines of a text that a change of the whole text touches, as places in it. One that only replaces words here and
 * there leaves the lines between them alone.
 */
export function changedLines(before: string, after: string): [number, number][] {
  const [olds, news] = [before, after].map((text) => text.split(/(?<=\n)/)) as [string[], string[]];
  if (olds.length !== news.length) return [linesAround(before, changedPart(before, after))];
  const touched: [number, number][] = [];
  let at = 0;
  for (const [index, line] of olds.entries()) {
    const last = touched.at(-1);
    if (line !== news[index]) {
      if (last?.[1] === at) last[1] += line.length;
      else touched.push([at, at + line.length]);
    }
    at += line.length;
  }
  return touched;
}

/** A piece that was put in between two lines belongs to the one before it. */
function linesAround(
  text: string,
  { head, beforeEnd }: { head: number; beforeEnd: number },
): [number, number] {
  const start = head > 1 ? text.lastIndexOf('\n', head - 2) + 1 : 0;
  const end = text.indexOf('\n', Math.max(0, beforeEnd - 1)) + 1;
  return [start, end || text.length];
}
