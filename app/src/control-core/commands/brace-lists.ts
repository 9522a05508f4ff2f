import { withoutQuoted } from './shell-quoting.ts';

const MAX_LISTS = 100;
const MAX_LENGTH = 64 * 1024;

/** An unquoted word with a list: `src/{a,b}/*.ts`. A command's first word, and a file it writes to, is none. */
const LISTED =
  /(?<=[^\s;|&(<>] )([\w.@+/:*?=$-]*)(?<!\$)\{([\w.@+/:*?=-]*(?:,[\w.@+/:*?=-]*)+)\}([\w.@+/:*?=$,{}-]*)(?=[\s;|&)]|$)/;

/** The line with each such word written out, as a shell does it before anything else: `src/a/*.ts src/b/*.ts`. */
export function withListsWrittenOut(line: string): string {
  if (!line.includes('{') || line.includes('<<')) return line;
  let text = line;
  for (let count = 0; count < MAX_LISTS && text.length < MAX_LENGTH; count++) {
    const found = LISTED.exec(withoutQuoted(text));
    if (!found) return text;
    const [word, before = '', list = '', after = ''] = found;
    const words = list.split(',').map((each) => before + each + after);
    text = text.slice(0, found.index) + words.join(' ') + text.slice(found.index + word.length);
  }
  return line;
}
