// A clip's crop, tint, tone curve, LUT, chroma key and blend mode, for the live colour view and for the film.
import { recordOf, textOf } from '../values.ts';
import { clamp, oneOf, printed, readNumber } from './numbers.ts';

export const VIDEO_CROP_MAX = 45;
/** Every word but the empty one is also a mode of ffmpeg's `blend`. */
export const VIDEO_BLENDS = ['', 'screen', 'multiply', 'overlay', 'lighten', 'darken', 'addition'] as const;
type VideoBlend = (typeof VIDEO_BLENDS)[number];
/** The `mix-blend-mode` that gives the monitor the same picture. */
export const VIDEO_BLEND_CSS: Readonly<Record<VideoBlend, string>> = {
  '': 'normal',
  screen: 'screen',
  multiply: 'multiply',
  overlay: 'overlay',
  lighten: 'lighten',
  darken: 'darken',
  addition: 'plus-lighter',
};

export interface GradeFx {
  /** Per cent of the frame cut from each edge. */
  crop: { l: number; r: number; t: number; b: number };
  tint: number;
  /** Shadows, middle, highlights. */
  curve: { s: number; m: number; h: number };
  lut: string;
  key: { color: string; sim: number; soft: number } | null;
  blend: VideoBlend;
}
type Curved = Pick<GradeFx, 'curve'>;

/** A cube of `n` steps an edge; in `data` the red index changes fastest. */
export interface Lut {
  readonly n: number;
  readonly data: Float32Array;
}

export const isCubeName = (name: string): boolean => /\.cube$/i.test(name);

export function gradeFx(raw: unknown): GradeFx {
  const fx = recordOf(raw);
  const [crop, curve, key] = [recordOf(fx.crop), recordOf(fx.curve), recordOf(fx.key)];
  const edge = (value: unknown) => readNumber(value, 0, VIDEO_CROP_MAX, 0);
  const slider = (value: unknown) => readNumber(value, -50, 50, 0);
  const lut = textOf(fx.lut);
  const color = textOf(key.color).toLowerCase();
  return {
    crop: { l: edge(crop.l), r: edge(crop.r), t: edge(crop.t), b: edge(crop.b) },
    tint: slider(fx.tint),
    curve: { s: slider(curve.s), m: slider(curve.m), h: slider(curve.h) },
    lut: isCubeName(lut) ? lut.slice(0, 200) : '',
    key: /^#[0-9a-f]{6}$/.test(color)
      ? { color, sim: readNumber(key.sim, 1, 60, 25), soft: readNumber(key.soft, 0, 50, 10) }
      : null,
    blend: oneOf(VIDEO_BLENDS, fx.blend, ''),
  };
}

export const gradeCropOn = ({ crop }: Pick<GradeFx, 'crop'>): boolean =>
  crop.l + crop.r + crop.t + crop.b > 0;

export const gradeCurveOn = ({ curve }: Curved): boolean => !!(curve.s || curve.m || curve.h);

export const gradeNeedsGl = (fx?: Pick<GradeFx, 'tint' | 'curve' | 'lut' | 'key'> | null): boolean =>
  !!fx && !!(fx.tint || gradeCurveOn(fx) || fx.lut || fx.key);

const gradePoints = ({ curve }: Curved): [x: number, y: number][] =>
  [0, curve.s, curve.m, curve.h, 0].map((lift, i) => [i / 4, clamp(i / 4 + lift / 200, 0, 1)]);

/** The curve as a table of `n` values: the natural cubic spline that ffmpeg's `curves` draws too. */
export function gradeCurve(fx: Curved, n = 256): number[] {
  const points = gradePoints(fx);
  const y = (i: number) => points[i]?.[1] ?? 0;
  const bend = (i: number) => y(i - 1) - 2 * y(i) + y(i + 1);
  // The three inner points are evenly spaced, so their equations are solved by hand.
  const middle = (4 * bend(2) - bend(1) - bend(3)) / 14;
  const second = [0, (bend(1) - middle) / 4, middle, (bend(3) - middle) / 4, 0];
  return Array.from({ length: n }, (_, step) => {
    const x = (4 * step) / (n - 1);
    const i = clamp(Math.ceil(x) - 1, 0, 3);
    const side = (point: number, near: number) => y(point) * near + (second[point] ?? 0) * (near ** 3 - near);
    return clamp(side(i, i + 1 - x) + side(i + 1, x - i), 0, 1);
  });
}

/** `pre` is key and crop, `color` tint, curve and LUT. A `layer` keeps its transparency. */
export function gradeFilters(
  fx: GradeFx,
  { layer = false, lutFile = '' }: { readonly layer?: boolean; readonly lutFile?: string } = {},
): { pre: string[]; color: string[] } {
  const n = (value: number) => printed(value, 4);
  const { crop, key } = fx;
  const pre = layer || key ? ['format=rgba'] : [];
  if (key) pre.push(`colorkey=0x${key.color.slice(1)}:${n(key.sim / 100)}:${n(key.soft / 100)}`);
  if (key && !layer) pre.push('premultiply=inplace=1');
  if (gradeCropOn(fx)) {
    const [w, h] = [n(1 - (crop.l + crop.r) / 100), n(1 - (crop.t + crop.b) / 100)];
    const [x, y] = [n(crop.l / 100), n(crop.t / 100)];
    pre.push(
      `crop=w=iw*${w}:h=ih*${h}:x=iw*${x}:y=ih*${y}`,
      `pad=w=iw/${w}:h=ih/${h}:x=ow*${x}:y=oh*${y}:color=${layer ? 'black@0' : 'black'}`,
    );
  }
  const color = fx.tint ? [`colorchannelmixer=gg=${n(1 - fx.tint / 250)}`] : [];
  const points = gradePoints(fx).map((point) => point.map(n).join('/'));
  if (gradeCurveOn(fx)) color.push(`curves=all='${points.join(' ')}'`);
  if (lutFile) color.push(`lut3d=file=${lutFile}`);
  return { pre, color };
}

/** The colour that leaves the picture beneath unchanged where a blended layer has no picture. */
export function gradeBlendBase(mode: string): string {
  if (mode === 'multiply' || mode === 'darken') return 'white';
  return mode === 'overlay' ? '0x808080' : 'black';
}

/** The three-dimensional LUT of a `.cube` file; null for a file that holds none. Domains are not applied. */
export function gradeParseCube(text: string): Lut | null {
  let n = 0;
  const values: number[] = [];
  for (const raw of text.split('\n')) {
    const line = raw.trim();
    const size = /^LUT_3D_SIZE\s+(\d+)/i.exec(line);
    if (size) n = Number(size[1]);
    if (/^([#a-z_]|$)/i.test(line)) continue;
    const triple = line.split(/\s+/, 3).map(Number);
    if (triple.length === 3 && triple.every(Number.isFinite)) values.push(...triple);
  }
  if (n < 2 || n > 65 || values.length < 3 * n ** 3) return null;
  return { n, data: new Float32Array(values.slice(0, 3 * n ** 3)) };
}
