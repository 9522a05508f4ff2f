// Zooming and panning the big picture, which only ever changes its placement.
import { appZoom } from '../../base/elements.ts';
import { docOf } from '../../base/size-watch.ts';
import type { PhotoState, PhotoView } from './photo-state.ts';
import { mediaFit, miniMap, type Placement, type Point, zoomedAt } from './zoom-math.ts';

/**
 * The picture's own pixels, whatever its size on the page. Both are 0 until it has loaded, and
 * `mediaFit` would then divide by zero, so callers go through `loadedView` first.
 */
export const pictureSize = ({ img }: PhotoView) => ({ w: img.naturalWidth, h: img.naturalHeight });
const canvasSize = ({ box }: PhotoView) => ({ w: box.clientWidth, h: box.clientHeight });

/** The view, once its picture has loaded and stands in the page. */
export const loadedView = ({ view }: PhotoState): PhotoView | undefined =>
  view?.box.isConnected && view.img.naturalWidth > 0 ? view : undefined;

/**
 * While `photo.zoom` is null the fit is worked out anew from the canvas's present size, so a
 * fitted picture follows a resized canvas at the next call.
 */
export const placementOf = (photo: PhotoState, view: PhotoView): Placement =>
  photo.zoom ?? mediaFit(pictureSize(view), canvasSize(view));

/**
 * A scale of 0.333 reads as 33%. Until `mediaApplyZoom` has set a scale there is a dash.
 */
export const zoomText = (photo: PhotoState): string =>
  photo.view?.scale ? `${Math.round(photo.view.scale * 100)}%` : '—';

/** The pointer in the canvas's own pixels: the text size zooms the page. */
export function pointIn(box: HTMLElement, { clientX, clientY }: MouseEvent): Point {
  const { left, top } = box.getBoundingClientRect();
  const zoom = appZoom(docOf(box));
  // The rectangle and the pointer are both in zoomed pixels, while the canvas is measured without
  // the zoom. At a zoom of 1.25 a pointer 250 from the left edge is at 200.
  return { x: (clientX - left) / zoom, y: (clientY - top) / zoom };
}

/**
 * Brings the page in line with `photo.zoom`. Before the picture has loaded it does nothing, but
 * the wanted placement stays in `photo.zoom` for a later call.
 */
export function mediaApplyZoom(photo: PhotoState): void {
  const view = loadedView(photo);
  if (!view) return;
  const picture = pictureSize(view);
  const canvas = canvasSize(view);
  const fit = mediaFit(picture, canvas);
  const place = photo.zoom ?? fit;
  // Set before `zoomText` is called below, which reads the scale from the view.
  view.scale = place.scale;
  // The brush's layer follows the same three values.
  const values = { '--x': `${place.pan.x}px`, '--y': `${place.pan.y}px`, '--scale': String(place.scale) };
  for (const [name, value] of Object.entries(values)) view.box.style.setProperty(name, value);
  view.box.classList.add('is-placed');
  // One percent of slack keeps a placement that is all but fitted from counting as zoomed: with a
  // fit of 0.5 the class comes only above 0.505.
  view.box.classList.toggle('is-zoomed', place.scale > 1.01 * fit.scale);
  view.box.closest('.media-main')?.querySelector('.photo-pct')?.replaceChildren(zoomText(photo));
  const { size, rect } = miniMap(picture, canvas, place);
  Object.assign(view.map.style, { width: `${size.w}px`, height: `${size.h}px` });
  // The frame that marks the visible part has to be the last child of the map.
  const { style } = view.map.lastElementChild as HTMLElement;
  Object.assign(style, {
    left: `${rect.x}px`,
    top: `${rect.y}px`,
    width: `${rect.w}px`,
    height: `${rect.h}px`,
  });
}

export function setZoom(photo: PhotoState, place: Placement | null): void {
  photo.zoom = place;
  mediaApplyZoom(photo);
}

/** About a point, or else the canvas's middle. */
export function mediaZoomBy(photo: PhotoState, factor: number, at?: Point): void {
  const view = loadedView(photo);
  if (!view) return;
  // From the fitted state the first step starts at the fit's scale, say 0.4 to 0.5. The result is
  // stored as a fixed placement, which no longer follows the canvas's size.
  const from = placementOf(photo, view);
  const { w, h } = canvasSize(view);
  setZoom(photo, zoomedAt(from, from.scale * factor, at ?? { x: w / 2, y: h / 2 }));
}

/** Follows a pointer that was pressed on an element until it is let go. */
export function followPointer(
  press: PointerEvent,
  move: (event: PointerEvent) => void,
  end?: () => void,
): void {
  // `currentTarget` is set only while the event is being handled, so this must be called straight
  // from the press handler, not after an await.
  const element = press.currentTarget as HTMLElement;
  const drag = new AbortController();
  const { signal } = drag;
  // With the capture, moves keep coming to the element when the pointer has left it.
  element.setPointerCapture(press.pointerId);
  element.addEventListener('pointermove', move, { signal });
  const finish = () => {
    // One abort takes off all the listeners. A `pointerup` is followed by `lostpointercapture`,
    // and without this `end` would run twice.
    drag.abort();
    end?.();
  };
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'])
    element.addEventListener(type, finish, { signal });
}

/**
 * To be called once for each view: a second call would add the listeners again, and each drag or
 * wheel would count double.
 */
export function mediaWireZoom(photo: PhotoState, { box, img }: PhotoView): void {
  const shift = (from: Placement, dx: number, dy: number) =>
    setZoom(photo, { scale: from.scale, pan: { x: from.pan.x + dx, y: from.pan.y + dy } });
  const onWheel = (event: WheelEvent) => {
    // Keeps the page itself from scrolling or zooming. It works only because the listener is added
    // with `passive: false`.
    event.preventDefault();
    // A pinch arrives as a wheel with Control held.
    if (event.ctrlKey || event.metaKey)
      mediaZoomBy(photo, Math.exp(-0.01 * event.deltaY), pointIn(box, event));
    else if (photo.zoom) shift(photo.zoom, -event.deltaX, -event.deltaY);
  };
  box.addEventListener('wheel', onWheel, { passive: false });
  img.addEventListener('dblclick', (event) => {
    const view = loadedView(photo);
    // From the fit it goes to full size about the pointer, and from any placement of the person's
    // own back to the fit.
    if (view) setZoom(photo, photo.zoom ? null : zoomedAt(placementOf(photo, view), 1, pointIn(box, event)));
  });
  img.addEventListener('pointerdown', (press) => {
    // The placement at the press is kept, and each move is counted from it and not from the move
    // before, so nothing adds up. A fitted picture has no placement to shift and is not dragged.
    const from = photo.zoom;
    if (press.button !== 0 || !from) return;
    const start = pointIn(box, press);
    const move = (event: PointerEvent) => {
      const { x, y } = pointIn(box, event);
      shift(from, x - start.x, y - start.y);
    };
    box.classList.add('is-panning');
    followPointer(press, move, () => box.classList.remove('is-panning'));
  });
}
