// Views of a line in which what the shell takes literally is blotted out. Every letter keeps its place.

const LITERAL =
  /\\[\s\S]|\$'[^'\\]*(?:\\[\s\S][^'\\]*)*'|'[^']*'|"[^"\\]*(?:\\[\s\S][^"\\]*)*"|(?<![^ \t\n;|&])#[^\n]*|["'][\s\S]*/g;
const BLOT = '%';

const blotted = (span: string) => BLOT.repeat(span.length);

/** Only the line's own syntax: escaped letters, quoted spans and comments are blotted out. */
export const withoutQuoted = (text: string): string => text.replace(LITERAL, blotted);

/** Where the shell puts in variables: as above, but the inside of double quotes stays. */
export const whereVariablesExpand = (text: string): string =>
  text.replace(LITERAL, (span) =>
    span.startsWith('"') ? span.replace(/\\[\s\S]/g, blotted) : blotted(span),
  );

/** The text less its single-quoted spans, in which `$(` and a backquote are plain letters. */
export function expandedText(text: string): string {
  let kept = '';
  let from = 0;
  let inDouble = false;
  for (let at = 0; at < text.length; at++) {
    const char = text.charAt(at);
    if (char === '\\') at++;
    else if (char === '"') inDouble = !inDouble;
    else if (char === "'" && !inDouble) {
      kept += text.slice(from, at);
      at = text.indexOf("'", at + 1);
      if (at < 0) return text;
      from = at + 1;
    }
  }
  return kept + text.slice(from);
}
