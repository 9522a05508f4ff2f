import { el } from './el.ts';
import { t } from './i18n.ts';
import { svgCopy } from './icons.ts';
import { sundrel } from './sundrel.ts';
import { flashStatus } from './toast.ts';

/** Copies through the main process, else through the page itself. */
export async function copyToClipboard(text?: string | null): Promise<boolean> {
  const wanted = text ?? '';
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

export async function copyWithFlash(text?: string | null, doneKey = 'copy.done'): Promise<void> {
  flashStatus(t((await copyToClipboard(text)) ? doneKey : 'copy.failed'));
}

/** A button of copied text: its click never reaches the bubble around it. */
export function copyButton(
  className: string,
  titleKey: string,
  getText: () => string,
  doneKey?: string,
): HTMLButtonElement {
  const button = el('button', className, svgCopy());
  button.type = 'button';
  button.title = t(titleKey);
  button.setAttribute('aria-label', t(titleKey));
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    void copyWithFlash(getText(), doneKey);
  });
  return button;
}

export function addCopyBtn(bubble: HTMLElement, getText: () => string): void {
  bubble.append(copyButton('copy-btn', 'copy.title', getText));
}
