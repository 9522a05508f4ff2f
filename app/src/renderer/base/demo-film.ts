import { el } from './el.ts';
import { uiLang } from './i18n.ts';

/** One of the shipped films, in the window's language, looping without sound. It shows only once it has a picture: without it the text stands alone. */
export function demoFilm(className: string, name: string): HTMLVideoElement {
  const video = el('video', className);
  Object.assign(video, {
    muted: true,
    loop: true,
    autoplay: true,
    playsInline: true,
    preload: 'auto',
    hidden: true,
  });
  video.addEventListener('loadeddata', () => {
    video.hidden = false;
  });
  // A separate window has no address of its own to start from.
  const own = uiLang() === 'en' ? '' : `.${uiLang()}`;
  video.src = new URL(`assets/${name}${own}.mp4`, document.baseURI).href;
  return video;
}
