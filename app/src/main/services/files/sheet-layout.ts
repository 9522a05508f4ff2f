// How a sheet of a workbook is laid out, as far as people do that by hand, mostly before they print it.
import { eachElement, elements, valueIn } from './office-xml.ts';

/** A large font or a second line gives a row less height than that. */
const HIGH = 1.5;

const isOn = (attributes: string, name: string): boolean => !/^(?:|0|false)$/.test(valueIn(attributes, name));

/** The value that more than half of them have. */
function ofMost(values: readonly string[]): string {
  const middle = values.toSorted()[Math.floor(values.length / 2)] ?? '';
  return values.filter((value) => value === middle).length * 2 > values.length ? middle : '';
}

/**
 * For each style of a cell the size of its font, where that isn't the workbook's own, and whether it has a border. Scripts leave
 * out the font's name, and each office program then writes another.
 */
function cellStyles(styles: string) {
  const listed = (group: string, name: string) => elements(elements(styles, group)[0]?.inner ?? '', name);
  const sizes = listed('fonts', 'font').map(({ inner }) =>
    valueIn(elements(inner, 'sz')[0]?.attributes ?? '', 'val'),
  );
  const borders = listed('borders', 'border').map(({ inner }) => /\sstyle="(?!none")/.test(inner));
  return listed('cellXfs', 'xf').map(({ attributes }) => {
    const size = sizes[+valueIn(attributes, 'fontId')] ?? '';
    const border = borders[+valueIn(attributes, 'borderId')] ? 'border' : '';
    return { size: size === sizes[0] ? '' : size, border };
  });
}

/** By the look, how much of it there is. `names`: what the workbook has named in the sheet, such as the rows on each page. */
export function layoutReader(styles: string) {
  const ofCells = cellStyles(styles);
  return (name: string, sheet: string, names: readonly string[]): Readonly<Record<string, number>> => {
    const first = (element: string) => eachElement(sheet, element).next().value?.attributes ?? '';
    const cells = [...sheet.matchAll(/<c(\s[^>]*[^/>])?>(?!<\/c>)/g)].map(
      ([, attributes = '']) => ofCells[+valueIn(attributes, 's')],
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
    const all: Readonly<Record<string, number>> = {
      [`Print:${name}`]: print.filter(Boolean).length,
      [`Font:${name}, ${size} pt`]: size ? 1 : 0,
      [`Border:${name}`]: ofMost(cells.map((cell) => cell?.border ?? '')) ? 1 : 0,
      [`Height:${name}`]:
        height > HIGH * (+valueIn(first('sheetFormatPr'), 'defaultRowHeight') || 15) ? height : 0,
      [`Filter:${name}`]: /<autoFilter\b/.test(sheet) ? 1 : 0,
      [`Fixed:${name}`]: /^frozen/.test(valueIn(pane, 'state'))
        ? +valueIn(pane, 'xSplit') + +valueIn(pane, 'ySplit')
        : 0,
    };
    return Object.fromEntries(Object.entries(all).filter(([, size]) => size > 0));
  };
}
