import type { Page } from 'playwright-core';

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
