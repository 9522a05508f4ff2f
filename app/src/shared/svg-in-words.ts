// A chart comes as an SVG file, which is hundreds of coordinates. Its card says what is written in the picture.
import { t } from './t.ts';

/** What may do more than be looked at is shown as it is. */
const DOES_MORE =
  /<(?:script|foreignObject|!ENTITY)\b|\son\w+\s*=|href\s*=\s*["'](?!#)|url\(\s*["']?(?!#)|@import/i;
const SIGNS: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

const plain = (text: string) =>
  text
    .replace(/<[^>]*>/g, ' ')
    .replace(/&#(x?)([\da-f]+);/gi, (_, hex, code) =>
      String.fromCodePoint(Number.parseInt(code, hex ? 16 : 10) || 32),
    )
    .replace(/&(amp|lt|gt|quot|apos);/g, (_, name) => SIGNS[name] ?? '')
    .replace(/\s+/g, ' ')
    .trim();

/** Matplotlib draws its letters as shapes, and names each text in a remark. */
const TEXTS = /<(text|title|desc)\b[^>]*>(?<written>.*?)<\/\1>|<g id="text_\d+">\s*<!--(?<drawn>.*?)-->/gs;

/** None for a drawing without words, such as an icon. */
export function svgInWords(svg: string): string[] {
  if (DOES_MORE.test(svg)) return [];
  const texts = [...svg.matchAll(TEXTS)].map(({ groups }) => plain(groups?.written ?? groups?.drawn ?? ''));
  const words = [...new Set(texts.filter(Boolean))];
  if (words.length === 0) return [];
  const [, w, h] = /viewBox\s*=\s*["'][-\d.]+[\s,]+[-\d.]+[\s,]+([\d.]+)[\s,]+([\d.]+)/.exec(svg) ?? [];
  const size = w && h ? ` ${Math.round(Number(w))} × ${Math.round(Number(h))}` : '';
  return [t('media.order.photo') + size, t('change.written', { text: words.join(' · ') })];
}
