// Where a picture lies in its canvas. All lengths are in the page's own pixels.

export interface Point {
  readonly x: number;
  readonly y: number;
}

interface Size {
  readonly w: number;
  readonly h: number;
}

/** `pan` is the place of the picture's top left corner. */
export interface Placement {
  readonly scale: number;
  readonly pan: Point;
}

const ZOOM = { least: 0.02, most: 4 };
const MARGIN = 24;
const MAP_SIDE = 112;
const MAP_RECT_MIN = 4;
const MASK_SIDE = 1536;

/** A small picture is enlarged. */
export function mediaFit(picture: Size, canvas: Size): Placement {
  const scale = Math.max(
    ZOOM.least,
    Math.min((canvas.w - 2 * MARGIN) / picture.w, (canvas.h - 2 * MARGIN) / picture.h),
  );
  return { scale, pan: { x: (canvas.w - picture.w * scale) / 2, y: (canvas.h - picture.h * scale) / 2 } };
}

export const toPicture = ({ scale, pan }: Placement, at: Point): Point => ({
  x: (at.x - pan.x) / scale,
  y: (at.y - pan.y) / scale,
});

/** The point of the picture that lies under `at` stays there. */
export function zoomedAt(from: Placement, wanted: number, at: Point): Placement {
  const scale = Math.min(ZOOM.most, Math.max(ZOOM.least, wanted));
  const held = toPicture(from, at);
  return { scale, pan: { x: at.x - held.x * scale, y: at.y - held.y * scale } };
}

const scaled = ({ w, h }: Size, k: number): Size => ({
  w: Math.max(1, Math.round(w * k)),
  h: Math.max(1, Math.round(h * k)),
});

/** The mini map's size, and in it the part that is in sight. */
export function miniMap(picture: Size, canvas: Size, place: Placement): { size: Size; rect: Point & Size } {
  const size = scaled(picture, MAP_SIDE / Math.max(picture.w, picture.h));
  const k = size.w / picture.w;
  const corner = toPicture(place, { x: 0, y: 0 });
  const [x, y] = [Math.max(0, corner.x), Math.max(0, corner.y)];
  const extent = (rest: number, room: number) =>
    Math.max(MAP_RECT_MIN, k * Math.min(rest, room / place.scale));
  return {
    size,
    rect: { x: k * x, y: k * y, w: extent(picture.w - x, canvas.w), h: extent(picture.h - y, canvas.h) },
  };
}

export const maskSize = (picture: Size): Size =>
  scaled(picture, Math.min(1, MASK_SIDE / Math.max(picture.w, picture.h)));
