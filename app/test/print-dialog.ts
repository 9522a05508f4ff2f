import type { Page } from 'playwright-core';

/** Presses the keys for "Print". Without a screen the print ends at once; here a page's sheets stay, as under an open dialog. */
export async function openPrintDialog(page: Page): Promise<void> {
  await page.evaluate(() => {
    const keepOpen = ({ target }: Event) => {
      if (!(target instanceof HTMLIFrameElement && target.matches('.printed-page'))) return;
      document.removeEventListener('load', keepOpen, true);
      target.contentWindow?.addEventListener('afterprint', (event) => event.stopImmediatePropagation());
    };
    // Before the workspace hears that the sheets are loaded, and prints them.
    document.addEventListener('load', keepOpen, true);
  });
  await page.keyboard.press('Control+P');
}
