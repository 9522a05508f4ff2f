import { replaceCode } from '../../../shared/code-blocks.ts';
import { svgFigure, svgPending } from './figures.ts';
import { type Blocks, escapeHtml, keep } from './markup.ts';

const TEXT = /^(?:te?xt|plain(?:text)?|md|markdown)?$/i;
const COLUMNS = /\S(?: {3}|\t)|[─-╿]|^\|/m;

/** Takes fenced code out of the text, first of all: nothing in it is markdown. */
export const takeFences = (text: string, blocks: Blocks): string =>
  replaceCode(text, ({ lang, code, isOpen }) => {
    const drawing = isOpen ? lang.toLowerCase() === 'svg' && svgPending() : svgFigure(lang, code);
    return keep(blocks, drawing || codeBlock(code, TEXT.test(lang) && !COLUMNS.test(code)));
  });

/** Words to read or to copy, such as a message to somebody, are `prose`: their long lines wrap. */
export const codeBlock = (code: string, isProse = false) =>
  `<pre class="code-block${isProse ? ' prose' : ''}"><code>${escapeHtml(code)}</code></pre>`;
