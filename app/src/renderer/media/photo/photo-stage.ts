// The middle of the photo section. The picture takes all the room that the rows leave.
import type { PhotoItem } from '../../../shared/media/photo.ts';
import { el } from '../../base/el.ts';
import { syncChildren } from '../../base/long-list.ts';
import { keepFocus } from '../../media-kit/keep-focus.ts';
import { mediaNote } from '../../media-kit/menu.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaSkeleton } from '../media-view.ts';
import { mediaAskField, mediaEditRow } from './area-edits.ts';
import { dropView, mediaImageView, mediaOverlays, placeView } from './big-view.ts';
import { mediaRatio } from './formats.ts';
import { mediaCards, mediaRunChip } from './photo-runs.ts';
import { mediaBusy, mediaItem, type PhotoState, photoState } from './photo-state.ts';
import { mediaActions } from './picture-actions.ts';
import { mediaStart } from './start-field.ts';
import { mediaToolbar } from './tool-bar.ts';

function mediaPlaceholder(photo: PhotoState): HTMLElement {
  const frame = el('div', 'stage-frame photo-shimmer');
  frame.style.setProperty('--ratio', String(mediaRatio([...photo.running.values()][0]?.ratio ?? '')));
  return el('div', 'photo-waiting', el('div', 'stage', frame), mediaRunChip(photo));
}

/** From back to front. */
function canvasLayers(studio: StudioState, item: PhotoItem | undefined): HTMLElement[] {
  const photo = photoState(studio);
  const layers = [];
  const chip = mediaBusy(photo) ? [mediaRunChip(photo)] : [];
  if (item) layers.push(mediaImageView(photo, item), ...mediaOverlays(studio, item), ...chip);
  else {
    dropView(photo);
    const isAwaited = [...photo.running.values()].some(({ isAside }) => !isAside);
    if (photo.error) layers.push(mediaNote(photo.error), ...chip);
    else if (isAwaited && !photo.composing) layers.push(mediaPlaceholder(photo));
    else layers.push(mediaStart(studio), ...chip);
  }
  const field = item && mediaAskField(studio, item);
  const foot = [...mediaCards(studio), ...(field ? [field] : [])];
  return foot.length > 0 ? [...layers, el('div', 'photo-foot', ...foot)] : layers;
}

/** Only what the person asked for takes the focus; any other repaint leaves text, caret and focus where they are. */
export function mediaPaintStage(studio: StudioState): void {
  const photo = photoState(studio);
  const { main } = mediaSkeleton(studio);
  const item = mediaItem(photo);
  const canvas = main.querySelector<HTMLElement>('.photo-canvas') ?? el('div', 'photo-canvas');
  keepFocus(main, () => {
    // First: it puts the format right for the model, and the start field orders that one.
    const tools = mediaToolbar(studio, item !== undefined);
    syncChildren(canvas, canvasLayers(studio, item));
    syncChildren(
      main,
      item ? [tools, mediaEditRow(studio, item), canvas, mediaActions(studio, item)] : [tools, canvas],
    );
  });
  placeView(photo);
  if (photo.wantsFocus) main.querySelector<HTMLElement>('[data-focus="request"]')?.focus();
  photo.wantsFocus = false;
}
