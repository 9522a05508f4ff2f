// Camera motion over a clip and the place of its frame: for the monitor a transform, for the film filters.
import { clamp, even, printed } from './numbers.ts';

type Way = readonly [start: number, end: number];
interface Motion {
  /** The share of the strength. */
  readonly z: Way;
  /** -1 is the left or top edge, 1 the right or bottom one. */
  readonly x: Way;
  readonly y: Way;
  readonly ease: 'smooth' | 'out' | 'punch';
}

export const VIDEO_MOTIONS = {
  zoomin: { z: [0, 1], x: [0, 0], y: [0, 0], ease: 'smooth' },
  zoomout: { z: [1, 0], x: [0, 0], y: [0, 0], ease: 'smooth' },
  panright: { z: [1, 1], x: [-1, 1], y: [0, 0], ease: 'smooth' },
  panleft: { z: [1, 1], x: [1, -1], y: [0, 0], ease: 'smooth' },
  rise: { z: [1, 1], x: [0, 0], y: [1, -1], ease: 'smooth' },
  settle: { z: [0.6, 0], x: [0, 0], y: [-1, 0], ease: 'out' },
  punch: { z: [0, 1], x: [0, 0], y: [0, 0], ease: 'punch' },
} as const satisfies Record<string, Motion>;
type MotionName = keyof typeof VIDEO_MOTIONS;
export const VIDEO_MOTION_AMTS: readonly number[] = [10, 20, 30, 40];
export const VIDEO_MOTION_AMT = 20;

/** What a clip's `fx` says of its frame; keyed values are already taken at the moment. */
interface FrameFx {
  readonly move?: string;
  readonly moveAmt?: number;
  readonly zoom?: number;
  readonly px?: number;
  readonly py?: number;
  readonly rot?: number;
  readonly mirror?: boolean;
}
export interface Place<T = number> {
  readonly z: T;
  readonly x: T;
  readonly y: T;
}

/** The value when it names a motion, else the empty text. */
export const motionName = (value: unknown): MotionName | '' =>
  typeof value === 'string' && Object.hasOwn(VIDEO_MOTIONS, value) ? (value as MotionName) : '';

function motionOf(move: string | undefined): Motion | null {
  const name = motionName(move);
  return name ? VIDEO_MOTIONS[name] : null;
}

export function motionEase(kind: string, p: number): number {
  const q = clamp(p, 0, 1);
  if (kind === 'out') return 1 - (1 - q) ** 3;
  if (kind === 'punch') return 1 - (1 - Math.min(1, q / 0.3)) ** 3;
  return q * q * (3 - 2 * q);
}

export function motionAt(move: string | undefined, amt: number, p: number): Place | null {
  const motion = motionOf(move);
  if (!motion) return null;
  const at = ([start, end]: Way) => start + (end - start) * motionEase(motion.ease, p);
  return { z: 1 + (amt / 100) * at(motion.z), x: at(motion.x), y: at(motion.y) };
}

/** `motionAt` for `zoompan`. `frame` is the number of the clip's frame, for a clip rendered from its middle. */
export function motionExpr(
  move: string | undefined,
  amt: number,
  frames: number,
  frame = 'on',
): Place<string> | null {
  const motion = motionOf(move);
  if (!motion) return null;
  const P = `min(${frame}/${Math.max(1, frames - 1)},1)`;
  const eased = {
    out: `(1-pow(1-${P},3))`,
    punch: `(1-pow(1-min(1,${P}/0.3),3))`,
    smooth: `(${P}*${P}*(3-2*${P}))`,
  }[motion.ease];
  const at = ([start, end]: Way) => (start === end ? `${start}` : `(${start}+(${end - start})*${eased})`);
  return {
    z: `1+${printed(amt / 100, 4)}*${at(motion.z)}`,
    x: `(iw-iw/zoom)/2*(1+${at(motion.x)})`,
    y: `(ih-ih/zoom)/2*(1+${at(motion.y)})`,
  };
}

function placeCss({ z, x, y }: Place): string {
  // The shift comes before the scale, hence the division by z.
  const shift = (side: number) => printed(((-side * (z - 1)) / (2 * z)) * 100, 3);
  return `scale(${printed(z, 4)}) translate(${shift(x)}%, ${shift(y)}%)`;
}

/** The monitor's transform at the share `p` of the clip; empty when nothing moves. */
export function frameCss(fx: FrameFx, p: number): string {
  const { zoom = 100, px = 0, py = 0, rot = 0 } = fx;
  const motion = motionAt(fx.move, fx.moveAmt ?? VIDEO_MOTION_AMT, p);
  const steps = motion ? [placeCss(motion)] : [];
  if (zoom !== 100) steps.push(placeCss({ z: zoom / 100, x: px / 100, y: py / 100 }));
  if (rot) steps.push(`rotate(${rot}deg)`);
  if (fx.mirror) steps.push('scaleX(-1)');
  return steps.join(' ');
}

/** Constant rotation, scale and place of a picture that fills the w × h frame; `field` shows around it. */
export function frameFilters(fx: FrameFx, w: number, h: number, field = 'black'): string[] {
  const { zoom = 100, px = 0, py = 0, rot = 0 } = fx;
  const z = zoom / 100;
  const filters = rot ? [`rotate=${printed(rot, 4)}*PI/180:fillcolor=${field}`] : [];
  if (z === 1) return filters;
  const share = Math.min(z, 1 / z);
  const [partW, partH] = [Math.min(w, even(w * share)), Math.min(h, even(h * share))];
  const x = Math.round(((w - partW) / 2) * (1 + px / 100));
  const y = Math.round(((h - partH) / 2) * (1 + py / 100));
  if (z > 1) return [...filters, `crop=${partW}:${partH}:${x}:${y}`, `scale=${w}:${h}`];
  return [...filters, `scale=${partW}:${partH}`, `pad=${w}:${h}:${x}:${y}:color=${field}`];
}
