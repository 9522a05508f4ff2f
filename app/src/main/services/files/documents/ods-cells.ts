// The cells of a LibreOffice list, told as those of an Excel workbook are.
import { withXmlSigns } from '../../../../shared/xml-signs.ts';
import { pageText } from '../typed-text.ts';
import { byDistance } from './cell-names.ts';
import { eachElement, valueIn } from './office-xml.ts';

/** Equal neighbours are written once. More of them go to the end of the sheet. */
const REPEATED_MAX = 1000;

/** `of:=SUM([$List.C2:.C4])` is `=SUM(List!C2:C4)` in Excel. */
const asInExcel = (formula: string): string =>
  formula
    .slice(formula.indexOf('='))
    .replace(/\[([^\]]*)\]/g, (_, cells) =>
      cells.replace(/^\$?('(?:[^']|'')+'|[^.':]+)\./, '$1!').replace(/(^|:)\./g, '$1'),
    );

const CELL = /<(covered-)?table-cell(\s[^>]*?)?(?:\/>|>([\s\S]*?)<\/\1table-cell>)/g;
const PLAIN = /^<p>([^<]*)<\/p>$/;

const countOf = (attributes: string, what: string): number =>
  attributes.includes('-repeated=') ? Number(valueIn(attributes, `table:number-${what}-repeated`) || 1) : 1;

interface Row {
  readonly number: number;
  /** As a person reads each, and as it was typed. */
  readonly cells: { readonly shown: string; readonly typed: string }[];
}

/** Those in which something stands. */
export function* odsRows(sheet: string): Generator<Row> {
  let number = 1;
  for (const { attributes: row, inner } of eachElement(sheet, 'table-row')) {
    const cells: Row['cells'] = [];
    let column = 0;
    for (const [, , attributes = '', content = ''] of inner.matchAll(CELL)) {
      const count = countOf(attributes, 'columns');
      const [, words] = PLAIN.exec(content) ?? [];
      const text = words === undefined ? pageText(content) : withXmlSigns(words);
      const formula = attributes.includes('table:formula=') ? valueIn(attributes, 'table:formula') : '';
      const read = text.replace(/\s+/g, ' ').trim();
      const typed = formula
        ? byDistance(asInExcel(formula), number, column)
        : valueIn(attributes, 'office:value') || read;
      // Behind the last one there are thousands of empty ones.
      const last = typed ? column + Math.min(count, REPEATED_MAX) : column;
      for (let at = column; at < last; at++) cells[at] = { shown: read, typed };
      column += count;
    }
    const next = number + countOf(row, 'rows');
    if (cells.length > 0 && next - number <= REPEATED_MAX)
      for (let at = number; at < next; at++) yield { number: at, cells };
    number = next;
  }
}
