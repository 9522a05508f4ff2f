const KEPT = 4;

/**
 * Keeps what `read` made of its last few texts. A change is judged before its card and again after it, both times on
 * the old and the new text, and parsing them is most of the cost. No answer (null) is not kept.
 */
export function keepingRecent<Rest extends unknown[], Reading>(
  read: (name: string, text: string, ...rest: Rest) => Reading | null,
): typeof read {
  let recent: { name: string; text: string; reading: Reading }[] = [];
  return (name, text, ...rest) => {
    const known = recent.find((entry) => entry.name === name && entry.text === text);
    if (known) return known.reading;
    const reading = read(name, text, ...rest);
    if (reading !== null) recent = [{ name, text, reading }, ...recent].slice(0, KEPT);
    return reading;
  };
}
