// How a sheet of a workbook is laid out, as far as people do that by hand, mostly before they print it.
import { columnName } from './cell-names.ts';
import { cellStyles } from './cell-styles.ts';
import { addWords } from './document-looks.ts';
import { eachElement, elements, type OfficeFile, valueIn } from './office-xml.ts';

/** A large font or a second line gives a row less height than that. */
const HIGH = 1.5;
const COLUMNS_MAX = 100;

const isOn = (attributes: string, name: string): boolean => !/^(?:|0|false)$/.test(valueIn(attributes, name));

/** The value that more than half of them have. */
function ofMost(values: readonly string[]): string {
  const middle = values.toSorted()[Math.floor(values.length / 2)] ?? '';
  return values.filter((value) => value === middle).length * 2 > values.length ? middle : '';
}

type Sizes = Readonly<Record<string, number>>;

/** Of the columns that somebody has made wider or narrower. */
const columnWidths = (name: string, sheet: string): Sizes =>
  Object.fromEntries(
    elements(sheet, 'col')
      .filter(({ attributes }) => isOn(attributes, 'customWidth'))
      .flatMap(({ attributes }) => {
        const [first, last] = [+valueIn(attributes, 'min'), +valueIn(attributes, 'max')];
        const width = +valueIn(attributes, 'width');
        return Array.from(
          { length: Math.max(0, Math.min(last, COLUMNS_MAX) - first + 1) },
          (_, at) => [`Layout:${name}, ${columnName(first + at - 1)}`, width] as const,
        );
      }),
  );

/** By the look, how much of it there is. `names`: what the workbook has named in the sheet, such as the rows on each page. */
function layoutOf(
  name: string,
  sheet: string,
  names: readonly string[],
  styles: ReturnType<typeof cellStyles>,
): Sizes {
  const first = (element: string) => eachElement(sheet, element).next().value?.attributes ?? '';
  const cells = [...sheet.matchAll(/<c(\s[^>]*[^/>])?>(?!<\/c>)/g)].map(
    ([, attributes = '']) => styles[+valueIn(attributes, 's')],
  );
  const rows = [...sheet.matchAll(/<row(\s[^>]*)?>/g)].map(([, attributes = '']) =>
    isOn(attributes, 'customHeight') ? valueIn(attributes, 'ht') : '',
  );
  const size = ofMost(cells.map((cell) => cell?.size ?? ''));
  const height = Number(ofMost(rows));
  const pane = first('pane');
  const print = [
    valueIn(first('pageSetup'), 'orientation') === 'landscape',
    isOn(first('pageSetUpPr'), 'fitToPage'),
    names.includes('_xlnm.Print_Titles'),
  ];
  const all: Sizes = {
    [`Print:${name}`]: print.filter(Boolean).length,
    [`Font:${name}, ${size} pt`]: size ? 1 : 0,
    [`Border:${name}`]: cells.filter((cell) => cell?.hasBorder).length * 2 > cells.length ? 1 : 0,
    [`Height:${name}`]:
      height > HIGH * (+valueIn(first('sheetFormatPr'), 'defaultRowHeight') || 15) ? height : 0,
    [`Filter:${name}`]: /<autoFilter\b/.test(sheet) ? 1 : 0,
    [`Fixed:${name}`]: /^frozen/.test(valueIn(pane, 'state'))
      ? +valueIn(pane, 'xSplit') + +valueIn(pane, 'ySplit')
      : 0,
  };
  return Object.fromEntries(Object.entries(all).filter(([, amount]) => amount > 0));
}

/** `sheets`: the place of each by its name. `isForHands`: all that people do there by hand, and nothing that scripts do, too. */
export function sheetLayouts(file: OfficeFile, sheets: ReadonlyMap<string, string>, isForHands: boolean) {
  const styles = cellStyles(file.part('xl/styles.xml'));
  const names = elements(file.part('xl/workbook.xml'), 'definedName').map(({ attributes }) => attributes);
  const isLaidOut = isForHands ? /<mergeCell\b/ : /<(?:col|pane|autoFilter|mergeCell)\b/;
  const ofSheets: Record<string, string> = {};
  const widths = [...sheets].map(([name, path], at) => {
    const sheet = file.part(path);
    // Cells may take their colour by a rule, or their words from a list.
    if (/<cfRule\b/.test(sheet)) addWords(ofSheets, ['Colour'], name);
    if (/<dataValidation\b/.test(sheet)) addWords(ofSheets, ['Field'], name);
    if (isLaidOut.test(sheet)) addWords(ofSheets, ['Layout'], name);
    const own = names.filter((each) => valueIn(each, 'localSheetId') === String(at));
    const inSheet = own.map((each) => valueIn(each, 'name'));
    return { ...columnWidths(name, sheet), ...(isForHands && layoutOf(name, sheet, inSheet, styles)) };
  });
  return { ofSheets, widths: Object.assign({}, ...widths) as Sizes };
}
