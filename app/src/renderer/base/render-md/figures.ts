import { t } from '../i18n.ts';
import { escapeHtml, escapeQuotes } from './markup.ts';

const SVG_FIGURE_MAX = 200_000;
const OPENING_TAG = /^<svg(?:"[^"]*"|'[^']*'|[^>"'])*>/i;

/** A drawing written as a whole svg element is shown as a picture: there it runs no script and loads nothing. */
export function svgFigure(lang: string, code: string): string | undefined {
  const body = code.trim();
  const isDrawing = body.length <= SVG_FIGURE_MAX && /^<svg[\s>]/i.test(body) && /<\/svg>$/i.test(body);
  if (lang.toLowerCase() !== 'svg' || !isDrawing) return undefined;
  const declared = /\sxmlns\s*=/i.test(OPENING_TAG.exec(body)?.[0] ?? '');
  const drawing = declared ? body : `<svg xmlns="http://www.w3.org/2000/svg"${body.slice(4)}`;
  try {
    const address = escapeQuotes(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(drawing)}`);
    return `<details class="md-viz" open><summary>${escapeHtml(t('md.viz.done'))}</summary><div class="md-svg"><img alt="" src="${address}"></div></details>`;
  } catch {
    // Half a character can't be encoded.
    return undefined;
  }
}

/** Stands in place of a drawing's code while the answer is still being written. */
export const svgPending = (): string =>
  `<div class="md-viz md-viz-pending">${escapeHtml(t('md.viz.pending'))}</div>`;
