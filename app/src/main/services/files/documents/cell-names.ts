// How spreadsheets name a cell: "D7" is that in the fourth column and the seventh row. Rows are counted from 1, columns from 0.

export function columnOf(place: string): number {
  let column = 0;
  for (let at = 0; place.charCodeAt(at) >= 65; at++) column = column * 26 + place.charCodeAt(at) - 64;
  return column - 1;
}

/** "D", and for the 28th "AB". */
export const columnName = (column: number): string =>
  (column > 25 ? columnName(Math.floor(column / 26) - 1) : '') + String.fromCharCode(65 + (column % 26));

export const placeOf = (name: string): [row: number, column: number] => [
  Number(/\d+/.exec(name)?.[0] ?? 0),
  columnOf(name),
];

const CELL = /(\$?)\b([A-Z]{1,3})(\$?)(\d+)\b(?!\()/g;

/** A formula with the cells that it names by how far away they are: then it is the same in each row down which it is filled. */
export const byDistance = (formula: string, row: number, column: number): string =>
  formula.replace(CELL, (_, holdsColumn, letters, holdsRow, number) => {
    const at = columnOf(letters);
    return `[${holdsColumn ? `$${at}` : at - column},${holdsRow ? `$${number}` : number - row}]`;
  });

/** The same formula as it stands in its cell. */
export const byName = (formula: string, row: number, column: number): string =>
  formula.replace(
    /\[(\$?)(-?\d+),(\$?)(-?\d+)\]/g,
    (_, holdsColumn, across, holdsRow, down) =>
      `${holdsColumn}${columnName(Number(across) + (holdsColumn ? 0 : column))}${holdsRow}${Number(down) + (holdsRow ? 0 : row)}`,
  );

/** The same whatever cells it names: each row that comes above moves these. */
export const withoutCells = (formula: string): string => formula.replace(/\[[^\]]*\]/g, '…');
