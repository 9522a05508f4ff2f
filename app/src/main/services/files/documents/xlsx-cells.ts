// The cells of an Excel sheet as a person reads them, and as they were typed.
import { withXmlSigns } from '../../../../shared/xml-signs.ts';
import { byDistance, columnOf } from './cell-names.ts';
import { cellStyles, markedWords } from './cell-styles.ts';
import { elements, type OfficeFile, textIn, valueIn } from './office-xml.ts';

const DAY_MS = 86_400_000;
/** Days from the first day that Excel counts to 1970. */
const DAYS_TO_1970 = 25_569;
const DAYS_TO_1904 = 1462;
/** The end of the year 9999. */
const LAST_DAY = 2_958_466;

/** Excel writes 421.4 as 421.39999999999998, and shows no more than fifteen digits. */
function numberText(value: string): string {
  const shown = Number(Number(value).toPrecision(15));
  return /[.e]/i.test(value) && !Number.isNaN(shown) ? String(shown) : value;
}

function dateText(days: number): string {
  const [day = '', time = ''] = new Date(Math.round((days - DAYS_TO_1970) * DAY_MS)).toISOString().split('T');
  const clock = time.slice(0, 5);
  return days < 1 ? clock : clock === '00:00' ? day : `${day} ${clock}`;
}

/** A formula, what it gives or what somebody has typed, and a text that stands in the cell itself. */
const CELL =
  /<c(\s[^>]*?)?(?:\/>|>\s*(?:<f(\s[^>]*?)?(?:\/>|>([^<]*)<\/f>))?\s*(?:<v\s*\/>|<v[^>]*>([^<]*)<\/v>)?([\s\S]*?)<\/c>)/g;

/** "300 000,50", "R 99" or "05.04.2027", which no formula counts. Whoever wants such a text types `'99`. */
const TEXT_NUMBER = /^\D{0,4}\d[\d\s.,:'’/-]*\D{0,5}$/;

export interface Cell {
  /** "B7". */
  readonly place: string;
  readonly column: number;
  readonly shown: string;
  /** A number that is written as text has a sign in front. */
  readonly typed: string;
  readonly isFormula: boolean;
  readonly looks: readonly string[];
}

/** `onMarked` hears of words that look otherwise than the others in their cell. */
export function cellReader(file: OfficeFile, onMarked: (looks: readonly string[], words: string) => void) {
  const plain = (text: string) => text.replace(/\s+/g, ' ');
  const strings = elements(file.part('xl/sharedStrings.xml'), 'si').map(({ inner }) => ({
    shown: plain(textIn(inner)),
    marked: markedWords(inner),
  }));
  const styles = cellStyles(file.part('xl/styles.xml'));
  const startsIn1904 = /<workbookPr\b[^>]*date1904="(?:1|true)"/.test(file.part('xl/workbook.xml'));

  function valueText(kind: string, value: string, isDate = false, digits = 0): string {
    if (kind === 'b') return value === '1' ? 'TRUE' : 'FALSE';
    if (kind && kind !== 'n') return plain(withXmlSigns(value));
    const days = +value + (startsIn1904 ? DAYS_TO_1904 : 0);
    if (isDate && days >= 0 && days < LAST_DAY) return dateText(days);
    return /^\d+$/.test(value) ? value.padStart(digits, '0') : numberText(value);
  }

  /** For one sheet: some programs write the formula of many rows only in the first. */
  return () => {
    const shared = new Map<string, string>();
    const formulaOf = (attributes: string, formula: string, row: number, column: number) => {
      const group = valueIn(attributes, 'si');
      if (!formula && group) return shared.get(group) ?? '';
      const read = byDistance(`=${withXmlSigns(formula)}`, row, column);
      if (group) shared.set(group, read);
      return read;
    };
    return function* cellsIn(xml: string, row: number): Generator<Cell> {
      let next = 0;
      for (const [, attributes = '', ofFormula, formula = '', value = '', inner = ''] of xml.matchAll(CELL)) {
        const [place, kind] = [valueIn(attributes, 'r'), valueIn(attributes, 't')];
        const column = place ? columnOf(place) : next;
        next = column + 1;
        const { isDate, digits, looks = [] } = styles[+valueIn(attributes, 's')] ?? {};
        const text = kind === 's' ? strings[+value] : undefined;
        const own =
          kind === 'inlineStr' ? plain(textIn(inner)) : value && valueText(kind, value, isDate, digits);
        // A script has written the formula, and no office program has worked it out yet.
        const shown = text?.shown ?? (own || (formula && `=${plain(withXmlSigns(formula))}`));
        const isText = /^(?:s|str|inlineStr)$/.test(kind);
        const asTyped = isText && TEXT_NUMBER.test(shown) ? `'${shown}` : shown;
        const isFormula = ofFormula !== undefined || formula !== '';
        const typed = isFormula ? formulaOf(ofFormula ?? '', formula, row, column) : asTyped;
        for (const [own, words] of text?.marked ?? markedWords(inner)) onMarked(own, words);
        yield { place, column, shown, typed, isFormula, looks };
      }
    };
  };
}
