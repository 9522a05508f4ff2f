/*
 * Adds copy buttons to drawn tables and code blocks. Both passes take only elements without a
 * mark, and give copyButton functions rather than finished text, so the content is read when those
 * are called. A table is offered as markdown and as HTML, code as its plain text.
 */
import { copyButton } from './clipboard.ts';
import { t } from './i18n.ts';

/** What isn't decorated yet gets its mark, so that a second pass adds nothing. */
function undecorated(root: ParentNode | null | undefined, selector: string): HTMLElement[] {
  const found = [...(root?.querySelectorAll<HTMLElement>(`${selector}:not([data-copy-ready])`) ?? [])];
  // Marked even if the caller then finds no table or code inside, so a later pass skips it, too.
  for (const element of found) element.dataset.copyReady = '1';
  return found;
}

export function decorateTables(root?: ParentNode | null): void {
  for (const wrap of undecorated(root, '.md-table-wrap')) {
    const table = wrap.querySelector<HTMLTableElement>('table.md-table');
    if (!table) continue;
    const button = copyButton(
      'md-copy-under',
      'copy.tableTitle',
      () => tableToMarkdown(table),
      'copy.tableDone',
      () => table.outerHTML,
    );
    button.append(t('copy.tableTitle'));
    wrap.after(button);
  }
}

export function decorateCodeBlocks(root?: ParentNode | null): void {
  for (const block of undecorated(root, 'pre.code-block')) {
    const code = block.querySelector('code');
    if (!code) continue;
    // The button goes into the block but outside `code`, so its own label never gets into the
    // copied text.
    block.append(copyButton('md-copy-btn', 'copy.codeTitle', () => code.textContent ?? '', 'copy.codeDone'));
  }
}

const DIVIDERS: Readonly<Record<string, string>> = { center: ':---:', right: '---:', left: ':---' };

/** A drawn table as the markdown it came from. */
function tableToMarkdown(table: HTMLTableElement): string {
  // A line break would end the markdown row and a bare pipe would start a new cell, so a|b is
  // written as a\|b.
  const textOf = (cell: Element) =>
    (cell.textContent ?? '').replace(/\r?\n/g, ' ').replaceAll('|', '\\|').trim();
  const cellsOf = (row: ParentNode, tag: string) => [...row.querySelectorAll<HTMLElement>(tag)];
  const headings = cellsOf(table, 'thead th');
  return [
    headings.map(textOf),
    headings.map((cell) => DIVIDERS[cell.style.textAlign] ?? '---'),
    ...cellsOf(table, 'tbody tr').map((row) => cellsOf(row, 'td').map(textOf)),
  ]
    .map((cells) => `| ${cells.join(' | ')} |`)
    .join('\n');
}
