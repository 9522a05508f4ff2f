import { cellInline } from './inline.ts';
import { type Blocks, keep } from './markup.ts';

const withoutOuterBars = (line: string) => line.trim().replace(/^\|/, '').replace(/\|$/, '');

const isTableDivider = (line: string): boolean =>
  withoutOuterBars(line)
    .split('|')
    .every((cell) => /^:?-+:?$/.test(cell.trim()));

/** One alignment for each cell of a divider row. */
const tableAlign = (line: string): (string | undefined)[] =>
  withoutOuterBars(line)
    .split('|')
    .map((cell) => {
      const [start, end] = [cell.trim().startsWith(':'), cell.trim().endsWith(':')];
      return end ? (start ? 'center' : 'right') : start ? 'left' : undefined;
    });

/** An escaped bar is text, inside code too. */
function splitRow(line: string): string[] {
  const cells = line.split(/(?<!\\)\|/).map((cell) => cell.replaceAll('\\|', '|'));
  if (!cells[0]?.trim()) cells.shift();
  if (!cells.at(-1)?.trim()) cells.pop();
  return cells;
}

/** How many cells the tables of a text may still have. */
export interface TableRoom {
  cells: number;
}

/** Short rows under a wide heading are filled up, so a small text could ask for billions of cells. */
export const roomFor = (text: string): TableRoom => ({ cells: text.length + 200_000 });

/** Replaces every table by a line with its placeholder. */
export function parseTables(src: string, blocks: Blocks, room: TableRoom = roomFor(src)): string {
  if (!src.includes('|')) return src;
  const lines = src.split('\n');
  const shown: string[] = [];
  for (let at = 0; at < lines.length; at += 1) {
    const header = lines[at] as string;
    const divider = lines[at + 1] ?? '';
    if (!header.includes('|') || !divider.includes('|') || !isTableDivider(divider)) {
      shown.push(header);
      continue;
    }
    const columns = splitRow(header);
    let end = at + 2;
    while (lines[end]?.includes('|')) end += 1;
    const cells = columns.length * (end - at - 1);
    const table = lines.slice(at, end);
    const indent = header.slice(0, header.length - header.trimStart().length);
    if (cells > room.cells) shown.push(table.join('\n'));
    else {
      room.cells -= cells;
      shown.push(indent + keep(blocks, tableMarkup(columns, table, blocks)));
    }
    at = end - 1;
  }
  return shown.join('\n');
}

/** "10 мин" or "€ 29.50": broken into two lines it would look like two things. */
const NUMBER_WITH_UNIT = /^(?:[\d.,:–-]{1,9}(?: \d{3}[\d,]*)* \S{1,4}|\S{1,3} [\d.,]{1,9})$/;

function tableMarkup(columns: readonly string[], table: readonly string[], blocks: Blocks): string {
  const aligned = tableAlign(table[1] as string).map((side) => (side ? ` style="text-align:${side}"` : ''));
  const cell = (tag: string, text: string, at: number) =>
    `<${tag}${NUMBER_WITH_UNIT.test(text) ? ' class="whole"' : ''}${aligned[at] ?? ''}>${cellInline(text, blocks)}</${tag}>`;
  const row = (tag: string, cells: readonly string[]) =>
    `<tr>${columns.map((_, at) => cell(tag, cells[at] ?? '', at)).join('')}</tr>`;
  const body = table.slice(2).map((line) => row('td', splitRow(line)));
  return `<div class="md-table-wrap"><table class="md-table"><thead>${row('th', columns)}</thead><tbody>${body.join('')}</tbody></table></div>`;
}
