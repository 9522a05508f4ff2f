import { printed } from '../../../../shared/video/numbers.ts';
import type { MediaInfo } from '../../../../shared/video/video-library.ts';
import { input } from './file-heads.ts';
import { type FfResult, run } from './runner.ts';
import { whenComplete } from './work-files.ts';

interface RunOptions {
  readonly stop?: AbortSignal | undefined;
  readonly ms?: number;
  readonly onTime?: ((seconds: number) => void) | undefined;
  readonly cwd?: string;
}

/** `run` for ffmpeg, with its options by name. */
export const ffmpeg = (args: readonly string[], { stop, ms, onTime, cwd }: RunOptions): Promise<FfResult> =>
  run('ffmpeg', args, stop, ms, onTime, cwd);

/** Runs ffmpeg with `args` into the file `out`, which appears only when it is complete. */
export const write = (args: readonly string[], out: string, options: RunOptions = {}): Promise<FfResult> =>
  whenComplete(out, (partial) => ffmpeg(['-y', '-v', 'error', ...args, partial], options));

const plain = (sends: 'frame' | 'field') =>
  `bwdif=mode=send_${sends}:deint=interlaced,scale='max(2,round(iw*sar))':ih,setsar=1`;

/**
 * The first filters on every video. HDV, AVCHD, DV and DVD store pixels wider or narrower than high, and often two
 * half pictures in one, which shows as combs wherever something moves. All that follows counts on whole frames of
 * square pixels. Others pass untouched. Never on photos, whose density means no shape.
 */
export const PLAIN_FRAMES = plain('frame');
/** The same for a film that is fast enough to show both half pictures, one after the other. */
export const PLAIN_FIELDS = plain('field');

/** Without `-update` a "%d" in the picture's path would be filled in. */
const oneJpeg = (filters: string, quality: string) => [
  ...['-vf', filters, '-frames:v', '1'],
  ...['-q:v', quality, '-update', '1'],
];

type Source = Pick<MediaInfo, 'duration' | 'matrix'>;

/** By way of RGB: a JPEG's colours aren't coded as a video's. */
const shrunk = (size: string, { matrix }: Source) =>
  `${PLAIN_FRAMES},scale=${size}:in_color_matrix=${matrix},format=rgb24`;

/** The most typical of 60 frames from a second on, or from a little way in: the first seconds are often dark. */
export async function poster(file: string, out: string, source: Source, second?: number) {
  const picture = [...input(file), ...oneJpeg(`${shrunk('480:-2', source)},thumbnail=60`, '4')];
  const start = (second ?? Math.max(0.5, source.duration * 0.15)).toFixed(2);
  const made = await write(['-ss', start, ...picture], out);
  // A very short clip has no frame that late, and neither has a recording whose camera stalled.
  return made.ok ? made : write(picture, out);
}

/** Decoding every frame of an hour takes longer than a run may. Key frames are close enough together for its strip. */
const ONLY_KEY_FRAMES_SEC = 600;

/** `n` frames from the whole length in one row. The last frame stands where the picture ends before the sound. */
export function strip(file: string, out: string, source: Source, n: number) {
  const length = Math.max(0.5, source.duration).toFixed(3);
  const frames = `fps=${n}/${length}:start_time=0:eof_action=pass,tpad=stop_mode=clone:stop=${n}`;
  const filters = `${frames},${shrunk('-2:90', source)},tile=${n}x1`;
  const sparse = source.duration > ONLY_KEY_FRAMES_SEC ? ['-skip_frame', 'nokey'] : [];
  return write([...sparse, ...input(file), ...oneJpeg(filters, '5')], out);
}

/** The video with another sound in place of its own; the picture is copied. */
export function mux(video: string, audio: string, out: string, stop?: AbortSignal): Promise<FfResult> {
  const streams = '-map 0:v:0 -map 1:a:0 -c:v copy -c:a aac -b:a 192k -shortest -movflags +faststart';
  return write([...input(video), ...input(audio), ...streams.split(' ')], out, { stop });
}

/** A mono file plays at its full level on both sides, as in the monitor; ffmpeg's own way is 3 dB less. */
export const FULL_STEREO =
  'aformat=sample_fmts=fltp:channel_layouts=mono|stereo,pan=stereo|FL=FL+FC|FR=FR+FC';

export function cutAudio(src: string, from: number, len: number, out: string, stop?: AbortSignal) {
  const mp3 = ['-vn', '-af', FULL_STEREO, ...'-ar 44100 -c:a libmp3lame -b:a 192k'.split(' ')];
  return write(['-ss', printed(from, 6), '-t', printed(len, 6), ...input(src), ...mp3], out, { stop });
}
