/*
 * Shows a translation in a small popup that stands in for itself while the answer is awaited. One
 * module variable holds the current popup, and opening another closes the one before it. A request
 * that returns late compares its own element with that variable and gives up if they differ. The
 * two document listeners live as long as the popup and are removed on closing.
 */
import { el } from '../base/el.ts';
import { appZoom, clampPopupToViewport } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';

const EDGE = 12;
const FALLBACK = 200;

let popup: HTMLElement | undefined;

/** Shows the translation of a selection beside the pointer. Only the newest one gets an answer. */
export async function showTranslatePopup(x: number, y: number, text: string): Promise<void> {
  closeTrPop();
  const mine = el('div', 'tr-pop', t('translate.translating'));
  mine.role = 'status';
  popup = mine;
  document.body.append(mine);
  placeTrPop(x, y);
  document.addEventListener('keydown', closeOnEscape, true);
  // The press that chose the menu's line is not one outside.
  setTimeout(() => popup === mine && document.addEventListener('mousedown', closeOutside, true));
  // Failures come back as text too, so nothing is thrown here and the popup doesn't stay on its
  // waiting line.
  const shown = await translated(text);
  if (popup !== mine) return;
  mine.textContent = shown;
  // The answer can be larger than the waiting line, so the place is worked out again from the same
  // point.
  placeTrPop(x, y);
}

async function translated(text: string): Promise<string> {
  const failed = (why?: string) => [t('translate.failed'), why].filter(Boolean).join(': ');
  try {
    const answer = await sundrel().translate(text);
    return answer.ok ? answer.text : failed(answer.error);
  } catch (error) {
    return failed((error as Error)?.message);
  }
}

export function closeTrPop(): void {
  popup?.remove();
  popup = undefined;
  document.removeEventListener('mousedown', closeOutside, true);
  document.removeEventListener('keydown', closeOnEscape, true);
}

/** The file or the dialog that holds the text stays open, and a dictation goes on. */
function closeOnEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  // Marks the key as used for handlers that run later; listening in the capture phase puts this
  // one ahead of those on inner elements.
  event.preventDefault();
  closeTrPop();
}

function closeOutside({ target }: MouseEvent): void {
  if (!popup?.contains(target as Node)) closeTrPop();
}

function placeTrPop(x: number, y: number): void {
  if (!popup) return;
  const zoom = appZoom();
  // Pointer and window sizes are divided by the zoom. With a width of 1000, zoom 1.25 and a popup
  // 200 wide, left is at most 800 - 200 - 12 = 588.
  const left = Math.min((x || FALLBACK) / zoom, innerWidth / zoom - popup.offsetWidth - EDGE);
  const top = Math.min((y || FALLBACK) / zoom + 8, innerHeight / zoom - popup.offsetHeight - EDGE);
  // A popup wider than the window would get a negative left, so 8 is the floor.
  popup.style.left = `${Math.max(8, left)}px`;
  popup.style.top = `${Math.max(8, top)}px`;
  clampPopupToViewport(popup);
}

export function wireTranslate(): void {
  sundrel().onMenuTranslate(({ text, x, y }) => void showTranslatePopup(x, y, text));
}
