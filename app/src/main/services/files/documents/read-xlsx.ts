// An Excel workbook as text: each sheet under its name, a row on each line, its cells parted by tabs, and below its rows what stands
// beside the cells.
import { attach, besideCells } from './beside-cells.ts';
import { withoutCells } from './cell-names.ts';
import { addWords } from './document-looks.ts';
import type { DocumentRead, Reading } from './document-read.ts';
import { NAMES, namedCells } from './named-cells.ts';
import { eachElement, elements, officeFile, partsUnder, valueIn } from './office-xml.ts';
import { sheetLayouts } from './sheet-layout.ts';
import { sheetLines } from './sheet-lines.ts';
import { cellReader } from './xlsx-cells.ts';

/**
 * Turns the bytes of a workbook into one text and fills maps of looks, places and typed rows along
 * the way. For each sheet, `rowsIn` yields rows out of the XML, `linesIn` makes a line of each and
 * writes to the shared maps, and `sheetLines` pulls the lines through. The generators are lazy, so
 * a sheet's entries exist only once `sheetLines` has run, and a row that it doesn't ask for leaves
 * none. An earlier reading can lend the figures of formulas that have none yet. Columns count from
 * 0 here, rows from 1.
 */
const COLUMNS_MAX = 100;

const isOn = (attributes: string, name: string): boolean => /^(?:1|true)$/.test(valueIn(attributes, name));

function hiddenColumns(sheet: string): Set<number> {
  const hidden = elements(sheet, 'col').filter(({ attributes }) => isOn(attributes, 'hidden'));
  return new Set(
    hidden.flatMap(({ attributes }) => {
      // The file counts columns from 1 and includes the last: min 2 and max 4 give first 1 and a
      // length of 3, so 1, 2 and 3. The cap matters because one element may span the whole width
      // of a sheet.
      const [first, last] = [+valueIn(attributes, 'min') - 1, +valueIn(attributes, 'max')];
      return Array.from({ length: Math.min(last, COLUMNS_MAX) - first }, (_, at) => first + at);
    }),
  );
}

interface Row {
  readonly number: number;
  readonly shown: string[];
  readonly typed: string[];
  readonly marks: readonly (readonly [column: number, looks: readonly string[]])[];
}

/** `commented`: the cells that have a comment. */
function* rowsIn(
  sheet: string,
  cellsIn: ReturnType<ReturnType<typeof cellReader>>,
  commented: ReadonlySet<string | undefined>,
  isForHands: boolean,
): Generator<Row> {
  const hidden = hiddenColumns(sheet);
  let number = 0;
  for (const { attributes, inner } of eachElement(sheet, 'row')) {
    // A row may come without its number; then it follows the one before.
    number = +valueIn(attributes, 'r') || number + 1;
    const isHidden = isOn(attributes, 'hidden');
    const [shown, typed]: [string[], string[]] = [[], []];
    const marks: [column: number, looks: readonly string[]][] = [];
    let count = 0;
    for (const cell of cellsIn(inner, number)) {
      const { column, isFormula } = cell;
      typed[column] = cell.typed;
      shown[column] = isForHands && isFormula ? withoutCells(cell.typed) : cell.shown;
      // This leaves before the count goes up, so such a formula gets no looks and doesn't use up
      // one of the two cells that mark a hidden row.
      if (isForHands && isFormula) continue;
      const looks = [...cell.looks];
      if (isFormula) looks.push('Formula');
      if (commented.has(cell.place)) looks.push('Comment');
      // The first cells tell whose row it is, and the head whose column.
      if ((isHidden && count < 2) || (cell.shown && hidden.delete(column))) looks.push('Hidden');
      if (looks.length > 0) marks.push([column, looks]);
      count += 1;
    }
    yield { number, shown, typed, marks };
  }
}

export function extractXlsx(bytes: Buffer, { earlier, isForHands = false }: Reading = {}): DocumentRead {
  const file = officeFile(bytes);
  const workbook = file.part('xl/workbook.xml');
  if (!workbook) throw new Error('no workbook');
  const paths = new Map(partsUnder(file, 'xl/workbook.xml').map(({ id, path }) => [id, path]));
  // Sheets stay in the order of the workbook, and one without a known path stays in with an empty
  // one: `sheetLayouts` compares each position with `localSheetId`.
  const sheets = new Map(
    elements(workbook, 'sheet').map(({ attributes }) => [
      valueIn(attributes, 'name'),
      paths.get(valueIn(attributes, '\\w+:id')) ?? '',
    ]),
  );
  const looks: Record<string, string> = {};
  const places: Record<string, string> = {};
  const rows = new Map<string, string>();
  const cells = new Map<string, string[][]>();
  const texts: string[] = [];
  const cellsOfSheet = cellReader(file, (marked, words) => addWords(looks, marked, words));

  /**
   * A script saves its formulas without the figures that they give, and an office program adds these: a row is read as in the
   * earlier state, and one in which a cell has changed is with its other cells.
   */
  function asEarlier(sheet: string, { number, shown, typed }: Row): string {
    const read = shown.join('\t').trimEnd();
    const hasFormula = (...texts: readonly string[]) => /(?:^|\t)=/.test(texts.join('\t'));
    const same = earlier?.rows?.get(typed.join('\t'));
    // The same typed row was read before. Its old line wins only if one of the two still shows a
    // formula; otherwise the figures just read count.
    if (same !== undefined) return hasFormula(same, read) ? same : read;
    const before = earlier?.cells?.get(sheet)?.[number] ?? [];
    const known = earlier?.rows?.get(before.join('\t'))?.split('\t') ?? [];
    const cells = shown.map((cell, column) => {
      // Only a cell typed as before may borrow. If "Rent" with 8 beside it becomes "Lease" and the
      // unchanged formula now has no figure, the line reads "Lease" and 8.
      const old = typed[column] === before[column] ? known[column] : undefined;
      return old !== undefined && hasFormula(old, cell) ? old : cell;
    });
    return cells.join('\t').trimEnd();
  }

  function* linesIn(
    [name, path]: readonly [string, string],
    typedRows: string[][],
    commented: ReadonlySet<string | undefined>,
  ) {
    // Each sheet needs its own call of `cellsOfSheet`, since groups of shared formulas are kept
    // per call and their numbers may recur in the next sheet.
    for (const row of rowsIn(file.part(path), cellsOfSheet(), commented, isForHands)) {
      const { number, shown, typed, marks } = row;
      // One program writes empty cells at a row's end, and the next one leaves them out.
      const read = shown.join('\t').trimEnd();
      if (!read) continue;
      typedRows[number] = typed;
      const key = typed.join('\t');
      const line = asEarlier(name, row);
      // Only rows whose typed form differs from the shown one are kept; for the others a later
      // lookup finds nothing and the line stands as read.
      if (key !== shown.join('\t')) rows.set(key, line);
      const words = marks.length > 0 ? line.split('\t') : [];
      for (const [column, own] of marks) {
        addWords(looks, own, words[column] ?? '');
        // The sheet's text is pushed after its lines are made, so the length is this sheet's
        // index: B7 on the first sheet is 0:7:1.
        if (words[column]) addWords(places, own, `${texts.length}:${number}:${column}`);
      }
      yield [number, line] as const;
    }
  }

  for (const [name, path] of sheets) {
    const beside = besideCells(file, path);
    const commented = new Set(beside.map((line) => /^\(Comment on (\w+)/.exec(line)?.[1]));
    const typedRows: string[][] = [];
    // This drains `linesIn` and so fills `typedRows`; `attach` must come after it.
    const lines = sheetLines(linesIn([name, path], typedRows, commented));
    if (!isForHands) attach(file, path, typedRows);
    cells.set(name, typedRows);
    texts.push([`# ${name}`, ...lines, ...beside].join('\n'));
  }
  cells.set(NAMES, namedCells(file, sheets));
  return { text: texts.join('\n\n'), looks, places, rows, cells, ...sheetLayouts(file, sheets, isForHands) };
}
