// A photo that is pasted into a page stands in the page's own file. As the camera took it, it would make the page too large to open.
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';

const EDGE_MAX = 1600;

/** An office program sends a picture of the words along with them. */
function photoIn(data: DataTransfer | null): File | undefined {
  const { body } = new DOMParser().parseFromString(data?.getData('text/html') ?? '', 'text/html');
  if (body.textContent?.trim()) return undefined;
  return [...(data?.files ?? [])].find(({ type }) => type.startsWith('image/'));
}

/** As WebP a logo keeps its clear ground. */
async function smallPhoto(file: File): Promise<string> {
  const whole = await createImageBitmap(file);
  const scale = Math.min(1, EDGE_MAX / Math.max(whole.width, whole.height));
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: whole.width * scale, height: whole.height * scale });
  canvas.getContext('2d')?.drawImage(whole, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/webp', 0.85);
}

/** A photo in place of another has its form and size, and the link that held nothing else. */
function framed(src: string, before: HTMLImageElement | undefined): string {
  const photo = before ? (before.cloneNode() as HTMLImageElement) : new Image();
  if (!before) photo.style.maxWidth = '100%';
  photo.removeAttribute('srcset');
  Object.assign(photo, { src, alt: '' });
  const link = before?.closest('a');
  if (!link || link.textContent.trim() || link.querySelectorAll('img').length > 1) return photo.outerHTML;
  const holder = link.cloneNode() as Element;
  holder.append(photo);
  return holder.outerHTML;
}

/** `page`: a page whose texts are being edited. */
export function takePastedPhotos(page: Document): void {
  let chosen: HTMLImageElement | undefined;
  // The browser leaves the cursor where it was: a photo would be pasted, and a letter deleted, out of sight.
  page.addEventListener('click', ({ target }) => {
    chosen = (target as Element).localName === 'img' ? (target as HTMLImageElement) : undefined;
    if (!chosen) return;
    const range = page.createRange();
    range.selectNode(chosen);
    page.getSelection()?.removeAllRanges();
    page.getSelection()?.addRange(range);
  });
  page.addEventListener('paste', async (event) => {
    const file = photoIn(event.clipboardData);
    if (!file) return;
    event.preventDefault();
    const before = chosen && page.getSelection()?.containsNode(chosen) ? chosen : undefined;
    const photo = await smallPhoto(file).catch(() => undefined);
    if (photo) page.execCommand('insertHTML', false, framed(photo, before));
    else flashStatus(t('vcab.err.avatar'), page.defaultView?.frameElement);
  });
}
