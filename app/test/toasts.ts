import type { Page } from 'playwright-core';

declare global {
  interface Window {
    /** What the page has told in toasts, and no test has heard yet. */
    toasts: string[];
  }
}

/** Runs in the page. A toast may come and go while a busy machine keeps the test from looking, so its words are noted. */
export function noteToasts(): void {
  window.toasts = [];
  const note = (node: Node) => {
    if (node instanceof HTMLElement && node.matches('.toast') && node.checkVisibility())
      window.toasts.push(node.textContent);
  };
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) addedNodes.forEach(note);
  }).observe(document.body, { childList: true });
}

/** Waits for a toast with these words. It and those before it are heard then. */
export async function hearToast(page: Page, words: string): Promise<void> {
  await page.waitForFunction((sought) => {
    const at = window.toasts.findIndex((text) => text.includes(sought));
    return window.toasts.splice(0, at + 1).length > 0;
  }, words);
}
