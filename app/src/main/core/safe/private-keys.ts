// The label is bounded, so that a stream knows when a header can no longer become a private key's.
const LABEL = '(?:[A-Z0-9 ]{1,24} )?PRIVATE KEY(?: BLOCK)?-----';
const BEGIN = new RegExp(`-----BEGIN ${LABEL}`, 'g');
const END = new RegExp(`-----END ${LABEL}`, 'g');
const GROWING_BEGIN = /-----BEGIN[A-Z0-9 -]{0,48}$/;

// A line may end in an escaped line break and begin with a quote sign or a line number.
const NEXT_LINE = '(?:\\r?\\n|(?:\\\\+r)?\\\\+n)?[^\\w+/=\\\\\\n]{0,20}(?:\\d{1,6}[^\\w+/=\\\\\\n]{1,8})?';
const HEADER_LINES = new RegExp(`(?:${NEXT_LINE}(?:[A-Z][A-Za-z-]{1,30}: [^\\n\\\\]{1,200})?){0,8}`, 'y');
const KEY_LINE = new RegExp(`${NEXT_LINE}([A-Za-z0-9+/]{16,}={0,2})`, 'y');
const LAST_LINE = new RegExp(
  `${NEXT_LINE}[A-Za-z0-9+/]{1,15}={0,2}(?=["'\`,)}\\]]*\\s*(?:[\\n\\\\]|$))`,
  'y',
);

interface KeyBlock {
  readonly start: number;
  /** Behind the begin line. */
  readonly body: number;
  /** Behind the end line, when there is one. */
  readonly end: number | undefined;
}

export function privateKeyBlocks(text: string): KeyBlock[] {
  const blocks: KeyBlock[] = [];
  let ends = true;
  BEGIN.lastIndex = 0;
  for (let begin = BEGIN.exec(text); begin; begin = BEGIN.exec(text)) {
    const body = BEGIN.lastIndex;
    END.lastIndex = body;
    ends &&= END.test(text);
    blocks.push({ start: begin.index, body, end: ends ? END.lastIndex : undefined });
    if (ends) BEGIN.lastIndex = END.lastIndex;
  }
  return blocks;
}

/** Where a growing text may be about to begin a private key; its length when it isn't. */
export function growingKeyStart(text: string): number {
  const tail = text.slice(-58);
  const at = tail.search(GROWING_BEGIN);
  return at < 0 ? text.length : text.length - tail.length + at;
}

/** A text cut inside a key has no end line: the key is what looks like one, not the rest of the text. */
export function cutKeyEnd(text: string, body: number): number {
  HEADER_LINES.lastIndex = body;
  HEADER_LINES.test(text);
  let end = body;
  let width = 0;
  for (KEY_LINE.lastIndex = Math.max(body, HEADER_LINES.lastIndex); ; end = KEY_LINE.lastIndex) {
    const line = KEY_LINE.exec(text)?.[1];
    if (line === undefined) break;
    if (line.length < width) return KEY_LINE.lastIndex;
    width = line.length;
  }
  LAST_LINE.lastIndex = end;
  return end > body && LAST_LINE.test(text) ? LAST_LINE.lastIndex : end;
}
