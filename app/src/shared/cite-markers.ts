const ANY = /[\uE200-\uE202]/;
const WHOLE_MARKS = /(?:\uE200[^\uE200\uE201]*\uE201[ \t]*)+/g;
// A stream that was cut inside a mark leaves its service words behind.
const SERVICE_WORD = '(?:cite|turn\\d+(?:view|search)\\d+)(?![\\p{L}\\p{N}])';
const CUT_MARK_RUN = /[\uE200\uE202][ \t\uE200-\uE202]*/gu;
const SERVICE_WORDS = new RegExp(`${SERVICE_WORD}(?:[ \\t\\uE200-\\uE202]+${SERVICE_WORD})*[ \\t]*`, 'uy');

const isBlank = (char: string | undefined) => char === ' ' || char === '\t';

/** Answers of some engines are interleaved with marks that mean nothing to a person: private-use signs around service words. */
export function stripCiteMarkers(raw: string): string;
export function stripCiteMarkers<Absent extends null | undefined>(raw: Absent): Absent;
export function stripCiteMarkers(raw: unknown): string | null | undefined;
export function stripCiteMarkers(raw: unknown): string | null | undefined {
  if (raw === undefined || raw === null) return raw;
  const text = String(raw);
  if (!ANY.test(text)) return text;
  const whole = removeStretches(text, WHOLE_MARKS, (match) => match.index + match[0].length);
  const cut = removeStretches(whole, CUT_MARK_RUN, (match) => {
    SERVICE_WORDS.lastIndex = match.index + match[0].length;
    return SERVICE_WORDS.test(whole) ? SERVICE_WORDS.lastIndex : undefined;
  });
  return cut.replace(/[\uE200-\uE202]+/g, '');
}

/** Takes out every stretch found, with the blanks before it; between two words one blank stays. */
function removeStretches(
  text: string,
  pattern: RegExp,
  endOf: (match: RegExpExecArray) => number | undefined,
): string {
  let shown = '';
  let done = 0;
  pattern.lastIndex = 0;
  for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
    const end = endOf(match);
    if (end === undefined) continue;
    let start = match.index;
    while (start > done && isBlank(text[start - 1])) start -= 1;
    const between = start > 0 && end < text.length && text[start - 1] !== '\n' && text[end] !== '\n';
    shown += text.slice(done, start) + (between ? ' ' : '');
    done = end;
    pattern.lastIndex = end;
  }
  return shown + text.slice(done);
}
