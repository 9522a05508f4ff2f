// The film's sound for the scrub, mixed a few seconds at a time. It has no ducking and no crossfades.
import { clamp } from '../video/numbers.ts';
import { SCRUB_CHUNK, SCRUB_DSP } from '../video/scrub-core.ts';
import { kfHas, kfValue } from '../video/video-kf.ts';
import { cutFadeAt } from './keyframes.ts';
import { cutHears } from './lanes.ts';
import { cutAudioLen, cutLayout, cutSrcAt, fileNamed } from './layout.ts';
import { progStillAt } from './preview.ts';
import type { CutFiles } from './record.ts';
import { progAudioList } from './tracks.ts';

/** Between two points this many samples apart a source runs evenly. */
const GRID = 256;
const SILENT = -1;

/** Sounds from second `a` of the film to `b`. `at` and `vol` take seconds of the film. */
export interface ScrubSource {
  readonly path: string;
  readonly kind: 'video' | 'audio';
  readonly a: number;
  readonly b: number;
  /** The second of its file, or -1 where it is silent. */
  at(t: number): number;
  vol(t: number): number;
}

/** A file's sound from -1 to 1 at a second. */
export type Sampler = (second: number) => number;
export type PcmReader = (source: ScrubSource, lo: number, hi: number) => Promise<Sampler | undefined>;

export function scrubPlan(film: CutFiles): ScrubSource[] {
  const plan: ScrubSource[] = [];
  for (const { c, start, len } of cutHears(film.cut, 'v') ? cutLayout(film).clips : []) {
    const file = fileNamed(film.items, c.name);
    if (!file || file.meta?.audio === false || c.image || c.off || !(c.vol > 0 || kfHas(c, 'vol'))) continue;
    plan.push({
      path: file.path,
      kind: 'video',
      a: start,
      b: start + len,
      at: (t) => (progStillAt(film, c, t - start) ? SILENT : cutSrcAt(film, c, t - start)),
      vol: (t) => kfValue(c, 'vol', t - start) / 100,
    });
  }
  for (const { x, track, path, kind, gain } of progAudioList(film)) {
    if (x.off || !cutHears(film.cut, track)) continue;
    const len = cutAudioLen(film, x);
    plan.push({
      path,
      kind,
      a: x.at,
      b: x.at + len,
      at: (t) => x.from + t - x.at,
      vol: (t) => (x.vol / 100) * gain * cutFadeAt(x, t - x.at, len),
    });
  }
  return plan;
}

async function addSource(mix: Float32Array, start: number, source: ScrubSource, read: PcmReader) {
  const timeOf = (point: number) => start + (point * GRID) / SCRUB_DSP.rate;
  const points = Array.from({ length: SCRUB_CHUNK / GRID + 1 }, (_, point) => {
    const t = timeOf(point);
    return t >= source.a && t < source.b ? source.at(t) : SILENT;
  });
  const sounding = points.filter((second) => second >= 0);
  if (sounding.length === 0) return;
  const sound = await read(source, Math.min(...sounding), Math.max(...sounding) + 0.1);
  if (!sound) return;
  for (let point = 0; point < points.length - 1; point++) {
    const [from = SILENT, to = SILENT] = [points[point], points[point + 1]];
    const gain = from < 0 ? 0 : clamp(source.vol(timeOf(point)), 0, 2);
    if (gain === 0) continue;
    const step = to < 0 ? 1 / SCRUB_DSP.rate : (to - from) / GRID;
    for (let j = 0, i = point * GRID; j < GRID; j++, i++)
      mix[i] = (mix[i] ?? 0) + gain * sound(from + step * j);
  }
}

/** The samples of chunk `n`. */
export async function scrubMix(
  plan: readonly ScrubSource[],
  n: number,
  read: PcmReader,
): Promise<Float32Array> {
  const mix = new Float32Array(SCRUB_CHUNK);
  const start = n * SCRUB_DSP.chunk;
  const near = plan.filter(({ a, b }) => a < start + SCRUB_DSP.chunk && b > start);
  await Promise.all(near.map((source) => addSource(mix, start, source, read)));
  return mix.map((value) => clamp(value, -1, 1));
}
