// The chosen picture, with what lies over its corners.
import { variantOf } from '../../../shared/media/names.ts';
import type { PhotoItem } from '../../../shared/media/photo.ts';
import { ask } from '../../base/ask.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { answerOf } from '../../base/setting-row.ts';
import { sizeWatch } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { mediaNote } from '../../media-kit/menu.ts';
import { mediaMoney } from '../../media-kit/money.ts';
import { planIconBtn } from '../../plan/plan-elements.ts';
import { STUDIO_ICON } from '../../studio/studio-icons.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaPaint } from '../media-view.ts';
import { mediaBrushLayer } from './brush.ts';
import { choosePicture, type PhotoState, type PhotoView, photoState } from './photo-state.ts';
import { mediaApplyZoom, mediaWireZoom } from './zoom.ts';

/** While comparing, an edit's source lies in the same folder. */
const mediaShownPath = (photo: PhotoState, { path, name, meta }: PhotoItem): string =>
  photo.compare && meta?.source ? path.slice(0, -name.length) + meta.source : path;

/**
 * Ends the watching of the box's size before the view is forgotten. A `load` still waiting for its
 * file sees that the view is no longer the current one and leaves it alone.
 */
export function dropView(photo: PhotoState): void {
  photo.view?.stop();
  photo.view = null;
}

/** After every paint, and when the picture has come. */
export function placeView(photo: PhotoState): void {
  // The layer is moved only when it differs from the one in the box, so painting isn't disturbed
  // by repaints. It goes right after the image, in front of which it must lie, and before the
  // small map.
  const layer = mediaBrushLayer(photo);
  const shown = photo.view?.box.querySelector('.photo-brush');
  if (layer !== shown) {
    shown?.remove();
    if (layer) photo.view?.img.after(layer);
  }
  // Runs even when the layer stayed the same, since this is also called once the picture has
  // loaded and its real size is known.
  mediaApplyZoom(photo);
}

/**
 * Fills a view that is already on the page. The listeners are attached before `src` is set, so
 * neither a quick load nor a quick failure is missed.
 */
async function load(photo: PhotoState, view: PhotoView, path: string): Promise<void> {
  const { img, box, map } = view;
  const fail = () => box.replaceChildren(mediaNote(t('mstudio.cantShow')));
  img.addEventListener('error', fail);
  img.addEventListener('load', () => {
    // The whole picture is stretched over the map's square canvas, whatever its proportions: one
    // of 1600 by 800 is drawn at 224 by 224.
    const small = map.firstElementChild as HTMLCanvasElement;
    small.getContext('2d')?.drawImage(img, 0, 0, small.width, small.height);
    placeView(photo);
  });
  const file = await ask(() => sundrel().readFile(path));
  // An own photo may be larger than the files that a page is handed whole: its large copy is shown then.
  const url =
    file.ok && file.kind === 'image'
      ? file.dataUrl
      : (await answerOf(() => sundrel().mediaThumb(path, true)))?.url;
  // Another picture may have been chosen during the waits above. The view object itself is
  // compared, so a late answer can't touch a view that has been replaced.
  if (photo.view !== view) return;
  if (url) img.src = url;
  else fail();
}

/**
 * Gives back the same box while the path and the file's time are unchanged, so a repaint neither
 * reads the file again nor loses the zoom. A file rewritten under the same name gets a new key and
 * a new view, and so does switching the comparison on for an edit.
 */
export function mediaImageView(photo: PhotoState, item: PhotoItem): HTMLElement {
  const path = mediaShownPath(photo, item);
  const key = `${path} ${item.mtimeMs}`;
  if (photo.view?.key === key) return photo.view.box;
  dropView(photo);
  const img = Object.assign(el('img', 'photo-img'), { alt: item.meta?.prompt ?? '', draggable: false });
  const map = el(
    'div',
    'photo-map',
    Object.assign(el('canvas', ''), { width: 224, height: 224 }),
    el('i', ''),
  );
  const box = el('div', 'photo-view', img, map);
  const size = sizeWatch(() => mediaApplyZoom(photo));
  size.observe(box);
  // Must be set before `load` starts, because `load` compares its own view with `photo.view` and
  // would otherwise throw its result away.
  photo.view = { key, box, img, map, scale: 0, stop: () => size.disconnect() };
  mediaWireZoom(photo, photo.view);
  void load(photo, photo.view, path);
  return box;
}

/**
 * Finds the pictures that share this one's group and lets the person step through them. `filter`
 * makes a new array, so sorting by variant number leaves the order of `photo.items` as it was.
 */
function variantsPill(studio: StudioState, item: PhotoItem): HTMLElement[] {
  const photo = photoState(studio);
  const variants = photo.items
    .filter(({ meta }) => meta?.group && meta.group === item.meta?.group)
    .sort((a, b) => variantOf(a.name) - variantOf(b.name));
  const at = variants.indexOf(item);
  // At either end there is no sibling and the button is disabled. The focus key lets the button
  // keep the focus when a step repaints the page.
  const step = (sign: 'prev' | 'next', sibling: PhotoItem | undefined) => {
    const made = planIconBtn('', svgIcon(STUDIO_ICON[sign]), t(`mstudio.${sign}Var`), () => {
      choosePicture(photo, sibling?.path ?? photo.cur);
      mediaPaint(studio);
    });
    made.disabled = !sibling;
    return focusKey(made, sign);
  };
  if (variants.length < 2) return [];
  // One in between may have failed, or was thrown away.
  const numbers = variants.map(({ name }, place) => variantOf(name) || place + 1);
  // Numbers come from the file names, not from the places: with variants 1, 2 and 4 left, the last
  // one reads 4 of 4 rather than 3 of 3. A name without a number counts by its place.
  const words = t('mstudio.variant', { n: numbers[at] ?? 0, m: Math.max(...numbers) });
  return [
    el(
      'div',
      'photo-pill is-variants',
      step('prev', variants[at - 1]),
      words,
      step('next', variants[at + 1]),
    ),
  ];
}

/**
 * Gives only the pills that have something to say: an empty text becomes an empty list, which
 * vanishes when spread. While comparing, "original" takes precedence over the note that the face
 * was used.
 */
export function mediaOverlays(studio: StudioState, item: PhotoItem): HTMLElement[] {
  const { meta } = item;
  const pill = (text: string, place: string) => (text ? [el('div', `photo-pill ${place}`, text)] : []);
  const state = photoState(studio).compare ? t('mstudio.original') : meta?.face ? t('mstudio.faceUsed') : '';
  // Quality is told only for pictures of kind `create`, and a price that is missing or zero is
  // left out by the filter below.
  const facts = [
    meta?.model,
    meta?.kind === 'create' && meta.quality?.toUpperCase(),
    meta?.price && mediaMoney(meta.price),
  ];
  return [
    ...pill(state, 'is-state'),
    ...variantsPill(studio, item),
    ...pill(facts.filter(Boolean).join(' · '), 'is-facts'),
  ];
}
