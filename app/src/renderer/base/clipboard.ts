import { el } from './el.ts';
import { t } from './i18n.ts';
import { svgCopy } from './icons.ts';
import { sundrel } from './sundrel.ts';
import { flashStatus } from './toast.ts';

/** A spreadsheet or a mail takes the HTML, a plain field the text. Only the page in front can copy both. */
async function copyBoth(text: string, html: string): Promise<boolean> {
  const part = (content: string, type: string) => new Blob([content], { type });
  const parts = { 'text/plain': part(text, 'text/plain'), 'text/html': part(html, 'text/html') };
  try {
    await navigator.clipboard.write([new ClipboardItem(parts)]);
    return true;
  } catch {
    return false;
  }
}

/** Copies through the main process, else through the page itself. */
export async function copyToClipboard(text?: string | null, html?: string): Promise<boolean> {
  const wanted = text ?? '';
  if (html && (await copyBoth(wanted, html))) return true;
  const answer = await sundrel()
    ?.copyText?.(wanted)
    .catch(() => undefined);
  if (answer?.ok) return true;
  try {
    await navigator.clipboard.writeText(wanted);
    return true;
  } catch {
    return false;
  }
}

export async function copyWithFlash(
  text?: string | null,
  doneKey = 'copy.done',
  html?: string,
): Promise<void> {
  flashStatus(t((await copyToClipboard(text, html)) ? doneKey : 'copy.failed'));
}

/** A button of copied text: its click never reaches the bubble around it. */
export function copyButton(
  className: string,
  titleKey: string,
  getText: () => string,
  doneKey?: string,
  getHtml?: () => string,
): HTMLButtonElement {
  const button = el('button', className, svgCopy());
  button.type = 'button';
  button.title = t(titleKey);
  button.setAttribute('aria-label', t(titleKey));
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    void copyWithFlash(getText(), doneKey, getHtml?.());
  });
  return button;
}

export function addCopyBtn(bubble: HTMLElement, getText: () => string): void {
  bubble.append(copyButton('copy-btn', 'copy.title', getText));
}
