import { openModal } from './dialog.ts';
import { el } from './el.ts';
import { t } from './i18n.ts';
import { pressedAt } from './popup.ts';
import './image-lightbox.css';

/** Shows a picture large, in the window of `trigger`. Any click closes it. */
function openImageLightbox(url: string, trigger?: HTMLElement): void {
  const label = t('media.genImageAlt');
  const picture = Object.assign(el('img', ''), { src: url, alt: label });
  picture.addEventListener('load', () =>
    picture.style.setProperty('--shape', String(picture.naturalWidth / picture.naturalHeight)),
  );
  const { overlay, close } = openModal(el('div', 'lightbox', picture), { label, trigger });
  overlay.addEventListener('click', close);
}

/** A click on the picture shows it large. */
export function zoomable(picture: HTMLImageElement): HTMLImageElement {
  picture.classList.add('is-zoomable');
  picture.addEventListener('click', () => openImageLightbox(picture.src, pressedAt(picture)));
  return picture;
}
