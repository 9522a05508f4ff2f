// Formulas that stand in an Excel file as a person reads them in its window, in their own language. A file holds them otherwise,
// and whoever opens it sees an error in their place.
import { byName, columnName } from '../documents/cell-names.ts';
import type { DocumentRead } from '../documents/document-read.ts';

/** Words of the formula, the names of its sheets and fixed lists, in which a semicolon parts the rows. */
const PARTS_APART = /"[^"]*"|'(?:[^']|'')*'|\{[^{}]*\}/g;
const FUNCTION = /[\p{L}_][\p{L}\p{N}_.]*(?=\()/gu;
/** Each without a letter that would tell. */
const IN_OTHER_LANGUAGES =
  /^(?:summe|wenn|mittelwert|anzahl2?|heute|sverweis|somme|moyenne|aujourdhui|suma|promedio|hoy|soma|somma|hoje|oggi|gemiddelde|som|als)$/i;
/** Excel knows them in a file only by `_xlfn.` before their names. */
const NEWER =
  /^(?:ifs|switch|maxifs|minifs|textjoin|concat|xlookup|xmatch|unique|sequence|ifna|days|(?:stdev|var)\.[sp])$/i;

const isAsShown = (formula: string): boolean => {
  const plain = formula.replace(PARTS_APART, '');
  const isForeign = (name: string) =>
    /[^\0-\x7f]/.test(name) || IN_OTHER_LANGUAGES.test(name) || NEWER.test(name);
  return plain.includes(';') || (plain.match(FUNCTION) ?? []).some(isForeign);
};

/** "Costs!C25 =СРЗНАЧ(C3:C23) is written as in a window". */
export const shownFormulas = ({ cells: sheets }: DocumentRead): string[] =>
  [...(sheets ?? [])].flatMap(([name, rows]) =>
    rows.flatMap((cells = [], row) =>
      cells.flatMap((cell, column) => {
        if (!cell.startsWith('=') || !isAsShown(cell)) return [];
        return `${name}!${columnName(column)}${row} ${byName(cell, row, column)} is written as in a window`;
      }),
    ),
  );
