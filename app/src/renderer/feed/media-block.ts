// Sound and pictures that come as bytes: a player or the picture, a caption and a Save button.
import type { MediaSaved } from '../../shared/channels/answers.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { zoomable } from '../base/image-lightbox.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus, flashUnsaved } from '../base/toast.ts';

interface Bytes {
  readonly dataBase64: string;
  readonly mime?: string;
}

type AudioData = Bytes & { readonly voice?: string; readonly music?: boolean };
type PictureData = Bytes & { readonly mediaKind?: string; readonly caption?: string };

/**
 * Text that is no Base64 yields a box with only the failure message: no player, no caption and no
 * Save button. An empty `mime` counts as missing, because the fallback is chosen with `||`.
 */
export function buildTtsAudioBlock({ dataBase64, mime, voice, music = false }: AudioData): HTMLElement {
  const player = Object.assign(el('audio', ''), { controls: true });
  if (!fill(player, dataBase64, mime || 'audio/mpeg')) return el('div', 'tts-audio', t('media.audioFailed'));
  const caption = music
    ? t('media.musicByDesc')
    : t('media.voicePrefix', { voice: voice || t('media.voiceDefault') });
  const save = () => sundrel().elevenSaveAudio({ dataBase64, music });
  return block(player, caption, save, music ? 'media.musicSaved' : 'media.voiceSaved');
}

export function buildMediaBlock({
  dataBase64,
  mime = '',
  mediaKind = 'image',
  caption,
}: PictureData): HTMLElement {
  const picture = Object.assign(el('img', 'gen-img'), { alt: t('media.genImageAlt') });
  if (!fill(picture, dataBase64, mime || 'image/jpeg')) return el('div', 'tts-audio', t('media.imageFailed'));
  // Saving gets `mime` as it came, even when it is empty; the JPEG fallback above is for showing
  // only.
  const save = () => sundrel().falSaveMedia({ dataBase64, mediaKind, mime });
  return block(zoomable(picture), caption || t('media.imageByDesc'), save, 'media.imageSaved');
}

/** False for a text that is no Base64. */
function fill(element: HTMLImageElement | HTMLAudioElement, base64: string, type: string): boolean {
  try {
    // `atob` gives one character for each byte, with codes from 0 to 255, so the loop can copy
    // them one to one: "AQI=" becomes the bytes 1 and 2. It throws on bad input before `src` is
    // touched.
    const text = atob(base64);
    const bytes = new Uint8Array(text.length);
    for (let at = 0; at < text.length; at += 1) bytes[at] = text.charCodeAt(at);
    element.src = URL.createObjectURL(new Blob([bytes], { type }));
    // By this mark `freeBlobUrls` finds the element later. Without it the URL would keep its bytes
    // in memory for as long as the page lives.
    element.dataset.blobUrl = '1';
    return true;
  } catch {
    return false;
  }
}

function block(
  shown: HTMLElement,
  caption: string,
  save: () => Promise<MediaSaved>,
  savedKey: string,
): HTMLElement {
  const onSave = async () => {
    // Stays disabled while the save runs, so that a second click cannot start another. A rejected
    // call is turned into `ok: false`, and the button comes back after a failure too.
    saveButton.disabled = true;
    const answer = await save().catch((): MediaSaved => ({ ok: false }));
    saveButton.disabled = false;
    if (answer.ok) flashStatus(t(savedKey, { path: answer.path }));
    flashUnsaved(answer, t('mstudio.saveFail'));
  };
  const saveButton = button('btn small ver-btn', onSave, t('common.save'));
  return el('div', 'tts-audio', shown, el('span', 'tts-voice', caption), saveButton);
}

/** Before a feed is emptied. The bubble of a turn that still runs comes back with its chat. */
export function freeBlobUrls(feed: Element | null): void {
  for (const element of feed?.querySelectorAll<HTMLImageElement>('[data-blob-url]') ?? []) {
    // A picture in a bubble that still has its thinking line keeps its URL, for a revoked one
    // could not be loaded again. An element outside of any bubble is freed.
    if (!element.closest('.bubble')?.querySelector('.thinking-line')) URL.revokeObjectURL(element.src);
  }
}

/** Their places are taken at once, so that the pictures keep their order. One that is gone leaves no gap. */
export function appendSavedShots(bubble: HTMLElement, shotIds: readonly string[] | undefined): void {
  for (const id of Array.isArray(shotIds) ? shotIds : []) {
    // The empty place goes in before the shot is asked for. If the second shot arrives before the
    // first, it still stands second.
    const place = bubble.appendChild(el('div', ''));
    // When the bubble has left the page in the meantime, no block is built: its blob URL would be
    // made after the feed was cleared, and nothing would free it.
    const show = (dataBase64?: string) =>
      dataBase64 && place.isConnected
        ? place.replaceWith(
            buildMediaBlock({ dataBase64, mime: 'image/jpeg', caption: t('media.screenShot') }),
          )
        : place.remove();
    sundrel()
      .computerShot(id)
      .then(
        (shot) => show(shot.ok ? shot.dataBase64 : undefined),
        () => show(),
      );
  }
}
