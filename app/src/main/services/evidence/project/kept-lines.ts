// Which lines of a text a change leaves alone.

type Pair = readonly [old: number, now: number];
type Lines = readonly string[];

/** The places of the lines that both parts hold equally often; if there are any, of those that both hold only once. */
function landmarks(olds: Lines, news: Lines, from: Pair, to: Pair, nextTwin: Int32Array): Pair[] {
  const found = new Map<string, { old: number; now: number; next: number }>();
  for (let at = from[0]; at < to[0]; at++) {
    const line = found.get(olds[at] ?? '');
    if (line) line.old++;
    else found.set(olds[at] ?? '', { old: 1, now: 0, next: 0 });
  }
  for (let at = to[1] - 1; at >= from[1]; at--) {
    const line = found.get(news[at] ?? '');
    if (!line) continue;
    line.now++;
    nextTwin[at] = line.next;
    line.next = at;
  }
  let most = Infinity;
  for (const { old, now } of found.values()) if (old === 1 && now === 1) most = 1;
  const pairs: Pair[] = [];
  for (let at = from[0]; at < to[0]; at++) {
    const line = found.get(olds[at] ?? '');
    if (!line || line.old !== line.now || line.old > most) continue;
    pairs.push([at, line.next]);
    line.next = nextTwin[line.next] ?? 0;
  }
  return inSameOrder(pairs);
}

/** As many of these sorted pairs as stand in the same order in both texts. */
function inSameOrder(pairs: readonly Pair[]): Pair[] {
  type Chain = { readonly pair: Pair; readonly before: Chain | undefined };
  /** Of the chains of each length the one that ends earliest in the new text. */
  const chains: Chain[] = [];
  for (const pair of pairs) {
    let [length, longer] = [0, chains.length];
    while (length < longer) {
      const middle = (length + longer) >> 1;
      if ((chains[middle]?.pair[1] ?? 0) < pair[1]) length = middle + 1;
      else longer = middle;
    }
    chains[length] = { pair, before: chains[length - 1] };
  }
  const kept: Pair[] = [];
  for (let chain = chains.at(-1); chain; chain = chain.before) kept.push(chain.pair);
  return kept.reverse();
}

/** The lines that stay, each with its place in the old and in the new text. */
export function keptLines(olds: Lines, news: Lines): Pair[] {
  const kept: Pair[] = [];
  const nextTwin = new Int32Array(news.length);
  function compare([old, now]: Pair, [oldEnd, nowEnd]: Pair): void {
    while (old < oldEnd && now < nowEnd && olds[old] === news[now]) kept.push([old++, now++]);
    const tail: Pair[] = [];
    while (old < oldEnd && now < nowEnd && olds[oldEnd - 1] === news[nowEnd - 1])
      tail.push([--oldEnd, --nowEnd]);
    let start: Pair = [old, now];
    const marks =
      old < oldEnd && now < nowEnd ? landmarks(olds, news, start, [oldEnd, nowEnd], nextTwin) : [];
    for (const mark of marks) {
      compare(start, mark);
      start = mark;
    }
    if (marks.length > 0) compare(start, [oldEnd, nowEnd]);
    // With no line to go by, those are kept that stand as far from the start as before.
    else
      for (; old < oldEnd && now < nowEnd; old++, now++) if (olds[old] === news[now]) kept.push([old, now]);
    for (const pair of tail.reverse()) kept.push(pair);
  }
  compare([0, 0], [olds.length, news.length]);
  return kept;
}
