// A clip's time effects: reverse, the freeze hold, and a second picture in a corner.
import { recordOf, textOf } from '../values.ts';
import { even, oneOf } from './numbers.ts';

export const VIDEO_HOLDS: readonly number[] = [0, 1, 2, 3, 5];
export const VIDEO_PIP_CORNERS = ['tr', 'tl', 'br', 'bl'] as const;
export const VIDEO_PIP_SIZES: readonly number[] = [25, 33, 50];
/** The layer's distance from the edges, as a share of the frame's shorter side. */
const VIDEO_PIP_MARGIN = 0.04;

interface Pip {
  name: string;
  /** A photo of the media folder, not a video. */
  image: boolean;
  corner: (typeof VIDEO_PIP_CORNERS)[number];
  /** Per cent of the frame's width. */
  size: number;
}
export interface TimeFx {
  rev: boolean;
  hold: number;
  pip: Pip | null;
}
type PipPlace = Pick<Pip, 'corner' | 'size'>;

export function timeFx(raw: unknown): TimeFx {
  const fx = recordOf(raw);
  const pip = recordOf(fx.pip);
  const name = textOf(pip.name).slice(0, 260);
  const corner = oneOf(VIDEO_PIP_CORNERS, pip.corner, 'tr');
  return {
    rev: fx.rev === true,
    hold: oneOf(VIDEO_HOLDS, fx.hold, 0),
    pip: name
      ? { name, image: pip.image === true, corner, size: oneOf(VIDEO_PIP_SIZES, pip.size, 33) }
      : null,
  };
}

const marginOf = (w: number, h: number) => Math.round(Math.min(w, h) * VIDEO_PIP_MARGIN);

const pipLayout = ({ corner, size }: PipPlace, w: number, h: number) => ({
  width: even((w * size) / 100),
  margin: marginOf(w, h),
  /** A tall layer gets narrower in a wide frame, and never runs out of it. */
  highest: 2 * Math.floor(h / 2 - marginOf(w, h)),
  left: corner.endsWith('l'),
  top: corner.startsWith('t'),
});

/** Where the layer stands in a frame of w × h pixels; `ar` is its width over its height. */
export function pipBox(pip: PipPlace, w: number, h: number, ar: number) {
  const { width: widest, highest, margin, left, top } = pipLayout(pip, w, h);
  const ratio = ar > 0 ? ar : 16 / 9;
  const width = Math.min(widest, even(highest * ratio));
  const height = Math.min(highest, even(width / ratio));
  return {
    x: left ? margin : w - width - margin,
    y: top ? margin : h - height - margin,
    w: width,
    h: height,
  };
}

/** `pipBox` for ffmpeg's `overlay`. */
export function pipOverlay(pip: PipPlace, w: number, h: number) {
  const { width: widest, highest, margin, left, top } = pipLayout(pip, w, h);
  const width = `'min(${widest},max(2,2*round(${highest}*a/2)))'`;
  const height = `'min(${highest},max(2,2*round(ow/a/2)))'`;
  return {
    size: `${width}:${height}`,
    x: left ? `${margin}` : `W-w-${margin}`,
    y: top ? `${margin}` : `H-h-${margin}`,
  };
}
