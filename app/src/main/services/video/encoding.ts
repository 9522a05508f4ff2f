// How the library's own videos are encoded.
import { videoEncoder } from '../media/media-ffmpeg.ts';

export const FAST_START = ['-movflags', '+faststart'];
export const AAC = ['-c:a', 'aac', '-b:a', '192k'];
export const BT709_TAGS = '-colorspace bt709 -color_primaries bt709 -color_trc bt709 -color_range tv'.split(
  ' ',
);

/** Only libx264 has a constant quality; the other encoders get a bit rate. */
const QUALITY = {
  film: { preset: 'medium', crf: '18', rate: '16M' },
  fix: { preset: 'medium', crf: '18', rate: '12M' },
  recording: { preset: 'veryfast', crf: '20', rate: '10M' },
  viewing: { preset: 'veryfast', crf: '23', rate: '3M' },
};

export async function libraryEncoding(use: keyof typeof QUALITY, stop?: AbortSignal) {
  const encoder = await videoEncoder(stop);
  const { preset, crf, rate } = QUALITY[use];
  const quality = encoder === 'libx264' ? ['-preset', preset, '-crf', crf] : ['-b:v', rate];
  return { video: ['-c:v', encoder, ...quality, '-pix_fmt', 'yuv420p'], audio: AAC };
}
