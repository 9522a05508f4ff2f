// How a letter is laid out, as far as people do that by hand: the page, its margins, the font of all words, and lines that stand
// elsewhere than the others.
import { addWords } from './document-looks.ts';
import type { Looks } from './document-read.ts';
import { elements, textIn, valueIn } from './office-xml.ts';

const TWIPS_PER_CM = 567;
const inCm = (twips: string): string => String(Number((Number(twips) / TWIPS_PER_CM).toFixed(1)));

/** The value that most words have. */
function ofMost(runs: readonly string[], name: string, attribute: string): string | undefined {
  const lengths = new Map<string, number>();
  let all = 0;
  for (const run of runs) {
    const { length } = textIn(run);
    const value = valueIn(elements(run, name)[0]?.attributes ?? '', attribute);
    lengths.set(value, (lengths.get(value) ?? 0) + length);
    all += length;
  }
  return [...lengths].find(([value, length]) => value && length * 2 > all)?.[0];
}

/** Of the letter as a whole; each counts once. `styles`: what its words look like where nobody has changed that. */
export function pageLayout(text: string, styles = ''): Readonly<Record<string, number>> {
  const [section] = elements(text, 'sectPr').slice(-1);
  const valuesOf = (name: string, attributes: readonly string[], sign: string) => {
    const found = elements(section?.inner ?? '', name)[0]?.attributes;
    return found && `${attributes.map((each) => inCm(valueIn(found, `w:${each}`))).join(sign)} cm`;
  };
  const runs = elements(text, 'r').map(({ inner }) => inner);
  const [plain] = elements(styles, 'rPrDefault');
  // LibreOffice says of each word in a table how large it is, though it is as large as all others.
  const unlessPlain = (name: string, attribute: string) => {
    const value = ofMost(runs, name, attribute);
    const isPlain = value === valueIn(elements(plain?.inner ?? '', name)[0]?.attributes ?? '', attribute);
    return isPlain ? undefined : value;
  };
  const size = unlessPlain('sz', 'w:val');
  const all = [
    valuesOf('pgSz', ['w', 'h'], ' × '),
    valuesOf('pgMar', ['left', 'right'], ' | '),
    unlessPlain('rFonts', 'w:ascii'),
    size && `${Number(size) / 2} pt`,
  ];
  return Object.fromEntries(all.flatMap((each) => (each ? [[`Layout:${each}`, 1]] : [])));
}

const PAGE_BREAK = /<br\s[^>]*type="page"[^>]*>/;

/** Lines that begin a page, or stand in the middle or at the right. */
export function lineLayout(text: string): Looks {
  const looks: Record<string, string> = {};
  let isNext = false;
  for (const { inner } of elements(text, 'p')) {
    const [properties] = elements(inner, 'pPr');
    const place = valueIn(elements(properties?.inner ?? '', 'jc')[0]?.attributes ?? '', 'w:val');
    // Some programs write the break into the line before.
    const pieces = inner.split(PAGE_BREAK).map((piece) => textIn(piece).trim());
    const isBroken = pieces.length > 1;
    const begins: boolean =
      isNext ||
      (isBroken && !pieces[0]) ||
      /<pageBreakBefore(?![^>]*"(?:0|false)")/.test(properties?.inner ?? '');
    isNext = pieces.some(Boolean) ? isBroken && !pieces.at(-1) : begins;
    const own = [/^(?:center|right|end)$/.test(place) && place.replace('end', 'right'), begins && 'page'];
    addWords(
      looks,
      own.flatMap((each) => (each ? `Layout:${each}` : [])),
      textIn(inner),
    );
  }
  return looks;
}
