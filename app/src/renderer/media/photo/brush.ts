// Painting over a place of the picture. The layer has the picture's own pixels, so paint stays put at any zoom.
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { type Brush, mediaBrushOn, type PhotoState } from './photo-state.ts';
import { followPointer, loadedView, pictureSize, placementOf, pointIn } from './zoom.ts';
import { maskSize, toPicture } from './zoom-math.ts';

/** On the screen, at any zoom. */
const STROKE_PX = 28;
const PAINT = '#ff2020';

export function mediaBrushToggle(photo: PhotoState): void {
  const path = mediaBrushOn(photo) ? null : photo.cur;
  photo.ask = path ? { area: 'brush', part: 'brush', label: t('mstudio.brushTag'), text: '' } : null;
  photo.brush = path ? { path, layer: el('canvas', 'photo-brush'), drawn: false } : null;
  photo.compare = false;
  const { brush } = photo;
  brush?.layer.addEventListener('pointerdown', (press) => mediaBrushDown(photo, brush, press));
}

/** The layer while the brush is on. */
export function mediaBrushLayer(photo: PhotoState): HTMLCanvasElement | undefined {
  const view = loadedView(photo);
  const layer = photo.brush?.layer;
  if (!view || !layer || !mediaBrushOn(photo)) return undefined;
  const { w, h } = pictureSize(view);
  // Setting a size wipes a canvas, even the same size.
  if (layer.width !== w || layer.height !== h) Object.assign(layer, { width: w, height: h });
  return layer;
}

function mediaBrushDown(photo: PhotoState, brush: Brush, press: PointerEvent): void {
  const view = loadedView(photo);
  const pen = brush.layer.getContext('2d');
  if (press.button !== 0 || !view || !pen) return;
  // The request's field keeps the focus.
  press.preventDefault();
  const pointOf = (event: PointerEvent) => toPicture(placementOf(photo, view), pointIn(view.box, event));
  let last = pointOf(press);
  const strokeTo = (event: PointerEvent) => {
    const next = pointOf(event);
    Object.assign(pen, {
      strokeStyle: PAINT,
      lineWidth: STROKE_PX / view.scale,
      lineCap: 'round',
      lineJoin: 'round',
    });
    pen.beginPath();
    pen.moveTo(last.x, last.y);
    // A line without length isn't drawn, and a press alone leaves a dot.
    pen.lineTo(next.x + 0.01, next.y);
    pen.stroke();
    last = next;
  };
  brush.drawn = true;
  strokeTo(press);
  followPointer(press, strokeTo);
}

export function mediaBrushClear({ brush }: PhotoState): void {
  if (!brush) return;
  brush.layer.getContext('2d')?.clearRect(0, 0, brush.layer.width, brush.layer.height);
  brush.drawn = false;
}

/** The picture with the painted place in solid red, as a data address; empty while nothing is painted. */
export function mediaBrushMask(photo: PhotoState): string {
  const view = loadedView(photo);
  const layer = mediaBrushLayer(photo);
  if (!view || !layer || !photo.brush?.drawn) return '';
  const { w, h } = maskSize(pictureSize(view));
  const mask = Object.assign(el('canvas', ''), { width: w, height: h });
  for (const source of [view.img, layer]) mask.getContext('2d')?.drawImage(source, 0, 0, w, h);
  return mask.toDataURL('image/jpeg', 0.85);
}
