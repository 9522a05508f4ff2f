// Presses each kind of button once. One that changes nothing in the page is named: it is dead, or it opens something outside.
import { nameOf, shownIn } from './seen.ts';

/** What is chosen already, and what ends the view or the person's session. */
const LEFT_ALONE =
  '.onb *, .help *, .gate *, .setup *, [aria-pressed="true"], [aria-selected], :disabled, .modal-x, .settings-side *, .modal-foot *, .perm-card *, .win-dot, .agent-close, .vcab-profile .quiet';
/**
 * Kept as long as the page stays loaded, so a button met again in a later view is not pressed
 * twice.
 */
const pressed = new Set<string>();
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const floating = () =>
  document.querySelectorAll('.modal, #popups > :not([hidden]), .plan-window, .file-viewer').length;

/**
 * An answer is a change in the document, in localStorage or in where the focus is. The wait goes
 * in steps of 100 ms, ends at the first change and gives up after 2 seconds.
 */
async function answers(button: HTMLElement): Promise<boolean> {
  let isHeard = false;
  const watcher = new MutationObserver(() => {
    isHeard = true;
  });
  watcher.observe(document, { attributes: true, childList: true, subtree: true, characterData: true });
  button.focus();
  const stored = JSON.stringify(localStorage);
  // Throws away what the focus alone has changed, or a mere focus style set by script would pass
  // for an answer to the click.
  watcher.takeRecords();
  button.click();
  for (let waited = 0; waited < 2000 && !isHeard; waited += 100) await pause(100);
  watcher.disconnect();
  return isHeard || stored !== JSON.stringify(localStorage) || document.activeElement !== button;
}

export async function deadButtons(root: Element): Promise<string[]> {
  const dead: string[] = [];
  for (const button of shownIn(root)) {
    // The list was made before the first press, and an earlier button may since have taken this
    // one off the page.
    if (!(button instanceof HTMLButtonElement) || button.matches(LEFT_ALONE) || !button.isConnected) continue;
    const name = `${nameOf(button)} "${button.textContent || button.ariaLabel || button.title}"`;
    if (pressed.has(name)) continue;
    pressed.add(name);
    const before = floating();
    if (!(await answers(button))) dead.push(`nothing shows after ${name}`);
    await pause(200);
    // Something new floats over the page, so Escape is sent to close it before the next button is
    // tried.
    if (floating() > before)
      document.activeElement?.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
      );
  }
  return dead;
}
