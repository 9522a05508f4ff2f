// Which lines of a text a change leaves alone.

type Pair = readonly [old: number, now: number];
type Lines = readonly string[];

/** The places of the lines that both parts hold equally often; if there are any, of those that both hold only once. */
function landmarks(olds: Lines, news: Lines, from: Pair, to: Pair): Pair[] {
  const places = new Map<string, [old: number[], now: number[]]>();
  const placesOf = (line: string) => places.get(line) ?? places.set(line, [[], []]).get(line);
  for (let at = from[0]; at < to[0]; at++) placesOf(olds[at] ?? '')?.[0].push(at);
  for (let at = from[1]; at < to[1]; at++) placesOf(news[at] ?? '')?.[1].push(at);
  const even = [...places.values()].filter(([old, now]) => old.length === now.length);
  const single = even.filter(([old]) => old.length === 1);
  const pairs = (single.length > 0 ? single : even).flatMap(([old, now]) =>
    old.map((at, index): Pair => [at, now[index] ?? at]),
  );
  return inSameOrder(pairs.sort((a, b) => a[0] - b[0]));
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
  function compare([old, now]: Pair, [oldEnd, nowEnd]: Pair): void {
    while (old < oldEnd && now < nowEnd && olds[old] === news[now]) kept.push([old++, now++]);
    const tail: Pair[] = [];
    while (old < oldEnd && now < nowEnd && olds[oldEnd - 1] === news[nowEnd - 1])
      tail.push([--oldEnd, --nowEnd]);
    let start: Pair = [old, now];
    const marks = old < oldEnd && now < nowEnd ? landmarks(olds, news, start, [oldEnd, nowEnd]) : [];
    for (const mark of marks) {
      compare(start, mark);
      start = mark;
    }
    if (marks.length > 0) compare(start, [oldEnd, nowEnd]);
    for (const pair of tail.reverse()) kept.push(pair);
  }
  compare([0, 0], [olds.length, news.length]);
  return kept;
}
