// A chart comes as an SVG file, which is hundreds of coordinates. Its card says what is written in the picture.
import { t } from './t.ts';
import { withXmlSigns } from './xml-signs.ts';

/** What may do more than be looked at is shown as it is. */
const DOES_MORE =
  /<(?:script|foreignObject|!ENTITY)\b|\son\w+\s*=|href\s*=\s*["'](?!#)|url\(\s*["']?(?!#)|@import/i;

const plain = (text: string) =>
  withXmlSigns(text.replace(/<[^>]*>/g, ' '))
    .replace(/\s+/g, ' ')
    .trim();

const WRITTEN = /<(text|title|desc)\b[^>]*>(?<words>.*?)<\/\1>/gs;
const TITLE = /<title\b[^>]*>(.*?)<\/title>/s;
/** Matplotlib draws its letters as shapes, and names each text in a remark. Nobody sees that in the picture. */
const REMARKS = /<g id="text_\d+">\s*<!--(?<words>.*?)-->/gs;

function textsIn(svg: string, kind: RegExp): string[] {
  const texts = [...svg.matchAll(kind)].map(({ groups }) => plain(groups?.words ?? '')).filter(Boolean);
  const title = plain(TITLE.exec(svg)?.[1] ?? '');
  const seen = new Set<string>();
  // Two bars may have the same figure.
  return texts.filter((text) => (/\d/.test(text) && text !== title) || (!seen.has(text) && seen.add(text)));
}

/** None for a drawing without words, such as an icon. */
export function svgInWords(svg: string): string[] {
  if (DOES_MORE.test(svg)) return [];
  const [written, remarks] = [textsIn(svg, WRITTEN), textsIn(svg, REMARKS)];
  if (written.length + remarks.length === 0) return [];
  const [, w, h] = /viewBox\s*=\s*["'][-\d.]+[\s,]+[-\d.]+[\s,]+([\d.]+)[\s,]+([\d.]+)/.exec(svg) ?? [];
  const size = w && h ? ` ${Math.round(Number(w))} × ${Math.round(Number(h))}` : '';
  return [
    t('media.order.photo') + size,
    ...(written.length > 0 ? [t('change.written', { text: written.join(' · ') })] : []),
    ...(remarks.length > 0 ? [t('change.drawn', { text: remarks.join(' · ') })] : []),
  ];
}
