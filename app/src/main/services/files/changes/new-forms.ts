// Values of a table that have got another form and mean the same, as where a program reads them as numbers and writes them
// back: of 08742550 it makes 8742550, of 8.40 8.4, and of "NA" nothing. Few orders want that, and nobody sees it. All other
// forms, such as 08742550 again or 01.02.2027, no program writes unasked.
import { isAscii } from 'node:buffer';
import { encodingOf, readableText } from '../text-file.ts';
import { without } from './changed-words.ts';
import type { ColumnChange, TableChange } from './table-change.ts';
import { cellsOf, EMPTY, meaningOf, partedBy, ungrouped } from './table-text.ts';

/** A number, a day or a truth as programs write it by themselves, and of a whole table its sign, its numbered rows, its line ends and its encoding. */
const UNASKED =
  /^(?:-?(?:0|[1-9]\d*)(?:\.(?:0|\d*[1-9]))?(?:e[-+]?\d+)?|\d{4}-\d\d-\d\d\b.*|true|false|","|"", .*|(?:CR)?LF|UTF-8)$/i;
type Form = readonly [old: string, now: string];

/** A program that reads "44,50" or "44" may write "44,5" and "44,0", but none makes "1,5" of "1.5". */
const isUnasked = ([old, now]: Form): boolean => {
  const number = /\d\.\d/.test(ungrouped(old)) ? now : now.replace(/^(-?\d+),(?=\d+$)/, '$1.');
  return UNASKED.test(number) || EMPTY.test(now) || now === '';
};

/** "2027-10-01" is another day than "2027-01-10", and no other form of it. */
const shapeOf = (cell: string): string => cell.replace(/\d/g, '0');
const isForm = ([was, is]: ColumnChange['cells'][number]): boolean =>
  meaningOf(was) === meaningOf(is) && shapeOf(was) !== shapeOf(is);

const isFraction = (cell = ''): boolean => /^-?\d+[.,]\d*[1-9]\d*$/.test(cell);

const arrow = ([old, now]: Form): string => `${old || '""'} → ${now || '""'}`;

/** The sign between its cells, its encoding, and how its lines end: with others, each line counts as changed. */
function formsOfFile(tables: readonly Buffer[]): Form[] {
  const texts = tables.map(readableText);
  const signs = texts.map(partedBy);
  const shown = signs.includes('\n') ? [] : signs.map((sign) => JSON.stringify(sign));
  const encodings = tables.map(encodingOf);
  // Once the only umlaut has gone, nothing tells them apart.
  const isAny = encodings.includes('ANSI') && tables.some((table) => isAscii(table));
  const ends = texts.map((text) => (text.includes('\r\n') ? 'CRLF' : 'LF'));
  return [shown, isAny ? [] : encodings, ends].flatMap(([old = '', now = '']) =>
    old === now ? [] : [[old, now]],
  );
}

const READINGS = ['windows-1252', 'windows-1251', 'utf-8'];
/** Whoever reads a table in another encoding breaks its first umlaut, too. */
const LOOKED_AT = 10;

/** "Zoë → ZoÃ«": a program has read the file in another encoding, which no order means. */
export function misread(table: Buffer, after: Buffer): string[] {
  const [text = '', now = ''] = [table, after].map(readableText);
  const sign = partedBy(text);
  const bytes = table.toString('latin1').split('\n');
  const rows = text.split('\n').map((row, at) => [row, bytes[at] ?? ''] as const);
  for (const [row, raw] of rows.filter(([each]) => /[^\0-\x7f]/.test(each)).slice(0, LOOKED_AT)) {
    const cells = cellsOf(row, sign);
    for (const [at, cell] of cellsOf(raw, sign).entries()) {
      const old = cells[at]?.trim() ?? '';
      // A sign that the cell's end would cut ends with the line.
      const line = Buffer.from(`${cell}\n`, 'latin1');
      const others = READINGS.map((name) => new TextDecoder(name).decode(line, { stream: true }).trim());
      // What Python calls Latin-1 has no letter for some bytes.
      const other = [...others, cell.trim()].find(
        (each) => each !== old && now.includes(each) && !text.includes(each),
      );
      if (!other) continue;
      const words = old.split(' ');
      const first = words.findIndex((word) => /[^\0-\x7f]/.test(word));
      return [arrow([words[first] ?? '', other.split(' ')[first] ?? ''])];
    }
  }
  return [];
}

/**
 * An example for each column: "08742550 → 8742550". None where the new form of one column is all that has changed, since then
 * it was the order, nor of a column in which more values are new than have only another form. `tables`: of these states.
 */
export function newForms(
  tables: readonly [Buffer, Buffer],
  { names, first, columns }: TableChange,
): string[] {
  const [head, newHead] = names;
  const forms = formsOfFile(tables);
  // Some programs number the rows unasked.
  if (newHead[0] === '' && head[0]) forms.push([head[0], `"", ${newHead[1]}`]);
  let changed = forms.length + without(head, newHead).length + without(newHead, head).length;
  for (const [at, { cells }] of columns.entries()) {
    const [old, now] = first.map((rows) => rows.map((row) => row[at] ?? '')) as [string[], string[]];
    // "NA" and empty cells may both stand there.
    const stay = new Set(now);
    const same = cells.filter((cell) => isForm(cell) && !stay.has(cell[0]));
    if (cells.length > 0) changed += same.length === cells.length ? 1 : 2;
    // Rows have come, gone or moved.
    else changed += old.join('\n') === now.join('\n') ? 0 : 1;
    // Only an order makes whole numbers of 24.26 and 22.00.
    const isRounded = old.some(isFraction) && !now.some(isFraction);
    const example = same.map(([was, is]): Form => [was, is]).find(isUnasked);
    if (example && !isRounded && same.length * 2 >= cells.length) forms.push(example);
  }
  const unasked = changed === 1 ? [] : forms.filter(isUnasked);
  return [...misread(...tables), ...unasked.map(arrow)];
}
