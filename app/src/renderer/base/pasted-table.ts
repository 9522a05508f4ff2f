// A table from a spreadsheet, a letter or a web page arrives as lines with tabs, which a Markdown text would show without columns.
import { typeOver } from './type-over.ts';

const row = (cells: readonly string[]) =>
  `| ${cells.map((cell) => cell.trim().replaceAll('|', '\\|')).join(' | ')} |`;

/** A spreadsheet puts a cell of several lines between quotation marks. */
const inOneLine = (pasted: string) =>
  pasted.replace(/(?<=^|[\t\n])"((?:[^"]|"")*)"(?=[\t\r\n]|$)/g, (whole, cell: string) =>
    cell.includes('\n') ? cell.replaceAll('""', '"').replace(/\s*\n\s*/g, ' ') : whole,
  );

/** Nothing where the text is more or less than one table. */
function tableIn(pasted: string): string | undefined {
  const [heads = [], ...rows] = inOneLine(pasted)
    .replace(/[\r\n]+$/, '')
    .split(/\r?\n/)
    .map((line) => line.split('\t'));
  const isTable = heads.length > 1 && rows.length > 0 && rows.every(({ length }) => length <= heads.length);
  return isTable ? [row(heads), row(heads.map(() => '---')), ...rows.map(row)].join('\n') : undefined;
}

/** For a field that holds Markdown. Ctrl+Z takes the table away again. */
export function takePastedTables(field: HTMLTextAreaElement): void {
  field.addEventListener('paste', (event) => {
    const { clipboardData: data } = event;
    // Lines of code have tabs, too.
    const table = data?.getData('text/html').includes('<table') && tableIn(data.getData('text/plain'));
    if (!table) return;
    const { value, selectionStart } = field;
    const before = /(^|\n)$/.test(value.slice(0, selectionStart)) ? '' : '\n';
    // What is written on behind the last cell would belong to no column, and not be shown.
    if (typeOver(field, `${before}${table}\n\n`)) event.preventDefault();
  });
}
