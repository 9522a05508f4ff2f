// The cells of a LibreOffice list, told as those of an Excel workbook are.
import { byDistance } from './cell-names.ts';
import type { DocumentRead } from './document-looks.ts';
import { eachElement, elements, valueIn } from './office-xml.ts';

/** Equal neighbours are written once. More of them go to the end of the sheet. */
const REPEATED_MAX = 1000;

/** `of:=SUM([$List.C2:.C4])` is `=SUM(List!C2:C4)` in Excel. */
const asInExcel = (formula: string): string =>
  formula
    .slice(formula.indexOf('='))
    .replace(/\[([^\]]*)\]/g, (_, cells) =>
      cells.replace(/^\$?('(?:[^']|'')+'|[^.':]+)\./, '$1!').replace(/(^|:)\./g, '$1'),
    );

/**
 * A cell or row without the attribute stands for itself alone, so the empty text becomes 1.
 */
const countOf = (attributes: string, what: string): number =>
  Number(valueIn(attributes, `table:number-${what}-repeated`) || 1);

/**
 * Row numbers start at 1, so place 0 of each sheet's list stays unfilled, while the cells in a row
 * count from 0.
 */
export function odsCells(xml: string): NonNullable<DocumentRead['cells']> {
  const sheets = new Map<string, string[][]>();
  for (const { attributes: table, inner: sheet } of eachElement(xml, 'table')) {
    const rows: string[][] = [];
    let number = 1;
    for (const { attributes: row, inner } of eachElement(sheet, 'table-row')) {
      const cells: string[] = [];
      // Cells hidden under a merged one are taken too, or those after them would move to the left.
      for (const { attributes, inner: content } of elements(inner, '(?:covered-)?table-cell')) {
        const formula = valueIn(attributes, 'table:formula');
        const value = valueIn(attributes, 'office:value') || content.replace(/<[^>]*>/g, ' ').trim();
        const typed = formula ? byDistance(asInExcel(formula), number, cells.length) : value;
        const count = Math.min(countOf(attributes, 'columns'), REPEATED_MAX);
        cells.push(...Array<string>(count).fill(typed));
      }
      const next = number + countOf(row, 'rows');
      // A row at 3 that is repeated twice gives `next` 5 and fills 3 and 4 with the same array.
      // Empty rows and runs over 1000 store nothing, but `number` still moves on, so later rows
      // keep their places.
      if (cells.some(Boolean) && next - number <= REPEATED_MAX) while (number < next) rows[number++] = cells;
      number = next;
    }
    sheets.set(valueIn(table, 'table:name'), rows);
  }
  return sheets;
}
