/** As `matchAll`, which copies its pattern at every call: that costs more than searching a word in which nothing is. */
export const allMatches = (text: string, pattern: RegExp): Iterable<RegExpExecArray> =>
  text.search(pattern) === -1 ? [] : text.matchAll(pattern);
