// Answers of some engines carry citation marks: service words between private-use characters, which mean nothing to a person.
const OPEN = '\uE200';
const MARK = /[\uE200-\uE202]/;
const MARK_RUNS = /[\uE200-\uE202][ \t\uE200-\uE202]*/g;
const BLOCK = /\uE200[^\uE200\uE201]*\uE201[ \t]*/y;
const BLANKS = /[ \t]*/y;
const WORD = /(?:cite|turn\d+(?:view|search)\d+)(?![\p{L}\p{N}])/uy;
const NEXT_WORD = /[ \t\uE200-\uE202]+(?:cite|turn\d+(?:view|search)\d+)(?![\p{L}\p{N}])/uy;

interface Span {
  readonly start: number;
  readonly end: number;
}

/** Removes every citation mark; one space stays where a mark stood between two words. */
export function stripCiteMarkers<T>(raw: T): T | string {
  if (raw === undefined || raw === null) return raw;
  const text = String(raw);
  if (!MARK.test(text)) return text;
  const whole = withoutSpans(text, closedMarks(text));
  return withoutSpans(whole, cutMarks(whole)).replace(/[\uE200-\uE202]+/g, '');
}

/** How much of a growing text can be cleaned now: all of it, or up to the line with a mark that may still grow. */
export function settledCites(text: string): number {
  if (!MARK.test(text)) return text.length;
  const spans = closedMarks(text);
  const growing = spans.at(-1)?.end === text.length ? spans.pop() : undefined;
  let cut = Math.min(growing?.start ?? text.length, firstLooseMark(text, spans));
  if (cut === text.length) return cut;
  cut = lineStart(text, cut);
  // A mark may go over a line break: then its own line is held too.
  for (const { start, end } of spans.reverse()) if (start < cut && cut <= end) cut = lineStart(text, start);
  return cut;
}

const lineStart = (text: string, at: number) => (at > 0 ? text.lastIndexOf('\n', at - 1) + 1 : 0);

function firstLooseMark(text: string, spans: readonly Span[]): number {
  let from = 0;
  for (const { start, end } of [...spans, { start: text.length, end: text.length }]) {
    const loose = text.slice(from, start).search(MARK);
    if (loose >= 0) return from + loose;
    from = end;
  }
  return text.length;
}

/** Complete marks with the blanks around them, neighbours joined. */
function closedMarks(text: string): Span[] {
  const spans: Span[] = [];
  for (let at = text.indexOf(OPEN); at >= 0; ) {
    let end = at;
    for (let next = behind(BLOCK, text, end); next > end; next = behind(BLOCK, text, end)) end = next;
    if (end > at) spans.push({ start: beforeBlanks(text, at), end });
    at = text.indexOf(OPEN, Math.max(end, at + 1));
  }
  return spans;
}

/** What a stream that ended inside a mark leaves behind: an opening sign and service words. */
function cutMarks(text: string): Span[] {
  const spans: Span[] = [];
  let covered = 0;
  for (const { 0: run, index } of text.matchAll(MARK_RUNS)) {
    const sign = run.search(/[\uE200\uE202]/);
    let end = index + run.length;
    let next = behind(WORD, text, end);
    if (sign < 0 || index < covered || next === end) continue;
    while (next > end) {
      end = next;
      next = behind(NEXT_WORD, text, end);
    }
    covered = behind(BLANKS, text, end);
    spans.push({ start: beforeBlanks(text, index + sign), end: covered });
  }
  return spans;
}

function withoutSpans(text: string, spans: readonly Span[]): string {
  const kept: string[] = [];
  let from = 0;
  for (const { start, end } of spans) {
    const between = start > 0 && end < text.length && text[start - 1] !== '\n' && text[end] !== '\n';
    kept.push(text.slice(from, start), between ? ' ' : '');
    from = end;
  }
  return kept.join('') + text.slice(from);
}

/** Where a match that begins at `at` ends; `at` itself when there is none. */
function behind(pattern: RegExp, text: string, at: number): number {
  pattern.lastIndex = at;
  return pattern.test(text) ? pattern.lastIndex : at;
}

function beforeBlanks(text: string, at: number): number {
  let start = at;
  while (text[start - 1] === ' ' || text[start - 1] === '\t') start -= 1;
  return start;
}
