// An export's checked options, and what ffmpeg is told for them.
import { IMG_RE } from '../../../../shared/media/names.ts';
import { CUT_FPS } from '../../../../shared/montage/limits.ts';
import { recordOf } from '../../../../shared/values.ts';
import { clamp, even, oneOf, printed } from '../../../../shared/video/numbers.ts';
import {
  EXPORT_FITS,
  EXPORT_FORMATS,
  EXPORT_QUALITY,
  EXPORT_SIDE_MAX,
  type MediaInfo,
} from '../../../../shared/video/video-library.ts';
import { input, PLAIN_FRAMES, videoEncoder } from '../../media/media-ffmpeg.ts';
import { num } from '../../media/media-util.ts';
import { FAST_START } from '../encoding.ts';
import { convert, sizeInside } from '../render/look.ts';
import type { FilmFinal } from '../render/render-spec.ts';

/** `bits` are those of each pixel and frame, for the encoders without a constant quality. */
const QUALITY = {
  normal: { x264: '23', preset: 'medium', vp9: '34', bits: 0.07, sound: '160k', jpeg: '4', pcm: 'pcm_s16le' },
  high: { x264: '19', preset: 'medium', vp9: '28', bits: 0.1, sound: '256k', jpeg: '2', pcm: 'pcm_s16le' },
  max: { x264: '16', preset: 'slow', vp9: '23', bits: 0.15, sound: '320k', jpeg: '1', pcm: 'pcm_s24le' },
};
const GIF_FPS = 15;

export type ExportOptions = ReturnType<typeof optsOf>;

export function optsOf(request: unknown) {
  const raw = recordOf(request);
  const tab = oneOf(['video', 'photo', 'audio'] as const, raw.tab, 'video');
  const side = (value: unknown) => Math.min(EXPORT_SIDE_MAX, even(num(value)));
  return {
    tab,
    w: side(raw.w),
    h: side(raw.h),
    fit: oneOf(EXPORT_FITS, raw.fit, 'cover'),
    fps: oneOf<number>(CUT_FPS, raw.fps, 30),
    quality: oneOf(EXPORT_QUALITY, raw.quality, 'high'),
    format: oneOf<string>(EXPORT_FORMATS[tab], raw.format, EXPORT_FORMATS[tab][0]),
    audio: raw.audio !== false,
    burn: raw.subs === 'burn',
    at: num(raw.at),
    name: raw.name,
    dest: raw.dest,
  };
}

function fitOf({ w, h, fit }: ExportOptions): Pick<FilmFinal, 'fit' | 'blur'> {
  const cover = [`scale=${w}:${h}:force_original_aspect_ratio=increase`, `crop=${w}:${h}`];
  const inside = `scale=${sizeInside(w, h)}`;
  if (fit === 'cover') return { fit: cover, blur: null };
  if (fit === 'contain')
    return { fit: [inside, `pad=${w}:${h}:(ow-iw)/2:(oh-ih)/2:color=black`], blur: null };
  // boxblur takes a radius of at most half its plane, and the colour planes are half the frame.
  return { fit: [inside], blur: [...cover, `boxblur=${Math.min(24, Math.floor(Math.min(w, h) / 4))}:2`] };
}

function fitFilter(options: ExportOptions): string {
  const { fit, blur } = fitOf(options);
  // A JPEG's white is 255, and overlay's own format would leave it at a video's 235.
  const format = options.tab === 'photo' ? ':format=gbrp' : '';
  const fitted = blur
    ? `split[bg][fg];[bg]${blur}[b];[fg]${fit}[f];[b][f]overlay=(W-w)/2:(H-h)/2${format}`
    : fit;
  return `${fitted},setsar=1`;
}

const stillCodec = ({ format, quality }: ExportOptions): string[] => [
  ...['-frames:v', '1'],
  ...(format === 'jpg' ? ['-q:v', QUALITY[quality].jpeg] : []),
  ...['-update', '1'],
];

function soundCodec({ format, quality }: ExportOptions): string[] {
  if (format === 'wav') return ['-c:a', QUALITY[quality].pcm];
  return ['-c:a', format === 'mp3' ? 'libmp3lame' : 'aac', '-b:a', QUALITY[quality].sound];
}

async function videoCodecs({ w, h, fps, format, quality, audio }: ExportOptions) {
  const sound = (codec: string) => (audio ? ['-c:a', codec, '-b:a', QUALITY[quality].sound] : null);
  if (format === 'webm')
    return {
      video: ['-c:v', 'libvpx-vp9', '-crf', QUALITY[quality].vp9, '-b:v', '0', '-row-mt', '1'],
      audio: sound('libopus'),
    };
  const encoder = await videoEncoder();
  const rate = `${Math.max(1, Math.round((w * h * fps * QUALITY[quality].bits) / 1e6))}M`;
  const effort =
    encoder === 'libx264'
      ? ['-preset', QUALITY[quality].preset, '-crf', QUALITY[quality].x264]
      : ['-b:v', rate];
  return { video: ['-c:v', encoder, ...effort, '-pix_fmt', 'yuv420p'], audio: sound('aac') };
}

export async function filmFinal(options: ExportOptions): Promise<FilmFinal> {
  const { tab, fps, at } = options;
  const fit = fitOf(options);
  if (tab === 'photo') return { ...fit, at, enc: { video: stillCodec(options), audio: null } };
  if (tab === 'audio') return { ...fit, enc: { video: null, audio: soundCodec(options) } };
  return { ...fit, fps, enc: await videoCodecs(options) };
}

const PALETTE = 'palette.png';

const gifFrames = (facts: MediaInfo, options: ExportOptions): string =>
  `${PLAIN_FRAMES},fps=${GIF_FPS},${convert('rgb24', facts)},${fitFilter(options)}`;

/**
 * A GIF's colours are gathered in a run of their own, into ffmpeg's working folder. In one run every frame would
 * wait in memory for the last: gigabytes for a minute.
 */
export const paletteArgs = (src: string, facts: MediaInfo, options: ExportOptions): string[] => [
  ...input(src),
  ...['-vf', `${gifFrames(facts, options)},palettegen=stats_mode=diff`],
  ...['-frames:v', '1', '-update', '1', PALETTE],
];

/** `subtitles` is the plain name of a subtitle file in ffmpeg's working folder, or empty. */
export async function videoArgs(
  src: string,
  facts: MediaInfo,
  options: ExportOptions,
  subtitles: string,
): Promise<string[]> {
  const graph = (filters: string) => [...input(src), '-filter_complex', `[0:v]${filters}[v]`, '-map', '[v]'];
  if (options.format === 'gif')
    return [
      ...['-i', PALETTE, ...input(src), '-filter_complex'],
      `[1:v]${gifFrames(facts, options)}[a];[a][0:v]paletteuse=dither=bayer[v]`,
      ...['-map', '[v]', '-loop', '0'],
    ];
  const { video, audio } = await videoCodecs(options);
  return [
    ...graph(
      `${PLAIN_FRAMES},fps=${options.fps},${fitFilter(options)}${subtitles && `,subtitles=${subtitles}`},format=yuv420p`,
    ),
    ...video,
    ...(audio && facts.audio ? ['-map', '0:a:0', ...audio] : ['-an']),
    ...(options.format === 'webm' ? [] : FAST_START),
  ];
}

/**
 * A JPEG can't be seen through, and what was cut away would come back: its colours are still in the file.
 * Between the two `negate` the black that it is multiplied to becomes white.
 */
const ON_WHITE = 'format=gbrap,negate,premultiply=inplace=1,negate,format=gbrp,';

export function photoArgs(src: string, facts: MediaInfo, options: ExportOptions): string[] {
  const still = (first: string) => [
    ...input(src),
    '-filter_complex',
    `[0:v]${first}${fitFilter(options)}[v]`,
    '-map',
    '[v]',
    ...stillCodec(options),
  ];
  const mayBeClear = options.format === 'jpg' && !/\.jpe?g$/i.test(src);
  if (IMG_RE.test(src) || !facts.duration) return still(mayBeClear ? ON_WHITE : '');
  // The frame on show at that second, even where the picture has ended. A JPEG's colours aren't coded as a video's.
  const second = clamp(options.at, 0, Math.max(0, facts.duration - 0.05));
  const onShow = `tpad=stop_mode=clone:stop_duration=${Math.ceil(second) + 2},fps=1000:start_time=0`;
  return [
    '-noaccurate_seek',
    '-ss',
    printed(second, 6),
    ...still(`${PLAIN_FRAMES},${onShow},trim=end_frame=1,${convert('rgb24', facts)},`),
  ];
}

export const audioArgs = (src: string, options: ExportOptions): string[] => [
  ...input(src),
  ...['-vn', '-map', '0:a:0'],
  ...soundCodec(options),
];
