import { resolve } from 'node:path';
import { IMG_RE } from '../../../../shared/media/names.ts';
import { listOf, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import type { MediaInfo } from '../../../../shared/video/video-library.ts';
import { orElse } from '../../../core/attempt.ts';
import { statSync } from '../../../core/safe/patient-fs.ts';
import { num } from '../media-util.ts';
import { input } from './file-heads.ts';
import { PROBE_MS, run } from './runner.ts';

const ENTRIES =
  'format=duration:stream=codec_type,width,height,sample_aspect_ratio,duration,start_time,color_space:stream_side_data=rotation';
const PROBES_AT_ONCE = 40;
const durations = new Map<string, number>();

function matrixOf(tag: unknown, height: number): MediaInfo['matrix'] {
  if (tag === 'bt709') return tag;
  if (tag === 'bt2020nc' || tag === 'bt2020c') return 'bt2020';
  return tag === 'bt470bg' || tag === 'smpte170m' || height < 720 ? 'bt601' : 'bt709';
}

/** The width that a player shows. A photo's density says nothing of its shape. */
function shownWidth(file: string, video: Readonly<Record<string, unknown>>): number {
  const [wide = 0, high = 0] = textOf(video.sample_aspect_ratio).split(':').map(Number);
  const isOblong = wide > 0 && high > 0 && !IMG_RE.test(file);
  return isOblong ? Math.round((num(video.width) * wide) / high) : num(video.width);
}

export async function info(file: string, stop?: AbortSignal): Promise<MediaInfo | null> {
  const args = ['-v', 'error', '-show_entries', ENTRIES, '-of', 'json', ...input(file)];
  const answer = parseRecord((await run('ffprobe', args, stop, PROBE_MS)).stdout ?? '');
  if (!answer) return null;
  const streams = listOf(answer.streams).map(recordOf);
  const video = streams.find((stream) => stream.codec_type === 'video');
  const audio = streams.find((stream) => stream.codec_type === 'audio');
  const lead = video && audio ? num(video.start_time) - num(audio.start_time) : 0;
  const width = video ? shownWidth(file, video) : 0;
  const turned = listOf(video?.side_data_list).some(
    (data) => Math.abs(num(recordOf(data).rotation)) % 180 === 90,
  );
  return {
    lead: Math.abs(lead) < 5 ? lead : 0,
    // A header can claim less than its streams hold.
    duration: Math.max(...[answer.format, video, audio].map((part) => num(recordOf(part).duration))),
    width: turned ? num(video?.height) : width,
    height: turned ? width : num(video?.height),
    matrix: matrixOf(video?.color_space, num(video?.height)),
    video: !!video,
    audio: !!audio,
  };
}

/** `info` of a file that has a picture. */
export async function probe(file: string, stop?: AbortSignal): Promise<MediaInfo | null> {
  const found = await info(file, stop);
  return found?.video ? found : null;
}

/** The filter that burns subtitles in opens any kind of file, and follows a playlist to the files that it lists. */
export async function isSubtitleFile(file: string): Promise<boolean> {
  const args = ['-v', 'error', '-format_whitelist', 'srt,webvtt,ass', '-i', resolve(file)];
  return (await run('ffprobe', args, undefined, PROBE_MS)).ok;
}

const versionOf = (path: string) => orElse(() => `${path}|${statSync(path).mtimeMs}`, '');

/** What `withDurations` found for the file as it is now; 0 when it has not been asked. */
export const knownDuration = (path: string): number => durations.get(versionOf(path)) ?? 0;

/** Fills in the missing lengths. Each version of a file is probed once, and at most 40 files in one call. */
export async function withDurations<T extends { readonly path: string; duration?: number }>(
  list: T[],
): Promise<T[]> {
  const probes: Promise<void>[] = [];
  for (const item of list) {
    const key = item.duration ? '' : versionOf(item.path);
    if (!key) continue;
    const measure = async () => {
      item.duration = Math.round(((await info(item.path))?.duration ?? 0) * 10) / 10;
      durations.set(key, item.duration);
    };
    if (durations.has(key)) item.duration = durations.get(key) ?? 0;
    else if (probes.length < PROBES_AT_ONCE) probes.push(measure());
  }
  await Promise.all(probes);
  return list;
}
