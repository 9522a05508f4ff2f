// Spreadsheets count their columns by letters.
export function columnOf(place: string): number {
  const letters = /^[A-Z]+/.exec(place)?.[0] ?? '';
  return [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1;
}

/** The fourth column is "D", and the 28th "AB". */
export const nameOf = (column: number): string =>
  (column > 26 ? nameOf(Math.ceil(column / 26) - 1) : '') + String.fromCharCode(65 + ((column - 1) % 26));

/** The row and the column of "B7", counted from 1 and from 0. */
export const placeOf = (name: string): [row: number, column: number] => [
  Number(/\d+/.exec(name)?.[0] ?? 0),
  columnOf(name),
];
