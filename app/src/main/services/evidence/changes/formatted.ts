// What a formatter does to a text: nothing in it is new, and nobody's change is gone.

/** In Go a blank means nothing, but in these texts and comments it may, and so it does in most other languages. */
const GO_TEXT_OR_GAP =
  /\/\/[^\n]*|\/\*[\s\S]*?\*\/|`[^`]*`|"(?:\\.|[^"\\\n])*"|'(?:\\.|[^'\\\n])*'|(?<=\S)[ \t]+/g;
const inOneColumn = (go: string): string =>
  go.replace(GO_TEXT_OR_GAP, (found) => (/^[ \t]/.test(found) ? ' ' : found));
/** Go's formatter only moved the columns, as after a field got a longer name. */
const isRealigned = (path: string, before: string, after: string): boolean =>
  path.endsWith('.go') && inOneColumn(before) === inOneColumn(after);

/**
 * Languages in which blanks and line breaks only part words and signs, unlike in CSS: `.card .title`. In Rust a single
 * quote may open a lifetime.
 */
const FREE_FORM = /\.(?:(rs)|[cm]?[jt]sx?|java|cs)$/i;
const LETTER = String.raw`'(?:\\[^'\n]+|[^'\\\n])'`;
const TEXT = String.raw`'(?:\\.|[^'\\\n])*'`;
/** What stays as it is, a last comma before a bracket on its own line, and a gap. */
const PIECES = [LETTER, TEXT].map(
  (quoted) =>
    new RegExp(
      String.raw`//[^\n]*|/\*[\s\S]*?\*/|\`[^\`]*\`|"(?:\\[\s\S]|[^"\\])*"|${quoted}|,(?=\s*\n\s*[)\]}])|\s+`,
      'g',
    ),
);
const PARTED = /^(?:[\w$]{2}|[&|<>=+*/-]{2})$/;

/** A formatter only broke the lines anew, as after a name in them got longer. */
function isReflowed(path: string, before: string, after: string): boolean {
  const [isFree, isRust] = FREE_FORM.exec(path) ?? [];
  const pieces = PIECES[isRust ? 0 : 1];
  if (!isFree || !pieces) return false;
  const [old, now] = [before, after].map((code) =>
    code.replace(pieces, (found, at: number) => {
      if (/^[^\s,]/.test(found)) return found;
      return PARTED.test(code.charAt(at - 1) + code.charAt(at + found.length)) ? ' ' : '';
    }),
  );
  return old === now;
}

/** Who types a line at the end of any file may leave it without its end, which a formatter puts there. */
const hasOtherEnd = (before: string, after: string): boolean => before.trimEnd() === after.trimEnd();

export const isFormatted = (path: string, before: string, after: string): boolean =>
  hasOtherEnd(before, after) || isRealigned(path, before, after) || isReflowed(path, before, after);
