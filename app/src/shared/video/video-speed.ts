// A clip's speed, steady or changing evenly from `speed` at its start to `ramp` at its end.
// `len` is always the clip's length on the timeline without its freeze hold.
import { clamp, type Printer, printed, toNumber } from './numbers.ts';

const SPEED_MIN = 0.1;
export const SPEED_MAX = 10;
export const SPEED_STEPS: readonly number[] = [
  0.1, 0.15, 0.2, 0.25, 0.3, 0.4, 0.5, 0.6, 0.7, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5, 6,
  8, 10,
];

interface ClipSpeed {
  readonly speed: number;
  /** The speed at the clip's end; 0 for a steady one. */
  readonly ramp?: number;
}

export function speedNum(value: unknown, fallback = 1): number {
  const speed = toNumber(value);
  if (!Number.isFinite(speed) || speed <= 0) return fallback;
  return Math.round(clamp(speed, SPEED_MIN, SPEED_MAX) * 100) / 100;
}

export function speedRamp(value: unknown, speed: number): number {
  const ramp = speedNum(value, 0);
  // Compared in hundredths: 1.13 - 1.12 is a little less than 0.01 in binary.
  return Math.round(ramp * 100) === Math.round(speed * 100) ? 0 : ramp;
}

export const speedRate = ({ speed, ramp }: ClipSpeed): number => (ramp ? (speed + ramp) / 2 : speed);

/** The seconds of the source that have passed `rel` seconds into the clip. */
export const speedSrc = ({ speed, ramp }: ClipSpeed, rel: number, len: number): number =>
  speed * rel + (ramp && len > 0 ? ((ramp - speed) * rel * rel) / (2 * len) : 0);

export const speedNow = ({ speed, ramp }: ClipSpeed, rel: number, len: number): number =>
  ramp && len > 0 ? speed + (ramp - speed) * clamp(rel / len, 0, 1) : speed;

/**
 * The filters that turn source time into clip time; `source` is a frame's time since the clip's first one.
 * A slow ramp's coefficient is tiny, hence ten decimals.
 */
export function speedPts(
  { speed, ramp }: ClipSpeed,
  len: number,
  print: Printer = (value) => printed(value, 10),
  source = 'PTS-STARTPTS',
): string[] {
  if (!ramp || !(len > 0)) return [`setpts=(${source})/${print(speed)}`];
  const a = (ramp - speed) / (2 * len);
  const root = `sqrt(max(0,${print(speed * speed)}+${print(4 * a)}*T))`;
  return [`setpts=${source}`, `setpts='(${root}-${print(speed)})/${print(2 * a)}/TB'`];
}
