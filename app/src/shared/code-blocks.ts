// Where a block of code begins and ends in a Markdown text, and which lines are quoted.

/** Also as an item of a list: "- > words". */
export const QUOTED_LINE = /^(?:[\d.)*+-]*[ \t])*>.*/gm;

const FENCE = /`{3}|~{3}/;
/** Also behind the marks of list items. "```x```" is a word in a line. */
const OPENING = /^(?:[ \t]*(?:[-*+]|\d{1,9}[.)])(?=[ \t]))*[ \t]*(`{3,}(?=[^`]*$)|~{3,})/;

/** The fence that is open behind a line, such as "```"; empty outside of code. */
export function fenceAfter(line: string, open: string): string {
  if (!FENCE.test(line)) return open;
  if (!open) return OPENING.exec(line)?.[1] ?? '';
  const closing = line.trim();
  return closing.startsWith(open) && closing === open.charAt(0).repeat(closing.length) ? '' : open;
}

/** Every second piece is a block of code, from fence to fence. If one is the last piece, it is still open. */
export function splitAtCode(text: string): string[] {
  const pieces: string[] = [];
  let open = '';
  let done = 0;
  for (const { index, 0: rest } of text.matchAll(/(?:```|~~~)[^\n]*/g)) {
    const end = index + rest.length;
    const fence = fenceAfter(text.slice(text.lastIndexOf('\n', index) + 1, end), open);
    if (fence === open) continue;
    const cut = fence ? index : end;
    pieces.push(text.slice(done, cut));
    done = cut;
    open = fence;
  }
  return [...pieces, text.slice(done)];
}

/** Puts something else in place of each block, and of what stands between them. */
export function replaceCode(
  text: string,
  replace: (block: { lang: string; code: string; isOpen: boolean }) => string,
  between = (piece: string) => piece,
): string {
  const shown = splitAtCode(text).map((piece, at, pieces) => {
    if (at % 2 === 0) return between(piece);
    const before = pieces[at - 1] ?? '';
    const width = before.length - before.lastIndexOf('\n') - 1;
    const isOpen = at === pieces.length - 1;
    const [fence = '', ...lines] = piece.split('\n');
    const code = lines
      .slice(0, isOpen ? undefined : -1)
      .map((line) => (width > 0 ? line.slice(Math.min(width, line.search(/\S|$/))) : line));
    return replace({ lang: /[^\s`~]+/.exec(fence)?.[0] ?? '', code: code.join('\n'), isOpen });
  });
  return shown.join('');
}
