import { svgFigure, svgPending } from './figures.ts';
import { type Blocks, escapeHtml, keep } from './markup.ts';

// A fence may also open right behind the mark of a list item.
const OPENING = /^((?:[ \t]*(?:[-*]|\d{1,9}[.)])(?=[ \t]))*[ \t]*)(`{3,})(?=[^`]*$)[ \t]*([^\s`]*)/;

/** How many backticks the fence has that is open after a line; none when the line lies outside or closes it. */
export function ticksAfter(line: string, before: number): number {
  if (before === 0) return (line.includes('```') && OPENING.exec(line)?.[2]?.length) || 0;
  const closing = line.trim();
  return closing.length >= before && /^`+$/.test(closing) ? 0 : before;
}

function dedent(line: string, width: number): string {
  const blanks = line.length - line.trimStart().length;
  return line.slice(Math.min(blanks, width));
}

/** Takes fenced code out of the text, first of all: nothing in it is markdown. */
export function takeFences(text: string, blocks: Blocks): string {
  if (!text.includes('```')) return text;
  const shown: string[] = [];
  let open: { before: string; lang: string; code: string[] } | undefined;
  let ticks = 0;
  for (const line of text.split('\n')) {
    ticks = ticksAfter(line, ticks);
    if (open && ticks > 0) open.code.push(dedent(line, open.before.length));
    else if (open) {
      shown.push(open.before + keep(blocks, fencedMarkup(open.lang, open.code)));
      open = undefined;
    } else if (ticks > 0) {
      const [, before = '', , lang = ''] = OPENING.exec(line) ?? [];
      open = { before, lang, code: [] };
    } else shown.push(line);
  }
  if (open) {
    const pending = open.lang.toLowerCase() === 'svg' && open.code.length > 0;
    shown.push(open.before + keep(blocks, pending ? svgPending() : codeBlock(open.code)));
  }
  return shown.join('\n');
}

const fencedMarkup = (lang: string, code: readonly string[]) =>
  svgFigure(lang, code.join('\n')) ?? codeBlock(code);

export const codeBlock = (code: readonly string[]) =>
  `<pre class="code-block"><code>${escapeHtml(code.join('\n'))}</code></pre>`;
