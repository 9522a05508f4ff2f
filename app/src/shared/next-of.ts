/** Answers where the next sign stands. Each stretch of the text is looked through once, however often it is asked. */
export function nextOf(text: string, sign: RegExp): (from: number) => number {
  const pattern = new RegExp(sign, 'g');
  let at = -1;
  return (from) => {
    if (at < from) {
      pattern.lastIndex = from;
      at = pattern.exec(text)?.index ?? Number.POSITIVE_INFINITY;
    }
    return at;
  };
}
