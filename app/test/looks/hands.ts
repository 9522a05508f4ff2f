import { buildSync } from 'esbuild';
import type { Page } from 'playwright-core';

/** Code of the window that runs beside the page's own, with `window.offering` in place of the main process. */
export const windowCode = (contents: string): string =>
  buildSync({
    stdin: { resolveDir: 'app/src/renderer', contents },
    define: { 'window.sundrel': 'window.offering' },
    loader: { '.css': 'empty' },
    bundle: true,
    write: false,
  }).outputFiles[0]?.text ?? '';

/** A walk presses by keyboard wherever it can: what only the pointer opens is a fault. */
export function handsOn(page: Page) {
  const at = (selector: string, hasText: string | RegExp = '') =>
    page.locator(selector, { hasText }).locator('visible=true').first();
  const press = (selector: string, hasText: string | RegExp = '') => at(selector, hasText).press('Enter');
  return {
    at,
    press,
    /** A row shows its buttons once the focus is in it. */
    async pressInRow(row: string, sign: string): Promise<void> {
      await at(`${row}[tabindex], ${row} [tabindex], ${row} button`).focus();
      await press(`${row} button:has([href="#${sign}"])`);
    },
    async fromAccountMenu(row: string): Promise<void> {
      if (!(await at('.acct-menu').isVisible())) await press('.acct-line');
      await press('.acct-menu > .menu-row', row);
    },
  };
}
