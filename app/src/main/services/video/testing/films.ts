// Small montages for the render's tests, and sources whose frames and samples tell where they came from.
import { join } from 'node:path';
import { expect } from 'vitest';
import { type Frame, framesOf, makeMedia, type Rgb } from '../../../../../test/clips.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { cutFxNorm } from '../../../../shared/montage/normalize.ts';
import { renderTimeline } from '../media-montage.ts';
import type { RenderClip, RenderLayer, RenderSpec } from '../render/render-spec.ts';

export const folder = tempFolder();
export const SIZE = { w: 320, h: 240, fps: 30 };
const FRAME = `s=${SIZE.w}x${SIZE.h}`;
/**
 * Videos, photos and rendered films draw on one counter, so their default names don't collide:
 * `0.mp4`, `1.png`, `film2.mp4`.
 */
let count = 0;

/**
 * Two digits for each channel: 255, 128, 0 becomes `0xff8000`.
 */
export const hex = (colour: Rgb): string => `0x${Buffer.from(colour).toString('hex')}`;

export const video = (picture: string, seconds = 1, sound?: string): string =>
  makeMedia(join(folder, `${count++}.mp4`), { picture, seconds, ...(sound && { sound }) });

export const photo = (picture: string, name = `${count++}.png`): string =>
  makeMedia(join(folder, name), { picture });

/** A `lavfi` picture of one colour, which `more` may draw on. */
export const flat = (colour: Rgb, more = ''): string =>
  `color=${hex(colour)}:${FRAME}:r=30,format=rgb24${more}`;

/** Each frame shows its own number, as ten stripes of one bit each. */
export const counter = (seconds: number, sound?: string): string =>
  video(
    `color=s=10x2:r=30,format=gray,geq='255*mod(floor(N/pow(2,X)),2)',scale=80:60:flags=neighbor`,
    seconds,
    sound,
  );

/**
 * Reads back what `counter` drew, sampling the middle of each stripe at 0.05, 0.15 and so on. The
 * leftmost stripe is the lowest bit: if only the first and third are bright, the frame is 1 + 4 =
 * 5. Ten bits start over at frame 1024. The threshold of 128 leaves room for what encoding does to
 * black and white.
 */
export const numberOf = (frame: Frame): number =>
  Array.from({ length: 10 }, (_, bit) => (frame.at((bit + 0.5) / 10, 0.5)[1] > 128 ? 2 ** bit : 0)).reduce(
    (sum, value) => sum + value,
  );

/**
 * `fx` may name just a few effects, since `clip` passes it through `cutFxNorm`. `audio` is no
 * field of a clip: it goes into the facts about its source.
 */
type Wishes<T> = Partial<Omit<T, 'fx'>> & { readonly fx?: object; readonly audio?: boolean };

export function clip(file: string, { fx, audio = false, ...rest }: Wishes<RenderClip> = {}): RenderClip {
  // These facts are fixed, not probed; 80 by 60 is the size that `counter` draws. A file with
  // another ending has no video facts.
  const source = file.endsWith('.mp4')
    ? { lead: 0, matrix: 'bt709' as const, audio, width: 80, height: 60 }
    : null;
  const plain = { from: 0, to: 1, vol: 100, speed: 1, ramp: 0, gap: 0, tr: null, off: false };
  // `rest` comes last, so a test's wishes replace the plain values.
  return { file, video: source, fx: cutFxNorm(fx), ...plain, ...rest };
}

export const layer = (file: string, { at = 0, ...rest }: Wishes<RenderLayer> = {}): RenderLayer => ({
  ...clip(file, rest),
  at,
});

export async function render(spec: Partial<RenderSpec> & Pick<RenderSpec, 'clips'>): Promise<string> {
  const out = join(folder, `film${count++}.mp4`);
  const { ok, error } = await renderTimeline({ ...SIZE, ...spec }, out);
  // `toEqual` ignores an undefined `error`, and a failed render shows its error text in the
  // comparison.
  expect({ ok, error }).toEqual({ ok: true });
  return out;
}

/**
 * The film is rendered once, and the answered function only picks frames. A number past the end
 * fails the test with the film's real length.
 */
export async function renderFrames(spec: Parameters<typeof render>[0]): Promise<(frame: number) => Frame> {
  const frames = framesOf(await render(spec));
  return (frame) =>
    frames[frame] ?? expect.fail(`The film has ${frames.length} frames, and no frame ${frame}`);
}

/** Every number within `by` of the wanted one. */
export function expectNear(found: readonly number[], wanted: readonly number[], by: number, what = ''): void {
  // A missing number becomes NaN, which fails the comparison below. Numbers found beyond the
  // wanted ones aren't compared.
  const off = Math.max(...wanted.map((value, i) => Math.abs(value - (found[i] ?? Number.NaN))));
  // A soft expectation marks the test as failed but lets it run on, so one run can report several
  // deviations.
  expect.soft(off, `${what}: ${found.join(' ')} for ${wanted.join(' ')}`).toBeLessThanOrEqual(by);
}
