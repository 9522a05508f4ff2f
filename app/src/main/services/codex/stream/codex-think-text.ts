export const THINK_PARTS_CAP = 64;

/** The summary pieces of one thought as one text; the first is its heading. */
export function codexThinkSummaryText(pieces: unknown): string {
  const [first = '', ...rest] = Array.isArray(pieces)
    ? pieces.filter((piece): piece is string => typeof piece === 'string')
    : [];
  if (!first || rest.length === 0) return first;
  return [first.startsWith('**') ? first : `**${first}**`, ...rest].join('\n\n');
}

/** The last line that says something. */
export function codexThinkHeading(text: string): string {
  const line = text
    .trimEnd()
    .split(/\r?\n/)
    .map((each) => each.trim())
    .findLast((each) => each && !isComment(each));
  return line ? stripThinkMarkup(line) : '';
}

function isComment(line: string): boolean {
  if (!line.startsWith('<!--')) return false;
  const end = line.indexOf('-->');
  return end < 0 || line.slice(end + 3).trim() === '';
}

// Inside a word an underscore is part of a name.
const BEFORE = '(^|[\\s(«"\'[{])';
const AFTER = '(?=$|[\\s.,;:!?)»"\\]}])';
const MARKS: readonly (readonly [RegExp, string])[] = [
  [/\*\*(.+?)\*\*/g, '$1'],
  [new RegExp(`${BEFORE}__(.+?)__${AFTER}`, 'g'), '$1$2'],
  [/\*(.+?)\*/g, '$1'],
  [new RegExp(`${BEFORE}_(.+?)_${AFTER}`, 'g'), '$1$2'],
  [/~~(.+?)~~/g, '$1'],
  [/^#{1,6}[ \t]+/, ''],
];

/** Links and pictures become their labels. Scanned by hand: a pattern would begin anew at every "[". */
function bareLinks(line: string): string {
  let shown = '';
  let done = 0;
  for (let open = line.indexOf('['); open >= 0; open = line.indexOf('[', done)) {
    const close = line.indexOf(']', open);
    const isLink = line[close + 1] === '(';
    const end = isLink ? line.indexOf(')', close) : close;
    if (close < 0 || end < 0) break;
    const from = isLink && open > done && line[open - 1] === '!' ? open - 1 : open;
    shown += line.slice(done, from) + (isLink ? line.slice(open + 1, close) : line.slice(open, close + 1));
    done = end + 1;
  }
  return shown + line.slice(done);
}

/** One line without its markdown. What stands in backquotes is set aside first: `__init__` keeps its underscores. */
function stripThinkMarkup(line: string): string {
  const code: string[] = [];
  const hidden = line.replace(/(?<!`)(`+)(?!`)((?:(?!\1).)+)\1(?!`)/g, (_, _fence, content: string) => {
    code.push(content);
    return `\0${code.length - 1}\0`;
  });
  const plain = MARKS.reduce((text, [mark, bare]) => text.replace(mark, bare), bareLinks(hidden));
  return plain.replace(/\0(\d+)\0/g, (_, at: string) => code[Number(at)] ?? '').trim();
}
