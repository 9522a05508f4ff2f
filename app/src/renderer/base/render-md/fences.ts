import { replaceCode } from '../../../shared/code-blocks.ts';
import { svgFigure, svgPending } from './figures.ts';
import { type Blocks, escapeHtml, keep } from './markup.ts';

/** Takes fenced code out of the text, first of all: nothing in it is markdown. */
export const takeFences = (text: string, blocks: Blocks): string =>
  replaceCode(text, ({ lang, code, isOpen }) => {
    const drawing = isOpen ? lang.toLowerCase() === 'svg' && svgPending() : svgFigure(lang, code);
    return keep(blocks, drawing || codeBlock(code));
  });

export const codeBlock = (code: string) => `<pre class="code-block"><code>${escapeHtml(code)}</code></pre>`;
