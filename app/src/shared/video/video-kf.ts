// A clip's keyframed properties: the value at a moment for the monitor, and the same as an ffmpeg expression.
import { listOf, recordOf } from '../values.ts';
import { printed, readNumber } from './numbers.ts';

export const KF_PARAMS = {
  zoom: { min: 10, max: 400, def: 100 },
  px: { min: -100, max: 100, def: 0 },
  py: { min: -100, max: 100, def: 0 },
  rot: { min: -180, max: 180, def: 0 },
  opacity: { min: 0, max: 100, def: 100 },
  vol: { min: 0, max: 200, def: 100 },
} as const;
export const KF_MAX = 32;

export type KfParam = keyof typeof KF_PARAMS;
/** Seconds from the clip's start on the timeline, and the value there. */
export type KfKey = [time: number, value: number];
export type Keyframes = { [P in KfParam]?: KfKey[] };
type KeyList = readonly Readonly<KfKey>[];

/** What the formulas read of a clip. The constant volume stands on the clip, the other constants in `fx`. */
interface KeyedClip {
  readonly vol?: number;
  readonly fx?: { readonly kf?: Keyframes } & { readonly [P in Exclude<KfParam, 'vol'>]?: number };
}

export function kfNorm(raw: unknown): Keyframes {
  const keyframes: Keyframes = {};
  for (const name of Object.keys(KF_PARAMS) as KfParam[]) {
    const { min, max, def } = KF_PARAMS[name];
    const keys = listOf(recordOf(raw)[name])
      .filter((pair): pair is unknown[] => Array.isArray(pair) && pair.length === 2)
      .map((pair): KfKey => [readNumber(pair[0], 0, 3600, 0), readNumber(pair[1], min, max, def)])
      .sort((a, b) => a[0] - b[0])
      .filter(([time], i, sorted) => time - (sorted[i - 1]?.[0] ?? -1) > 0.001)
      .slice(0, KF_MAX);
    if (keys.length) keyframes[name] = keys;
  }
  return keyframes;
}

export function kfAt(list: KeyList, t: number): number {
  const next = list.findIndex(([time]) => time >= t);
  const [from, to] = [list[next - 1], list[next]];
  if (!to) return list.at(-1)?.[1] ?? 0;
  if (!from) return to[1];
  return from[1] + ((to[1] - from[1]) * (t - from[0])) / Math.max(0.000001, to[0] - from[0]);
}

export const kfHas = (clip: KeyedClip, name: KfParam): boolean => !!clip.fx?.kf?.[name]?.length;

export function kfValue(clip: KeyedClip, name: KfParam, t: number): number {
  const keys = clip.fx?.kf?.[name];
  if (keys?.length) return kfAt(keys, t);
  return (name === 'vol' ? clip.vol : clip.fx?.[name]) ?? KF_PARAMS[name].def;
}

/** `kfAt` as one ffmpeg expression of the time variable `tv`. */
export function kfExpr(list: KeyList, tv = 't'): string {
  const n = (value: number) => printed(value, 4);
  return list.reduceRight(
    (later, [tb, vb], i) => {
      const [ta, va] = list[i - 1] ?? [tb, vb];
      const segment = `${n(va)}+(${n(vb - va)})*(${tv}-${n(ta)})/${n(Math.max(0.001, tb - ta))}`;
      return `if(lt(${tv},${n(tb)}),${i ? segment : n(vb)},${later})`;
    },
    n(list.at(-1)?.[1] ?? 0),
  );
}
